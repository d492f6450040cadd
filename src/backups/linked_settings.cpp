/*
 * Finds links to folders within the settings, and refuses to go on while the disk behind an
 * important one is away. linked_folders walks the tree level by level and notes which targets must
 * be restored on their own. refuse_without_linked_accounts checks just the settings, the account
 * folder and the entries directly in it.
 */
#include "linked_settings.h"

#include <algorithm>
#include <deque>

#include "client_folders.h"
#include "failure.h"
#include "files.h"
#include "silent_disks.h"

namespace tallowick {
namespace {

bool is_away(const fs::path& link, const SilentDisks& silent) {
    std::error_code error;
    if (!fs::is_symlink(link, error)) return false;
    // If a disk is mounted manually, there is an empty folder in its place while it is not connected.
    return silent.hold(link) || !fs::exists(link, error) ||
           (fs::is_directory(link, error) && fs::is_empty(link, error));
}

}  // namespace

std::vector<LinkedFolder> linked_folders(const fs::path& settings) {
    const SilentDisks silent;
    std::vector<LinkedFolder> links;
    // The settings are known from the start, so a link back into them gets an empty target.
    // Followed targets are added, which also ends the walk if links lead in a circle.
    std::vector<fs::path> known{canonical_or_same(settings)};
    const auto is_new = [&](const fs::path& folder) {
        return std::ranges::none_of(known, [&](const fs::path& other) {
            // Both directions count: a target that contains a known folder would otherwise bring
            // its files in twice.
            return path_is_inside(folder, other) || path_is_inside(other, folder);
        });
    };
    for (std::deque<fs::path> ahead{""}; !ahead.empty(); ahead.pop_front()) {
        const auto name = ahead.front();
        for (const auto& entry : entries_of(settings / name)) {
            std::error_code error;
            const auto child = name / entry.path().filename();
            const bool isSilent = entry.is_symlink(error) && silent.hold(entry);
            if (!entry.is_symlink(error)) {
                if (entry.is_directory(error)) ahead.push_back(child);
            } else if (isSilent || !fs::exists(entry.path(), error)) {
                links.push_back({child, {}});
            } else if (entry.is_directory(error)) {
                const auto folder = canonical_or_same(entry);
                const bool isOwn = is_new(folder);
                links.push_back({child, isOwn ? folder : fs::path()});
                if (!isOwn) continue;
                known.push_back(folder);
                ahead.push_back(child);
            }
        }
    }
    return links;
}

void refuse_without_linked_accounts(const WowClient& client) {
    const SilentDisks silent;
    const auto refuse_if_away = [&](const fs::path& folder) {
        if (is_away(folder, silent)) refuse_dead_link(folder);
    };
    const auto settings = game_folder(client, "WTF");
    // Must come before the search for the accounts, which already leads through this link.
    refuse_if_away(settings);
    // If there is no account folder, the path made here is not a link and passes the check.
    const auto accounts = child_ignoring_case(settings, "Account").value_or(settings / "Account");
    refuse_if_away(accounts);
    for (const auto& account : entries_of(accounts)) refuse_if_away(account);
}

void refuse_dead_link(const fs::path& link) {
    // With an error code, a link that cannot be read gives an empty target in the message instead
    // of a different exception.
    std::error_code error;
    throw Failure(link.string() + " leads to " + fs::read_symlink(link, error).string() +
                  ", where nothing is at the moment. Connect that disk or delete the link, then try again.");
}

}  // namespace tallowick
