#include "owners.h"

#include <algorithm>
#include <set>

#include "text.h"

namespace tallowick {
namespace {

// The file of CurseForge that a folder was installed from.
const CatalogueAnswers::Match* match_of(const TocInfo& folder, const ScanFacts& facts) {
    const auto found = facts.answers.matches.find(ascii_lower(folder.folder));
    return found == facts.answers.matches.end() ? nullptr : &found->second;
}

const TocInfo* main_of(const TocInfo& folder, const ScanFacts& facts) {
    const auto* main = facts.findings.parts().main_of(folder);
    return main == nullptr || names_another_project(folder, *main) ? nullptr : main;
}

// What its file is of, or which add-on it names itself. The catalogue that the player prefers comes first,
// unless it has nothing for this game, then CurseForge.
std::optional<AddonId> id_of(const TocInfo& folder, const ScanFacts& facts) {
    const auto* match = match_of(folder, facts);
    const auto inFile = facts.findings.folders_called(match ? match->folders : std::vector<std::string>());
    std::map<int, AddonId> ids;  // by rank
    for (const auto* catalogue : all_catalogues()) {
        const auto provider = catalogue->provider;
        const bool isOfCurseForge = provider == Provider::curse_forge;
        auto id = match && isOfCurseForge ? std::to_string(match->projectId) : catalogue->identifier(folder);
        for (const auto* other : inFile) {  // one of them says it for all
            const auto* same = match_of(*other, facts);
            if (!id && same && same->projectId == match->projectId) id = catalogue->identifier(*other);
        }
        if (!id) continue;
        const auto release = facts.answers.newest.find({provider, *id});
        const bool isForGame = release == facts.answers.newest.end() || release->second.notice.empty();
        const bool isPreferred = provider == facts.config.preferredProvider && catalogue->newest && isForGame;
        ids.emplace(isPreferred ? -2 : isOfCurseForge ? -1 : catalogue->rank, AddonId{provider, *id});
    }
    return ids.empty() ? std::nullopt : std::optional(ids.begin()->second);
}

// Whether the project is there in other folders, and no file of it has such a one.
bool is_beside_project(const TocInfo& folder, std::uint32_t project, const ScanFacts& facts) {
    const auto known = facts.answers.foldersOf.find(project);
    if (known == facts.answers.foldersOf.end() || known->second.contains(ascii_lower(folder.folder)))
        return false;
    return std::ranges::any_of(
        known->second, [&](const std::string& name) { return facts.findings.folder(name) != nullptr; });
}

}  // namespace

Owners owners_of_rest(const ScanFacts& facts) {
    const auto& findings = facts.findings;
    const auto& parts = findings.parts();
    Owners owners;
    for (const auto* folder : findings.untracked()) {
        const auto* match = match_of(*folder, facts);
        const auto* main = main_of(*folder, facts);
        const bool isWithMain = match == nullptr && main != nullptr;
        if (isWithMain && (!parts.came_along(*folder) || findings.addon_with(*main) != nullptr)) continue;
        const auto& naming = isWithMain ? *main : *folder;
        const auto id = id_of(naming, facts);
        const auto* addon = id ? find_addon(findings.tracked(), id->provider, id->id) : nullptr;
        // The project of a part may be told while that of the main folder is not: the player has changed
        // something there.
        if (addon == nullptr && match != nullptr && main != nullptr &&
            has_ignoring_case(match->folders, main->folder))
            addon = findings.addon_with(*main);
        // Only its file tells that a folder is a tracked add-on's, or that parts wait for it: anybody can
        // copy what it says of itself.
        const auto isWaiting = [&](const TocInfo* part) {
            return parts.main_of(*part) == folder && parts.came_along(*part);
        };
        if (addon != nullptr &&
            (match != nullptr || std::ranges::any_of(findings.folders_called(addon->folders), isWaiting))) {
            owners.tracked[addon].push_back(folder);
        } else {
            const AddonId local{Provider::local, parts.missing_main_of(naming).value_or(naming.folder)};
            owners.untracked[id && addon == nullptr ? *id : local].push_back(folder);
        }
    }
    for (auto& [id, folders] : owners.untracked) {
        const auto& main = main_folder(folders, parts);
        std::ranges::stable_partition(folders, [&](const TocInfo* folder) { return folder == &main; });
    }
    return owners;
}

Folders certain_folders(Folders folders, const ScanFacts& facts) {
    const auto* main = folders.empty() ? nullptr : folders.front();
    std::erase_if(folders, [&](const TocInfo* folder) {
        return folder != main && match_of(*folder, facts) == nullptr &&
               !facts.findings.parts().is_part(*folder);
    });
    return folders;
}

Folders folders_of_player(const ScanFacts& facts) {
    const auto& findings = facts.findings;
    std::set<AddonId> taken;  // where nobody lists the folders
    for (const auto& addon : findings.tracked()) taken.insert({addon.provider, addon.externalId});
    Folders own;
    for (const auto* folder : findings.unidentified()) {
        if (match_of(*folder, facts) != nullptr) continue;
        const auto* main = main_of(*folder, facts);
        const auto* file = main == nullptr ? nullptr : match_of(*main, facts);
        const bool isBesideFile = file != nullptr && file->isExact;  // its parts have a match, too
        if (!isBesideFile && findings.parts().is_part(*folder)) continue;
        const auto id = id_of(*folder, facts);
        const bool isSecond = id && id->provider != Provider::curse_forge && !taken.insert(*id).second;
        const auto* naming = folder->curseProjectId || main == nullptr ? folder : main;
        if (isBesideFile || isSecond || is_beside_project(*folder, naming->curseProjectId.value_or(0), facts))
            own.push_back(folder);
    }
    return own;
}

const CatalogueAnswers::Match* file_of(const TrackedAddon& addon, const ScanFacts& facts) {
    const auto exact_match = [&](const TocInfo* folder) {
        const auto* match = match_of(*folder, facts);
        const bool isIt = match != nullptr && match->isExact &&
                          addon.is(Provider::curse_forge, std::to_string(match->projectId));
        return isIt ? match : nullptr;
    };
    const auto folders = facts.findings.folders_called(addon.folders);
    const auto& main = main_folder(folders, facts.findings.parts());
    const bool isMainKnown = exact_match(&main) != nullptr;
    const CatalogueAnswers::Match* file = nullptr;
    for (const auto* folder : folders) {
        const auto* match = exact_match(folder);
        // The main folder may be older than all that is known, or changed by the player.
        if (match == nullptr || (!isMainKnown && folder->version != main.version)) continue;
        if (file == nullptr || match->fileId < file->fileId) file = match;
    }
    return file;
}

std::optional<std::uint32_t> right_project(const TrackedAddon& addon, const ScanFacts& facts) {
    if (!needs_file(addon) || file_of(addon, facts) != nullptr) return std::nullopt;
    for (const auto* folder : facts.findings.folders_called(addon.folders)) {
        const auto* match = match_of(*folder, facts);
        const bool isCopied = std::to_string(folder->curseProjectId.value_or(0)) == addon.externalId;
        if (isCopied && match != nullptr && match->isExact) return match->projectId;
    }
    return std::nullopt;
}

void adopt_recognised(std::vector<TrackedAddon>& tracked, const std::vector<TrackedAddon>& recognised) {
    for (auto addon : recognised) {
        for (const auto& other : tracked) addon.folders = without(std::move(addon.folders), other.folders);
        if (auto* known = find_addon(tracked, addon.provider, addon.externalId)) {
            known->folders.insert(known->folders.end(), addon.folders.begin(), addon.folders.end());
        } else if (!addon.folders.empty()) {
            tracked.push_back(std::move(addon));
        }
    }
}

}  // namespace tallowick
