#include "install.h"

#include <algorithm>

#include "failure.h"
#include "files.h"
#include "held_addon.h"
#include "install_plan.h"
#include "installer.h"
#include "release.h"
#include "rollback_snapshots.h"
#include "text.h"

namespace tallowick {
namespace {

// The folders that are removed when the new ones are installed. If an add-on is only known by its number,
// they must have a folder in common: the old ones may belong to another add-on that has copied the number.
std::vector<std::string> outdated_folders(const HeldAddon& held, const std::vector<std::string>& arriving) {
    const bool isCertain = held.tracked() && held.tracked()->installedFileId;
    return isCertain || have_common(held.folders(), arriving) ? held.folders() : std::vector<std::string>();
}

// An update takes a while. In the meantime, the player may have removed or pinned the add-on.
void refuse_called_off(
    const WowClient& client, const HeldAddon& held, const std::vector<std::string>& updated) {
    const auto isThere = [&](const std::string& name) {
        return child_ignoring_case(client.addonsPath, name).has_value();
    };
    const bool isPinned = held.tracked() && held.tracked()->pinned;
    if (updated.empty() || (!isPinned && std::ranges::any_of(updated, isThere))) return;
    throw Failure(
        isPinned ? "It is pinned now, and was not updated." : "It was removed meanwhile, and not updated.",
        Failure::Kind::called_off);
}

// Replaces the installed version of the add-on by the release, and tracks it.
void put_in_place(AppStore& store, const WowClient& client, Release& release,
    const std::vector<std::string>& updated = {}) {
    const auto& archive = release.archive;
    auto& addon = release.addon;
    const HeldAddon held(store, client, addon.provider, addon.externalId);
    refuse_called_off(client, held, updated);
    const auto plan = plan_install(archive.entries());
    const auto record = [&](PersistedState& state, ChangedAddons& change) {
        addon.folders = change.arriving;
        addon.change = change.number;
        const auto main = main_folder_of(client, change.arriving);
        addon.folderVersion = main.version;
        if (release.summary.empty()) release.summary = main.notes;
        if (!addon.installedFileId) addon.installedVersion = addon.folderVersion;
        auto& tracked = client_list(state, client.addonsPath);
        // Whether the add-on is pinned is only checked now, because the player may have pinned it while its
        // files were being written.
        const auto* earlier = find_addon(tracked, addon.provider, addon.externalId);
        addon.pinned = earlier != nullptr && earlier->pinned;
        upsert_tracked_addon(tracked, addon);
        change.snapshot = rollback_snapshot_path(store, client.addonsPath, addon.provider, addon.externalId);
    };
    const auto leaving = outdated_folders(held, plan.addons);
    change_addon_folders(
        store, client.addonsPath, {.archive = &archive, .plan = plan, .leaving = leaving, .record = record});
}

// Installs the required add-ons that are missing, and those that they need in turn. Returns their names. If
// one cannot be downloaded, it is left out.
std::vector<std::string> install_needed(
    AppStore& store, const WowClient& client, ReleaseSource& source, std::vector<std::uint32_t> projects) {
    std::vector<std::string> names;
    for (std::size_t i = 0; i != projects.size(); ++i) {
        try {
            auto release = fetch_needed(source, projects[i]);
            if (!release) continue;
            put_in_place(store, client, *release);
            names.push_back(release->addon.name);
            std::ranges::copy_if(release->needed, std::back_inserter(projects), [&](std::uint32_t other) {
                return std::ranges::find(projects, other) == projects.end();
            });
        } catch (const Failure&) {
        }
    }
    return names;
}

Archive open_addon_archive(const fs::path& file) {
    try {
        return Archive::open(file);
    } catch (const FileFailure&) {
        throw Failure("Could not open the selected .zip file.");
    } catch (const DamagedArchive&) {
        throw DamagedDownload();
    }
}

}  // namespace

InstalledAddon install_addon(AppStore& store, Catalogues& catalogues, const Events& events,
    const WowClient& client, const WantedAddon& wanted) {
    const auto& [provider, externalId, fileId, progressKey, isChoice, isUnasked, updated] = wanted;
    const AddonProgressReporter reporter(
        events, progressKey.value_or(std::string(provider_label(provider)) + ":" + externalId));
    const auto installed = [&] {
        const HeldAddon held(store, client, provider, externalId);
        refuse_called_off(client, held, updated);
        return held.tracked();
    }();
    ReleaseSource source{catalogues, client, reporter};
    auto release = [&] {
        try {
            return fetch_release(source, wanted, installed);
        } catch (const ForeignRelease& release) {  // stored, so that it is not offered again every day
            store.update_state([&](PersistedState& state) {
                state.foreignReleases[foreign_release(client.flavor, provider, externalId)] = release.version;
            });
            throw;
        }
    }();
    reporter.report("extracting");
    put_in_place(store, client, release, updated);
    const auto also = install_needed(store, client, source, release.needed);
    reporter.report("done", 100);

    const auto& addon = release.addon;
    auto row = row_of(addon);
    row.id = std::string(text_of(addon.provider)) + ":" + addon.externalId;
    row.summary = release.summary;
    if (!also.empty()) row.summary += " (+ installed dependencies: " + join(also, ", ") + ")";
    row.latestVersion = addon.installedVersion;
    row.latestFileId = addon.installedFileId;
    row.status = AddonStatus::up_to_date;
    row.gameVersion = release.gameVersion;
    row.hasRollback =
        fs::exists(rollback_snapshot_path(store, client.addonsPath, addon.provider, addon.externalId));
    return row;
}

std::vector<std::string> install_local_zip(
    AppStore& store, const WowClient& client, const std::string& zipPath) {
    const auto record = [&](PersistedState& state, ChangedAddons& change) {
        for (auto& addon : client_list(state, client.addonsPath)) {
            if (!without(addon.folders, change.arriving).empty()) continue;
            take_version_from_folders(addon, client);
            addon.change = change.number;
        }
        // It is not known yet to which add-on the folder belongs. The next scan finds out.
        const auto main = main_folder_of(client, change.arriving).folder;
        change.snapshot = rollback_snapshot_path(store, client.addonsPath, Provider::local, main);
    };
    const auto archive = open_addon_archive(zipPath);
    const auto plan = plan_install(archive.entries());
    change_addon_folders(store, client.addonsPath, {.archive = &archive, .plan = plan, .record = record});
    return plan.addons;
}

}  // namespace tallowick
