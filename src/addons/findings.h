#pragma once

#include <unordered_map>
#include <vector>

#include "toc.h"
#include "tracked_addons.h"

namespace tallowick {

// Whether only CurseForge can tell which of its files the add-on is: it was recognised by its number alone,
// or the player put it there.
inline bool needs_file(const TrackedAddon& addon) {
    return addon.provider == Provider::curse_forge && !addon.installedFileId;
}

// What lies in a client's add-ons folder, joined with what the program keeps track of.
class Findings {
public:
    Findings(std::vector<TocInfo> folders, const std::vector<TrackedAddon>& tracked);
    Findings(const Findings&) = delete;  // its parts point at each other

    // The tracked add-ons that have at least one of their folders left.
    const std::vector<TrackedAddon>& tracked() const { return tracked_; }

    // The folders that belong to none of them, in their order.
    const std::vector<const TocInfo*>& unclaimed() const { return unclaimed_; }

    // Those of which nobody knows yet which file of a catalogue they came from.
    const std::vector<const TocInfo*>& unidentified() const { return unidentified_; }

    // Whether the folder says that it is a part of another one that is there.
    bool is_part(const TocInfo& folder) const;

    // These folders and, after them, all that say to be a part of one.
    std::vector<const TocInfo*> with_parts(std::vector<const TocInfo*> owners) const;

private:
    std::vector<TocInfo> folders_;  // by title
    std::vector<TrackedAddon> tracked_;
    std::vector<const TocInfo*> unclaimed_, unidentified_;
    // By the lowered name of each folder, those that say to be a part of it.
    std::unordered_map<std::string, std::vector<const TocInfo*>> parts_;
};

}  // namespace tallowick
