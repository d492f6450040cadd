/*
 * Reads the table of consumables, once for the whole program, and answers questions about spells,
 * items and auras from it. Each row is parsed, then the rows of a game are compared with each
 * other to mark spell names that do not tell which item was used. Lookups by spell rely on the
 * rows being sorted by id, with those of unknown id in front. They return pointers into the shared
 * table. A separate check by keywords judges an aura by its name alone, without the table.
 */
#include "consumables.h"

#include <algorithm>
#include <span>
#include <unordered_map>
#include <vector>

#include "table_by_game.h"
#include "text.h"

namespace tallowick {
namespace {

// These words may be anywhere in a name in lower case. A blank at the end of a word is part of it.
constexpr std::string_view consumable_keywords[] = {
    "supreme power",
    "distilled wisdom",
    "chromatic resistance",
    "flask of",
    "elixir of ",
    "shadow power",
    "arcane elixir",
    "greater firepower",
    "fire power",
    "frost power",
    "greater agility",
    "mageblood",
    "major spellblasting potion",
    "potion of elemental purging",
    "destruction potion",
    "haste potion",
    "potion of speed",
    "potion of wild magic",
    "protection potion",
    "mighty rage",
    "great rage",
    "free action",
    "living action",
    "invulnerability",
    "firewater",
    "juju ",
    "well fed",
    "blessed sunfruit",
    "increased intellect",
    "increased stamina",
    "smoked desert",
    "tuber surprise",
    "nightfin",
    "cerebral cortex",
    "gizzard gum",
    "roids",
    "lung juice",
    "ground scorpok",
    "wizard oil",
    "mana oil",
    "sharpening stone",
    "weightstone",
};
// These overrule the keywords above: an aura with both "flask of" and "xp boost" in its name does
// not count.
constexpr std::string_view mere_fun[] = {"xp boost", "noggenfogger"};

// The row holds views of the table's text, so that text must live as long as the row. An id that
// is no number becomes 0, which means unknown, and a row without a spell name goes by its item's
// name.
Consumable read_consumable(const TableLine& line) {
    Consumable consumable{.spellId = parse_whole<std::uint32_t>(line["spellId"]).value_or(0),
        .kind = line["kind"],
        .takes = split(line["takes"], ','),
        .name = line["spell"].empty() ? line["item"] : line["spell"],
        .item = line["item"]};
    // An empty piece must not stay, because two rows that both have one would seem to take the
    // same place in exclude_each_other.
    std::erase(consumable.takes, "");
    for (const auto id : split(line["itemId"], ','))
        consumable.itemIds.push_back(parse_whole<std::uint32_t>(id).value_or(0));
    return consumable;
}

// The consumables of a game are sorted by id, as in the table.
void find_unclear_names(std::vector<Consumable>& consumables) {
    // The count needs all rows of the game, so this can only run after the whole list was read.
    std::unordered_map<std::string_view, int> named;
    for (const auto& consumable : consumables) ++named[consumable.name];
    for (auto& consumable : consumables) {
        // "Grilled Squid" does not contain "Increased Agility", so that spell's name hides the
        // item. A row without an item is marked too, which is why name_of_consumable also checks
        // that there is an item.
        const bool isLikeItem = contains(ascii_lower(consumable.item), ascii_lower(consumable.name));
        consumable.hidesItem = named[consumable.name] > 1 || !isLikeItem;
    }
}

// Those without an id come first.
std::span<const Consumable> consumables_of(std::optional<Game> game) {
    // It is built at the first call and lives until the program ends, so pointers to its rows can
    // be kept.
    static const TableByGame<Consumable> table("consumables.tsv", read_consumable, find_unclear_names);
    return table.of(game);
}

}  // namespace

bool exclude_each_other(const Consumable& one, const Consumable& two) {
    return std::ranges::find_first_of(one.takes, two.takes) != one.takes.end();
}

const Consumable* find_consumable(std::optional<Game> game, std::uint32_t spellId, std::string_view name) {
    const auto find = [&](std::optional<Game> listed) -> const Consumable* {
        const auto consumables = consumables_of(listed);
        // A binary search, which is only right while the rows are sorted by id.
        const auto found = std::ranges::lower_bound(consumables, spellId, {}, &Consumable::spellId);
        return found != consumables.end() && found->spellId == spellId ? &*found : nullptr;
    };
    // With 0, the search would return the first row of unknown id, whatever its name.
    if (spellId != 0) {
        // The present game comes first, because another game may have a different row for the same
        // id.
        if (const auto* known = find(game)) return known;
        // Newer games still have old potions, but hardly anybody uses them and the game no longer lists them.
        for (const auto other : allGames) {
            if (const auto* known = find(other)) return known;
        }
    }
    for (const auto& consumable : consumables_of(game)) {
        // Rows of unknown id are all in front, so the first known id ends the search by name.
        if (consumable.spellId != 0) break;
        if (!name.empty() && equal_ignoring_case(consumable.name, name)) return &consumable;
    }
    return nullptr;
}

const Consumable* find_consumable_item(Game game, std::uint32_t itemId) {
    const auto consumables = consumables_of(game);
    // The rows are not sorted by item, and one row may have several items, so this looks at them
    // one by one. The first match wins.
    const auto found = std::ranges::find_if(consumables, [&](const auto& consumable) {
        return std::ranges::find(consumable.itemIds, itemId) != consumable.itemIds.end();
    });
    return found == consumables.end() ? nullptr : &*found;
}

std::string_view name_of_consumable(std::optional<Game> game, std::uint32_t spellId, std::string_view name) {
    const auto* known = find_consumable(game, spellId, name);
    // The result points either into the table or to the caller's `name`, so the caller must keep
    // that text alive as long as the result.
    const bool tellsMore = known && known->hidesItem && !known->item.empty();
    return tellsMore ? known->item : name;
}

bool sounds_like_consumable(std::string_view aura) {
    const auto name = ascii_lower(trim(aura));
    const auto names = [&](std::string_view keyword) { return contains(name, keyword); };
    return std::ranges::any_of(consumable_keywords, names) && std::ranges::none_of(mere_fun, names);
}

}  // namespace tallowick
