/*
 * Examines an archive through its install plan, before anything is installed. `look_into_archive`
 * reads the `.toc` files, picks the main folder and collects the games it names, which `suits`
 * then compares with a flavor. `holds_modules` unpacks the files that the game loads into a
 * temporary folder and compares fingerprints. A `std::runtime_error` on the way means "not an
 * add-on" or "not the same", not a failure for the caller.
 */
#include "addon_archive.h"

#include <algorithm>
#include <functional>
#include <map>

#include "addon_parts.h"
#include "files.h"
#include "fingerprint.h"
#include "install_plan.h"
#include "text.h"
#include "workers.h"

namespace tallowick {
namespace {

// Whether a path is an add-on's own `.toc` file, such as "MyAddon/MyAddon_Vanilla.toc". Those of libraries in
// deeper folders do not count.
bool describes_an_addon(std::string_view path) {
    // One slash means directly inside a top folder: "MyAddon/Libs/LibStub.toc" has two and is left
    // out.
    return std::count(path.begin(), path.end(), '/') == 1 && has_extension(path, ".toc");
}

std::string_view top_folder(std::string_view path) { return path.substr(0, path.find('/')); }

// The add-on's main folder, and its "Interface" lines.
AddonArchive main_in(const Archive& archive, const InstallPlan& plan, const TrackedAddon& addon) {
    std::vector<TocInfo> tocs;
    for (const auto& file : plan.files) {
        if (!describes_an_addon(file.path) || file.entry->size > largestToc) continue;
        tocs.push_back(parse_toc(archive.read(*file.entry), top_folder(file.path)));
    }
    // Without a readable `.toc` file there is no main folder and no "Interface" line, so `suits`
    // accepts every flavor.
    if (tocs.empty()) return {.folders = plan.addons};
    std::vector<const TocInfo*> all;
    // The pointers are taken after `tocs` is complete, since adding to it could move its elements.
    // `AddonParts` keeps such pointers, too.
    for (const auto& toc : tocs) all.push_back(&toc);
    // If nothing else tells which folder is the main one, it is the one with the most files.
    std::map<std::string_view, std::size_t> files;
    for (const auto& file : plan.files) ++files[top_folder(file.path)];
    // `main_folder` takes the first of equal candidates, so a folder with 40 files goes ahead of
    // one with 3.
    std::ranges::stable_sort(all, std::greater(), [&](const TocInfo* toc) { return files[toc->folder]; });
    const AddonParts parts(tocs);
    const auto& main = *main_folder(all, parts, addon);
    AddonArchive found{.folders = plan.addons, .mainFolder = main.folder};
    // The main folder may have several `.toc` files, one for each game, and each adds its line.
    for (const auto& toc : tocs) {
        if (toc.folder == main.folder && toc.interface) found.interfaces.push_back(*toc.interface);
    }
    return found;
}

}  // namespace

bool AddonArchive::suits(Flavor flavor) const {
    return interfaces.empty() || std::any_of(interfaces.begin(), interfaces.end(), [&](const auto& numbers) {
        return flavor_accepts_interface(flavor, numbers);
    });
}

std::optional<AddonArchive> look_into_archive(const Archive& archive, const TrackedAddon& addon) {
    try {
        return main_in(archive, plan_install(archive.entries()), addon);
    } catch (const std::runtime_error&) {
        return std::nullopt;
    }
}

bool holds_modules(const Archive& archive, const std::vector<CfModule>& modules) {
    constexpr std::string_view loaded[] = {".toc", ".xml", ".lua"};
    const TemporaryFolder addons;
    try {
        const auto plan = plan_install(archive.entries());
        // All folders exist before the parallel work starts, so the workers just write files.
        for (const auto& folder : plan.folders) fs::create_directory(addons.path() / folder);
        in_parallel(plan.files.size(), [&](std::size_t i) {
            const auto& file = plan.files[i];
            const auto isThis = [&](std::string_view extension) {
                return has_extension(file.path, extension);
            };
            if (std::ranges::any_of(loaded, isThis)) archive.extract(*file.entry, addons.path() / file.path);
        });
    } catch (const std::runtime_error&) {
        return false;
    }
    // Each module needs its folder and a matching number. Further folders in the archive do not
    // matter, and an empty list of modules gives true.
    return std::ranges::all_of(modules, [&](const CfModule& module) {
        const auto folder = child_ignoring_case(addons.path(), module.name);
        if (!folder) return false;
        const auto numbers = compute_folder_fingerprint(*folder).numbers;
        return std::ranges::find(numbers, module.fingerprint) != numbers.end();
    });
}

}  // namespace tallowick
