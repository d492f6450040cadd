#include "english_words.h"

#include <span>

#include "record.h"
#include "text.h"

namespace tallowick {

std::optional<std::string> known_class(std::string_view name) {
    constexpr std::string_view names[] = {"Warrior",
        "Paladin",
        "Hunter",
        "Rogue",
        "Priest",
        "Shaman",
        "Mage",
        "Warlock",
        "Monk",
        "Druid",
        "Evoker",
        "Death Knight",
        "Demon Hunter"};
    // The game's internal words contain neither blanks nor lower-case letters.
    const auto word = replace_all(replace_all(trim(name), "_", ""), " ", "");
    for (const auto known : names) {
        if (equal_ignoring_case(word, replace_all(known, " ", ""))) return std::string(known);
    }
    return std::nullopt;
}

std::optional<std::string> known_race(std::string_view word) {
    constexpr std::string_view names[] = {"Human",
        "Dwarf",
        "Night Elf",
        "Gnome",
        "Draenei",
        "Worgen",
        "Pandaren",
        "Orc",
        "Tauren",
        "Troll",
        "Blood Elf",
        "Goblin",
        "Void Elf",
        "Lightforged Draenei",
        "Dark Iron Dwarf",
        "Kul Tiran",
        "Mechagnome",
        "Nightborne",
        "Highmountain Tauren",
        "Mag'har Orc",
        "Zandalari Troll",
        "Vulpera",
        "Dracthyr"};
    constexpr std::pair<std::string_view, std::string_view> others[] = {
        {"Scourge", "Undead"}, {"EarthenDwarf", "Earthen"}, {"Harronir", "Haranir"}};
    for (const auto& [own, name] : others) {
        if (word == own) return std::string(name);
    }
    for (const auto known : names) {
        if (word == replace_all(replace_all(known, " ", ""), "'", "")) return std::string(known);
    }
    return std::nullopt;
}

std::optional<GearKind> gear_kind(std::int64_t itemClass, std::int64_t itemSubclass) {
    constexpr std::string_view weapons[] = {"One-Handed Axes",
        "Two-Handed Axes",
        "Bows",
        "Guns",
        "One-Handed Maces",
        "Two-Handed Maces",
        "Polearms",
        "One-Handed Swords",
        "Two-Handed Swords",
        "Warglaives",
        "Staves",
        "",
        "",
        "Fist Weapons",
        "Miscellaneous",
        "Daggers",
        "Thrown",
        "",
        "Crossbows",
        "Wands",
        "Fishing Poles"};
    constexpr std::string_view armor[] = {"Miscellaneous",
        "Cloth",
        "Leather",
        "Mail",
        "Plate",
        "Cosmetic",
        "Shields",
        "Librams",
        "Idols",
        "Totems",
        "Sigils",
        "Relic"};
    const auto kind = [&](std::string_view type, std::span<const std::string_view> subtypes) {
        const auto number = static_cast<std::uint64_t>(itemSubclass);
        const bool isKnown = number < subtypes.size() && !subtypes[number].empty();
        return isKnown ? std::optional(GearKind{type, subtypes[number]}) : std::nullopt;
    };
    if (itemClass == 2) return kind("Weapon", weapons);
    return itemClass == 4 ? kind("Armor", armor) : std::nullopt;
}

void mend_block_value(TextList& tooltipLines) {
    constexpr std::string_view digits = "0123456789", block = " Block";
    auto lines = read_json<std::vector<std::string>>(write_json(tooltipLines));
    for (auto& line : lines) {
        const auto first = line.find_first_of(digits);
        if (!line.ends_with(block) || line.find('+') != line.npos || first == line.npos) continue;
        const auto end = line.find_first_not_of(digits, first);
        line = line.substr(first, end - first).append(block);
    }
    tooltipLines = TextList(std::vector<std::string_view>(lines.begin(), lines.end()));
}

}  // namespace tallowick
