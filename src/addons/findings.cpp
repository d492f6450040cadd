#include "findings.h"

#include <algorithm>

#include "curated_addons.h"
#include "text.h"
#include "version.h"

namespace tallowick {
namespace {

// If the name of the `.toc` file does not match the folder, the player has renamed or copied the folder. Its
// data then only belong to the original.
std::vector<TocInfo> without_put_aside(
    std::vector<TocInfo> folders, const std::vector<TrackedAddon>& tracked) {
    for (auto& folder : folders) {
        const auto has = [&](const TrackedAddon& addon) {
            return has_ignoring_case(addon.folders, folder.folder);
        };
        if (!folder.rightName || std::ranges::any_of(tracked, has)) continue;
        folder.curseProjectId.reset();
        folder.wowiId.reset();
        folder.partOf.reset();
        folder.group.reset();
        folder.needs.clear();
        folder.projectFolders.clear();
    }
    return folders;
}

}  // namespace

std::vector<std::string> names_of(const Folders& folders) {
    std::vector<std::string> names;
    for (const auto* folder : folders) names.push_back(folder->folder);
    return names;
}

std::string name_of(const TocInfo& main) {
    if (const auto known = curated_words_of_folder(main.folder)) return std::string(known->name);
    const std::string_view title = main.title;
    const auto end = std::min(title.rfind(' '), title.size());
    const bool hasVersion = strip_version_mark(title.substr(end)) == strip_version_mark(main.version);
    return std::string(hasVersion ? trim(title.substr(0, end)) : title);
}

TrackedAddon record_of(
    const Folders& folders, const AddonParts& parts, Provider provider, std::string externalId) {
    TrackedAddon addon{.provider = provider, .externalId = std::move(externalId)};
    const auto& main = *main_folder(folders, parts, addon);
    addon.name = name_of(main);
    addon.author = main.author;
    addon.installedVersion = addon.folderVersion = main.version;
    addon.folders = names_of(folders);
    addon.project = project_in(main);
    // The player's own folders are called after their main one, which may be missing.
    addon.mainFolder = provider == Provider::local ? addon.externalId : main.folder;
    return addon;
}

Findings::Findings(std::vector<TocInfo> folders, const std::vector<TrackedAddon>& tracked)
    : folders_(without_put_aside(std::move(folders), tracked)), parts_(folders_) {
    for (const auto& folder : folders_) byName_.emplace(ascii_lower(folder.folder), &folder);
    for (auto addon : tracked) {
        const bool isReplaced = is_replaced(addon, tracked);
        // What was put aside only comes back in the same version. Another one is from somewhere else.
        if (addon.isAway && isReplaced) continue;
        if (isReplaced) {
            addon.installedVersion = addon.folderVersion = folder(addon.mainFolder)->version;
            addon.installedFileId.reset();
        }
        addon.isAway = !is_there(addon);
        (addon.isAway ? away_ : tracked_).push_back(std::move(addon));
    }
    divide();
}

// If a part needs the missing main folder, the player did not put the add-on aside, and an update repairs it.
bool Findings::is_there(const TrackedAddon& addon) const {
    const auto own = folders_called(addon.folders);
    if (addon.mainFolder.empty()) return !own.empty();
    return folder(addon.mainFolder) || std::ranges::any_of(own, [&](const TocInfo* part) {
        return has_ignoring_case(part->needs, addon.mainFolder);
    });
}

const TocInfo& Findings::main_of(const TrackedAddon& addon) const {
    const auto* main = folder(addon.mainFolder);
    return main ? *main : *main_folder(folders_called(addon.folders), parts_, addon);
}

// Whether the main folder was replaced by hand or by another program.
bool Findings::is_replaced(const TrackedAddon& addon, const std::vector<TrackedAddon>& tracked) const {
    const auto* main = folder(addon.mainFolder);
    if (main == nullptr || main->version.empty() || main->version == addon.folderVersion) return false;
    // A later add-on may have the same folder, for example because its author has taken this one over.
    return std::ranges::none_of(tracked, [&](const TrackedAddon& other) {
        return other.change > addon.change && other.folderVersion == main->version &&
               has_ignoring_case(other.folders, main->folder);
    });
}

void Findings::divide() {
    // If several add-ons have a folder, it belongs to the one whose main folder it is.
    for (std::size_t i = 0; i != tracked_.size(); ++i) {
        if (const auto* main = folder(tracked_[i].mainFolder)) trackedAs_.emplace(main, i);
    }
    for (std::size_t i = 0; i != tracked_.size(); ++i) {
        const auto folders = folders_called(tracked_[i].folders);
        for (const auto* folder : folders) {
            trackedAs_.emplace(folder, i);
            if (!needs_file(tracked_[i])) identified_.insert(folder);
        }
    }
    for (const auto& folder : folders_) {
        if (!trackedAs_.contains(&folder)) untracked_.push_back(&folder);
        if (!is_identified(folder)) unidentified_.push_back(&folder);
    }
}

const TocInfo* Findings::folder(std::string_view name) const {
    const auto found = byName_.find(ascii_lower(name));
    return found == byName_.end() ? nullptr : found->second;
}

const TrackedAddon* Findings::addon_with(const TocInfo& folder) const {
    const auto found = trackedAs_.find(&folder);
    return found == trackedAs_.end() ? nullptr : &tracked_[found->second];
}

Folders Findings::folders_called(const std::vector<std::string>& names) const {
    Folders folders;
    for (const auto& name : names) {
        if (const auto* found = folder(name)) folders.push_back(found);
    }
    return folders;
}

bool Findings::is_missed(std::string_view name) const {
    return folder(name) == nullptr && std::ranges::any_of(folders_, [&](const TocInfo& other) {
        return has_ignoring_case(other.needs, name);
    });
}

bool Findings::is_broken(const Folders& folders, const std::vector<std::string>& all) const {
    const auto isMissed = [this](const std::string& name) { return is_missed(name); };
    return std::ranges::any_of(all, isMissed) || std::ranges::any_of(folders, [&](const TocInfo* part) {
        return std::ranges::any_of(part->projectFolders, isMissed);
    });
}

std::optional<std::string> Findings::fault_of(const TrackedAddon& addon) const {
    const auto& main = main_of(addon);
    if (main.rightName) return "Its folder must be called " + *main.rightName;
    for (const auto& name : main.needs) {
        const auto* needed = folder(name);
        const bool isThere = needed != nullptr && !needed->rightName;
        if (!isThere && !ascii_lower(name).starts_with("blizzard_")) return "Needs " + name;
    }
    return std::nullopt;
}

}  // namespace tallowick
