#include "raid_gear.h"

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
    for (const auto number : split(line["slotId"], ','))
        row.numbers.push_back(parse_whole<std::size_t>(number).value_or(0));
    std::vector<std::string> words;
    for (const auto word : split(line["slot"], ' '))
        words.push_back(upper(word.substr(0, 1)) + std::string(word.substr(1)));
    row.name = join(words, " ");
    return row;
}

struct Oils {
    std::string_view caster, healer;
};
constexpr ByGame<Oils> oils{
    .retail = Oils{"Thalassian Phoenix Oil", "Thalassian Phoenix Oil"},
    .mists = Oils{},
    .burning_crusade = Oils{"Superior Wizard Oil", "Superior Mana Oil"},
    .era = Oils{"Brilliant Wizard Oil", "Brilliant Mana Oil"},
    .forever = Oils{"Brilliant Wizard Oil", "Brilliant Mana Oil"},
};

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

std::string_view weapon_oil_for(Game game, bool heals) {
    return heals ? oils[game].healer : oils[game].caster;
}

}  // namespace tallowick
