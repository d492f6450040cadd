#include "install_plan.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_map>

#include "failure.h"
#include "text.h"
#include "toc.h"

namespace tallowick {
namespace {

using Path = std::vector<std::string>;  // one name after the other

// What archivers of other systems add beside the add-on.
bool is_junk(const std::string& name) { return name.starts_with('.') || name.starts_with("__MACOSX"); }

struct Entry {
    const ArchiveEntry* source;
    Path path;
};

std::vector<Entry> checked_entries(const std::vector<ArchiveEntry>& sources) {
    std::vector<Entry> entries;
    // To the game, names that differ only in letter case are one: the first spelling of each counts.
    std::unordered_map<std::string, std::string> first;
    for (const auto& source : sources) {
        auto path = safe_path(source);
        if (!path) throw Failure("This .zip archive contains unsafe file paths and cannot be installed.");
        if (path->empty() || is_junk(path->front())) continue;
        std::string place;
        for (auto& name : *path) {
            place += "/" + ascii_lower(name);
            name = first.try_emplace(place, name).first->second;
        }
        entries.push_back({&source, std::move(*path)});
    }
    return entries;
}

// How many folders stand around the add-on's own.
std::size_t wrapper_depth(const std::vector<Entry>& entries) {
    std::set<std::string_view> tops;
    std::size_t shallowest = 0;  // depth of the folders with a `.toc` file; none yet
    for (const auto& [source, path] : entries) {
        tops.insert(path.front());
        const auto depth = path.size() - 1;
        if (depth == 0 || !has_extension(path.back(), ".toc")) continue;
        if (shallowest == 0 || depth < shallowest) shallowest = depth;
    }
    if (shallowest == 0)
        throw Failure("This .zip file doesn't appear to be a valid World of Warcraft addon.");
    return tops.size() == 1 ? shallowest - 1 : 0;
}

// GitHub's archive of an add-on's source calls the folder "MyAddon-main", and the game would not load it.
void name_addons_for_the_game(std::vector<Entry>& entries, std::size_t wrappers) {
    std::map<std::string, std::vector<std::string>> tocs;  // of each folder
    for (const auto& [source, path] : entries) {
        if (path.size() == wrappers + 2 && has_extension(path.back(), ".toc"))
            tocs[path[wrappers]].push_back(path.back());
    }
    for (auto& [source, path] : entries) {
        if (path.size() <= wrappers || !tocs.contains(path[wrappers])) continue;
        auto name = right_name(path[wrappers], tocs[path[wrappers]]);
        if (name && path[wrappers].starts_with(*name + "-")) path[wrappers] = std::move(*name);
    }
}

InstallPlan plan_of(const std::vector<Entry>& entries, std::size_t wrappers) {
    std::set<std::string> addons, folders;
    std::unordered_map<std::string, std::size_t> places;
    InstallPlan plan;
    for (const auto& [source, path] : entries) {
        const bool inFolder = path.size() > wrappers + (source->is_folder() ? 0 : 1);
        if (!inFolder || !is_plain_name(path[wrappers]) || is_junk(path[wrappers])) continue;
        addons.insert(path[wrappers]);

        std::string place;
        for (auto name = path.begin() + wrappers; name != path.end(); ++name) {
            if (!place.empty()) folders.insert(place), place += '/';
            place += *name;
        }
        if (source->is_folder()) {
            folders.insert(place);
        } else if (const auto [earlier, isNew] = places.try_emplace(place, plan.files.size()); isNew) {
            plan.files.push_back({source, place});
        } else {
            plan.files[earlier->second].entry = source;  // the later content counts
        }
    }
    plan.addons.assign(addons.begin(), addons.end());
    plan.folders.assign(folders.begin(), folders.end());
    return plan;
}

}  // namespace

InstallPlan plan_install(const std::vector<ArchiveEntry>& sources) {
    auto entries = checked_entries(sources);
    // Players also pack the game's own folders, with their settings beside the add-ons.
    constexpr std::string_view place[] = {"Interface", "AddOns"};
    const auto isElsewhere = [&](const Entry& entry) {
        return std::ranges::search(entry.path, place, equal_ignoring_case).empty();
    };
    if (!std::ranges::all_of(entries, isElsewhere)) std::erase_if(entries, isElsewhere);
    const auto wrappers = wrapper_depth(entries);
    name_addons_for_the_game(entries, wrappers);
    auto plan = plan_of(entries, wrappers);
    if (plan.addons.empty()) throw Failure("Could not find any addon folders inside the .zip archive.");
    return plan;
}

InstallPlan plan_rollback(const std::vector<ArchiveEntry>& sources) {
    return plan_of(checked_entries(sources), 0);
}

}  // namespace tallowick
