#include "findings.h"

#include <algorithm>

#include "text.h"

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

TrackedAddon record_of(
    const Folders& folders, const AddonParts& parts, Provider provider, std::string externalId) {
    const auto& main = main_folder(folders, parts);
    return {.provider = provider,
        .externalId = std::move(externalId),
        .name = main.title,
        .author = main.author,
        .installedVersion = main.version,
        .folders = names_of(folders),
        .folderVersion = main.version};
}

Findings::Findings(std::vector<TocInfo> folders, const std::vector<TrackedAddon>& tracked)
    : folders_(without_put_aside(std::move(folders), tracked)), parts_(folders_) {
    for (const auto& folder : folders_) byName_.emplace(ascii_lower(folder.folder), &folder);
    for (const auto& addon : tracked) {
        auto own = names_of(folders_called(addon.folders));
        // If the player has renamed an add-on's folder, the only folders that are left may be those that it
        // shares with another add-on.
        for (const auto& other : tracked) {
            if (&other != &addon && own.size() < addon.folders.size()) own = without(own, other.folders);
        }
        if (!own.empty()) tracked_.push_back(addon);
    }
    notice_replaced();
    divide();
}

// The folders were replaced by hand or by another program. Older records do not have the version of the
// folders and get it now.
void Findings::notice_replaced() {
    for (auto& addon : tracked_) {
        const auto own = folders_called(addon.folders);
        const auto& main = main_folder(own, parts_);
        const auto& version = main.version;
        if (version.empty() || version == addon.folderVersion) continue;
        // A later add-on may have the same folder, for example because its author has taken this one over.
        const auto hasBrought = [&](const TrackedAddon& other) {
            return other.change > addon.change && other.folderVersion == version &&
                   has_ignoring_case(other.folders, main.folder);
        };
        if (std::ranges::any_of(tracked_, hasBrought)) continue;
        if (!addon.folderVersion.empty()) {
            addon.installedVersion = version;
            addon.installedFileId.reset();
        }
        addon.folderVersion = version;
    }
}

// In older versions, a record has every folder that names the project. Only CurseForge can tell which of them
// really belong to it.
Folders Findings::rivals(const Folders& folders, const TrackedAddon& addon) const {
    if (addon.provider != Provider::curse_forge) return {};
    Folders naming;
    std::ranges::copy_if(folders, std::back_inserter(naming), [&](const TocInfo* folder) {
        return !parts_.is_part(*folder) &&
               std::to_string(folder->curseProjectId.value_or(0)) == addon.externalId;
    });
    return naming.size() > 1 ? naming : Folders();
}

void Findings::divide() {
    for (std::size_t i = 0; i != tracked_.size(); ++i) {
        const auto folders = folders_called(tracked_[i].folders);
        const auto doubtful = needs_file(tracked_[i]) ? folders : rivals(folders, tracked_[i]);
        for (const auto* folder : folders) {
            trackedAs_.emplace(folder, i);
            if (std::ranges::find(doubtful, folder) == doubtful.end()) identified_.insert(folder);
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

std::optional<std::string> Findings::fault_of(const Folders& folders) const {
    const auto& main = main_folder(folders, parts_);
    if (main.rightName) return "Its folder must be called " + *main.rightName;
    for (const auto& name : main.needs) {
        const auto* needed = folder(name);
        const bool isThere = needed != nullptr && !needed->rightName;
        if (!isThere && !ascii_lower(name).starts_with("blizzard_")) return "Needs " + name;
    }
    return std::nullopt;
}

}  // namespace tallowick
