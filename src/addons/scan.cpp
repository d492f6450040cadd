#include "scan.h"

#include <algorithm>
#include <set>

#include "app_config.h"
#include "curseforge_search.h"
#include "failure.h"
#include "installer.h"
#include "rollback_snapshots.h"
#include "text.h"
#include "tukui.h"

namespace tallowick {
namespace {

using Folders = std::vector<const TocInfo*>;

struct Groups {
    std::map<std::uint32_t, Folders> projects;  // of CurseForge
    Folders rest;
};

const CatalogueAnswers::Match* match_of(const std::string& folder, const CatalogueAnswers& answers) {
    const auto found = answers.matches.find(ascii_lower(folder));
    return found == answers.matches.end() ? nullptr : &found->second;
}

// The project of CurseForge that a folder belongs to by itself.
std::optional<std::uint32_t> project_of(const TocInfo& folder, const ScanFacts& facts) {
    if (facts.config.preferredProvider == Provider::wow_interface && folder.wowiId) return std::nullopt;
    if (const auto* match = match_of(folder.folder, facts.answers)) return match->projectId;
    return folder.curseProjectId;
}

Groups group_folders(const ScanFacts& facts) {
    Groups groups;
    for (const auto* folder : facts.findings.unclaimed()) {
        const auto project = project_of(*folder, facts);
        (project ? groups.projects[*project] : groups.rest).push_back(folder);
    }
    return groups;
}

std::vector<std::string> names_of(const Folders& folders) {
    std::vector<std::string> names;
    for (const auto* folder : folders) names.push_back(folder->folder);
    return names;
}

InstalledAddon checked_row_of(const TrackedAddon& addon, const ScanFacts& facts) {
    auto row = row_of(addon);
    row.hasRollback = facts.hasRollback(addon.provider, addon.externalId);
    if (addon.provider == Provider::curse_forge) {
        check_curseforge(row, addon.installedFileId, addon.releaseChannel, facts.flavor, facts.answers);
    } else {
        check_newest_version(row, facts.answers);
    }
    if (addon.pinned) row.status = AddonStatus::pinned;
    return row;
}

InstalledAddon row_of_folder(const TocInfo& folder) {
    InstalledAddon row;
    row.id = "local:" + folder.folder;
    row.name = folder.title;
    row.author = folder.author;
    row.summary = folder.notes;
    row.installedVersion = folder.version;
    row.folders = {folder.folder};
    row.gameVersion = folder.interface;
    return row;
}

// A folder that no CurseForge project claims. ElvUI and Tukui are known by their names.
InstalledAddon row_of_rest(const TocInfo& folder, const ScanFacts& facts) {
    auto row = row_of_folder(folder);
    const auto identify = [&](Provider provider, const char* kind, const std::string& id) {
        row.id = kind + id;
        row.provider = provider;
        row.externalId = id;
        check_newest_version(row, facts.answers);
    };
    if (has_ignoring_case(tukuiAddons, folder.folder)) {
        identify(Provider::tuk_ui, "tukui:", ascii_lower(folder.folder));
        row.websiteUrl = "https://tukui.org";
    } else if (folder.wowiId) {
        identify(Provider::wow_interface, "wowi:", *folder.wowiId);
        const auto release = facts.answers.newest.find({row.provider, *row.externalId});
        const bool hasPage = release != facts.answers.newest.end() && !release->second.page.empty();
        if (hasPage) row.websiteUrl = release->second.page;
    } else {
        row.folders = names_of(facts.findings.with_parts({&folder}));
    }
    return row;
}

// Notes which file of its project the add-on is, and follows the channel of that file from now on.
void identify(TrackedAddon& addon, const CatalogueAnswers::Match& file, const ScanFacts& facts) {
    addon.installedFileId = std::to_string(file.fileId);
    if (!file.fileName.empty()) addon.installedVersion = file.fileName;
    const auto mod = facts.answers.mods.find(file.projectId);
    addon.releaseChannel = channel_with_file(mod == facts.answers.mods.end() ? CfMod() : mod->second,
        file.fileId,
        file.releaseType,
        facts.answers.versionType,
        facts.flavor,
        addon.releaseChannel);
}

const CatalogueAnswers::Match* file_of(const TrackedAddon& addon, const CatalogueAnswers& answers) {
    if (!needs_file(addon)) return nullptr;
    for (const auto& folder : addon.folders) {
        const auto* match = match_of(folder, answers);
        if (match != nullptr && std::to_string(match->projectId) == addon.externalId) return match;
    }
    return nullptr;
}

void add_tracked(const TrackedAddon& addon, const ScanFacts& facts, InstalledList& list) {
    auto known = addon;
    if (const auto* file = file_of(addon, facts.answers)) {
        identify(known, *file, facts);
        list.identified.emplace_back(addon, known);
    }
    list.rows.push_back(checked_row_of(known, facts));
}

// Adds the row of a project among the folders, and the record that will track it.
void recognise(std::uint32_t project, const Folders& folders, const ScanFacts& facts, InstalledList& list) {
    const auto& first = *folders.front();
    TrackedAddon addon{.provider = Provider::curse_forge,
        .externalId = std::to_string(project),
        .name = first.title,
        .author = first.author,
        .installedVersion = first.version,
        .releaseChannel = facts.config.defaultChannel};
    if (const auto mod = facts.answers.mods.find(project); mod != facts.answers.mods.end()) {
        addon.name = mod->second.name;
        if (!mod->second.authors.empty()) addon.author = mod->second.authors.front().name;
    }
    for (const auto* folder : folders) {
        const auto* file = match_of(folder->folder, facts.answers);
        if (file != nullptr && !addon.installedFileId) identify(addon, *file, facts);
    }
    auto all = facts.findings.with_parts(folders);
    addon.folders = names_of(all);

    auto row = row_of(addon);
    row.id = "cf:" + addon.externalId;
    row.summary = first.notes;
    row.gameVersion = first.interface;
    row.hasRollback = facts.hasRollback(addon.provider, addon.externalId);
    check_curseforge(row, addon.installedFileId, addon.releaseChannel, facts.flavor, facts.answers);
    if (!addon.installedFileId && row.installedVersion.empty()) {  // nothing to compare with
        row.status = AddonStatus::unknown;
        row.manualDownloadUrl.reset();
    }
    // A plugin with an identifier of its own is not to be replaced by an update of the add-on that it
    // extends.
    std::erase_if(all, [&](const TocInfo* part) {
        const auto own = project_of(*part, facts);
        return own ? own != project : part->wowiId && part->wowiId != first.wowiId;
    });
    addon.folders = names_of(all);
    addon.websiteUrl = row.websiteUrl;
    addon.thumbnailUrl = row.thumbnailUrl;
    list.recognised.push_back(std::move(addon));
    list.rows.push_back(std::move(row));
}

// What a catalogue has shown is there at the next start, before the catalogues answer.
void keep_pictures(std::vector<TrackedAddon>& tracked, const std::vector<InstalledAddon>& rows) {
    for (const auto& row : rows) {
        if (!row.thumbnailUrl) continue;
        for (auto& addon : tracked) {
            if (addon.is(row.provider, row.externalId.value_or(""))) addon.thumbnailUrl = row.thumbnailUrl;
        }
    }
}

}  // namespace

std::vector<TocInfo> read_folders(const AppStore& store, const WowClient& client) {
    finish_interrupted_installs(store, client.addonsPath);
    const auto held = hold_addon_folders();
    return scan_addon_folders(client.addonsPath, client.flavor);
}

InstalledList list_installed(const ScanFacts& facts) {
    InstalledList list;
    for (const auto& addon : facts.findings.tracked()) add_tracked(addon, facts, list);
    const auto groups = group_folders(facts);
    for (const auto& [project, folders] : groups.projects) recognise(project, folders, facts, list);
    for (const auto* folder : groups.rest) {
        if (!facts.findings.is_part(*folder)) list.rows.push_back(row_of_rest(*folder, facts));
    }
    sort_installed(list.rows);
    return list;
}

void adopt_recognised(std::vector<TrackedAddon>& tracked, const std::vector<TrackedAddon>& recognised) {
    std::set<std::string> taken;
    for (const auto& addon : tracked) {
        for (const auto& folder : addon.folders) taken.insert(ascii_lower(folder));
    }
    for (auto addon : recognised) {
        std::erase_if(addon.folders,
            [&](const std::string& folder) { return !taken.insert(ascii_lower(folder)).second; });
        const auto known = std::find_if(tracked.begin(), tracked.end(), [&](const TrackedAddon& other) {
            return other.is(addon.provider, addon.externalId);
        });
        if (known != tracked.end()) {
            known->folders.insert(known->folders.end(), addon.folders.begin(), addon.folders.end());
        } else if (!addon.folders.empty()) {
            tracked.push_back(std::move(addon));
        }
    }
}

std::vector<InstalledAddon> scan_installed_addons(AppStore& store, Catalogues& catalogues,
    KnownFingerprints& fingerprints, const WowClient& client, bool checkRemote) {
    // Read before the folders, so that one that is removed meanwhile is not taken for an untracked one.
    const auto tracked = store.tracked_addons_for_client(client.addonsPath);
    const Findings findings(read_folders(store, client), tracked);
    const auto answers =
        checkRemote ? ask_catalogues(catalogues, fingerprints, client, findings) : CatalogueAnswers();
    const auto hasRollback = [&](Provider provider, const std::string& externalId) {
        return has_rollback_snapshot(store, client.addonsPath, provider, externalId);
    };
    auto list = list_installed({findings, answers, store.read_config(), client.flavor, hasRollback});
    const auto take_news = [&](std::vector<TrackedAddon>& addons) {
        adopt_recognised(addons, list.recognised);
        for (const auto& [before, now] : list.identified) std::ranges::replace(addons, before, now);
        keep_pictures(addons, list.rows);
    };
    auto afterwards = tracked;
    take_news(afterwards);
    if (afterwards == tracked) return std::move(list.rows);
    try {
        store.update_state([&](PersistedState& state) { take_news(client_list(state, client.addonsPath)); });
    } catch (const Failure&) {
        // They are shown all the same, and the next scan recognises them again.
    }
    return std::move(list.rows);
}

}  // namespace tallowick
