#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "item_observation.h"
#include "lua_cursor.h"

// Auctionator keeps the prices of each realm in CBOR, or in a table of the same shape.
namespace tallowick {

void read_auctionator_file(const std::string& text, RealmMap& realms);

// The item that a key stands for, and whether it means the item itself, not a variant by level or suffix.
struct AuctionatorItem {
    std::uint32_t id = 0;
    bool isBase = false;
};
std::optional<AuctionatorItem> parse_item_key(std::string_view key);

// What one record of a realm says of each item.
struct ScannedItem {
    bool isBase = false;
    ItemObservation observation;
};
using ScannedItems = std::unordered_map<std::uint32_t, ScannedItem>;

void decode_auctionator_cbor(std::string_view blob, ScannedItems& items);

// What is known of the item itself outranks its variants; those together have the lowest prices and all
// pieces.
void read_auctionator_item_table(ScannedItems& items, AuctionatorItem item, ItemObservation observation);

}  // namespace tallowick
