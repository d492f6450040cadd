/*
 * Picks a short shopping list for one role from a table that is read once and kept for later
 * calls. Each row becomes a KitRow, and the role selects which of its quantities counts. Rows are
 * then offered in table order, first those with a quantity other than 0, and an item is taken only
 * if nothing chosen earlier rules it out.
 */
#include "raid_kit.h"

#include <algorithm>
#include <array>

#include "classes.h"
#include "consumables.h"
#include "table_by_game.h"
#include "text.h"

namespace tallowick {
namespace {

// Each name is also a column heading of the table, and its position here is the index into
// `quantities`.
constexpr std::array<std::string_view, 5> roles = {"melee", "ranged", "caster", "healer", "tank"};

struct KitRow {
    std::uint32_t itemId = 0;
    std::string_view item;
    std::array<std::string_view, roles.size()> quantities =
        {};  // for a week; empty if the role does not use it
    bool isBound = false;
    std::vector<std::string_view> only = {};  // classes and specializations
};

KitRow read_row(const TableLine& line) {
    KitRow row{.itemId = parse_whole<std::uint32_t>(line["itemId"]).value_or(0),
        .item = line["item"],
        .isBound = !line["bound"].empty(),
        .only = split(line["only"], ',')};
    for (std::size_t role = 0; role != roles.size(); ++role) row.quantities[role] = line[roles[role]];
    return row;
}

}  // namespace

std::vector<KitItem> usual_kit(
    Game game, std::string_view role, std::string_view className, std::string_view specName) {
    static const TableByGame<KitRow> table("raid-kit.tsv", read_row);
    const auto way = role == "dps" ? way_of_fighting(game, className, specName) : role;
    const auto column = static_cast<std::size_t>(std::ranges::find(roles, way) - roles.begin());
    // A role or way of fighting that is not in `roles` gives the end position, which would be out
    // of range below.
    if (column == roles.size()) return {};

    std::vector<KitItem> kit;
    std::vector<const Consumable*> chosen;
    const auto choose = [&](const KitRow& row) {
        const auto* consumable = find_consumable_item(game, row.itemId);
        // Dereferences `consumable`, so the null test must stay ahead of the `any_of` that calls
        // this.
        const auto isInstead = [&](const Consumable* other) {
            return other->kind == consumable->kind || exclude_each_other(*other, *consumable);
        };
        if (!consumable || !consumable->isVisible() || consumable->isForOccasions() ||
            std::ranges::any_of(chosen, isInstead))
            return;
        chosen.push_back(consumable);
        kit.push_back({row.item, consumable->kind});
    };
    // The quantity is 0 for what some bring in place of another item or in addition.
    for (const bool isUsual : {true, false}) {
        for (const auto& row : table.of(game)) {
            const auto& [itemId, item, quantities, isBound, only] = row;
            const auto isFor = [&](std::string_view one) {
                return one.empty() || one == className || one == specName;
            };
            const auto quantity = quantities[column];
            if (quantity.empty() || isBound || (quantity != "0") != isUsual) continue;
            // A row for everyone needs an empty entry in `only`, since `any_of` is false for an
            // empty list.
            if (std::ranges::any_of(only, isFor)) choose(row);
        }
    }
    return kit;
}

}  // namespace tallowick
