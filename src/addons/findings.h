#pragma once

#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "addon_parts.h"
#include "tracked_addons.h"

namespace tallowick {

using Folders = std::vector<const TocInfo*>;

std::vector<std::string> names_of(const Folders& folders);

// Whether only CurseForge can tell which file the add-on comes from: it was recognised by its number alone,
// or the player unpacked it.
inline bool needs_file(const TrackedAddon& addon) {
    return addon.provider == Provider::curse_forge && !addon.installedFileId;
}

// The content of a client's add-ons folder, together with the program's records.
class Findings {
public:
    Findings(std::vector<TocInfo> folders, const std::vector<TrackedAddon>& tracked);
    // Must not be copied, because its parts contain pointers to each other.
    Findings(const Findings&) = delete;

    // The tracked add-ons that are there.
    const std::vector<TrackedAddon>& tracked() const { return tracked_; }

    // Those that the player has put aside: their main folders are missing. What is left of them belongs to
    // nobody until they are back.
    const std::vector<TrackedAddon>& away() const { return away_; }

    // The folders that belong to no tracked add-on, in their order.
    const Folders& untracked() const { return untracked_; }

    // The folders for which no catalogue's file is known yet.
    const Folders& unidentified() const { return unidentified_; }
    bool is_identified(const TocInfo& folder) const { return identified_.contains(&folder); }

    const AddonParts& parts() const { return parts_; }
    const TocInfo* folder(std::string_view name) const;
    const TocInfo& main_of(const TrackedAddon& addon) const;
    const TrackedAddon* addon_with(const TocInfo& folder) const;
    Folders folders_called(const std::vector<std::string>& names) const;  // the folders that still exist

    // Whether this folder is missing, although another one needs it. Then the game does not load that one.
    bool is_missed(std::string_view name) const;

    // Whether an add-on has lost a folder that is missed. `folders` are those that it still has, `all` those
    // that it had.
    bool is_broken(const Folders& folders, const std::vector<std::string>& all) const;

    // A short text that says why the game does not load this add-on.
    std::optional<std::string> fault_of(const TrackedAddon& addon) const;

private:
    bool is_there(const TrackedAddon& addon) const;
    bool is_replaced(const TrackedAddon& addon, const std::vector<TrackedAddon>& tracked) const;
    void divide();

    std::vector<TocInfo> folders_;  // sorted by title
    std::unordered_map<std::string, const TocInfo*> byName_;
    AddonParts parts_;
    std::vector<TrackedAddon> tracked_, away_;
    // The index of the tracked add-on that has the folder.
    std::unordered_map<const TocInfo*, std::size_t> trackedAs_;
    std::unordered_set<const TocInfo*> identified_;
    Folders untracked_, unidentified_;
};

// The name for players if no catalogue has told one. Some titles only make sense in the game's own list, such
// as "<DBM Core> Main Core". Others end with the version, which would be wrong after the next update.
std::string name_of(const TocInfo& main);

// A record for an add-on that is only known by its folders.
TrackedAddon record_of(
    const Folders& folders, const AddonParts& parts, Provider provider, std::string externalId);

}  // namespace tallowick
