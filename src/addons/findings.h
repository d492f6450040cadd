#pragma once

#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "addon_parts.h"
#include "tracked_addons.h"

namespace tallowick {

using Folders = std::vector<const TocInfo*>;

std::vector<std::string> names_of(const Folders& folders);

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

    // The tracked add-ons that are there or have a folder of their own left, as their folders are now.
    const std::vector<TrackedAddon>& tracked() const { return tracked_; }

    // The folders that belong to none of them, in their order.
    const Folders& untracked() const { return untracked_; }

    // Those of which nobody knows yet which file of a catalogue they came from.
    const Folders& unidentified() const { return unidentified_; }
    bool is_identified(const TocInfo& folder) const { return identified_.contains(&folder); }

    const AddonParts& parts() const { return parts_; }
    const TocInfo* folder(std::string_view name) const;
    const TrackedAddon* addon_with(const TocInfo& folder) const;
    Folders folders_called(const std::vector<std::string>& names) const;  // those that are there

    // Whether one of these folders needs another one that came with it and is gone: the game loads neither.
    // `all` are those that the add-on had.
    bool is_broken(const Folders& folders, const std::vector<std::string>& all) const;

    // Why the game does not load an add-on with these folders, in a few words.
    std::optional<std::string> fault_of(const Folders& folders) const;

private:
    void notice_replaced();
    Folders rivals(const Folders& folders, const TrackedAddon& addon) const;
    void divide();

    std::vector<TocInfo> folders_;  // by title
    std::unordered_map<std::string, const TocInfo*> byName_;
    AddonParts parts_;
    std::vector<TrackedAddon> tracked_;
    std::unordered_map<const TocInfo*, std::size_t> trackedAs_;  // which of the tracked ones has it
    std::unordered_set<const TocInfo*> identified_;
    Folders untracked_, unidentified_;
};

// A record of an add-on that is known by its folders alone.
TrackedAddon record_of(
    const Folders& folders, const AddonParts& parts, Provider provider, std::string externalId);

}  // namespace tallowick
