#include "settings_staging.h"

#include <fcntl.h>
#include <stdio.h>

#include <algorithm>
#include <ranges>
#include <set>

#include "failure.h"

namespace tallowick {
namespace {

// The staging folder contains files that can be deleted after a restore, and sometimes the present settings
// while they wait for the new ones.
constexpr std::string_view stagingName = ".tallowick-wtf-stage-", previousName = ".tallowick-wtf-prev-";

fs::path aside_of(const fs::path& present, const std::string& number) {
    return present.parent_path() / (std::string(previousName) + number + "-" + present.filename().native());
}

// Exchanges the two folders in one step, if the file system can do that. So there is no moment without
// settings. One of them may be missing.
void exchange(const fs::path& present, const fs::path& restored, const std::string& number) {
    if (::renameat2(AT_FDCWD, present.c_str(), AT_FDCWD, restored.c_str(), RENAME_EXCHANGE) == 0) return;
    const auto aside = aside_of(present, number);
    std::error_code error, ignored;
    const bool isReplaced = is_there(present);
    if (isReplaced) fs::rename(present, aside, error);
    if (error)
        throw Failure("Could not replace your WTF folder" +
                      owner_or(present, " — close World of Warcraft and try again."));
    if (is_there(restored)) fs::rename(restored, present, error);
    if (error && isReplaced) fs::rename(aside, present, ignored);
    if (error) throw Failure("Failed swapping restored WTF: " + error.message());
    if (isReplaced) fs::rename(aside, restored, ignored);
}

// If something cannot be put back, it stays beside the settings.
void take_back(const fs::path& present, const fs::path& restored, const std::string& number) {
    try {
        exchange(present, restored, number);
    } catch (const Failure&) {
        std::error_code ignored;
        fs::rename(restored, aside_of(present, number), ignored);
    }
}

// Whether another program has put this into the folder, for example a mark for syncing. The game's own names
// never begin with a dot.
bool is_foreign(const fs::path& name, const fs::path& restored) {
    return name.native().starts_with('.') && !is_there(restored / name);
}

std::set<fs::path> names_in(const fs::path& folder) {
    std::set<fs::path> names;
    for (const auto& entry : entries_of(folder)) names.insert(entry.path().filename());
    return names;
}

std::vector<LinkedFolder> links_of(const fs::path& settings, bool isLinked) {
    auto links = linked_folders(settings);
    if (isLinked) links.insert(links.begin(), LinkedFolder{{}, settings});
    return links;
}

void finish_staging_in(const fs::path& folder, const fs::path& settings) {
    std::vector<fs::path> staged, previous;
    for (const auto& name : names_in(folder)) {
        if (name.native().starts_with(stagingName)) staged.push_back(folder / name);
        if (name.native().starts_with(previousName)) previous.push_back(name);
    }
    // Another user of this machine may be restoring settings at the same time.
    const auto isFree = [](const fs::path& left) { return hold(OpenFile(left, O_RDONLY)); };
    if (!std::ranges::all_of(staged, isFree)) return;
    for (const auto& name : previous | std::views::reverse) {  // the newest first
        const auto end = name.native().find('-', previousName.size());
        const auto place = end == std::string::npos ? settings : folder / name.native().substr(end + 1);
        std::error_code ignored;
        if (!is_there(place)) fs::rename(folder / name, place, ignored);
    }
    std::ranges::for_each(staged, remove_whole);
}

}  // namespace

StagingFolder::StagingFolder(fs::path place) : path(std::move(place)) {
    std::error_code error;
    fs::create_directory(path, error);  // fails if the disk with the game is not connected
    if (error) throw Failure("Failed creating WTF staging dir: " + error.message());
    held_.emplace(path, O_RDONLY);
    hold(*held_);
}

SettingsStaging::SettingsStaging(fs::path settings, bool isLinked)
    : settings_(std::move(settings)), number_(next_number()), links_(links_of(settings_, isLinked)) {
    if (!isLinked) beside_.emplace(settings_.parent_path() / (std::string(stagingName) + number_));
    const auto holdsMount = [](const LinkedFolder& link) {
        return !link.folder.empty() && holds_mount(link.folder);
    };
    if (holds_mount(settings_) ||
        // A folder that is mounted inside the settings would be deleted together with the old ones.
        std::ranges::any_of(links_, holdsMount))
        throw Failure(
            "Another folder is mounted inside your WTF folder. Unmount it, then restore the backup.");
}

// The innermost link that contains the path. The list has outer links first.
const LinkedFolder* SettingsStaging::link_around(const fs::path& name) const {
    const LinkedFolder* innermost = nullptr;
    for (const auto& link : links_) {
        if (std::ranges::mismatch(link.name, name).in1 == link.name.end()) innermost = &link;
    }
    return innermost;
}

std::optional<fs::path> SettingsStaging::place_of_folder(const fs::path& name) const {
    const auto* link = link_around(name);
    if (!link) return beside_->path / name;
    const auto staging = inside_.find(link);
    if (staging == inside_.end()) return std::nullopt;
    return staging->second->path / name.lexically_relative(link->name);
}

std::optional<fs::path> SettingsStaging::place_of_file(const fs::path& name) {
    std::error_code error;
    const auto* link = link_around(name.parent_path());
    if (link && !fs::exists(settings_ / link->name, error)) refuse_dead_link(settings_ / link->name);
    if (link && !link->folder.empty() && !inside_.contains(link)) {
        const auto place = link->folder / (std::string(stagingName) + number_);
        inside_.emplace(link, std::make_unique<StagingFolder>(place));
    }
    const auto folder = place_of_folder(name.parent_path());
    return folder ? std::optional(*folder / name.filename()) : std::nullopt;
}

void SettingsStaging::keep_links() {
    for (const auto& link : links_) {
        const auto folder = place_of_folder(link.name.parent_path());
        if (link.name.empty() || !folder) continue;  // nothing is restored there
        std::error_code error;
        fs::create_directories(*folder, error);
        fs::copy_symlink(settings_ / link.name, *folder / link.name.filename(), error);
        if (error) throw Failure("Failed writing " + folder->string() + ": " + error.message());
    }
}

// Must be called when everything is written, because some folders are read-only.
void SettingsStaging::keep_rights() const {
    const auto keep = [](const fs::path& present, const fs::path& restored) {
        std::vector<fs::path> folders{"."};
        for (const auto& entry : fs::recursive_directory_iterator(restored)) {
            if (fs::is_directory(entry.symlink_status()))
                folders.push_back(entry.path().lexically_relative(restored));
        }
        for (const auto& name : folders) take_rights(present / name, restored / name);
    };
    if (beside_) keep(settings_, beside_->path);
    for (const auto& [link, staging] : inside_) keep(link->folder, staging->path);
}

void SettingsStaging::flush_disks() const {
    const auto flush = [](const StagingFolder& staging) {
        const auto error = flush_disk_of(staging.path);
        if (error) throw Failure("Failed writing " + staging.path.string() + ": " + error.message());
    };
    if (beside_) flush(*beside_);
    for (const auto& [link, staging] : inside_) flush(*staging);
}

void SettingsStaging::swap(const fs::path& present, const fs::path& restored) {
    exchange(present, restored, number_);
    swapped_.emplace_back(present, restored);
}

void SettingsStaging::swap_in() {
    keep_links();
    keep_rights();
    flush_disks();
    try {
        for (const auto& [link, staging] : inside_) {
            auto names = names_in(link->folder);
            names.merge(names_in(staging->path));
            for (const auto& name : names) {
                if (!is_foreign(name, staging->path)) swap(link->folder / name, staging->path / name);
            }
        }
        if (beside_) swap(settings_, beside_->path);
    } catch (const Failure&) {
        for (const auto& [present, restored] : swapped_ | std::views::reverse)
            take_back(present, restored, number_);
        throw;
    }
    for (const auto& name : beside_ ? names_in(beside_->path) : std::set<fs::path>()) {
        std::error_code ignored;
        if (is_foreign(name, settings_)) fs::rename(beside_->path / name, settings_ / name, ignored);
    }
    for (const auto& [link, staging] : inside_) flush(link->folder);
    flush(settings_.parent_path());
}

void finish_interrupted_staging(const fs::path& settings) {
    finish_staging_in(settings.parent_path(), settings);
    finish_staging_in(settings, {});
    for (const auto& link : linked_folders(settings)) {
        if (!link.folder.empty()) finish_staging_in(link.folder, {});
    }
}

}  // namespace tallowick
