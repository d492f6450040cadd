/*
 * Names the kinds of weapons and armor by their numbers and mends the block line of shields, both
 * for put_in_english, which calls mend_block_value only if gear_kind has answered with Shields.
 */
#include "english_words.h"

#include <span>

#include "record.h"

namespace tallowick {

std::optional<GearKind> gear_kind(std::int64_t itemClass, std::int64_t itemSubclass) {
    // The place in the list is the subclass number, so an empty text must stay where a number has
    // no name: 15 gives Daggers and 11 gives nothing.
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
        // A negative number becomes a huge one here and so fails the size check.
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
        // Keeps only the first number: "40 bloqueo Block" becomes "40 Block", and a line already
        // in that form stays the same.
        line = line.substr(first, end - first).append(block);
    }
    tooltipLines = TextList(std::vector<std::string_view>(lines.begin(), lines.end()));
}

}  // namespace tallowick
