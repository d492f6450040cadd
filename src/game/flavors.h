#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "flavor.h"
#include "games.h"

namespace tallowick {

// The differences between the game's flavors that matter to this program.
struct FlavorTraits {
    // Whose rules, items and spells it has; none if that is not known.
    std::optional<Game> game;
    std::string_view label;    // its name in sentences for the player
    std::string_view scope;    // key of its game worlds: test realms share their game's
    std::string_view product;  // what Battle.net calls its installation
    // Its game versions begin with this; if empty, any version fits.
    std::vector<std::string_view> versions;
    // Endings of the `.toc` files made for this flavor, the best first.
    std::vector<std::string_view> tocSuffixes;
    struct {
        std::uint32_t first, last;
    } interfaces;  // the interface numbers of its add-ons, including old ones that it can still load
    // Whether it loads any add-on if the player allows old ones. If not, only these versions and numbers are
    // loaded.
    bool loadsOldAddons = true;
    bool loadsRetailAddons = false;  // those that were made for Retail, old ones included
    // Used if none of `tocSuffixes` fits: an add-on may have one `.toc` file for all Classic flavors, while
    // its plain one is for Retail.
    std::vector<std::string_view> olderTocSuffixes = {};
    std::vector<std::string_view> folders = {};  // the name of its folder in an installation of the game
    // Other programs' names for the flavor. The packager of add-ons uses "classic" for Classic Era only.
    std::vector<std::string_view> packagerNames;
    std::string_view warcraftLogsSite;
    struct {
        std::vector<std::string_view> versionTypes;  // the best first
        std::uint32_t builtInTypeId;                 // used if CurseForge does not list its version types
        std::string_view mirrorCode;
    } curseforge;
};

const FlavorTraits& traits_of(Flavor flavor);

// The names of the flavor folders in an installation. They are searched in this order.
struct FlavorFolder {
    std::string_view name;
    Flavor flavor;
};
const std::vector<FlavorFolder>& flavor_folders();

// Returns nothing if no flavor has a folder of this name. Letter case does not matter.
std::optional<Flavor> flavor_from_folder_name(std::string_view name);

// Whether a game version such as "1.15.7" belongs to the flavor.
bool flavor_accepts_version(Flavor flavor, std::string_view version);

// Whether the game never loads an add-on that was made for this version of it, whatever the player allows.
bool flavor_refuses_version(Flavor flavor, std::string_view version);

// Whether a game version is one of Retail's, perhaps an old one whose add-ons Retail no longer loads.
bool is_version_of_retail(std::string_view version);

// Whether the "Interface" line of a `.toc` file, such as "120105, 11509", has a number that belongs to the
// flavor.
bool flavor_accepts_interface(Flavor flavor, std::string_view numbers);

// The same for an add-on with this line.
bool flavor_refuses_interface(Flavor flavor, std::string_view numbers);

}  // namespace tallowick
