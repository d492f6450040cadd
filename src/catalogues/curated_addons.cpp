#include "curated_addons.h"

#include <algorithm>

#include "addon_names.h"
#include "github.h"
#include "text.h"

namespace tallowick {
namespace {

// The flavors that an add-on is offered for.
enum class CuratedFlavorScope { all, not_forever, retail, classic };
using enum CuratedFlavorScope;

bool admits(CuratedFlavorScope scope, Flavor flavor) {
    switch (flavor) {
        case Flavor::retail:
        case Flavor::retail_ptr:
        case Flavor::retail_beta:
        case Flavor::unknown:
            return scope != classic;
        case Flavor::forever:
            return scope == all || scope == classic;
        default:
            return scope != retail;
    }
}

struct CuratedGithubAddon {
    std::string_view repo, name, author, category;
    std::uint32_t wowi_category_id, curseforge_category_id;
    CuratedFlavorScope flavors;
    std::string_view description;
};

// clang-format off
constexpr CuratedGithubAddon curatedAddons[] = {
    {"BigWigsMods/BigWigs", "BigWigs Bossmods", "BigWigsMods", "Boss Encounters", 26, 1014, all,
        "Modular, lightweight, non-intrusive raid boss encounter warnings and timers."},
    {"BigWigsMods/LittleWigs", "LittleWigs", "BigWigsMods", "Boss Encounters", 26, 1014, retail,
        "Dungeon and Mythic+ boss encounter modules for BigWigs."},
    {"DeadlyBossMods/DeadlyBossMods", "Deadly Boss Mods (DBM)", "MysticalOS", "Boss Encounters", 26, 1014, all,
        "Raid and dungeon boss timers, alerts, and voice warnings."},
    {"WeakAuras/WeakAuras2", "WeakAuras", "WeakAuras Team", "Combat", 25, 1019, not_forever,
        "Flexible framework for displaying customizable graphics for buffs, debuffs, and events."},
    {"Tercioo/Plater-Nameplates", "Plater Nameplates", "Tercioo", "Unit Frames", 21, 1016, all,
        "Highly customizable enemy & friendly nameplates with threat, castbars, and scripting."},
    {"Questie/Questie", "Questie", "Questie Team", "Quests", 18, 1013, classic,
        "Classic & Era quest helper showing available quests, objectives, and turn-ins on your map."},
    {"RaiderIO/raiderio-addon", "Raider.IO Mythic Plus & Raid Progress", "Raider.IO", "Combat", 25, 1019, retail,
        "In-game Mythic+ scores, raid progression, and tooltip stats."},
    {"Nnoggie/MythicDungeonTools", "Mythic Dungeon Tools", "Nnoggie", "Boss Encounters", 26, 1014, retail,
        "Plan and share Mythic+ dungeon routes, pulls, and enemy forces."},
    {"Nevcairiel/Bartender4", "Bartender4", "Nevcairiel", "Action Bars", 19, 1018, all,
        "Full action bar replacement with custom layouts, keybinding, and visibility rules."},
    {"tullamods/Dominos", "Dominos", "Tuller", "Action Bars", 19, 1018, all,
        "Clean, lightweight modular action bar and cast bar replacement."},
    {"tullamods/OmniCC", "OmniCC", "Tuller", "Action Bars", 19, 1018, all,
        "Displays numeric cooldown timers directly on action buttons and items."},
    {"tullamods/tullaRange", "tullaRange", "Tuller", "Action Bars", 19, 1018, all,
        "Colors action buttons when out of range or lacking mana/energy."},
    {"Cidan/BetterBags", "BetterBags", "Cidan", "Bags & Inventory", 20, 1009, all,
        "Modern categorized all-in-one bag replacement inspired by AdiBags."},
    {"AdiAddons/AdiBags", "AdiBags", "AdiAddons", "Bags & Inventory", 20, 1009, all,
        "Classic categorized bag addon grouping items automatically into sections."},
    {"Nevcairiel/ShadowedUnitFrames", "Shadowed Unit Frames", "Nevcairiel", "Unit Frames", 21, 1016, all,
        "Lightweight, highly configurable unit frames for player, target, party, and raid."},
    {"Hekili/hekili", "Hekili Priority Helper", "Hekili", "Combat", 25, 1019, retail,
        "Real-time DPS and tank rotation priority recommendations."},
    {"Nevcairiel/Mapster", "Mapster", "Nevcairiel", "Map & Minimap", 24, 1011, all,
        "Enhanced World Map with coordinates, fog-of-war clearing, and scaling."},
    {"Nevcairiel/GatherMate2", "GatherMate2", "Nevcairiel", "Map & Minimap", 24, 1011, all,
        "Collects and displays herb, mining, fishing, and treasure nodes on your map and minimap."},
    {"Stanzilla/AdvancedInterfaceOptions", "AdvancedInterfaceOptions", "Stanzilla", "UI & Misc", 27, 1017, all,
        "Restores hidden WoW interface settings and provides a CVar browser."},
    {"funkydude/BugSack", "BugSack", "funkydude", "UI & Misc", 27, 1017, all,
        "Catches Lua errors cleanly in a minimap sack instead of interrupting gameplay."},
    {"funkydude/BasicChatMods", "BasicChatMods", "funkydude", "UI & Misc", 27, 1001, all,
        "Minimalist chat improvements: copy text, timestamps, URLs, and history."},
    {"sylvanaar/prat-3-0", "Prat 3.0", "Sylvanaar", "UI & Misc", 27, 1001, all,
        "Modular chat frame enhancement suite with class colors, copy, and sounds."},
    {"Ketho/KethoCombatLog", "KethoCombatLog", "Ketho", "Combat", 25, 1019, all,
        "Clean, readable combat log viewer for World of Warcraft."},
};
// clang-format on

// Deadly Boss Mods has moved; add-ons installed before are still tracked under this name.
constexpr std::string_view formerRepository = "DeadlyBossMods/DBM-Retail";

bool in_category(const CuratedGithubAddon& addon, const std::vector<std::uint32_t>& ids) {
    return ids.empty() || std::ranges::any_of(ids, [&](std::uint32_t id) {
        return id == addon.wowi_category_id || id == addon.curseforge_category_id;
    });
}

bool mentions(const CuratedGithubAddon& addon, std::string_view loweredQuery) {
    const std::string_view texts[] = {addon.name, addon.repo, addon.author, addon.description};
    std::string haystack;
    for (const auto text : texts) haystack += ascii_lower(text) + ' ';
    haystack.pop_back();

    const auto key = addon_name_key(loweredQuery);
    if (contains(haystack, loweredQuery) || (!key.empty() && contains(addon_name_key(addon.name), key)))
        return true;
    const auto wanted = split_words(loweredQuery);
    return std::ranges::all_of(wanted, [&](auto word) { return contains(haystack, word); });
}

AddonSearchResult curated_search_result(const CuratedGithubAddon& addon) {
    AddonSearchResult hit;
    hit.provider = Provider::git_hub;
    hit.externalId = addon.repo;
    hit.name = addon.name;
    hit.author = addon.author;
    hit.summary = addon.description;
    hit.websiteUrl = github_page(addon.repo);
    hit.sourceUrl = hit.websiteUrl;
    hit.categories = {std::string(addon.category)};
    return hit;
}

}  // namespace

std::vector<AddonSearchResult> curated_github_search(const AddonSearch& search) {
    const std::string lowered = ascii_lower(trim(search.query));
    std::vector<AddonSearchResult> hits;
    for (const auto& addon : curatedAddons) {
        if (!admits(addon.flavors, search.flavor) || !in_category(addon, search.categoryIds)) continue;
        if (mentions(addon, lowered)) hits.push_back(curated_search_result(addon));
    }
    return hits;
}

bool is_curated_github_repo(std::string_view repository) {
    const auto same = [&](const CuratedGithubAddon& addon) {
        return equal_ignoring_case(addon.repo, repository);
    };
    return std::any_of(std::begin(curatedAddons), std::end(curatedAddons), same) ||
           equal_ignoring_case(formerRepository, repository);
}

std::optional<std::string> curated_github_entry(std::string_view addonName, Flavor flavor) {
    const auto key = addon_name_key(addonName);
    if (key.empty()) return std::nullopt;
    for (const auto& addon : curatedAddons) {
        if (!admits(addon.flavors, flavor)) continue;
        const auto name = addon_name_key(addon.name);
        const auto repository = addon_name_key(addon.repo.substr(addon.repo.find('/')));
        // Their many modules carry longer titles.
        const bool module = (contains(key, "deadlybossmods") && contains(name, "deadlybossmods")) ||
                            (key.starts_with("mythicdung") && name.starts_with("mythicdung"));
        if (key == name || key == repository || module) return std::string(addon.repo);
    }
    return std::nullopt;
}

bool is_curated_github_addon(std::string_view addonName, Flavor flavor) {
    const auto key = strip_flavor_suffix(addonName);
    return std::any_of(
        std::begin(curatedAddons), std::end(curatedAddons), [&](const CuratedGithubAddon& addon) {
            return admits(addon.flavors, flavor) &&
                   (key == strip_flavor_suffix(addon.name) ||
                       key == addon_name_key(addon.repo.substr(addon.repo.find('/'))));
        });
}

}  // namespace tallowick
