#include "consumables.h"

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

#include "game_facts.h"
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
constexpr std::string_view mere_fun[] = {"xp boost", "noggenfogger"};

constexpr std::pair<std::string_view, Consumable::Kind> kinds[] = {
    {"healing", Consumable::Kind::healing},
    {"healthstone", Consumable::Kind::healing},
    {"protection", Consumable::Kind::protection},
    {"utility", Consumable::Kind::utility},
    {"flask", Consumable::Kind::flask},
    {"battle elixir", Consumable::Kind::battleElixir},
    {"guardian elixir", Consumable::Kind::guardianElixir},
    {"food", Consumable::Kind::food},
    {"world buff", Consumable::Kind::worldBuff},
};

Consumable read_consumable(const TableLine& line) {
    const auto kind =
        std::ranges::find(kinds, line["kind"], &std::pair<std::string_view, Consumable::Kind>::first);
    return {parse_whole<std::uint32_t>(line["spellId"]).value_or(0),
        kind == std::end(kinds) ? Consumable::Kind::other : kind->second,
        line["spell"],
        line["item"]};
}

// The consumables of a game are sorted by id, as in the table.
void find_unclear_names(std::vector<Consumable>& consumables) {
    std::unordered_map<std::string_view, int> named;
    for (const auto& consumable : consumables) ++named[consumable.name];
    for (auto& consumable : consumables) {
        const bool isLikeItem = contains(ascii_lower(consumable.item), ascii_lower(consumable.name));
        consumable.hidesItem = named[consumable.name] > 1 || !isLikeItem;
    }
}

}  // namespace

bool exclude_each_other(Game game, const Consumable& one, const Consumable& two) {
    using enum Consumable::Kind;
    const auto is_elixir = [](auto kind) { return kind == battleElixir || kind == guardianElixir; };
    if (one.kind == two.kind && (one.kind == food || one.kind == flask)) return true;
    if (facts_of(game).elixirs != 2) return false;  // in this game, several elixirs can be used together
    if (is_elixir(one.kind)) return two.kind == one.kind || two.kind == flask;
    return one.kind == flask && is_elixir(two.kind);
}

const Consumable* find_consumable(std::optional<Game> game, std::uint32_t spellId) {
    static const TableByGame<Consumable> table("consumables.tsv", read_consumable, find_unclear_names);
    const auto find = [&](std::optional<Game> listed) -> const Consumable* {
        const auto consumables = table.of(listed);
        const auto found = std::ranges::lower_bound(consumables, spellId, {}, &Consumable::spellId);
        return found != consumables.end() && found->spellId == spellId ? &*found : nullptr;
    };
    // Newer games still have old potions, but hardly anybody uses them and the game no longer lists them.
    const auto* known = find(game);
    for (auto other = allGames.begin(); known == nullptr && other != allGames.end(); ++other)
        known = find(*other);
    return known;
}

std::string_view name_of_consumable(std::optional<Game> game, std::uint32_t spellId, std::string_view name) {
    const auto* known = find_consumable(game, spellId);
    const bool tellsMore = known && known->hidesItem && !known->item.empty();
    return tellsMore ? known->item : name;
}

bool sounds_like_consumable(std::string_view aura) {
    const auto name = ascii_lower(trim(aura));
    const auto names = [&](std::string_view keyword) { return contains(name, keyword); };
    return std::ranges::any_of(consumable_keywords, names) && std::ranges::none_of(mere_fun, names);
}

}  // namespace tallowick
