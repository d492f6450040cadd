#include "scan.h"

#include <algorithm>

#include "app_config.h"
#include "client_folders.h"
#include "curseforge_search.h"
#include "failure.h"
#include "installer.h"
#include "rollback_snapshots.h"
#include "text.h"

namespace tallowick {
namespace {

// What the add-on's catalogue has for it. An update to the same version mends what is broken.
void check_catalogue(InstalledAddon& row, const TrackedAddon& addon, const ScanFacts& facts) {
    const auto folders = facts.findings.folders_called(addon.folders);
    // What a catalogue delivered under a wrong name would come again under the same one.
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

// Notes which file of its project the add-on is, with all folders that it brought, and follows the channel of
// that file from now on.
void identify(TrackedAddon& addon, const CatalogueAnswers::Match& file, const ScanFacts& facts) {
    const auto folders = without(names_of(facts.findings.folders_called(file.folders)), addon.folders);
    addon.folders.insert(addon.folders.end(), folders.begin(), folders.end());
    addon.installedFileId = std::to_string(file.fileId);
    if (!file.fileName.empty()) addon.installedVersion = file.fileName;
    const auto found = facts.answers.mods.find(file.projectId);
    const auto mod = found == facts.answers.mods.end() ? CfMod() : found->second;
    addon.releaseChannel = channel_with_file(
        mod, file.fileId, file.releaseType, facts.answers.versionType, facts.flavor, addon.releaseChannel);
}

// The catalogue's names and pictures are there at the next start, before it answers.
void keep_looks(TrackedAddon& addon, const InstalledAddon& row) {
    addon.name = row.name;
    addon.author = row.author;
    if (row.thumbnailUrl) addon.thumbnailUrl = row.thumbnailUrl;
}

void add_tracked(TrackedAddon known, const ScanFacts& facts, InstalledList& list) {
    const auto* file = needs_file(known) ? file_of(known, facts) : nullptr;
    if (file != nullptr) identify(known, *file, facts);
    auto row = row_of(known);
    row.summary = main_folder(facts.findings.folders_called(known.folders), facts.findings.parts()).notes;
    check_catalogue(row, known, facts);
    if (known.pinned) row.status = AddonStatus::pinned;
    keep_looks(known, row);
    list.records.push_back(std::move(known));
    list.rows.push_back(std::move(row));
}

// The row of an add-on that nobody keeps track of, as its folders tell.
InstalledAddon row_of_folders(
    const AddonId& id, const Folders& folders, const TrackedAddon& addon, const Findings& findings) {
    const auto& main = *folders.front();
    auto row = row_of(addon);
    row.summary = main.notes;
    row.gameVersion = main.interface;
    row.folders = names_of(folders);
    // Folders that call themselves a part of this add-on are listed with it, even if they are another one's.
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
    // What a removal has left, because nobody could tell whether it came with the add-on.
    const bool isWithoutMain = id.id != main.folder && folders.size() > 1;
    if (isWithoutMain) {
        row.name = "Parts of " + id.id;
        row.summary = row.installedVersion = "";
    }
    return row;
}

// Adds the row of such an add-on, and for one of CurseForge the record that will keep track of it.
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
        if (!addon.installedFileId && row.installedVersion.empty()) {  // nothing to compare with
            row.status = AddonStatus::unknown;
            row.manualDownloadUrl.reset();
        }
        addon.websiteUrl = row.websiteUrl;
        keep_looks(addon, row);
        list.records.push_back(std::move(addon));
    }
    list.rows.push_back(std::move(row));
}

// The record of folders that have one, or need it: a scan without the catalogues would take them for another
// add-on's.
std::optional<TrackedAddon> record_of_found(
    const AddonId& id, const FoundFolders& folders, const Findings& findings) {
    if (folders.isTold) return record_of(folders.certain, findings.parts(), id.provider, id.id);
    const auto* copied = findings.addon_with(*folders.all.front());
    if (copied == nullptr || id.provider != Provider::curse_forge) return std::nullopt;
    auto addon = *copied;  // under the number of the add-on from which it was made
    addon.externalId = id.id;
    addon.folders = names_of(folders.certain);
    return addon;
}

// A record names no folder that is gone, and one without folders is no add-on.
void forget_gone_folders(
    std::vector<TrackedAddon>& tracked, const Findings& findings, const WowClient& client) {
    const auto isGone = [&](const std::string& name) {
        return findings.folder(name) == nullptr && !child_ignoring_case(client.addonsPath, name);
    };
    for (auto& addon : tracked) std::erase_if(addon.folders, isGone);
    std::erase_if(tracked, [](const TrackedAddon& addon) { return addon.folders.empty(); });
}

// Takes over what a scan has found, but for the records that somebody has changed since it began.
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

// What was unpacked by hand is known by its folder until a catalogue has it: then its snapshot follows,
// unless there is a later one.
void offer_rollback(InstalledAddon& row, const ClientSnapshots& snapshots) {
    for (const auto& folder : row.folders) {
        const auto byFolder = snapshots.of(Provider::local, folder);
        if (!fs::exists(byFolder)) continue;
        if (!row.externalId) row.externalId = folder;
        if (row.provider == Provider::local) break;
        std::error_code ignored;
        const auto own = snapshots.of(row.provider, *row.externalId);
        if (fs::last_write_time(byFolder, ignored) > fs::last_write_time(own, ignored))
            fs::rename(byFolder, own, ignored);
    }
    row.hasRollback = row.externalId && fs::exists(snapshots.of(row.provider, *row.externalId));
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
    for (auto& row : list.rows)
        row.fault = facts.findings.fault_of(facts.findings.folders_called(row.folders));
    sort_installed(list.rows);
    return list;
}

std::vector<InstalledAddon> scan_installed_addons(AppStore& store, Catalogues& catalogues,
    KnownFingerprints& fingerprints, const WowClient& client, bool checkRemote) {
    refuse_absent_addons(store, client);
    // Read before the folders, so that one that is removed meanwhile is not taken for an untracked one.
    const auto tracked = store.tracked_addons_for_client(client.addonsPath);
    const Findings findings(read_folders(store, client), tracked);
    const auto answers =
        checkRemote ? ask_catalogues(catalogues, fingerprints, client, findings) : CatalogueAnswers();
    const auto config = store.read_config();
    const ScanFacts facts{findings, answers, config, client.flavor};
    auto list = list_installed(facts);
    const ClientSnapshots snapshots(store, client.addonsPath);
    for (auto& row : list.rows) offer_rollback(row, snapshots);
    if (list.rows.empty()) return {};  // the game's disk may be away
    auto now = std::move(list.records);
    for (const auto& addon : tracked) {
        // What is there and cannot be read, or has no `.toc` file, is not gone.
        if (findings.folders_called(addon.folders).empty()) now.push_back(addon);
    }
    forget_gone_folders(now, findings, client);
    if (now == tracked) return std::move(list.rows);
    try {
        store.update_state(
            [&](PersistedState& state) { take_news(client_list(state, client.addonsPath), tracked, now); });
    } catch (const Failure&) {
        // They are shown all the same, and the next scan recognises them again.
    }
    return std::move(list.rows);
}

}  // namespace tallowick
