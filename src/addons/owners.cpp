#include "owners.h"

#include <algorithm>
#include <set>

#include "text.h"

namespace tallowick {
namespace {

// The tracked add-on that a folder belongs to, though its record does not say so: a file of the catalogue has
// it. What the folder says of itself does not tell: anybody can copy that.
const TrackedAddon* joined_addon(const TocInfo& folder, const ScanFacts& facts) {
    const auto* match = match_of(folder.folder, facts.answers);
    if (match == nullptr) return nullptr;
    if (const auto* named = named_addon(folder, facts)) return named;
    const auto* main = facts.findings.parts().main_of(folder);
    const auto* addon = main == nullptr ? nullptr : facts.findings.addon_with(*main);
    // The project of a part may be told while that of the main folder is not: the player has changed
    // something there.
    return main != nullptr && has_ignoring_case(match->folders, main->folder) ? addon : nullptr;
}

// Whether the project is there in other folders, and no file of it has such a one.
bool is_beside_project(
    const TocInfo& folder, std::uint32_t project, const Findings& findings, const CatalogueAnswers& answers) {
    const auto known = answers.foldersOf.find(project);
    if (known == answers.foldersOf.end() || known->second.contains(ascii_lower(folder.folder))) return false;
    return std::ranges::any_of(
        known->second, [&](const std::string& name) { return findings.folder(name) != nullptr; });
}

}  // namespace

const CatalogueAnswers::Match* match_of(const std::string& folder, const CatalogueAnswers& answers) {
    const auto found = answers.matches.find(ascii_lower(folder));
    return found == answers.matches.end() ? nullptr : &found->second;
}

std::optional<Identity> identity_of(const TocInfo& folder) {
    std::optional<Identity> first;
    for (const auto* catalogue : all_catalogues()) {
        auto id = catalogue->newest ? catalogue->identifier(folder) : std::nullopt;
        if (id && (!first || catalogue->rank < first->catalogue->rank)) first = {catalogue, *std::move(id)};
    }
    return first;
}

std::optional<std::uint32_t> project_of(const TocInfo& folder, const ScanFacts& facts) {
    const auto* preferred = catalogue_of(facts.config.preferredProvider);
    const auto* main = facts.findings.parts().main_of(folder);
    const auto& naming = main == nullptr || names_another_project(folder, *main) ? folder : *main;
    if (preferred != nullptr && preferred->newest && preferred->identifier(naming)) return std::nullopt;
    if (const auto* match = match_of(folder.folder, facts.answers)) return match->projectId;
    return folder.curseProjectId;
}

const TrackedAddon* named_addon(const TocInfo& folder, const ScanFacts& facts) {
    const auto project = project_of(folder, facts);
    if (project) return find_addon(facts.findings.tracked(), Provider::curse_forge, std::to_string(*project));
    const auto identity = identity_of(folder);
    return identity ? find_addon(facts.findings.tracked(), identity->catalogue->provider, identity->id)
                    : nullptr;
}

Folders folders_of_player(const Findings& findings, const CatalogueAnswers& answers) {
    std::set<std::pair<Provider, std::string>> taken;  // where nobody lists the folders
    for (const auto& addon : findings.tracked()) taken.emplace(addon.provider, addon.externalId);
    Folders own;
    for (const auto* folder : findings.unidentified()) {
        if (match_of(folder->folder, answers)) continue;
        const auto* main = findings.parts().main_of(*folder);
        const auto* file = main == nullptr ? nullptr : match_of(main->folder, answers);
        // The parts of a file that is known have a match, too.
        const bool isBesideFile = file != nullptr && file->isExact && !names_another_project(*folder, *main);
        if (!isBesideFile && findings.parts().is_part(*folder)) continue;
        const auto identity = folder->curseProjectId ? std::nullopt : identity_of(*folder);
        const bool isSecond = identity && !taken.emplace(identity->catalogue->provider, identity->id).second;
        const auto* naming = folder->curseProjectId || main == nullptr ? folder : main;
        const auto project = naming->curseProjectId.value_or(0);
        if (isBesideFile || isSecond || is_beside_project(*folder, project, findings, answers))
            own.push_back(folder);
    }
    return own;
}

Owners owners_of_untracked(const ScanFacts& facts) {
    Owners owners;
    for (const auto* folder : facts.findings.untracked()) {
        const auto project = project_of(*folder, facts);
        const auto* addon = joined_addon(*folder, facts);
        const bool isNew = project && named_addon(*folder, facts) == nullptr;
        (addon != nullptr ? owners.tracked[addon]
            : isNew       ? owners.projects[*project]
                          : owners.rest)
            .push_back(folder);
    }
    return owners;
}

const CatalogueAnswers::Match* file_of(
    const TrackedAddon& addon, const Findings& findings, const CatalogueAnswers& answers) {
    const auto exact_match = [&](const TocInfo* folder) {
        const auto* match = match_of(folder->folder, answers);
        const bool isIt =
            match != nullptr && match->isExact && std::to_string(match->projectId) == addon.externalId;
        return isIt ? match : nullptr;
    };
    const auto folders = findings.folders_called(addon.folders);
    const auto& main = main_folder(folders, findings.parts());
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

bool is_another_project(
    const TrackedAddon& addon, const Findings& findings, const CatalogueAnswers& answers) {
    if (!needs_file(addon) || file_of(addon, findings, answers) != nullptr) return false;
    return std::ranges::any_of(addon.folders, [&](const std::string& name) {
        const auto* folder = findings.folder(name);
        const auto* match = match_of(name, answers);
        return folder != nullptr && folder->curseProjectId && match != nullptr && match->isExact &&
               std::to_string(*folder->curseProjectId) == addon.externalId;
    });
}

void adopt_recognised(std::vector<TrackedAddon>& tracked, const std::vector<TrackedAddon>& recognised) {
    std::set<std::string> taken;
    for (const auto& addon : tracked) {
        for (const auto& folder : addon.folders) taken.insert(ascii_lower(folder));
    }
    for (auto addon : recognised) {
        std::erase_if(addon.folders,
            [&](const std::string& folder) { return !taken.insert(ascii_lower(folder)).second; });
        if (auto* known = find_addon(tracked, addon.provider, addon.externalId)) {
            known->folders.insert(known->folders.end(), addon.folders.begin(), addon.folders.end());
        } else if (!addon.folders.empty()) {
            tracked.push_back(std::move(addon));
        }
    }
}

}  // namespace tallowick
