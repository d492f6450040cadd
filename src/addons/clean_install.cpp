/*
 * Scans a client's add-ons, decides which ones stay and uninstalls the rest. The rows are first
 * split into two lists; the staying add-ons then pull over what they contain or need, and
 * uninstalling starts only when nothing more follows.
 */
#include "clean_install.h"

#include <algorithm>
#include <functional>
#include <optional>

#include "failure.h"
#include "rollback.h"
#include "scan.h"
#include "text.h"

namespace tallowick {
namespace {

using Rows = std::vector<InstalledAddon>;

// Moves the matching rows from the others to those that stay.
void keep(Rows& staying, Rows& others, const std::function<bool(const InstalledAddon&)>& fits) {
    // The rows that fit end up at the back, in their old order, and are copied before they are
    // erased.
    const auto kept = std::ranges::stable_partition(others, std::not_fn(fits));
    staying.insert(staying.end(), kept.begin(), kept.end());
    others.erase(kept.begin(), kept.end());
}

// Whether the add-on could be downloaded again from a catalogue. Nothing if no catalogue could be asked.
std::optional<bool> comes_back(const InstalledAddon& row) {
    if (row.provider == Provider::local || !row.externalId || row.notice) return false;
    // Without a notice or a newest version the question is open, which is different from a no.
    return row.latestVersion ? std::optional(true) : std::nullopt;
}

}  // namespace

RemovedAddons remove_other_addons(AppStore& store, Catalogues& catalogues, KnownFingerprints& fingerprints,
    const WowClient& client, const std::vector<ExportedAddonEntry>& kept) {
    const auto isKept = [&](const InstalledAddon& row) {
        return std::ranges::any_of(kept, [&](const ExportedAddonEntry& entry) {
            return entry.provider == row.provider &&
                   equal_ignoring_case(entry.externalId, row.externalId.value_or(""));
        });
    };
    Rows staying, others;
    bool isAllKnown = true;
    for (auto& row : scan_installed_addons(store, catalogues, fingerprints, client, true)) {
        const auto leaves = isKept(row) ? false : comes_back(row);
        // An open answer keeps the add-on and is remembered for the message below.
        isAllKnown &= leaves.has_value();
        (leaves == true ? others : staying).push_back(std::move(row));
    }

    const auto folders = read_folders(store, client);
    // The list grows in this loop, by the add-ons that each one contains or needs.
    for (std::size_t i = 0; i != staying.size(); ++i) {
        // A copy, because keep appends to staying and may move its elements in memory.
        const auto own = staying[i].folders;
        // With the folders A, B and C staying, a row with only B stays too, but one with B and D
        // does not stay for this reason.
        keep(staying, others, [&](const InstalledAddon& row) { return without(row.folders, own).empty(); });
        for (const auto& folder : folders) {
            if (!has_ignoring_case(own, folder.folder)) continue;
            keep(staying, others, [&](const InstalledAddon& row) {
                return have_common(row.folders, folder.needs);
            });
        }
    }
    RemovedAddons removed;
    if (!isAllKnown)
        removed.problem =
            "Some of the other addons stay: their catalogue could not be asked whether it has them.";
    for (auto& row : others) {
        try {
            if (uninstall_addon(store, client, row.provider, row.externalId, row.folders, true))
                removed.addons.push_back(std::move(row));
        } catch (const Failure& failure) {
            // A failure replaces the previous message, and the loop goes on with the next add-on.
            removed.problem = row.name + " stays: " + failure.what();
        }
    }
    return removed;
}

}  // namespace tallowick
