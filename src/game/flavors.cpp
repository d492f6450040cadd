#include "flavors.h"

#include <algorithm>
#include <array>

#include "text.h"

namespace tallowick {

const FlavorTraits& traits_of(Flavor flavor) {
    using List = std::vector<std::string_view>;
    static const List retailVersions = {"12.", "11."}, classicVersions = {"5.5.", "4.4."};
    static const List mainline = {"_Mainline", "-Mainline"};
    static const List classic = {
        "_Mists", "-Mists", "_Cata", "-Cata", "_Wrath", "-Wrath", "_Classic", "-Classic"};
    static const List era = {"_Vanilla", "-Vanilla", "_Classic", "-Classic"};
    static const List anniversary = {"_TBC", "-TBC", "_BCC", "-BCC", "_Vanilla", "-Vanilla"};

    static const std::array<FlavorTraits, 9> traits = {{
        // in the order of Flavor
        {"Retail", "retail", "WoW", retailVersions, mainline},
        {"Classic: Mists of Pandaria", "classic", "WoWC", classicVersions, classic},
        {"Classic Era", "classic_era", "wow_classic_era", {"1.15."}, era},
        {"Classic: Burning Crusade", "classic_anniversary", "wow_anniversary", {"2.5."}, anniversary},
        {"WoW Forever", "forever", "wow_forever", {"1.60."}, {"_Forever", "-Forever"}},
        {"Retail PTR", "retail", "wowt", retailVersions, mainline},
        {"Retail Beta", "retail", "wow_beta", retailVersions, mainline},
        {"Classic PTR", "classic", "wow_classic_ptr", classicVersions, classic},
        {"World of Warcraft", "retail", "WoW", {}, mainline},
    }};
    return traits[static_cast<std::size_t>(flavor)];
}

bool flavor_accepts_version(Flavor flavor, std::string_view version) {
    const auto& beginnings = traits_of(flavor).versions;
    version = trim(version);
    return beginnings.empty() ||
           std::any_of(beginnings.begin(), beginnings.end(), [&](std::string_view beginning) {
               return version.starts_with(beginning);
           });
}

}  // namespace tallowick
