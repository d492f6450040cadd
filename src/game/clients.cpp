/*
 * Decides whether a folder holds the game and, if so, builds the client record for it, with a name
 * that a player can read. The add-ons folder is traced through links to its real place, and that
 * path becomes both the client's id and the key in the caller's set of taken folders, so two
 * folders that share their add-ons give one client. Names start from the flavor or the folder's
 * own name, and for Retail and Classic the expansion is read from the installation's build info.
 */
#include "clients.h"

#include <algorithm>

#include "build_info.h"
#include "files.h"
#include "text.h"

namespace tallowick {
namespace {

// The version numbers with which each expansion begins. The flavors of the game count their versions
// separately.
struct Expansion {
    // Ends with a dot so that the whole first number has to match: "5." fits "5.5.0" but not
    // "50.1.0".
    std::string_view version;
    std::string_view name;
};
constexpr Expansion retailExpansions[] = {
    {"10.", "Dragonflight"}, {"11.", "The War Within"}, {"12.", "Midnight"}, {"13.", "The Last Titan"}};
constexpr Expansion classicExpansions[] = {{"2.", "Burning Crusade"},
    {"3.", "Wrath of the Lich King"},
    {"4.", "Cataclysm"},
    {"5.", "Mists of Pandaria"},
    {"6.", "Warlords of Draenor"}};

// The first build that has a wanted product and a listed version decides. A wanted product with an
// unlisted version does not end the search. The result points into the constant tables, so it
// outlives the builds read here.
template <std::size_t count>
std::string_view installed_expansion(
    const fs::path& folder, const Expansion (&expansions)[count], auto isProduct) {
    for (const auto& build : read_build_info(folder)) {
        if (!isProduct(build.product)) continue;
        for (const auto& [version, name] : expansions) {
            if (build.version.starts_with(version)) return name;
        }
    }
    return {};
}

// Without a known expansion and without `usual`, the plain name remains, as for a test realm whose
// build info tells nothing.
std::string retail_name(const fs::path& folder, std::string name,
    const std::vector<std::string_view>& products, std::string_view usual = {}) {
    auto expansion = installed_expansion(folder, retailExpansions, [&](std::string_view product) {
        return has_ignoring_case(products, product);
    });
    if (expansion.empty()) expansion = usual;
    return expansion.empty() ? name : name + ": " + std::string(expansion);
}

std::string classic_name(const fs::path& folder) {
    const auto expansion = installed_expansion(
        folder, classicExpansions, [](std::string_view product) { return product == "wow_classic"; });
    return "Classic: " + std::string(expansion.empty() ? "Mists of Pandaria" : expansion);
}

// "_event_test_" is shown as "Event test".
std::string name_from_words(std::string_view flavorDir) {
    const auto begin = flavorDir.find_first_not_of('_');
    if (begin == std::string_view::npos) return "World of Warcraft";
    std::string name(flavorDir.substr(begin, flavorDir.find_last_not_of('_') - begin + 1));
    std::replace(name.begin(), name.end(), '_', ' ');
    // The first letter may take several bytes in UTF-8, and cutting it apart would spoil it. Bytes
    // of the form 10xxxxxx continue a letter: "é" is C3 A9, and A9 & C0 is 80, so `first` becomes
    // 2.
    std::size_t first = 1;
    while (first != name.size() && (name[first] & 0xC0) == 0x80) ++first;
    return upper(name.substr(0, first)) + name.substr(first);
}

std::string display_name(const fs::path& folder, Flavor flavor, std::string_view flavorDir) {
    // These two folders share a flavor with others, so the flavor alone would name them "Classic
    // PTR" and "Classic Era".
    if (equal_ignoring_case(flavorDir, "_classic_beta_")) return "Classic Beta";
    if (equal_ignoring_case(flavorDir, "_classic_era_ptr_")) return "Classic Era PTR";
    switch (flavor) {
        case Flavor::retail:
            return retail_name(folder, "Retail", {"wow"}, "Midnight");
        case Flavor::retail_ptr:
            return retail_name(folder, "Retail PTR", {"wowt", "wowxptr"});
        case Flavor::retail_beta:
            return retail_name(folder, "Retail Beta", {"wow_beta"});
        case Flavor::classic:
            return classic_name(folder);
        case Flavor::unknown:
            return name_from_words(flavorDir);
        default:
            return std::string(traits_of(flavor).label);
    }
}

bool looks_like_the_game(const fs::path& folder) {
    constexpr std::string_view marks[] = {"Interface",
        "WTF",
        "Wow.exe",
        "WowClassic.exe",
        "WowB.exe",
        "WowT.exe",
        "World of Warcraft.app",
        "World of Warcraft Classic.app"};
    std::error_code error;
    return std::any_of(std::begin(marks), std::end(marks), [&](std::string_view mark) {
        return child_ignoring_case(folder, mark).has_value();
    }) || fs::exists(folder.parent_path() / ".build.info", error);
}

// The path of a folder, also if its disk is not connected: players link their add-ons folder to another disk.
fs::path real_path_of(const fs::path& folder, int linksLeft = 40) {
    std::error_code error;
    auto path = fs::canonical(folder, error);
    // The path cannot be resolved as a whole if a part of it is missing. Then a link is followed
    // by hand, and anything else is resolved through its parent, with its name put back at the
    // end. The climb ends at the root, and `linksLeft` ends a circle of links.
    if (!error || !folder.has_relative_path() || linksLeft == 0) return error ? folder : path;
    const auto target = fs::read_symlink(folder, error);
    if (!error) return real_path_of(folder.parent_path() / target, linksLeft - 1);
    return real_path_of(folder.parent_path(), linksLeft) / folder.filename();
}

}  // namespace

fs::path addons_folder(const fs::path& flavorFolder) {
    const auto interface =
        child_ignoring_case(flavorFolder, "Interface").value_or(flavorFolder / "Interface");
    return child_ignoring_case(interface, "AddOns").value_or(interface / "AddOns");
}

std::error_code create_addons_folder(const fs::path& addonsPath) {
    const auto parent = addonsPath.parent_path();
    const bool isUsual = equal_ignoring_case(parent.filename().native(), "Interface");
    std::error_code error;
    if (fs::is_directory(addonsPath, error)) return {};
    // An empty folder here is taken for the bare place of a disk. Below "Interface" the check is
    // made one level higher, because a game that has not run yet may lack that folder. If the
    // place is missing, is_empty sets the error itself.
    if (fs::is_empty(isUsual ? parent.parent_path() : parent, error) && !error)
        error = std::make_error_code(std::errc::no_such_device);
    if (!error) fs::create_directory(parent, error);
    if (!error) fs::create_directory(addonsPath, error);
    return error;
}

std::optional<WowClient> build_wow_client(
    const fs::path& folder, Flavor flavor, std::string flavorDir, bool manual, std::set<fs::path>& taken) {
    if (!looks_like_the_game(folder)) return std::nullopt;
    auto addons = addons_folder(folder);
    std::error_code ignored;
    // A failure is ignored: the client is still returned, with an add-ons path that may not exist.
    if (!fs::exists(addons, ignored)) fs::create_directories(addons, ignored);
    addons = real_path_of(addons);
    if (!taken.insert(addons).second) return std::nullopt;

    WowClient client;
    client.id = client.addonsPath = addons.native();
    // The name has to be made before `flavorDir` is moved away below.
    client.name = display_name(folder, flavor, flavorDir);
    client.flavor = flavor;
    client.flavorDir = std::move(flavorDir);
    client.path = canonical_or_same(folder).native();
    client.manual = manual;
    return client;
}

std::string game_name(const WowClient& client) {
    if (client.flavor == Flavor::unknown) return "World of Warcraft";
    return display_name(client.path, client.flavor, client.flavorDir);
}

std::string installed_patch(const WowClient& client) {
    const auto build = installed_build(client.path, client.flavor);
    // Cuts off the last number, so "12.1.0.60000" becomes "12.1.0". A version without a dot stays
    // whole.
    return build ? build->version.substr(0, build->version.rfind('.')) : std::string();
}

}  // namespace tallowick
