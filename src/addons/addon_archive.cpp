#include "addon_archive.h"

#include <algorithm>

#include "install_plan.h"
#include "text.h"
#include "toc.h"

namespace tallowick {
namespace {

// "MyAddon/MyAddon_Vanilla.toc", but no `.toc` file of a library further down.
bool describes_an_addon(std::string_view path) {
    return std::count(path.begin(), path.end(), '/') == 1 && has_extension(path, ".toc");
}

template <class Open>
std::optional<AddonArchive> look_into(Open open) {
    try {
        const Archive archive = open();
        auto plan = plan_install(archive.entries());
        AddonArchive found{std::move(plan.addons)};
        for (const auto& file : plan.files) {
            if (!describes_an_addon(file.path) || file.entry->size > largestToc) continue;
            auto numbers = parse_toc(archive.read(*file.entry), file.path).interface;
            if (numbers) found.interfaces.push_back(*std::move(numbers));
        }
        return found;
    } catch (const std::runtime_error&) {
        return std::nullopt;
    }
}

}  // namespace

bool AddonArchive::suits(Flavor flavor) const {
    return interfaces.empty() || std::any_of(interfaces.begin(), interfaces.end(), [&](const auto& numbers) {
        return flavor_accepts_interface(flavor, numbers);
    });
}

std::optional<AddonArchive> look_into_archive(std::string_view bytes) {
    return look_into([&] { return Archive::of_bytes(bytes); });
}

std::optional<AddonArchive> look_into_archive_file(const fs::path& file) {
    return look_into([&] { return Archive::open(file); });
}

}  // namespace tallowick
