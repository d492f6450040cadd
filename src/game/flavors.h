#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "flavor.h"
#include "games.h"

namespace tallowick {

// In what the game's flavors differ for this program.
struct FlavorTraits {
    std::optional<Game> game;                   // whose rules, items and spells it has; none: nobody knows
    std::string_view label;                     // its name in sentences for the player
    std::string_view scope;                     // key of its game worlds: test realms share their game's
    std::string_view product;                   // what Battle.net calls its installation
    std::vector<std::string_view> versions;     // how its game versions begin; none: any will do
    std::vector<std::string_view> tocSuffixes;  // of the `.toc` files meant for it, the best first
    struct {
        std::uint32_t first, last;
    } interfaces;  // the numbers of its add-ons, old ones included
    // The next best where an add-on has a `.toc` file for all of Classic, and its plain one is Retail's.
    std::vector<std::string_view> olderTocSuffixes = {};
    std::vector<std::string_view> folders = {};  // in an installation of the game
    // What others call it. The packager of add-ons means Classic Era alone by "classic".
    std::vector<std::string_view> packagerNames;  // in the list of a release's archives, the best first
    std::string_view warcraftLogsSite;
    struct {
        std::vector<std::string_view> versionTypes;  // the best first
        std::uint32_t builtInTypeId;                 // when the service names none of them
        std::string_view mirrorCode;
    } curseforge;
};

const FlavorTraits& traits_of(Flavor flavor);

// The names of the flavors' folders in an installation, in the order in which they are looked for.
struct FlavorFolder {
    std::string_view name;
    Flavor flavor;
};
const std::vector<FlavorFolder>& flavor_folders();

// Nothing for a name that no flavor's folder has. Letter case does not matter.
std::optional<Flavor> flavor_from_folder_name(std::string_view name);

// Whether a game version such as "1.15.7" belongs to the flavor.
bool flavor_accepts_version(Flavor flavor, std::string_view version);

// Whether one of the numbers in a `.toc` file's "Interface" line, such as "120105, 11509", does.
bool flavor_accepts_interface(Flavor flavor, std::string_view numbers);

}  // namespace tallowick
