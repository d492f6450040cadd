#include "flavors.h"

#include <algorithm>
#include <array>

#include "text.h"

namespace tallowick {

const FlavorTraits& traits_of(Flavor flavor) {
    using List = std::vector<std::string_view>;
    static const List retailVersions = {"12.", "11."}, classicVersions = {"5.5.", "4.4."};
    static const List mainline = {"_Mainline", "-Mainline", "_Standard", "-Standard"};
    static const List classic = {"_Mists", "-Mists"};
    static const List olderClassic = {"_Cata", "-Cata", "_Wrath", "-Wrath", "_Classic", "-Classic"};
    static const List era = {"_Vanilla", "-Vanilla", "_Classic", "-Classic"};
    static const List anniversary = {"_TBC", "-TBC", "_BCC", "-BCC", "_Classic", "-Classic"};
    static const List forever = {"_Camelot", "-Camelot", "_Forever", "-Forever", "_Mainline", "-Mainline"};

    constexpr decltype(FlavorTraits::interfaces) retailInterfaces{60000, 999999},
        classicInterfaces{30000, 59999};

    static const std::array<FlavorTraits, 9> traits = {{
        // in the order of Flavor
        {"Retail", "retail", "wow", retailVersions, mainline, retailInterfaces},
        {"Classic: Mists of Pandaria",
            "classic",
            "wow_classic",
            classicVersions,
            classic,
            classicInterfaces,
            olderClassic},
        {"Classic Era", "classic_era", "wow_classic_era", {"1.15."}, era, {10000, 15999}},
        {"Classic: Burning Crusade",
            "classic_anniversary",
            "wow_classic_anniversary",
            {"2.5."},
            anniversary,
            {20000, 29999}},
        {"WoW Forever", "forever", "wowf", {"1.60."}, forever, {16000, 19999}},
        {"Retail PTR", "retail", "wowt", retailVersions, mainline, retailInterfaces},
        {"Retail Beta", "retail", "wow_beta", retailVersions, mainline, retailInterfaces},
        {"Classic PTR",
            "classic",
            "wow_classic_ptr",
            classicVersions,
            classic,
            classicInterfaces,
            olderClassic},
        {"World of Warcraft", "retail", "wow", {}, mainline, {0, 999999}},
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

bool flavor_accepts_interface(Flavor flavor, std::string_view numbers) {
    // WoW Forever reads what was made for Retail, and has its functions.
    if (flavor == Flavor::forever && flavor_accepts_interface(Flavor::retail, numbers)) return true;
    const auto& [first, last] = traits_of(flavor).interfaces;
    for (const auto text : split(numbers, ',')) {
        const auto number = parse_whole<std::uint32_t>(trim(text)).value_or(0);
        if (number >= first && number <= last) return true;
    }
    return false;
}

}  // namespace tallowick
