/*
 * Finds a newer signed release and unpacks it beside the running program. Checking and installing
 * each fetch the manifest anew, so an installation does not rely on an earlier check. The archive
 * is held in memory until its signature has been checked, then unpacked into a staging folder,
 * which takes the place of "update" only when it is complete. A folder that cannot be written ends
 * the installation before the download begins.
 */
#include "app_update.h"

#include <unistd.h>

#include <mutex>

#include "archive.h"
#include "build_settings.h"
#include "downloads_host.h"
#include "failure.h"
#include "minisign.h"
#include "system.h"
#include "text.h"
#include "version.h"

namespace tallowick {
namespace {

constexpr auto runnable = fs::perms::owner_exec | fs::perms::group_exec | fs::perms::others_exec;

const Failure damaged("Downloaded update failed integrity check. Please try again.");

// starter.cpp describes the files of a release, and how the starter installs an update.
fs::path release_folder() { return program_path().parent_path(); }

std::optional<std::string> obstacle_in(const fs::path& folder) {
    for (const auto& changed : {folder, folder / "program"}) {
        if (::access(changed.c_str(), W_OK) != 0)
            return "You may not change its folder " + folder.string() + ".";
    }
    return std::nullopt;
}

// For example, the key is "linux-x86_64". The result points into `release` and is valid only as
// long as that record.
const AppRelease::Archive* archive_for_this_system(const AppRelease& release) {
    const auto found = release.archives.find(lower(os_name()) + "-" + architecture());
    return found == release.archives.end() ? nullptr : &found->second;
}

// The published release, if it is newer than this one and has an archive for this system.
std::optional<AppRelease> fetch_newer_release(HttpClient& http) {
    if (releaseKey.empty() || !fs::exists(release_folder() / "program")) return std::nullopt;
    const auto text = fetch_published(http, "latest.json");
    if (!text) return std::nullopt;
    try {
        auto release = read_json<AppRelease>(*text);
        const bool isOffered =
            is_newer_version(programVersion, release.version) && archive_for_this_system(release);
        return isOffered ? std::optional(std::move(release)) : std::nullopt;
    } catch (const JsonError&) {
        throw Failure("Received an invalid update manifest.");
    }
}

std::string download(HttpClient& http, const std::string& address, const Events& events) {
    std::uint64_t before = 0;
    // `received` is a running total, but the page gets the size of each part: totals of 100 and
    // 250 are sent as 100 and 150.
    const auto report = [&](std::uint64_t received, std::optional<std::uint64_t> length) {
        if (before == 0) events.emit(updaterProgress, {UpdaterStage::started, length});
        events.emit(updaterProgress, {UpdaterStage::progress, length, received - before});
        before = received;
    };
    auto archive = download_package(http, address, report);
    events.emit(updaterProgress, {UpdaterStage::finished});
    return archive;
}

// The archive contains one folder, whose name has the version. So nobody can offer an old signed release as a
// newer one.
void unpack(const Archive& archive, const std::string& folderName, const fs::path& target) {
    for (const auto& entry : archive.entries()) {
        const auto path = safe_path(entry);
        if (!path || path->empty() || path->front() != folderName) throw damaged;
        fs::path file = target;
        // The top folder is dropped: with version 1.2.0, "tallowick-1.2.0/program/x" becomes
        // "program/x" below the target.
        for (auto name = path->begin() + 1; name != path->end(); ++name) file /= *name;
        // An archive may list a file without an entry for its folder, so the parent is created
        // here too.
        fs::create_directories(entry.is_folder() ? file : file.parent_path());
        if (entry.is_folder()) continue;
        archive.extract(entry, file);
        fs::permissions(file, runnable, fs::perm_options::add);  // the archive does not store this right
    }
}

void install_release(std::string_view bytes, const std::string& version) {
    static std::mutex lock;  // all installations unpack into the same folder
    const std::lock_guard guard(lock);
    const auto staging = release_folder() / "update.part";
    try {
        // Files left by an interrupted installation would otherwise be mixed into the new release.
        fs::remove_all(staging);
        unpack(Archive::of_bytes(bytes), "tallowick-" + version, staging);
        if (const auto error = replace_folder(release_folder() / "update", staging))
            throw Failure(error.message());
    } catch (const std::exception& failure) {
        // Whatever went wrong, the partly filled folder is removed, and the caller gets a Failure
        // with the same text.
        remove_whole(staging);
        throw Failure(failure.what());
    }
}

}  // namespace

std::optional<AppUpdate> check_app_update(HttpClient& http) {
    const auto release = fetch_newer_release(http);
    if (!release) return std::nullopt;
    // An obstacle does not hide the update here, whereas install_app_update refuses to go on
    // because of it.
    return AppUpdate{release->version, release->notes, obstacle_in(release_folder())};
}

void install_app_update(HttpClient& http, const Events& events) {
    const auto release = fetch_newer_release(http);
    if (!release) throw Failure("There is no update that can be installed here.");
    if (const auto obstacle = obstacle_in(release_folder())) throw Failure(*obstacle);
    // Not null, because fetch_newer_release returns only a release with an archive for this
    // system.
    const auto& archive = *archive_for_this_system(*release);
    const auto bytes = download(http, archive.url, events);
    // This must come before the archive is parsed or written to disk. The signature covers the
    // archive but not the manifest's version, which unpack therefore compares with the folder name
    // inside.
    if (!is_signed(bytes, archive.signature, releaseKey)) throw damaged;
    install_release(bytes, release->version);
}

}  // namespace tallowick
