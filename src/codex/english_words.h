#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "text_list.h"

// The server's codex and armory are in English. The words and numbers that the game uses itself, for classes,
// races and kinds of items, are the same in every language.
namespace tallowick {

// A class as English players write it, from its name or from the game's own word for it.
std::optional<std::string> known_class(std::string_view name);

// The same for a race, from the game's own word.
std::optional<std::string> known_race(std::string_view word);

// "Armor" and "Plate", "Weapon" and "Daggers"; nothing for what is no gear.
struct GearKind {
    std::string_view type, subtype;
};
std::optional<GearKind> gear_kind(std::int64_t itemClass, std::int64_t itemSubclass);

// Older companions wrote the block value of a shield in two languages at once: "40 bloqueo Block".
void mend_block_value(TextList& tooltipLines);

template <class Item>
void put_in_english(Item& item, std::int64_t itemClass, std::int64_t itemSubclass) {
    const auto kind = gear_kind(itemClass, itemSubclass);
    if (!kind) return;
    if (kind->subtype == "Shields") mend_block_value(item.tooltipLines);
    if (item.typeLabel == kind->type) return;
    item.typeLabel = std::string(kind->type);
    item.subtypeLabel = std::string(kind->subtype);
}

}  // namespace tallowick
