/*
 * Lets the player's browser download a release and waits for the archive to appear in the
 * downloads folder. `DownloadsWatch` remembers the archives that are there at the start. Each
 * `look` then searches for a new or changed one that has stopped growing, and checks its name
 * before its content. `download_in_browser` repeats this until it has a path to return, or throws
 * a `Failure` for the player.
 */
#include "browser_download.h"

#include <algorithm>
#include <chrono>
#include <system_error>
#include <thread>

#include "addon_archive.h"
#include "addon_names.h"
#include "failure.h"
#include "files.h"
#include "system.h"

namespace tallowick {
namespace {

// Until a download is complete, browsers write it into a file beside the final one, or into the final one
// itself.
bool is_under_way(const fs::path& archive) {
    for (const char* ending : {".crdownload", ".part", ".download"}) {
        std::error_code error;
        // A fresh copy for each ending, because `+=` changes it: "X.zip" becomes "X.zip.part".
        auto partial = archive;
        if (fs::exists(partial += ending, error)) return true;
    }
    return false;
}

}  // namespace

DownloadsWatch::DownloadsWatch(fs::path downloads, const BrowserRelease& release)
    : downloads_(std::move(downloads)),
      fileKey_(
          addon_name_key(has_extension(release.fileName, ".zip") ? fs::path(release.fileName).stem().native()
                                                                 : release.fileName)),
      slugKey_(addon_name_key(release.slug)),
      folders_(release.folders),
      before_(archives()) {}

DownloadsWatch::Archives DownloadsWatch::archives() const {
    Archives found;
    for (const auto& entry : entries_of(downloads_)) {
        if (!has_extension(entry.path(), ".zip")) continue;
        std::error_code gone;
        const State state{entry.file_size(gone), entry.last_write_time(gone)};
        // A file can vanish between the listing and these calls. It is then left out.
        if (!gone) found.emplace(entry.path(), state);
    }
    return found;
}

bool DownloadsWatch::is_named_alike(const fs::path& archive) const {
    constexpr std::size_t shortestSlug = 4;  // too many names begin with "dbm"
    const auto key = addon_name_key(archive.stem().native());
    // Comparing just the beginning allows for what follows the name, such as a version or a
    // browser's " (1)".
    return (!fileKey_.empty() && key.starts_with(fileKey_)) ||
           (slugKey_.size() >= shortestSlug && key.starts_with(slugKey_));
}

// The name alone is not enough, because the name of a plugin often begins like that of the add-on.
bool DownloadsWatch::is_wanted(const fs::path& archive) const {
    try {
        const auto found = look_into_archive(Archive::open(archive));
        // Every folder of the release must be in the archive; more may be there. If the release
        // names no folders, any add-on's archive will do.
        return found && without(folders_, found->folders).empty();
    } catch (const std::runtime_error&) {
        return false;
    }
}

std::optional<fs::path> DownloadsWatch::look() {
    const auto seen = std::exchange(lastSeen_, archives());
    for (const auto& [archive, state] : lastSeen_) {
        const auto old = before_.find(archive);
        const auto earlier = seen.find(archive);
        // A file that was overwritten under its old name has another size or time, so it counts as
        // new.
        const bool isOld = old != before_.end() && old->second == state;
        // The size must be the same in two looks in a row, so a new archive is accepted at the
        // second look at the earliest.
        const bool settled = earlier != seen.end() && earlier->second.size == state.size;
        if (isOld || !settled || state.size == 0 || !is_named_alike(archive) || is_under_way(archive))
            continue;
        if (is_wanted(archive)) return archive;
    }
    return std::nullopt;
}

fs::path download_in_browser(const BrowserRelease& release, const AddonProgressReporter& reporter) {
    const auto downloads = downloads_folder();
    // Must exist before the browser opens, or a quick download would count as an old file.
    DownloadsWatch watch(downloads, release);
    reporter.report("browser_download");
    try {
        open_address(release.page);
    } catch (const std::runtime_error&) {
        throw Failure("Could not open your browser to download " + release.addonName + ".");
    }
    constexpr int mostLooks = 180;
    // 180 looks with half a second before each make about 90 seconds. Without a downloads folder
    // there is no wait at all.
    for (int look = 0; !downloads.empty() && look != mostLooks; ++look) {
        std::this_thread::sleep_for(std::chrono::milliseconds(500));
        if (auto archive = watch.look()) return *archive;
    }
    reporter.report("done", 100);
    throw Failure("Opened " + release.addonName +
                  " in your browser to download. Once it finishes, add it via Tools → Install from .zip.");
}

}  // namespace tallowick
