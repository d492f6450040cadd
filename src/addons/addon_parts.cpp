/*
 * Works out from `.toc` data alone which folders make up one add-on. `AddonParts` links each part
 * to the folder above it, and following the links leads to the main folder. `main_folder` uses
 * these links to rank candidates, while `addons_beside` starts from a known main folder and
 * gathers what belongs to it. `addons_outlasting` builds on that result. Links and results point
 * into the caller's list, so it must stay in place.
 */
#include "addon_parts.h"

#include <algorithm>
#include <tuple>

#include "addon_names.h"
#include "catalogue.h"
#include "store.h"
#include "text.h"
#include "version.h"

namespace tallowick {
namespace {

bool names_a_project(const TocInfo& folder) {
    return folder.curseProjectId || folder.wowiId || !folder.projectFolders.empty();
}

// The data that a copied folder has in common with its original, whatever its name is.
std::string words_of(const TocInfo& folder) {
    return join({folder.title, folder.notes, join(folder.needs, ",")}, "\n");
}

// The folder whose whole name this one's begins with, as "LittleWigs_Legion" does with "LittleWigs".
const TocInfo* bearer_of_name(const TocInfo& folder, const std::vector<TocInfo>& folders) {
    const TocInfo* bearer = nullptr;
    for (const auto& other : folders) {
        // The limit keeps `substr` in range when the other name is longer. The rest is then empty,
        // as it is for the folder itself, and neither counts. For "LittleWigs_Legion" and
        // "LittleWigs" the rest is "_Legion", which begins with a separator.
        const auto rest =
            std::string_view(folder.folder).substr(std::min(folder.folder.size(), other.folder.size()));
        const bool isIts = rest.find_first_of("-_") == 0 &&
                           equal_ignoring_case(folder.folder.substr(0, other.folder.size()), other.folder);
        // The longest name wins: "A_B_C" goes to "A_B" rather than to "A".
        if (isIts && (bearer == nullptr || other.folder.size() > bearer->folder.size())) bearer = &other;
    }
    return bearer;
}

}  // namespace

// A number also counts as different if the main folder has none. A folder without numbers and
// without a list of folders gives false.
bool names_another_project(const TocInfo& folder, const TocInfo& main) {
    return !folder.projectFolders.empty() ||
           (folder.curseProjectId && folder.curseProjectId != main.curseProjectId) ||
           (folder.wowiId && folder.wowiId != main.wowiId);
}

std::string project_in(const TocInfo& main) {
    return main.curseProjectId ? std::to_string(*main.curseProjectId) : "";
}

// Takes two passes, because `link_of` looks folders up in the tables and may need one that comes
// later in the list.
AddonParts::AddonParts(const std::vector<TocInfo>& folders) {
    for (const auto& folder : folders) {
        folders_.emplace(ascii_lower(folder.folder), &folder);
        auto& original = originals_.try_emplace(words_of(folder), &folder).first->second;
        // Of folders with the same data, the one with the shortest name is taken as the original,
        // as a copy's name usually has something added. If the lengths are equal, the earlier one
        // stays.
        if (folder.folder.size() < original->folder.size()) original = &folder;
        for (const auto& name : folder.projectFolders) projects_.emplace(ascii_lower(name), &folder);
    }
    for (const auto& folder : folders) {
        auto link = link_of(folder);
        link.cameAlong &= originals_.at(words_of(folder)) == &folder;
        // If two folders name each other as the main one, neither is: otherwise both would have no main
        // folder.
        const bool isCircle = link.main != nullptr && main_of(*link.main) == &folder;
        // The folder has no link of its own yet, so a circle would show up as a chain that ends at
        // it. Leaving out the closing link is what lets the loops in `main_of` and `came_along`
        // end.
        if (link.main != nullptr && !isCircle) links_.emplace(&folder, link);
    }
}

const TocInfo* AddonParts::other_folder(const TocInfo& folder, std::string_view name) const {
    const auto found = folders_.find(ascii_lower(name));
    // Compares names and not pointers, because one folder can be in the list several times, once
    // for each of its `.toc` files.
    const bool isOther = found != folders_.end() && found->second->folder != folder.folder;
    return isOther ? found->second : nullptr;
}

AddonParts::Link AddonParts::link_of(const TocInfo& folder) const {
    // What a folder says of itself, or what a main folder lists, needs no check of names or
    // versions and counts as having come along.
    if (const auto* main = folder.partOf ? other_folder(folder, *folder.partOf) : nullptr) return {main};
    const auto project = projects_.find(ascii_lower(folder.folder));
    if (project != projects_.end() && project->second->folder != folder.folder) return {project->second};

    auto names = folder.needs;
    if (folder.group) names.push_back(*folder.group);
    for (const auto& name : names) {
        const auto* main = other_folder(folder, name);
        if (main == nullptr || !is_named_after(folder.folder, main->folder)) continue;
        // If a folder has its own project number or version, it is a separate add-on that extends the other
        // one.
        const bool isSameVersion = folder.version == main->version;
        if (names_another_project(folder, *main) || !(isSameVersion || folder.version.empty())) continue;
        // If both versions are "1.2", the part came along. If the part has none, it is still
        // linked but did not certainly come along, even if the main folder has none either. With
        // "1.3" against "1.2" the line above has already skipped this name.
        return {main, isSameVersion && !folder.version.empty()};
    }
    return {};
}

std::optional<std::string> AddonParts::missing_main_of(const TocInfo& folder) const {
    // A folder with a project of its own can stand alone, so no main folder is missing.
    if (names_a_project(folder)) return std::nullopt;
    const auto main = std::ranges::find_if(folder.needs, [&](const std::string& name) {
        return !folders_.contains(ascii_lower(name)) && is_named_after(folder.folder, name);
    });
    return main == folder.needs.end() ? std::nullopt : std::optional(*main);
}

const TocInfo* AddonParts::main_of(const TocInfo& folder) const {
    const TocInfo* main = nullptr;
    // Follows the links to the top: for a part of a part it returns the uppermost folder, not the
    // one in between.
    for (auto link = links_.find(&folder); link != links_.end(); link = links_.find(main))
        main = link->second.main;
    return main;
}

bool AddonParts::came_along(const TocInfo& part) const {
    // One doubtful link in the chain is enough for false. A folder without a link gives true,
    // which is why `is_part` also asks `main_of`.
    for (auto link = links_.find(&part); link != links_.end(); link = links_.find(link->second.main)) {
        if (!link->second.cameAlong) return false;
    }
    return true;
}

const TocInfo* main_folder(
    const std::vector<const TocInfo*>& folders, const AddonParts& parts, const TrackedAddon& addon) {
    const auto* catalogue = catalogue_of(addon.provider);
    const auto name = addon_name_key(addon.name);
    const auto hasParts = [&](const TocInfo* folder) {
        return std::ranges::any_of(
            folders, [&](const TocInfo* other) { return parts.main_of(*other) == folder; });
    };
    // A layout brings oUF, which it needs, and BigWigs brings LittleWigs, which needs it.
    const auto isGuest = [&](const TocInfo* folder) {
        // A folder with parts of its own is no guest. Any other is one if another folder needs it,
        // or if it needs a folder that has parts.
        return !hasParts(folder) && std::ranges::any_of(folders, [&](const TocInfo* other) {
            return has_ignoring_case(other->needs, folder->folder) ||
                   (has_ignoring_case(folder->needs, other->folder) && hasParts(other));
        });
    };
    const auto rank = [&](const TocInfo* folder) {
        const auto id = catalogue ? catalogue->identifier(*folder) : std::nullopt;
        // For the add-on with number 100, a folder with 100 gets 2, one without a number gets 1,
        // and one with 200 gets 0, since it clearly belongs to another project.
        const int number = id == addon.externalId ? 2 : id ? 0 : 1;
        // Tuples are compared from left to right, so a later entry matters just when all earlier
        // ones are equal. True ranks above false.
        return std::tuple(number,  // a collection also brings projects of their own
            !name.empty() && addon_name_key(folder->folder).starts_with(name),  // and libraries
            names_a_project(*folder),           // DBM-StatusBarTimers does not, and DBM-Core needs it
            parts.main_of(*folder) == nullptr,  // DBM-Raids-Midnight has the number of DBM-Core
            !isGuest(folder));
    };
    return *std::ranges::max_element(folders, {}, rank);  // if several are equal, the first one
}

std::vector<std::string> addons_beside(const TocInfo& main, const std::vector<TocInfo>& folders) {
    std::vector<std::string> own{main.folder}, needed = main.needs, others;
    // The main folder of a part may also be missing here, for example if another add-on brings it.
    const auto isPartOf = [&](const TocInfo& folder, const std::string& name) {
        return is_named_after(folder.folder, name) &&
               std::ranges::none_of(
                   folders, [&](const TocInfo& other) { return equal_ignoring_case(other.folder, name); });
    };
    const auto isSeparate = [&](const TocInfo& folder) {
        // A missing version is no sign of a separate add-on, because many parts do not have one.
        const bool isSameVersion = folder.version.empty() || folder.version == main.version;
        return !isSameVersion || names_another_project(folder, main);
    };
    // If a folder says nothing of itself, it may be a part of another add-on that needs the main folder, too.
    const auto isOfAnother = [&](const TocInfo& folder) {
        const auto isNeeded = [&](const TocInfo& other) {
            return has_ignoring_case(folder.needs, other.folder) && isSeparate(other);
        };
        // It needs a separate add-on but none of the folders gathered so far, so it goes with that
        // add-on.
        if (!have_common(folder.needs, own) && std::ranges::any_of(folders, isNeeded)) return true;
        if (!folder.version.empty() || names_a_project(folder)) return false;
        // If its name continues another folder's name, that folder alone decides: the part is
        // foreign unless its bearer has been gathered.
        if (const auto* bearer = bearer_of_name(folder, folders))
            return !has_ignoring_case(own, bearer->folder);
        return std::ranges::any_of(folders, [&](const TocInfo& other) {
            return isSeparate(other) && is_named_after(folder.folder, other.folder);
        });
    };
    const auto belongs = [&](const TocInfo& folder) {
        // What the gathered folders need belongs to them, even if it has its own project or
        // version. This must come before the check for separate add-ons.
        if (has_ignoring_case(needed, folder.folder)) return true;
        return !isSeparate(folder) && !isOfAnother(folder) &&
               (have_common(folder.needs, own) || is_named_after(folder.folder, main.folder) ||
                   folder.title.starts_with(main.title + " ") ||
                   std::ranges::any_of(
                       folder.needs, [&](const std::string& name) { return isPartOf(folder, name); }));
    };
    // Repeats until a pass adds nothing. If `own` grows from 1 to 3 folders in the first pass, a
    // second one follows, and it is the last if 3 remain. `own` just grows, so the loop ends.
    for (std::size_t known = 0; known != own.size();) {
        known = own.size();  // one of them may need another
        // Starts afresh in each pass, since a folder refused earlier may belong now. The last pass
        // adds nothing, so its list fits the final `own`.
        others.clear();
        for (const auto& folder : folders) {
            if (has_ignoring_case(own, folder.folder)) continue;
            if (!belongs(folder)) {
                others.push_back(folder.folder);
                continue;
            }
            own.push_back(folder.folder);
            // The needs of a part count like those of the main folder, so libraries that just a
            // part needs are kept with it.
            needed.insert(needed.end(), folder.needs.begin(), folder.needs.end());
        }
    }
    return others;
}

std::vector<std::string> addons_outlasting(const TocInfo& main, const std::vector<TocInfo>& folders) {
    auto others = addons_beside(main, folders);
    for (const auto& folder : folders) {
        // `addons_beside` counts needed folders as the main one's own, even those with another
        // project. They are added here, unless they are already listed.
        if (names_another_project(folder, main) && !has_ignoring_case(others, folder.folder))
            others.push_back(folder.folder);
    }
    return others;
}

}  // namespace tallowick
