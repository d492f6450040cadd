#include "addon_parts.h"

#include <algorithm>

#include "store.h"
#include "text.h"

namespace tallowick {
namespace {

bool names_a_project(const TocInfo& folder) {
    return folder.curseProjectId || folder.wowiId || !folder.projectFolders.empty();
}

// What a copy has in common with its original, whatever it is called.
std::string words_of(const TocInfo& folder) {
    return join({folder.title, folder.notes, join(folder.needs, ",")}, "\n");
}

}  // namespace

bool names_another_project(const TocInfo& folder, const TocInfo& whole) {
    return !folder.projectFolders.empty() ||
           (folder.curseProjectId && folder.curseProjectId != whole.curseProjectId) ||
           (folder.wowiId && folder.wowiId != whole.wowiId);
}

AddonParts::AddonParts(const std::vector<TocInfo>& folders) {
    for (const auto& folder : folders) {
        folders_.emplace(ascii_lower(folder.folder), &folder);
        auto& original = originals_.try_emplace(words_of(folder), &folder).first->second;
        if (folder.folder.size() < original->folder.size()) original = &folder;
        for (const auto& name : folder.projectFolders) projects_.emplace(ascii_lower(name), &folder);
    }
    for (const auto& folder : folders) {
        auto link = link_of(folder);
        link.cameAlong &= originals_.at(words_of(folder)) == &folder;
        // Two that name each other would both have no whole.
        const bool isCircle = link.whole != nullptr && whole_of(*link.whole) == &folder;
        if (link.whole != nullptr && !isCircle) links_.emplace(&folder, link);
    }
    for (const auto& folder : folders) {
        if (const auto* whole = whole_of(folder)) parts_[whole].push_back(&folder);
    }
}

const std::vector<const TocInfo*>& AddonParts::parts_of(const TocInfo& whole) const {
    static const std::vector<const TocInfo*> none;
    const auto found = parts_.find(&whole);
    return found == parts_.end() ? none : found->second;
}

const TocInfo* AddonParts::other_folder(const TocInfo& folder, std::string_view name) const {
    const auto found = folders_.find(ascii_lower(name));
    const bool isOther = found != folders_.end() && found->second->folder != folder.folder;
    return isOther ? found->second : nullptr;
}

AddonParts::Link AddonParts::link_of(const TocInfo& folder) const {
    if (const auto* whole = folder.partOf ? other_folder(folder, *folder.partOf) : nullptr) return {whole};
    const auto project = projects_.find(ascii_lower(folder.folder));
    if (project != projects_.end() && project->second->folder != folder.folder) return {project->second};

    auto names = folder.needs;
    if (folder.group) names.push_back(*folder.group);
    for (const auto& name : names) {
        const auto* whole = other_folder(folder, name);
        if (whole == nullptr || !is_named_after(folder.folder, whole->folder)) continue;
        // What has a number or a version of its own is an add-on of its own that extends the other.
        const bool isSameVersion = folder.version == whole->version;
        if (names_another_project(folder, *whole) || !(isSameVersion || folder.version.empty())) continue;
        return {whole, isSameVersion && !folder.version.empty()};
    }
    return {};
}

const TocInfo* AddonParts::whole_of(const TocInfo& folder) const {
    const TocInfo* whole = nullptr;
    for (auto link = links_.find(&folder); link != links_.end(); link = links_.find(whole))
        whole = link->second.whole;
    return whole;
}

bool AddonParts::came_along(const TocInfo& part) const {
    for (auto link = links_.find(&part); link != links_.end(); link = links_.find(link->second.whole)) {
        if (!link->second.cameAlong) return false;
    }
    return true;
}

const TocInfo& main_folder(const std::vector<const TocInfo*>& folders, const AddonParts& parts) {
    const auto rank = [&](const TocInfo* folder) {
        return 2 * int(names_a_project(*folder)) + int(parts.whole_of(*folder) == nullptr);
    };
    return **std::ranges::max_element(folders, {}, rank);  // the first of equals
}

}  // namespace tallowick
