#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "text_list.h"

// The server's codex and armory are in English. The game's numbers for kinds of items are the same in every
// language, so they can be translated.
namespace tallowick {

// The English names for a kind of gear, such as "Armor" and "Plate" or "Weapon" and "Daggers". Empty if the
// item is not gear.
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
