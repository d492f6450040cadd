#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "item_observation.h"

// Auctionator stores the prices of each realm as CBOR, or as a Lua table with the same structure.
namespace tallowick {

void read_auctionator_file(const std::string& text, RealmMap& realms);

// The data about an item in one record of a realm.
struct ScannedItem {
    bool isBase = false;
    ItemObservation observation;
};
using ScannedItems = std::unordered_map<std::uint32_t, ScannedItem>;

void decode_auctionator_cbor(std::string_view blob, ScannedItems& items);

}  // namespace tallowick
