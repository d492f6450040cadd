/*
 * Lists the slots that everybody can enchant, from a table with rows for each game, and picks the
 * weapon oil out of the game's usual kit.
 */
#include "raid_gear.h"

#include <algorithm>

#include "raid_kit.h"
#include "table_by_game.h"
#include "text.h"

namespace tallowick {
namespace {

struct SlotRow {
    bool isForAll = false;
    std::string name = {};
    std::vector<std::size_t> numbers = {};  // the game's slot numbers; there are two rings
};

SlotRow read_slots(const TableLine& line) {
    SlotRow row{.isForAll = line["only"].empty()};
    // One line can stand for several slots, with their numbers separated by commas.
    for (const auto number : split(line["slotId"], ','))
        row.numbers.push_back(parse_whole<std::size_t>(number).value_or(0));
    std::vector<std::string> words;
    // Each word gets a capital: "main hand" becomes "Main Hand".
    for (const auto word : split(line["slot"], ' '))
        words.push_back(upper(word.substr(0, 1)) + std::string(word.substr(1)));
    row.name = join(words, " ");
    return row;
}

}  // namespace

std::vector<EnchantedSlot> enchanted_slots(Game game) {
    // The table is built on the first call and kept for later ones.
    static const TableByGame<SlotRow> table("enchant-slots.tsv", read_slots);
    std::vector<EnchantedSlot> slots;
    for (const auto& [isForAll, name, numbers] : table.of(game)) {
        if (!isForAll) continue;
        // The table counts slots from 1, the list of gear from 0. Numbers 11 and 12 become two
        // entries with the same name, at places 10 and 11.
        for (const auto number : numbers) slots.push_back({number - 1, name});
    }
    return slots;
}

std::string_view weapon_oil_for(Game game, bool heals) {
    const auto kit = usual_kit(game, heals ? "healer" : "caster", "", "");
    const auto oil = std::ranges::find(kit, "weapon", &KitItem::kind);
    return oil == kit.end() ? "" : oil->name;
}

}  // namespace tallowick
