#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "toc.h"

namespace tallowick {

// Whether a folder says that it is no part of the main folder's project.
bool names_another_project(const TocInfo& folder, const TocInfo& main);

// Which of the folders that lie together are parts of one add-on. Hardly any says so: most only need the
// folder after which they are named, and only that one names the catalogues' numbers. The first line that
// fits decides:
//
//   it says of which one it is a part                           a part
//   a main folder lists it                                      a part
//   it has a number, or another version than what it needs      an add-on of its own
//   it needs the folder after which it is named                 a part
//   none of these                                               an add-on of its own
class AddonParts {
public:
    explicit AddonParts(const std::vector<TocInfo>& folders);  // which must stay where they are

    // The main folder of a part. Nothing for a folder that is part of none.
    const TocInfo* main_of(const TocInfo& folder) const;

    // The folder after which this one is named and that it needs, where that is gone.
    std::optional<std::string> missing_main_of(const TocInfo& folder) const;

    // Whether a part certainly came with its main folder. One without a version may hold the player's own
    // sounds, and one that says the same as another of them is a copy that the player made.
    bool came_along(const TocInfo& part) const;
    bool is_part(const TocInfo& folder) const { return main_of(folder) != nullptr && came_along(folder); }

private:
    struct Link {
        const TocInfo* main = nullptr;
        bool cameAlong = true;
    };
    Link link_of(const TocInfo& folder) const;
    const TocInfo* other_folder(const TocInfo& folder, std::string_view name) const;

    std::unordered_map<std::string, const TocInfo*> folders_;    // by lowered name
    std::unordered_map<std::string, const TocInfo*> projects_;   // by the lowered folders that they list
    std::unordered_map<std::string, const TocInfo*> originals_;  // by what they say of themselves
    std::unordered_map<const TocInfo*, Link> links_;
};

// The folder that speaks for an add-on: it names a catalogue's number, or the others need it. There must be
// one.
const TocInfo& main_folder(const std::vector<const TocInfo*>& folders, const AddonParts& parts);

}  // namespace tallowick
