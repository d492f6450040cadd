#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "item_observation.h"

// Auctionator keeps the prices of each realm in CBOR, or in a table of the same shape.
namespace tallowick {

void read_auctionator_file(const std::string& text, RealmMap& realms);

// What one record of a realm says of each item.
struct ScannedItem {
    bool isBase = false;
    ItemObservation observation;
};
using ScannedItems = std::unordered_map<std::uint32_t, ScannedItem>;

void decode_auctionator_cbor(std::string_view blob, ScannedItems& items);

}  // namespace tallowick
