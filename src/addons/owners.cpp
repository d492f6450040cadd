#include "owners.h"

#include <algorithm>
#include <set>

#include "addon_names.h"
#include "curated_addons.h"
#include "store.h"
#include "text.h"

namespace tallowick {
namespace {

AddonId id_of(const TrackedAddon& addon) { return {addon.provider, addon.externalId}; }

// The CurseForge file from which a folder was installed.
const CatalogueAnswers::Match* match_of(const TocInfo& folder, const ScanFacts& facts) {
    const auto found = facts.answers.matches.find(ascii_lower(folder.folder));
    return found == facts.answers.matches.end() ? nullptr : &found->second;
}

const TocInfo* main_of(const TocInfo& folder, const ScanFacts& facts) {
    const auto* main = facts.findings.parts().main_of(folder);
    return main == nullptr || names_another_project(folder, *main) ? nullptr : main;
}

// The add-on to which a folder belongs: that of the file from which it came, or else the one whose number it
// contains. If there are several, the player's preferred catalogue comes first, unless it has nothing for
// this game, and then CurseForge.
std::optional<AddonId> id_of(const TocInfo& folder, const ScanFacts& facts) {
    const auto* match = match_of(folder, facts);
    const auto inFile = facts.findings.folders_called(match ? match->folders : std::vector<std::string>());
    std::map<int, AddonId> ids;  // sorted by rank
    for (const auto* catalogue : all_catalogues()) {
        const auto provider = catalogue->provider;
        const bool isOfCurseForge = provider == Provider::curse_forge;
        auto id = match && isOfCurseForge ? std::to_string(match->projectId) : catalogue->identifier(folder);
        for (const auto* other : inFile) {  // one folder decides for all of them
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

// Whether the files of the main folder or of the named project are known and none of them contains this
// folder. For parts from other versions, there may be no known file.
bool is_beside_files(const TocInfo& folder, const TocInfo* main, const ScanFacts& facts) {
    const auto* file = main ? match_of(*main, facts) : nullptr;
    if (file && file->isExact) return true;
    if (facts.findings.parts().is_part(folder)) return false;
    const auto& naming = folder.curseProjectId || !main ? folder : *main;
    const auto known = facts.answers.foldersOf.find(naming.curseProjectId.value_or(0));
    if (known == facts.answers.foldersOf.end() || known->second.contains(ascii_lower(folder.folder)))
        return false;
    return std::ranges::any_of(
        known->second, [&](const std::string& name) { return facts.findings.folder(name) != nullptr; });
}

// The main folder of a CurseForge file, if that has the add-on's name.
std::optional<std::string> main_folder_in(const CatalogueAnswers::Match& file, const ScanFacts& facts) {
    const auto mod = facts.answers.mods.find(file.projectId);
    if (mod == facts.answers.mods.end()) return std::nullopt;
    const auto& name = mod->second.name;
    const auto isCalledSo = [&](const std::string& folder) {
        const auto listed = curated_words_of_folder(folder);
        const auto key = addon_name_key(folder);
        return key == addon_name_key(name) || key == strip_flavor_suffix(name) ||
               (listed && strip_flavor_suffix(listed->name) == strip_flavor_suffix(name));
    };
    const auto main = std::ranges::find_if(file.folders, isCalledSo);
    return main == file.folders.end() ? std::nullopt : std::optional(*main);
}

// Whether the folder is only left over from an add-on: the main folder of its file is gone, and nothing that
// is left needs it.
bool is_left_over(const CatalogueAnswers::Match& file, const ScanFacts& facts) {
    const auto main = file.isExact ? main_folder_in(file, facts) : std::nullopt;
    return main && facts.findings.folder(*main) == nullptr && !facts.findings.is_missed(*main);
}

class OwnerTable {
public:
    explicit OwnerTable(const ScanFacts& facts) : facts_(facts) {
        for (const auto& addon : facts.findings.tracked()) {
            if (!has_copied_number(addon, facts)) records_.emplace(id_of(addon), &addon);
        }
        for (const auto* folder : facts.findings.unidentified()) {
            if (match_of(*folder, facts) || facts.findings.parts().is_part(*folder)) continue;
            if (const auto id = id_of(*folder, facts)) firsts_.try_emplace(*id, folder);
        }
    }

    // Checks the lines of the table in the header one after another.
    Owner owner_of(const TocInfo& folder) const {
        const auto* record = record_with(folder);
        const auto* file = match_of(folder, facts_);
        const auto* main = main_of(folder, facts_);
        const auto id = id_of(folder, facts_);
        const Owner recorded = record ? Owner{id_of(*record)} : Owner();

        if (record && facts_.findings.is_identified(folder)) return recorded;
        if (folder.rightName) return record ? recorded : players(folder);
        if (file && is_left_over(*file, facts_)) return players_as_told(folder);
        if (file) return {id_of_file(record ? recorded.id : *id, *file)};
        if (!record && id && is_awaited(folder, *id)) return {*id};
        if (is_beside_files(folder, main, facts_)) return players_as_told(folder);
        if (main) return record ? recorded : owner_of_part(folder, *main);
        if (!record && id && is_first(folder, *id)) return {*id};
        return owner_of_rest(folder, id, record);
    }

private:
    const TrackedAddon* record_with(const TocInfo& folder) const {
        const auto* addon = facts_.findings.addon_with(folder);
        return addon && records_.contains(id_of(*addon)) ? addon : nullptr;
    }

    Owner players(const TocInfo& folder) const {
        const auto main = facts_.findings.parts().missing_main_of(folder);
        return {{Provider::local, main.value_or(folder.folder)}};
    }
    static Owner players_as_told(const TocInfo& folder) {
        return {.id = {Provider::local, folder.folder}, .isTold = true};
    }

    // If several folders contain the same number, only the first one belongs to the add-on. For a CurseForge
    // number, that is not certain until the catalogue was asked.
    Owner owner_of_rest(
        const TocInfo& folder, const std::optional<AddonId>& id, const TrackedAddon* record) const {
        const bool isSecond = id && !is_first(folder, *id);
        if (isSecond && id->provider != Provider::curse_forge) return players_as_told(folder);
        if (record) return {id_of(*record)};
        if (isSecond && !records_.contains(*id)) return {*id, Owner::likely};
        return players(folder);
    }

    // A part of an add-on may contain the add-on's number without being a copy.
    bool is_first(const TocInfo& folder, const AddonId& id) const {
        return !records_.contains(id) &&
               (facts_.findings.parts().is_part(folder) || firsts_.at(id) == &folder);
    }

    // The add-on may be tracked from another catalogue. That one keeps it, even if a folder that came in a
    // .zip was recognised by its number before its file was known. The record of another project keeps its
    // folders, too, although a file of this one has replaced them.
    AddonId id_of_file(const AddonId& id, const CatalogueAnswers::Match& file) const {
        const auto project = std::to_string(file.projectId);
        const auto inFile = facts_.findings.folders_called(file.folders);
        const bool isOfAnother = records_.contains(id) && id != AddonId{Provider::curse_forge, project};
        if (inFile.empty() || isOfAnother) return id;
        const auto* main =
            main_folder(inFile, facts_.findings.parts(), {.provider = id.provider, .externalId = id.id});
        const TrackedAddon found{.provider = Provider::curse_forge,
            .externalId = project,
            .folders = file.folders,
            .mainFolder = main->folder};
        const auto other = std::ranges::find_if(records_,
            [&](const auto& record) { return record.first != id && is_same_addon(*record.second, found); });
        return other == records_.end() ? id : other->first;
    }

    bool is_awaited(const TocInfo& folder, const AddonId& id) const {
        const auto& parts = facts_.findings.parts();
        const auto record = records_.find(id);
        if (record == records_.end()) return false;
        return std::ranges::any_of(facts_.findings.folders_called(record->second->folders),
            [&](const TocInfo* part) { return parts.main_of(*part) == &folder && parts.came_along(*part); });
    }

    // If a record has the main folder, it only gets new parts that a CurseForge file lists. Nothing else
    // proves to which add-on a part belongs.
    Owner owner_of_part(const TocInfo& folder, const TocInfo& main) const {
        auto owner = owner_of(main);
        const auto record = records_.find(owner.id);
        const bool isMainKnown =
            record != records_.end() && has_ignoring_case(record->second->folders, main.folder);
        if (!facts_.findings.parts().came_along(folder) || isMainKnown) owner.certainty = Owner::open;
        return owner;
    }

    const ScanFacts& facts_;
    std::map<AddonId, const TrackedAddon*> records_;
    std::map<AddonId, const TocInfo*> firsts_;  // folders that name an add-on
};

}  // namespace

Owners owners_of(const ScanFacts& facts) {
    const OwnerTable table(facts);
    Owners owners;
    for (const auto* folder : facts.findings.unidentified()) {
        auto owner = table.owner_of(*folder);
        // What an add-on has left behind is not offered as that add-on, which the player has put aside.
        const auto* away = find_addon(facts.findings.away(), owner.id.provider, owner.id.id);
        if (away) owner = {{Provider::local, away->mainFolder}};
        const auto* record = facts.findings.addon_with(*folder);
        if (record && id_of(*record) == owner.id) continue;
        if (record) owners.taken.push_back(folder);
        if (owner.certainty == Owner::open) continue;
        auto& found = owners.found[owner.id];
        found.all.push_back(folder);
        if (owner.certainty == Owner::certain) found.certain.push_back(folder);
        found.isTold |= owner.isTold;
    }
    for (auto& [id, found] : owners.found) {
        const auto* main =
            main_folder(found.all, facts.findings.parts(), {.provider = id.provider, .externalId = id.id});
        // The folder that named the number first may belong to another add-on. Then this one has the others.
        if (found.certain.empty()) found.certain = {main};
        for (auto* folders : {&found.all, &found.certain})
            std::ranges::stable_partition(*folders, [&](const TocInfo* folder) { return folder == main; });
    }
    return owners;
}

bool has_copied_number(const TrackedAddon& addon, const ScanFacts& facts) {
    if (!needs_file(addon) || file_of(addon, facts) != nullptr) return false;
    return std::ranges::any_of(facts.findings.folders_called(addon.folders), [&](const TocInfo* folder) {
        const auto* match = match_of(*folder, facts);
        return std::to_string(folder->curseProjectId.value_or(0)) == addon.externalId && match &&
               match->isExact && std::to_string(match->projectId) != addon.externalId;
    });
}

const CatalogueAnswers::Match* file_of(const TrackedAddon& addon, const ScanFacts& facts) {
    const auto exact_match = [&](const TocInfo* folder) {
        const auto* match = match_of(*folder, facts);
        const bool isIt = match != nullptr && match->isExact &&
                          addon.is(Provider::curse_forge, std::to_string(match->projectId));
        return isIt ? match : nullptr;
    };
    const auto folders = facts.findings.folders_called(addon.folders);
    const auto& main = facts.findings.main_of(addon);
    const bool isMainKnown = exact_match(&main) != nullptr;
    const CatalogueAnswers::Match* file = nullptr;
    for (const auto* folder : folders) {
        const auto* match = exact_match(folder);
        // The version of the main folder may be too old for the catalogue, or the player has changed it.
        if (match == nullptr || (!isMainKnown && folder->version != main.version)) continue;
        if (file == nullptr || match->fileId < file->fileId) file = match;
    }
    return file;
}

void adopt_recognised(std::vector<TrackedAddon>& tracked, const std::vector<TrackedAddon>& recognised,
    const std::vector<TrackedAddon>& keeping) {
    for (auto addon : recognised) {
        for (const auto& other : keeping) addon.folders = without(std::move(addon.folders), other.folders);
        if (auto* known = find_addon(tracked, addon.provider, addon.externalId)) {
            auto more = without(std::move(addon.folders), known->folders);
            std::ranges::move(more, std::back_inserter(known->folders));
        } else if (!addon.folders.empty()) {
            tracked.push_back(std::move(addon));
        }
    }
}

}  // namespace tallowick
