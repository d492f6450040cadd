#include "raid_gear.h"

#include "table_by_game.h"
#include "text.h"

namespace tallowick {
namespace {

struct SlotRow {
    bool isForAll = false;
    std::string name = {};
    std::vector<std::size_t> numbers = {};  // as the game counts them: there are two rings
};

SlotRow read_slots(const TableLine& line) {
    SlotRow row{.isForAll = line["only"].empty()};
    for (const auto number : split(line["slotId"], ','))
        row.numbers.push_back(parse_whole<std::size_t>(number).value_or(0));
    std::vector<std::string> words;
    for (const auto word : split(line["slot"], ' '))
        words.push_back(upper(word.substr(0, 1)) + std::string(word.substr(1)));
    row.name = join(words, " ");
    return row;
}

struct KitRow {
    std::string item;
    std::vector<std::string_view> roles;
    bool isForWeapons;
};

KitRow read_kit(const TableLine& line) {
    return {std::string(line["item"]), split(line["roles"], ','), line["takes"] == "weapon"};
}

}  // namespace

std::vector<EnchantedSlot> enchanted_slots(Game game) {
    static const TableByGame<SlotRow> table("enchant-slots.tsv", read_slots);
    std::vector<EnchantedSlot> slots;
    for (const auto& [isForAll, name, numbers] : table.of(game)) {
        if (!isForAll) continue;
        for (const auto number : numbers) slots.push_back({number - 1, name});
    }
    return slots;
}

std::string weapon_coating_for(Game game, std::string_view role) {
    static const TableByGame<KitRow> table("raid-kit.tsv", read_kit);
    for (const auto& [item, roles, isForWeapons] : table.of(game)) {
        if (isForWeapons && std::ranges::find(roles, role) != roles.end()) return item;
    }
    return "";
}

}  // namespace tallowick
