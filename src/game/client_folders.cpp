/*
 * Derives a client's folders from its stored path and lists the account files in them, without
 * waiting for disks that do not answer. The other folders start from flavor_folder;
 * settings_folder and accounts_folder pass theirs through unless_silent, so that listing them
 * finds nothing on a silent disk. The refuse functions are checks that throw a Failure with advice
 * for the user, or return if work can go on.
 */
#include "client_folders.h"

#include <algorithm>
#include <deque>
#include <set>

#include "failure.h"
#include "files.h"
#include "silent_disks.h"
#include "store.h"
#include "text.h"

namespace tallowick {

// The stored path may be the flavor folder, its "Interface" folder or the "AddOns" folder in that.
// "/g/_retail_/Interface/AddOns" goes up two levels to "/g/_retail_", and any other last name
// leaves the path as it is.
fs::path flavor_folder(const WowClient& client) {
    const fs::path path(client.path);
    const auto last = path.filename().native();
    const bool hasGrandparent = path.parent_path().has_relative_path();
    if (equal_ignoring_case(last, "addons") && hasGrandparent) return path.parent_path().parent_path();
    if (equal_ignoring_case(last, "interface")) return path.parent_path();
    return path;
}

fs::path game_folder(const WowClient& client, const char* name) {
    const auto parent = flavor_folder(client);
    return child_ignoring_case(parent, name).value_or(parent / name);
}

void refuse_absent_game(const AppStore& store, const WowClient& client) {
    std::error_code error;
    const auto game = flavor_folder(client);
    if (fs::exists(game, error)) return;
    const auto seen = store.read_state().seenClients;
    const auto path = strip_verbatim_prefix(client.addonsPath);
    // Only a client that was seen before counts as gone. One that was never seen passes without a
    // failure.
    if (std::ranges::find(seen, path, &SeenClient::place) != seen.end())
        throw Failure("The game is no longer at " + game.string() +
                          ". Connect its disk, or choose its folder if you moved it.",
            Failure::Kind::game_gone);
}

void refuse_absent_addons(const AppStore& store, const WowClient& client) {
    std::error_code error;
    if (fs::exists(client.addonsPath, error)) return;
    // The game comes first: if it is gone as well, its own message is the more useful one.
    refuse_absent_game(store, client);
    const auto game = flavor_folder(client);
    // A missing add-ons folder at the place where addons_folder expects it is accepted. Only a
    // differing path means that the folder was elsewhere.
    if (fs::exists(game, error) && addons_folder(game) != client.addonsPath)
        throw Failure("The disk with the addons is away: there is no " + client.addonsPath + " now.");
}

void refuse_silent_disk(const WowClient& client) {
    const SilentDisks silent;
    const auto refuse = [&](const fs::path& folder) {
        if (silent.hold(folder))
            throw Failure("The disk with " + folder.string() +
                          " does not answer. Check its connection, then try again.");
    };
    if (!silent.exist()) return;
    refuse(client.path);
    refuse(client.addonsPath);
    // Single add-ons can be links to further disks, so each is checked. The folder itself must be
    // checked before it is listed.
    for (const auto& addon : entries_of(client.addonsPath)) refuse(addon);
}

fs::path unless_silent(const fs::path& folder) {
    // /dev/null is not a folder, so no path below it can exist: "WTF" becomes "/dev/null/WTF", and
    // reading it fails at once.
    return SilentDisks().hold(folder) ? "/dev/null" / folder.filename() : folder;
}

fs::path settings_folder(const WowClient& client) { return unless_silent(game_folder(client, "WTF")); }

fs::path accounts_folder(const WowClient& client) {
    const auto settings = settings_folder(client);
    return unless_silent(child_ignoring_case(settings, "Account").value_or(settings / "Account"));
}

std::vector<fs::path> account_folders(const WowClient& client) {
    const SilentDisks silent;
    std::vector<fs::path> accounts;
    for (const auto& entry : entries_of(accounts_folder(client))) {
        const auto name = entry.path().filename().native();
        std::error_code error;
        // The silent check must come before is_directory, which follows links and would touch the
        // disk.
        if (name.starts_with('.') || equal_ignoring_case(name, "SavedVariables") || silent.hold(entry))
            continue;
        if (entry.is_directory(error)) accounts.push_back(entry);
    }
    return accounts;
}

// `levels` counts the folders on a path, beginning with the accounts folder: with 2, files
// directly in an account folder are still found, but nothing deeper.
std::vector<fs::path> files_of_accounts(const WowClient& client, int levels, IsWanted is_wanted) {
    struct Folder {
        fs::path path;
        int levels;
    };
    const SilentDisks silent;
    std::deque<Folder> ahead{{accounts_folder(client), levels}};  // links at the end of the path
    std::set<fs::path> met;
    std::vector<fs::path> files;
    while (!ahead.empty()) {
        const auto folder = std::move(ahead.front());
        ahead.pop_front();
        // A folder reached twice, through links or a loop of links, is read once. The silent check
        // comes first because resolving the path touches the disk.
        if (silent.hold(folder.path) || !met.insert(canonical_or_same(folder.path)).second) continue;
        for (const auto& entry : entries_of(folder.path, is_wanted)) {
            std::error_code error;
            const bool isLink = entry.is_symlink(error);
            if (isLink && silent.hold(entry)) continue;
            if (is_wanted(entry.path().filename().native()) && entry.is_regular_file(error))
                files.push_back(entry);
            if (folder.levels == 1 || !entry.is_directory(error)) continue;
            // Real folders go to the front and links to the end, so a folder with both is normally
            // met under its real path, and its files are reported there.
            ahead.insert(isLink ? ahead.end() : ahead.begin(), Folder{entry, folder.levels - 1});
        }
    }
    // The walk's order depends on links and on the folder listing; sorting makes the result
    // stable.
    std::ranges::sort(files, {}, &fs::path::native);
    return files;
}

}  // namespace tallowick
