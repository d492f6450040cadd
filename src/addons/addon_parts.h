#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "toc.h"
#include "tracked_addons.h"

namespace tallowick {

// Whether a folder's `.toc` file says that it does not belong to the main folder's project.
bool names_another_project(const TocInfo& folder, const TocInfo& main);

// The number at CurseForge in an add-on's main folder; empty if it has none.
std::string project_in(const TocInfo& main);

// Decides which folders are parts of the same add-on. Hardly any folder says that itself. Most parts only
// need the folder after which they are named, and only that one has the catalogues' numbers. The first
// matching line decides:
//
//   it says of which folder it is a part                  a part
//   a main folder lists it                                a part
//   it has a number, or another version than that folder  a separate add-on
//   it needs the folder after which it is named           a part
//   none of these                                         a separate add-on
class AddonParts {
public:
    // The caller must keep them in memory at the same place.
    explicit AddonParts(const std::vector<TocInfo>& folders);

    // The main folder of a part. Nothing if the folder is not a part of another one.
    const TocInfo* main_of(const TocInfo& folder) const;

    // If this folder is named after another one and needs it, but that one is missing: the name of the
    // missing folder.
    std::optional<std::string> missing_main_of(const TocInfo& folder) const;

    // Whether a part certainly came with its main folder. If it has no version, it may contain the player's
    // own sounds. If it has the same data as another part, it is a copy that the player made.
    bool came_along(const TocInfo& part) const;
    bool is_part(const TocInfo& folder) const { return main_of(folder) != nullptr && came_along(folder); }

private:
    struct Link {
        const TocInfo* main = nullptr;
        bool cameAlong = true;
    };
    Link link_of(const TocInfo& folder) const;
    const TocInfo* other_folder(const TocInfo& folder, std::string_view name) const;

    std::unordered_map<std::string, const TocInfo*> folders_;  // the keys are names in lower case
    // By the names, in lower case, of the folders that they list.
    std::unordered_map<std::string, const TocInfo*> projects_;
    std::unordered_map<std::string, const TocInfo*> originals_;  // by the data in their `.toc` files
    std::unordered_map<const TocInfo*, Link> links_;
};

// The main folder of an add-on: the one that makes it this add-on and not another one with the same parts. It
// has the add-on's number or name, or the others are its parts or come along with it. `addon` is what its
// catalogue tells of it, if that is known. `folders` must not be empty.
const TocInfo* main_folder(
    const std::vector<const TocInfo*>& folders, const AddonParts& parts, const TrackedAddon& addon = {});

// Of the folders that came in one archive, those that are add-ons of their own: the main one does not need
// them, and they name another project, have another version, or are no parts.
std::vector<std::string> addons_beside(const TocInfo& main, const std::vector<TocInfo>& folders);

// These, and also the add-ons that the main one needs: an earlier version may need them just as much, so they
// stay when this one is rolled back.
std::vector<std::string> addons_outlasting(const TocInfo& main, const std::vector<TocInfo>& folders);

}  // namespace tallowick
