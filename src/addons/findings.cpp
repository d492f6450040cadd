#include "findings.h"

#include <algorithm>
#include <unordered_set>

#include "text.h"

namespace tallowick {

Findings::Findings(std::vector<TocInfo> folders, const std::vector<TrackedAddon>& tracked)
    : folders_(std::move(folders)) {
    for (const auto& folder : folders_) parts_[ascii_lower(folder.folder)];
    std::unordered_set<std::string> claimed, identified;
    for (const auto& addon : tracked) {
        const auto isThere = [&](const std::string& name) { return parts_.contains(ascii_lower(name)); };
        if (std::none_of(addon.folders.begin(), addon.folders.end(), isThere)) continue;
        for (const auto& name : addon.folders) {
            claimed.insert(ascii_lower(name));
            if (!needs_file(addon)) identified.insert(ascii_lower(name));
        }
        tracked_.push_back(addon);
    }
    for (const auto& folder : folders_) {
        const auto name = ascii_lower(folder.folder);
        if (!claimed.contains(name)) unclaimed_.push_back(&folder);
        if (!identified.contains(name)) unidentified_.push_back(&folder);
        if (is_part(folder)) parts_[ascii_lower(*folder.partOf)].push_back(&folder);
    }
}

bool Findings::is_part(const TocInfo& folder) const {
    return folder.partOf && !equal_ignoring_case(*folder.partOf, folder.folder) &&
           parts_.contains(ascii_lower(*folder.partOf));
}

std::vector<const TocInfo*> Findings::with_parts(std::vector<const TocInfo*> owners) const {
    std::vector<const TocInfo*> parts;
    for (const auto* owner : owners) {
        const auto& own = parts_.at(ascii_lower(owner->folder));
        parts.insert(parts.end(), own.begin(), own.end());
    }
    std::sort(parts.begin(), parts.end());  // as they stand in the list of all folders
    for (const auto* part : parts) {
        if (std::find(owners.begin(), owners.end(), part) == owners.end()) owners.push_back(part);
    }
    return owners;
}

}  // namespace tallowick
