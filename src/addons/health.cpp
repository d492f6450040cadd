/*
 * Finds folders in a client's add-ons folder that are empty or have no `.toc` file, and deletes
 * folders that the caller names. The scan changes nothing: it passes each folder to issue_of and
 * returns the results sorted. The deletion does not rely on an earlier scan but checks each name
 * again, since the disk may have changed in between.
 */
#include "health.h"

#include <algorithm>

#include "client_folders.h"
#include "failure.h"
#include "files.h"
#include "letters.h"
#include "sort.h"
#include "text.h"

namespace tallowick {
namespace {

// Folders of the game itself, such as Blizzard_AuctionUI.
bool is_of_the_game(std::string_view name) { return ascii_lower(name).starts_with("blizzard_"); }

std::optional<AddonHealthIssue> issue_of(const fs::path& folder, const std::string& name, bool tracked) {
    std::error_code error;
    const auto entries = entries_of(folder, error);
    if (error) return std::nullopt;  // if a folder cannot be read, it does not count as empty
    // Comes before the test for `tracked`, so an empty folder is reported even if it belongs to a
    // tracked add-on.
    if (entries.empty())
        return AddonHealthIssue{name, "empty_folder", "Empty directory left behind in Interface/AddOns"};
    const auto isToc = [](const fs::directory_entry& entry) { return has_extension(entry.path(), ".toc"); };
    if (tracked || std::any_of(entries.begin(), entries.end(), isToc)) return std::nullopt;
    return AddonHealthIssue{
        name, "missing_toc", "No .toc file: no addon itself, but others may use what is in it"};
}

}  // namespace

std::vector<AddonHealthIssue> scan_addon_health(const AppStore& store, const WowClient& client) {
    refuse_absent_addons(store, client);
    const auto tracked = store.tracked_addon_index(client.addonsPath, Provider::local, std::nullopt);
    std::vector<AddonHealthIssue> issues;
    std::error_code error, unreadable;
    for (const auto& entry : entries_of(client.addonsPath, error)) {
        const auto name = to_utf8(entry.path().filename().native());
        // Hidden folders, the game's own ones and plain files are no issues.
        if (name.starts_with('.') || is_of_the_game(name) || !entry.is_directory(unreadable)) continue;
        auto issue = issue_of(entry.path(), name, tracked.contains(ascii_lower(name)));
        if (issue) issues.push_back(std::move(*issue));
    }
    // A missing add-ons folder is no failure here and gives an empty list.
    if (error && error != std::errc::no_such_file_or_directory)
        throw Failure("Failed to read AddOns directory: " + error.message());

    sort_by(issues, [](const AddonHealthIssue& issue) { return folded(issue.folderName); });
    return issues;
}

std::vector<std::string> clean_addon_folders(
    const WowClient& client, const std::vector<std::string>& folders, std::optional<bool> onlyEmpty) {
    std::vector<std::string> deleted;
    for (const auto& name : folders) {
        const auto folder = fs::path(client.addonsPath) / name;
        std::error_code error;
        if (!is_plain_name(name) || is_of_the_game(name) || !fs::is_directory(folder, error)) continue;
        // If the folder cannot be read, is_empty returns false, so the folder is kept.
        if (onlyEmpty.value_or(false) && !fs::is_empty(folder, error)) continue;
        // Must come before remove_all, which would go on into the mounted folder and delete its
        // content.
        if (holds_mount(folder))
            throw Failure("Failed to remove '" + name + "': another folder is mounted in it");
        fs::remove_all(folder, error);  // a symbolic link itself, not what it points to
        // The first failure ends the whole command. Folders earlier in the list are already
        // deleted by then.
        if (error)
            throw Failure("Failed to remove '" + name + "'" + owner_or(folder, ": " + error.message()));
        deleted.push_back(name);
    }
    return deleted;
}

}  // namespace tallowick
