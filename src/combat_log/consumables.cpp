#include "consumables.h"

#include <algorithm>
#include <ranges>
#include <unordered_map>
#include <utility>
#include <vector>

#include "raid_data.h"
#include "text.h"

namespace tallowick {
namespace {

// Found anywhere in a lower-case name; the blank at the end of some is part of them.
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
    {"protection", Consumable::Kind::protection},
    {"utility", Consumable::Kind::utility},
    {"flask", Consumable::Kind::flask},
    {"battle elixir", Consumable::Kind::battleElixir},
    {"guardian elixir", Consumable::Kind::guardianElixir},
    {"food", Consumable::Kind::food},
    {"world buff", Consumable::Kind::worldBuff},
};

Consumable read_consumable(std::string_view line) {
    const auto columns = split(line, '\t');
    const auto kind =
        std::ranges::find(kinds, columns[1], &std::pair<std::string_view, Consumable::Kind>::first);
    return {parse_whole<std::uint32_t>(columns[0]).value_or(0),
        kind == std::end(kinds) ? Consumable::Kind::other : kind->second,
        columns[2],
        columns[3]};
}

// In the order of their ids.
std::vector<Consumable> read_consumables() {
    std::vector<Consumable> consumables;
    const auto headed = lines_of(raid_data().front().bytes);
    for (const auto line : headed | std::views::drop(1)) {
        if (!line.empty()) consumables.push_back(read_consumable(line));
    }
    std::unordered_map<std::string_view, int> named;
    for (const auto& consumable : consumables) ++named[consumable.name];
    for (auto& consumable : consumables) consumable.sharesName = named[consumable.name] > 1;
    return consumables;
}

}  // namespace

bool Consumable::excludes(const Consumable& other) const {
    const auto is_elixir = [](Kind kind) {
        return kind == Kind::battleElixir || kind == Kind::guardianElixir;
    };
    if (kind == other.kind) return kind == Kind::food || kind == Kind::flask || is_elixir(kind);
    return (kind == Kind::flask && is_elixir(other.kind)) || (is_elixir(kind) && other.kind == Kind::flask);
}

const Consumable* find_consumable(std::uint32_t spellId) {
    static const auto consumables = read_consumables();
    const auto found = std::ranges::lower_bound(consumables, spellId, {}, &Consumable::spellId);
    return found != consumables.end() && found->spellId == spellId ? &*found : nullptr;
}

std::string_view name_of_consumable(std::uint32_t spellId, std::string_view name) {
    const auto* known = find_consumable(spellId);
    const bool tellsMore = known && known->sharesName && known->name == name && !known->item.empty();
    return tellsMore ? known->item : name;
}

bool sounds_like_consumable(std::string_view aura) {
    const auto name = ascii_lower(trim(aura));
    const auto names = [&](std::string_view keyword) { return contains(name, keyword); };
    return std::ranges::any_of(consumable_keywords, names) && std::ranges::none_of(mere_fun, names);
}

}  // namespace tallowick
