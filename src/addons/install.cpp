/*
 * Brings add-ons into a client's folder, from a catalogue's release or from an archive on the
 * player's disk. Both ways plan the archive and then give change_addon_folders two callbacks:
 * `decide` looks at the arriving folders and says which old ones leave or stay, and `record`
 * writes the outcome into the stored state. `record` uses local variables that `decide` fills, so
 * `decide` has to run first. For a catalogue's add-on, the records are checked under its lock
 * before the download and again before the exchange.
 */
#include "install.h"

#include <algorithm>

#include "addon_parts.h"
#include "failure.h"
#include "files.h"
#include "install_plan.h"
#include "installed_versions.h"
#include "installer.h"
#include "release.h"
#include "rollback_snapshots.h"
#include "text.h"

namespace tallowick {
namespace {

// An update takes a while. In the meantime, the player may have removed or pinned the add-on, or installed it
// from another catalogue. `own` is its record. If this is no update, there are no `foldersBefore`.
void refuse_called_off(const WowClient& client, const std::vector<TrackedAddon>& tracked,
    const TrackedAddon* own, const std::vector<std::string>& foldersBefore) {
    // A folder still counts if the add-on's own record lists it, or if no record at all does, and
    // if it is on disk. One that only another add-on's record lists now does not count.
    const auto isLeft = [&](const std::string& name) {
        const auto has = [&](const TrackedAddon& addon) { return has_ignoring_case(addon.folders, name); };
        const bool isOwn = (own && has(*own)) || std::ranges::none_of(tracked, has);
        return isOwn && child_ignoring_case(client.addonsPath, name);
    };
    const bool isPinned = own && own->pinned;
    // One folder that is left is enough to go on. Without `foldersBefore`, even a pinned add-on
    // passes, so a pin stops updates but not a plain installation.
    if (foldersBefore.empty() || (!isPinned && std::ranges::any_of(foldersBefore, isLeft))) return;
    throw Failure(
        isPinned ? "It is pinned now, and was not updated." : "It was removed meanwhile, and not updated.",
        Failure::Kind::called_off);
}

// Replaces the installed version of the add-on by the release, and tracks it.
void put_in_place(AppStore& store, const WowClient& client, Release& release,
    const std::vector<std::string>& foldersBefore = {}) {
    const auto& archive = release.archive;
    auto& addon = release.addon;
    // Lasts until this function returns, so it covers the decision, the exchange and the record.
    // The mutex is not recursive: the calling thread must not hold this add-on already.
    const auto held = hold_addon(store, client, addon.provider, addon.externalId);
    const auto plan = plan_install(archive.entries());
    OlderVersions older;
    std::vector<std::string> beside;
    const auto decide = [&](const fs::path& arriving) {
        const auto tracked = store.tracked_addons_for_client(client.addonsPath);
        const auto* own = find_addon(tracked, addon.provider, addon.externalId);
        refuse_called_off(client, tracked, own, foldersBefore);
        auto folders = scan_addon_folders(arriving, client.flavor);
        const auto main = main_of(folders, addon);
        // older_versions compares by the folders and the main folder, so these have to be filled
        // in before it is called.
        addon.folders = plan.addons;
        addon.mainFolder = main.folder;
        addon.folderVersion = main.version;
        addon.project = project_in(main);
        if (release.summary.empty()) release.summary = main.notes;
        if (!addon.installedFileId) addon.installedVersion = addon.folderVersion;
        older = older_versions(store, client, addon, arriving);
        // Folders that stay as they are do not take part in the exchange, so they must not count
        // when the add-ons beside this one are determined.
        std::erase_if(
            folders, [&](const TocInfo& folder) { return has_ignoring_case(older.staying, folder.folder); });
        beside = addons_outlasting(main, folders);
        // A folder that stays is not overwritten, so Git in it is no obstacle.
        refuse_git(client, without(plan.addons, older.staying));
        refuse_git(client, older.leaving);
        // If A and B arrive and an old C is still needed, the record lists A, B and C. Otherwise C
        // would remain on disk without belonging to this add-on.
        addon.folders.insert(addon.folders.end(), older.needed.begin(), older.needed.end());
        return Exchange{.leaving = older.leaving, .staying = older.staying};
    };
    const auto record = [&](PersistedState& state, ChangedAddons& change) {
        addon.change = change.number;
        auto& tracked = client_list(state, client.addonsPath);
        // Whether the add-on is pinned is only checked now, because the player may have pinned it while its
        // files were being written.
        const auto* earlier = find_addon(tracked, addon.provider, addon.externalId);
        // `earlier` points into `tracked`, so it has to be read before the steps below erase and
        // insert records. The pin of a record that is away is not carried over.
        addon.pinned = earlier != nullptr && !earlier->isAway && earlier->pinned;
        std::erase_if(tracked, [&](const TrackedAddon& other) {
            return find_addon(older.replaced, other.provider, other.externalId) != nullptr;
        });
        upsert_tracked_addon(tracked, addon);
        change.snapshot = rollback_snapshot_path(store, client.addonsPath, addon.provider, addon.externalId);
        change.beside = beside;
    };
    change_addon_folders(
        store, client.addonsPath, {.archive = &archive, .plan = plan, .decide = decide, .record = record});
}

// Installs the required add-ons that are missing, and those that they need in turn. Returns their names. If
// one cannot be downloaded, it is left out.
std::vector<std::string> install_needed(
    AppStore& store, const WowClient& client, ReleaseSource& source, std::vector<std::uint32_t> projects) {
    std::vector<std::string> names;
    // The list grows during the loop, and appending may move its elements, so it is walked by
    // index. If 5 needs {7, 5, 7}, the list {5} becomes {5, 7}, because the search also sees what
    // was just appended. So add-ons that need each other cause no endless loop.
    for (std::size_t i = 0; i != projects.size(); ++i) {
        // A Failure while the files are put in place is passed over too. The add-on is then not
        // named, and what it needs in turn is not added.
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

// An archive of other add-ons may have folders that these add-ons had until now.
void note_renewed(std::vector<TrackedAddon>& tracked, const std::vector<std::string>& arriving) {
    for (auto& addon : tracked) {
        auto& renewed = addon.renewedFolders;
        // Arriving names are taken out first, so that none is listed twice when it is added below.
        // For an add-on with the main folder A and another folder B, B is noted if it arrives
        // alone, but nothing is noted if A arrives as well.
        renewed = without(std::move(renewed), arriving);
        if (has_ignoring_case(arriving, addon.mainFolder)) continue;
        std::ranges::copy_if(addon.folders, std::back_inserter(renewed), [&](const std::string& name) {
            return has_ignoring_case(arriving, name);
        });
    }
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
    const auto& [provider, externalId, fileId, progressKey, isChoice, isUnasked, foldersBefore] = wanted;
    const AddonProgressReporter reporter(
        events, progressKey.value_or(std::string(provider_label(provider)) + ":" + externalId));
    // The lock ends with this lambda, so it is not held during the download, and put_in_place can
    // take it again. The record is copied because `own` points into a local list.
    const auto installed = [&] {
        const auto held = hold_addon(store, client, provider, externalId);
        const auto tracked = store.tracked_addons_for_client(client.addonsPath);
        const auto* own = find_addon(tracked, provider, externalId);
        refuse_called_off(client, tracked, own, foldersBefore);
        return own ? std::optional(*own) : std::nullopt;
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
    put_in_place(store, client, release, foldersBefore);
    // The add-on itself is in place by now, so a Failure of a required one does not undo it.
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
        is_there(rollback_snapshot_path(store, client.addonsPath, addon.provider, addon.externalId));
    return row;
}

std::vector<std::string> install_local_zip(
    AppStore& store, const WowClient& client, const std::string& zipPath) {
    const auto archive = open_addon_archive(zipPath);
    const auto plan = plan_install(archive.entries());
    TrackedAddon found{.folders = plan.addons};
    std::vector<std::string> leaving, parts, beside;
    const auto decide = [&](const fs::path& arriving) {
        const auto folders = scan_addon_folders(arriving, client.flavor);
        auto main = main_of(folders);
        const auto others = addons_beside(main, folders);
        // An add-on may also bring plugins that are projects of their own.
        const bool isCollection = std::ranges::any_of(folders, [&](const TocInfo& folder) {
            // With the main folder A, a further add-on B that needs A is a plugin, but a C that
            // does not need A makes the archive a collection.
            return has_ignoring_case(others, folder.folder) && !has_ignoring_case(folder.needs, main.folder);
        });
        // Only an add-on that was there before can be rolled back.
        const auto before = all_addons(store, client, scan_addon_folders(client.addonsPath, client.flavor));
        auto known = folders;
        std::erase_if(known, [&](const TocInfo& folder) {
            const auto addon = std::ranges::find(before, folder.folder, &TrackedAddon::mainFolder);
            return addon == before.end() || addon->isAway;
        });
        // The snapshot is filed under the main folder. So a collection takes it from the add-ons
        // that were already there, if it has one of them.
        if (isCollection && !known.empty()) main = main_of(known);
        found.mainFolder = main.folder;
        beside = addons_outlasting(main, folders);
        // A collection of several add-ons is no newer version of one of them.
        if (!isCollection) leaving = older_versions(store, client, found, arriving).leaving;
        const AddonParts all(folders);
        for (const auto& folder : folders) {
            if (all.is_part(folder) && all.main_of(folder)->folder == main.folder)
                parts.push_back(folder.folder);
        }
        refuse_git(client, plan.addons);
        refuse_git(client, leaving);
        return Exchange{.leaving = leaving};
    };
    // An add-on only gets what certainly is a part of it. The next scan finds out to whom other new folders
    // belong.
    const auto record = [&](PersistedState& state, ChangedAddons& change) {
        auto& tracked = client_list(state, client.addonsPath);
        for (auto* records : {&tracked, &change.replaced}) note_renewed(*records, plan.addons);
        for (auto& addon : tracked) {
            addon.folders = without(std::move(addon.folders), leaving);
            // Names that are already listed are left out: {A} with the parts {A, B} becomes {A,
            // B}, not {A, A, B}.
            if (equal_ignoring_case(addon.mainFolder, found.mainFolder))
                std::ranges::move(without(parts, addon.folders), std::back_inserter(addon.folders));
            // Add-ons whose main folder did not arrive keep their version and change number. For
            // the others, the version is read from the client's folder, so the new files must be
            // there by now.
            if (!has_ignoring_case(change.arriving, addon.mainFolder)) continue;
            take_version_from_folders(addon, client);
            addon.change = change.number;
        }
        // An archive from disk has no number in a catalogue, so the main folder's name takes its
        // place.
        change.snapshot = rollback_snapshot_path(store, client.addonsPath, Provider::local, found.mainFolder);
        change.beside = beside;
    };
    change_addon_folders(
        store, client.addonsPath, {.archive = &archive, .plan = plan, .decide = decide, .record = record});
    return plan.addons;
}

}  // namespace tallowick
