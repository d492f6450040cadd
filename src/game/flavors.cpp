/*
 * Keeps one table of what sets the flavors apart and answers questions from it: which flavor a
 * folder name means, and whether a game version or an add-on's interface number fits. The table is
 * built on first use and lives until the program ends, so references and texts taken from it stay
 * valid. Accepting and refusing are not opposites: a flavor that can load old add-ons may fail to
 * accept a version and still not refuse it.
 */
#include "flavors.h"

#include <algorithm>
#include <span>

#include "text.h"

namespace tallowick {

namespace {

using Names = std::vector<std::string_view>;

// One row for each flavor, in the order of the enum. Test realms use the values of their game.
std::span<const FlavorTraits> all_traits() {
    static const FlavorTraits retail{.game = Game::retail,
        .label = "Retail",
        .scope = "retail",
        .product = "wow",
        .versions = {"12.", "13."},
        .tocSuffixes = {"_Mainline", "-Mainline", "_Standard", "-Standard"},
        .interfaces = {120000, 999999},
        .loadsOldAddons = false,
        .folders = {"_retail_"},
        .packagerNames = {"mainline", "retail"},
        .warcraftLogsSite = "www",
        .curseforge = {{"game", "wow-retail", "wow_retail"}, 517, "retail"}};
    // The interface range is wider than the versions: 30403 fits, although "3.4.3" does not belong
    // to this flavor. "_Classic" stands among the older suffixes, so a file made for Mists is
    // preferred.
    static const FlavorTraits classic{.game = Game::mists,
        .label = "Classic: Mists of Pandaria",
        .scope = "classic",
        .product = "wow_classic",
        .versions = {"5.5.", "4.4."},
        .tocSuffixes = {"_Mists", "-Mists"},
        .interfaces = {30000, 59999},
        .olderTocSuffixes = {"_Cata", "-Cata", "_Wrath", "-Wrath", "_Classic", "-Classic"},
        .folders = {"_classic_"},
        .packagerNames = {"mists", "cata", "wrath"},
        .warcraftLogsSite = "classic",
        .curseforge = {{"wow-mists-of-pandaria-classic", "wow-cataclysm-classic", "wow-wrath-classic"},
            79434,
            "mop_classic"}};
    // The interface range ends at 15999 because WoW Forever has the numbers from 16000 on, though
    // its versions begin with "1." too.
    static const FlavorTraits era{.game = Game::era,
        .label = "Classic Era",
        .scope = "classic_era",
        .product = "wow_classic_era",
        .versions = {"1.15."},
        .tocSuffixes = {"_Vanilla", "-Vanilla", "_Classic", "-Classic"},
        .interfaces = {10000, 15999},
        .folders = {"_classic_era_", "_classic_era_ptr_"},
        .packagerNames = {"classic", "vanilla"},
        .warcraftLogsSite = "vanilla",
        .curseforge = {{"wow-classic", "wow_classic"}, 67408, "classic_era"}};
    static const FlavorTraits anniversary{.game = Game::burning_crusade,
        .label = "Classic: Burning Crusade",
        .scope = "classic_anniversary",
        .product = "wow_classic_anniversary",
        .versions = {"2.5."},
        .tocSuffixes = {"_TBC", "-TBC", "_BCC", "-BCC", "_Classic", "-Classic"},
        .interfaces = {20000, 29999},
        .folders = {"_anniversary_", "_classic_anniversary_"},
        .packagerNames = {"bcc", "tbc"},
        .warcraftLogsSite = "fresh",
        .curseforge = {
            {"wow-burning-crusade-classic", "wow_burning_crusade", "wow-classic"}, 73246, "tbc_classic"}};
    // Its own numbers are 16000 to 19999, but `loadsRetailAddons` lets those of Retail fit as
    // well.
    static const FlavorTraits forever{.game = Game::forever,
        .label = "WoW Forever",
        .scope = "forever",
        .product = "wowf",
        .versions = {"1.60."},
        .tocSuffixes = {"_Camelot", "-Camelot", "_Forever", "-Forever", "_Mainline", "-Mainline"},
        .interfaces = {16000, 19999},
        .loadsRetailAddons = true,
        .folders = {"_forever_", "__forever__"},
        .packagerNames = {"forever"},
        .warcraftLogsSite = "forever",
        .curseforge = {{"wow-forever", "wow_forever"}, 88568, "forever"}};

    // Takes the game's row by value, so the original stays as it is. What is not replaced here is
    // inherited: the Retail PTR refuses old add-ons just as Retail does.
    const auto test_realm =
        [](FlavorTraits game, std::string_view label, std::string_view product, Names folders) {
            game.label = label;
            game.product = product;
            game.folders = std::move(folders);
            return game;
        };
    // Starts from Retail and lifts its limits: without versions any version fits, and since old
    // add-ons are allowed, nothing is refused. It has no folder names, so no name leads to this
    // flavor by way of the table.
    const auto unknown = [&] {
        auto game = test_realm(retail, "World of Warcraft", "wow", {});
        game.game = {};
        game.versions = {};
        game.interfaces = {0, 999999};
        game.loadsOldAddons = true;
        game.curseforge = {{"game"}, 517, ""};
        return game;
    };
    // A flavor's number is its index here, so a new flavor needs its row at the same place as in
    // the enum. The check below compares the counts, not the order.
    static const FlavorTraits rows[] = {retail,
        classic,
        era,
        anniversary,
        forever,
        test_realm(retail, "Retail PTR", "wowt", {"_ptr_", "_xptr_"}),
        test_realm(retail, "Retail Beta", "wow_beta", {"_beta_"}),
        test_realm(classic, "Classic PTR", "wow_classic_ptr", {"_classic_ptr_", "_classic_beta_"}),
        unknown()};
    static_assert(std::size(rows) == describe(Type<Flavor>{}).texts.size(), "a flavor has no row");
    return rows;
}

}  // namespace

const FlavorTraits& traits_of(Flavor flavor) { return all_traits()[static_cast<std::size_t>(flavor)]; }

// The order is that of the rows, then of the names within a row. It matters to the search for
// clients: if two flavor folders share an add-ons folder, the earlier one gets it.
const std::vector<FlavorFolder>& flavor_folders() {
    static const auto folders = [] {
        std::vector<FlavorFolder> all;
        const auto traits = all_traits();
        for (std::size_t index = 0; index != traits.size(); ++index) {
            for (const auto name : traits[index].folders) all.push_back({name, Flavor(index)});
        }
        return all;
    }();
    return folders;
}

// The whole name has to match, underscores included, which is why "__forever__" has an entry
// besides "_forever_".
std::optional<Flavor> flavor_from_folder_name(std::string_view name) {
    for (const auto& folder : flavor_folders()) {
        if (equal_ignoring_case(folder.name, name)) return folder.flavor;
    }
    return std::nullopt;
}

// "1.15.7" begins with "1.15." and so belongs to Classic Era, while "1.60.0" fits WoW Forever.
// Spaces around the version do not matter.
bool flavor_accepts_version(Flavor flavor, std::string_view version) {
    const auto& beginnings = traits_of(flavor).versions;
    version = trim(version);
    return beginnings.empty() ||
           std::any_of(beginnings.begin(), beginnings.end(), [&](std::string_view beginning) {
               return version.starts_with(beginning);
           });
}

// Retail refuses "11.2.7", since it loads no old add-ons. Classic Era does not accept "1.14.4" but
// does not refuse it either.
bool flavor_refuses_version(Flavor flavor, std::string_view version) {
    return !traits_of(flavor).loadsOldAddons && !flavor_accepts_version(flavor, version);
}

bool is_version_of_retail(std::string_view version) {
    // The versions listed for Retail begin at "12.", so "11." has to be added here.
    return trim(version).starts_with("11.") || flavor_accepts_version(Flavor::retail, version);
}

bool flavor_accepts_interface(Flavor flavor, std::string_view numbers) {
    constexpr std::uint32_t firstOfRetail = 60000;  // the games before it are called Classic today
    const auto& traits = traits_of(flavor);
    const auto& [first, last] = traits.interfaces;
    // One fitting number is enough: for Classic Era, "120105, 11509" fails on the first number and
    // fits on the second.
    for (const auto text : split(numbers, ',')) {
        // Text that is not a number counts as 0. That lies below every range except the one of the
        // unknown flavor, which begins at 0 and so accepts it.
        const auto number = parse_whole<std::uint32_t>(trim(text)).value_or(0);
        if (number >= first && number <= last) return true;
        // For WoW Forever, 110207 passes here although its own range ends at 19999, while 50500
        // fails both tests.
        if (traits.loadsRetailAddons && number >= firstOfRetail) return true;
    }
    return false;
}

bool flavor_refuses_interface(Flavor flavor, std::string_view numbers) {
    // An add-on without any interface numbers is not refused, because an empty line says nothing
    // about the game it was made for.
    return !traits_of(flavor).loadsOldAddons && !trim(numbers).empty() &&
           !flavor_accepts_interface(flavor, numbers);
}

}  // namespace tallowick
