#include "scan.h"

#include <algorithm>

#include "app_config.h"
#include "client_folders.h"
#include "curseforge_search.h"
#include "failure.h"
#include "installed_versions.h"
#include "installer.h"
#include "older_records.h"
#include "rollback.h"
#include "rollback_snapshots.h"
#include "text.h"

namespace tallowick {
namespace {

// Adds the data from the add-on's catalogue. If the add-on is damaged, the installed version is offered as an
// update, which repairs it.
void check_catalogue(InstalledAddon& row, const TrackedAddon& addon, const ScanFacts& facts) {
    const auto folders = facts.findings.folders_called(addon.folders);
    // If the catalogue's own archive has a folder with a wrong name, installing it again would not help.
    const bool isMisnamed = !addon.installedFileId && std::ranges::any_of(folders, [](const TocInfo* folder) {
        return folder->rightName.has_value();
    });
    const bool isBroken = isMisnamed || facts.findings.is_broken(folders, addon.folders);
    if (addon.provider == Provider::curse_forge) {
        const auto file = isBroken ? std::optional(std::string()) : addon.installedFileId;
        return check_curseforge(row, file, addon.releaseChannel, facts.flavor, facts.answers);
    }
    check_newest_version(row, addon.installedFileId, facts.answers);
    if (isBroken && row.status == AddonStatus::up_to_date) row.status = AddonStatus::update_available;
}

// Stores from which file of its project the add-on was installed, with all folders of that file that are
// there or missed. From now on the add-on follows the file's release channel.
void identify(TrackedAddon& addon, const CatalogueAnswers::Match& file, const ScanFacts& facts) {
    std::ranges::copy_if(without(file.folders, addon.folders),
        std::back_inserter(addon.folders),
        [&](const std::string& name) {
            return facts.findings.folder(name) != nullptr || facts.findings.is_missed(name);
        });
    addon.installedFileId = std::to_string(file.fileId);
    if (!file.fileName.empty()) addon.installedVersion = file.fileName;
    const auto found = facts.answers.mods.find(file.projectId);
    const auto mod = found == facts.answers.mods.end() ? CfMod() : found->second;
    addon.releaseChannel = channel_with_file(
        mod, file.fileId, file.releaseType, facts.answers.versionType, facts.flavor, addon.releaseChannel);
}

// Names and pictures from the catalogue are stored, so that the next start can show them before the catalogue
// answers.
void keep_looks(TrackedAddon& addon, const InstalledAddon& row) {
    addon.name = row.name;
    addon.author = row.author;
    if (row.thumbnailUrl) addon.thumbnailUrl = row.thumbnailUrl;
}

void add_tracked(TrackedAddon known, const ScanFacts& facts, InstalledList& list) {
    const auto* file = needs_file(known) ? file_of(known, facts) : nullptr;
    if (file != nullptr) identify(known, *file, facts);
    const auto& main = facts.findings.main_of(known);
    if (known.name == main.title) known.name = name_of(main);
    auto row = row_of(known);
    row.summary = main.notes;
    check_catalogue(row, known, facts);
    if (known.pinned) row.status = AddonStatus::pinned;
    keep_looks(known, row);
    list.records.push_back(std::move(known));
    list.rows.push_back(std::move(row));
}

// The row of an add-on that is not tracked, from the data in its folders.
InstalledAddon row_of_folders(
    const AddonId& id, const Folders& folders, const TrackedAddon& addon, const Findings& findings) {
    const auto& main = *folders.front();
    auto row = row_of(addon);
    row.summary = main.notes;
    row.gameVersion = main.interface;
    row.folders = names_of(folders);
    // Folders that say they are a part of this add-on are shown with it, even if they belong to another one.
    for (const auto* folder : findings.untracked()) {
        const bool isPart = folder->partOf && findings.parts().main_of(*folder) == &main;
        if (isPart && !has_ignoring_case(row.folders, folder->folder)) row.folders.push_back(folder->folder);
    }
    if (id.provider != Provider::local) {
        row.id = std::string(catalogue_of(id.provider)->rowPrefix) + id.id;
        return row;
    }
    row.id = "local:" + main.folder;
    row.externalId.reset();
    // Folders that a removal has left because it was not certain that they belonged to the add-on.
    const bool isWithoutMain = id.id != main.folder && folders.size() > 1;
    if (isWithoutMain) {
        row.name = "Parts of " + id.id;
        row.summary = row.installedVersion = "";
    }
    return row;
}

// Adds the row of such an add-on. If it is on CurseForge, also adds a record, so that it is tracked from now
// on.
void add_untracked(
    const AddonId& id, const FoundFolders& folders, const ScanFacts& facts, InstalledList& list) {
    const bool isOfCurseForge = id.provider == Provider::curse_forge;
    const auto isListed = [&](const InstalledAddon& row) {
        return has_ignoring_case(row.folders, folders.all.front()->folder);
    };
    if (!isOfCurseForge && std::ranges::any_of(list.rows, isListed)) return;
    auto addon = record_of(folders.certain, facts.findings.parts(), id.provider, id.id);
    addon.releaseChannel = facts.config.defaultChannel;
    if (const auto* file = file_of(addon, facts)) identify(addon, *file, facts);
    auto row = row_of_folders(id, folders.all, addon, facts.findings);
    check_catalogue(row, addon, facts);
    if (isOfCurseForge) {
        if (!addon.installedFileId && row.installedVersion.empty()) {  // there is nothing to compare it with
            row.status = AddonStatus::unknown;
            row.manualDownloadUrl.reset();
        }
        addon.websiteUrl = row.websiteUrl;
        keep_looks(addon, row);
        list.records.push_back(std::move(addon));
    }
    list.rows.push_back(std::move(row));
}

// Tells why the game does not load the add-on. If the game never will, the add-on is not up to date, even if
// its catalogue has nothing newer.
void tell_fault(InstalledAddon& row, const ScanFacts& facts) {
    const TrackedAddon addon{.provider = row.provider,
        .externalId = row.externalId.value_or(""),
        .folders = row.folders,
        .mainFolder = row.folders.front()};
    row.fault = facts.findings.fault_of(addon);
    const auto& made = facts.findings.main_of(addon).interface;
    if (row.fault || !flavor_refuses_interface(facts.flavor, made.value_or(""))) return;
    row.fault = "Incompatible";  // the word in the game's own list
    if (row.status != AddonStatus::up_to_date) return;
    row.status = AddonStatus::unknown;
    row.notice = no_build_notice(facts.flavor);
}

// Keeps the record for folders that have one or need it. A scan without the catalogues would otherwise assign
// the folders to another add-on.
std::optional<TrackedAddon> record_of_found(
    const AddonId& id, const FoundFolders& folders, const Findings& findings) {
    if (folders.isTold) return record_of(folders.certain, findings.parts(), id.provider, id.id);
    const auto* copied = findings.addon_with(*folders.all.front());
    if (copied == nullptr || id.provider != Provider::curse_forge) return std::nullopt;
    auto addon = *copied;  // the folder has the number of the add-on from which the player made it
    addon.externalId = id.id;
    addon.folders = names_of(folders.certain);
    return addon;
}

// Adds the records of what is away. What it has left behind gets none of its own.
void keep_away(std::vector<TrackedAddon>& now, const Findings& findings) {
    for (const auto& addon : findings.away()) {
        std::erase_if(now, [&](const TrackedAddon& other) {
            return has_ignoring_case(addon.folders, other.mainFolder) &&
                   !find_addon(findings.tracked(), other.provider, other.externalId);
        });
    }
    std::ranges::copy(findings.away(), std::back_inserter(now));
}

// Stores the results of a scan. Records that were changed since the scan began are not touched.
void take_news(std::vector<TrackedAddon>& records, const std::vector<TrackedAddon>& before,
    const std::vector<TrackedAddon>& now) {
    std::vector<TrackedAddon> changed;
    std::ranges::copy_if(records, std::back_inserter(changed), [&](const TrackedAddon& addon) {
        return std::ranges::find(before, addon) == before.end();
    });
    for (const auto& addon : before) {
        const auto record = std::ranges::find(records, addon);
        const auto* news = find_addon(now, addon.provider, addon.externalId);
        if (record == records.end()) continue;
        if (news) {
            *record = *news;
        } else {
            records.erase(record);
        }
    }
    std::vector<TrackedAddon> added;
    for (const auto& addon : now) {
        if (!find_addon(before, addon.provider, addon.externalId)) added.push_back(addon);
    }
    adopt_recognised(records, added, changed);
}

// An add-on that the player unpacked is identified by its main folder until a catalogue has recognised it.
// Then its snapshot gets the new identifier, unless there is a later snapshot. A .zip may also have replaced
// only a part of the add-on. If the identifier is not `isCertain`, the catalogues may tell another one.
void offer_rollback(InstalledAddon& row, TrackedAddon addon, const ClientSnapshots& snapshots,
    const std::vector<std::string>& shared, bool isCertain) {
    for (const auto& folder : row.folders) {
        const auto byFolder = snapshots.of(Provider::local, folder);
        if (!is_there(byFolder) || (folder != addon.mainFolder && !is_of_folders(byFolder, row.folders)))
            continue;
        if (!row.externalId) row.externalId = folder;
        std::error_code ignored;
        const auto own = snapshots.of(row.provider, *row.externalId);
        if (isCertain && fs::last_write_time(byFolder, ignored) > fs::last_write_time(own, ignored))
            fs::rename(byFolder, own, ignored);
    }
    if (!row.externalId) return;
    const auto snapshot = snapshots.of(row.provider, *row.externalId);
    row.hasRollback = is_there(snapshot);
    addon.provider = row.provider;
    addon.externalId = *row.externalId;
    row.isFirstVersion = row.hasRollback && is_of_first_version(snapshot, addon, shared);
}

// A player who works on an add-on updates it himself.
void spare_git(InstalledAddon& row, const WowClient& client) {
    if (row.status != AddonStatus::update_available || !folder_with_git(client, row.folders)) return;
    row.status = AddonStatus::unknown;
    row.notice = "You work on it with Git";
}

}  // namespace

std::vector<TocInfo> read_folders(const AppStore& store, const WowClient& client) {
    finish_interrupted_installs(store, client.addonsPath);
    const auto held = hold_addon_folders();
    return scan_addon_folders(client.addonsPath, client.flavor);
}

InstalledList list_installed(const ScanFacts& facts) {
    InstalledList list;
    auto owners = owners_of(facts);
    for (auto addon : facts.findings.tracked()) {
        addon.folders = without(std::move(addon.folders), names_of(owners.taken));
        const auto gained = owners.found.extract({addon.provider, addon.externalId});
        if (gained) std::ranges::move(names_of(gained.mapped().certain), std::back_inserter(addon.folders));
        if (!facts.findings.folders_called(addon.folders).empty()) add_tracked(addon, facts, list);
    }
    for (const auto& [id, folders] : owners.found) {
        const auto record = record_of_found(id, folders, facts.findings);
        if (record) {
            add_tracked(*record, facts, list);
        } else {
            add_untracked(id, folders, facts, list);
        }
    }
    for (auto& row : list.rows) tell_fault(row, facts);
    sort_installed(list.rows);
    return list;
}

std::vector<InstalledAddon> scan_installed_addons(AppStore& store, Catalogues& catalogues,
    KnownFingerprints& fingerprints, const WowClient& client, bool checkRemote) {
    refuse_absent_addons(store, client);
    // The records are read before the folders. Otherwise, an add-on that is being removed could seem to be an
    // untracked one.
    auto state = store.read_state();
    const auto tracked = std::move(client_list(state, client.addonsPath));
    auto folders = read_folders(store, client);
    const auto records = with_older_records(tracked, folders);
    const Findings findings(std::move(folders), records);
    const auto answers =
        checkRemote ? ask_catalogues(catalogues, fingerprints, client, findings) : CatalogueAnswers();
    const auto config = store.read_config();
    const ScanFacts facts{findings, answers, config, client.flavor};
    auto list = list_installed(facts);
    const ClientSnapshots snapshots(store, client.addonsPath);
    const auto shared = shared_folders(list.records);
    for (auto& row : list.rows) {
        const auto* known = find_addon(list.records, row.provider, row.externalId.value_or(""));
        const auto addon =
            known ? *known : TrackedAddon{.folders = row.folders, .mainFolder = row.folders.front()};
        // Another add-on with the same number may get the folders when the catalogues have answered.
        const bool isAlone = std::ranges::count(list.records, row.externalId, &TrackedAddon::project) <= 1;
        offer_rollback(row, addon, snapshots, shared, checkRemote || (known != nullptr && isAlone));
        spare_git(row, client);
        // A folder without a `.toc` file, or one that cannot be read, is there, too.
        std::erase_if(row.folders, [&](const std::string& name) {
            return findings.folder(name) == nullptr && !child_ignoring_case(client.addonsPath, name);
        });
    }
    if (list.rows.empty()) return {};  // the disk with the game may not be connected
    auto now = std::move(list.records);
    keep_away(now, findings);
    if (now == tracked) return std::move(list.rows);
    try {
        store.update_state(
            [&](PersistedState& state) { take_news(client_list(state, client.addonsPath), tracked, now); });
    } catch (const Failure&) {
        // If saving fails, the add-ons are shown all the same, and the next scan recognises them again.
    }
    return std::move(list.rows);
}

}  // namespace tallowick
