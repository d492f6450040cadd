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

using Path = std::vector<std::string>;  // the path, one name after another

// Files that archive programs on other systems add.
bool is_junk(const std::string& name) { return name.starts_with('.') || name.starts_with("__MACOSX"); }

// What Git and its kind store beside an author's files. In an add-on's folder, it would mean that the player
// works on the add-on.
bool is_of_version_control(const std::string& name) {
    constexpr std::string_view names[] = {".git", ".svn", ".hg"};
    return std::ranges::any_of(names, [&](std::string_view one) { return equal_ignoring_case(name, one); });
}

struct Entry {
    const ArchiveEntry* source;
    Path path;
};

std::vector<Entry> checked_entries(const std::vector<ArchiveEntry>& sources) {
    std::vector<Entry> entries;
    // In the game, two names that only differ in letter case are the same. So the first spelling of each is
    // used for all.
    std::unordered_map<std::string, std::string> first;
    for (const auto& source : sources) {
        auto path = safe_path(source);
        if (!path) throw Failure("This .zip archive contains unsafe file paths and cannot be installed.");
        if (path->empty() || is_junk(path->front())) continue;
        std::string spelling;
        for (auto& name : *path) {
            spelling += "/" + ascii_lower(name);
            name = first.try_emplace(spelling, name).first->second;
        }
        entries.push_back({&source, std::move(*path)});
    }
    return entries;
}

bool is_toc(const Entry& entry) { return has_extension(entry.path.back(), ".toc"); }

// Whether the archive has the files of an add-on's folder without the folder itself. `depth` is the number of
// folders around those with `.toc` files. A `.toc` file beside the add-on's folder can also be a forgotten
// copy.
bool lacks_folder(const std::vector<Entry>& entries, std::size_t depth) {
    constexpr std::string_view code[] = {".lua", ".xml"};
    std::vector<std::string> tocs, addons;
    bool hasCode = false;
    for (const auto& entry : entries) {
        const auto& name = entry.path.back();
        if (entry.path.size() == depth + 2 && is_toc(entry)) {
            const auto& folder = entry.path[depth];
            if (is_toc_of(folder, name)) addons.push_back(folder);
        } else if (entry.path.size() <= depth + 1) {
            if (is_toc(entry)) tocs.push_back(name);
            hasCode |= std::ranges::any_of(code, [&](auto kind) { return has_extension(name, kind); });
        }
    }
    const auto isCopy = [&](const std::string& toc) {
        return std::ranges::any_of(addons, [&](const auto& folder) { return is_toc_of(folder, toc); });
    };
    return !std::ranges::all_of(tocs, isCopy) && (hasCode || addons.empty());
}

// Removes everything that does not belong to the add-ons, such as a folder for the version with a README, or
// even the settings in a copy of a whole game. The folders closest to the top that have `.toc` files are
// add-ons, and all folders beside them belong to them.
void keep_addons(std::vector<Entry>& entries) {
    std::set<Path> parents;  // all of these have the same depth
    for (const auto& entry : entries) {
        if (entry.path.size() < 2 || !is_toc(entry)) continue;
        const Path parent(entry.path.begin(), entry.path.end() - 2);
        if (!parents.empty() && parent.size() > parents.begin()->size()) continue;
        if (!parents.empty() && parent.size() < parents.begin()->size()) parents.clear();
        parents.insert(parent);
    }
    if (parents.empty())
        throw Failure("This .zip file doesn't appear to be a valid World of Warcraft addon.");
    if (lacks_folder(entries, parents.begin()->size()))
        throw Failure("This .zip file has what is in an addon's folder, but not the folder itself.");
    if (parents.size() > 1)
        throw Failure("This .zip file has addons in several folders, such as '" +
                      join(*parents.begin(), "/") + "' and '" + join(*parents.rbegin(), "/") +
                      "'. Unpack it and install only what you need.");
    const auto parent = *parents.begin();
    std::erase_if(entries, [&](const Entry& entry) {
        return entry.path.size() <= parent.size() ||
               !std::equal(parent.begin(), parent.end(), entry.path.begin());
    });
    for (auto& entry : entries) entry.path.erase(entry.path.begin(), entry.path.begin() + parent.size());
}

// In GitHub's archives of source code, the folder is called "MyAddon-main". The game would not load it, so it
// is renamed.
void name_addons_for_the_game(std::vector<Entry>& entries) {
    std::map<std::string, std::vector<std::string>> tocs;  // the `.toc` files of each folder
    for (const auto& entry : entries) {
        if (entry.path.size() == 2 && is_toc(entry)) tocs[entry.path.front()].push_back(entry.path.back());
    }
    for (auto& entry : entries) {
        auto& folder = entry.path.front();
        if (!tocs.contains(folder)) continue;
        auto name = right_name(folder, tocs[folder]);
        if (name && folder.starts_with(*name + "-") && !tocs.contains(*name)) folder = std::move(*name);
    }
}

InstallPlan plan_of(const std::vector<Entry>& entries) {
    std::set<std::string> addons, folders;
    std::unordered_map<std::string, std::size_t> indexes;
    InstallPlan plan;
    for (const auto& [source, path] : entries) {
        const bool inFolder = path.size() > 1 || source->is_folder();
        if (!inFolder || !is_plain_name(path.front()) || is_junk(path.front())) continue;
        addons.insert(path.front());

        std::string target;
        for (const auto& name : path) {
            if (!target.empty()) {
                folders.insert(target);
                target += '/';
            }
            target += name;
        }
        if (source->is_folder()) {
            folders.insert(target);
        } else if (const auto [earlier, isNew] = indexes.try_emplace(target, plan.files.size()); isNew) {
            plan.files.push_back({source, target});
        } else {
            plan.files[earlier->second].entry = source;  // if a file appears twice, its later content is used
        }
    }
    plan.addons.assign(addons.begin(), addons.end());
    plan.folders.assign(folders.begin(), folders.end());
    return plan;
}

}  // namespace

InstallPlan plan_install(const std::vector<ArchiveEntry>& sources) {
    auto entries = checked_entries(sources);
    std::erase_if(
        entries, [](const Entry& entry) { return std::ranges::any_of(entry.path, is_of_version_control); });
    keep_addons(entries);
    name_addons_for_the_game(entries);
    auto plan = plan_of(entries);
    if (plan.addons.empty()) throw Failure("Could not find any addon folders inside the .zip archive.");
    return plan;
}

InstallPlan plan_rollback(
    const std::vector<ArchiveEntry>& sources, const std::map<std::string, std::string>& links) {
    auto plan = plan_of(checked_entries(sources));
    const auto isLinked = [&](std::string_view path) {
        return links.contains(std::string(path.substr(0, path.find('/'))));
    };
    std::erase_if(plan.folders, isLinked);
    std::erase_if(plan.files, [&](const InstallPlan::File& file) { return isLinked(file.path); });
    plan.links = links;
    return plan;
}

}  // namespace tallowick
