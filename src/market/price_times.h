#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <unordered_map>

#include "market_item.h"
#include "record.h"

// Finds out when a price was seen. At each logout, the game writes an auction add-on's whole file again,
// including last week's prices, and most add-ons only store the day of a price. So each file is compared with
// its earlier content: a new price was seen since then, and at the latest when the file was written. This is
// only decided here, for one file at a time. From then on, each price has its time.
namespace tallowick {

// A file's data about an item, and since when it has them.
struct KnownPrice {
    std::uint32_t mark = 0;  // a hash of the data
    std::uint64_t seen = 0;
    std::uint64_t reading = 0;  // the number of the first reading with these data
};

struct KnownPrices {
    std::uint64_t written = 0;  // the time of the file when it was last read; 0 if it never was
    std::map<std::string, std::unordered_map<std::uint32_t, KnownPrice>> realms = {};
};

constexpr auto describe(Type<KnownPrices>) {
    return record(field<&KnownPrices::written>, field<&KnownPrices::realms>);
}
void read_value(JsonReader& reader, std::unordered_map<std::uint32_t, KnownPrice>& prices);
void write_value(JsonWriter& writer, const std::unordered_map<std::uint32_t, KnownPrice>& prices);

// What a stored market tells about the files from which it was made. `written` is the time of the last of
// them. This is needed if there are no PriceTimes, which older versions did not store.
KnownPrices prices_in_market(const std::map<std::string, MarketItems>& byRealm, std::uint64_t written);

// The data about all files of a client.
struct PriceTimes {
    std::uint64_t reading = 0;  // increases with each reading of the files
    std::map<std::string, KnownPrices> files = {};

    // If a time is in the future, the clock was wrong when the price was seen. The price gets the present
    // time, once.
    void begin_reading(std::uint64_t now);
};

constexpr auto describe(Type<PriceTimes>) {
    return record(field<&PriceTimes::reading>, field<&PriceTimes::files>);
}

// Sets the time of each price in a file, and stores the file's present data.
void date_prices(RealmMap& realms, std::uint64_t written, std::uint64_t reading, KnownPrices& known);

}  // namespace tallowick
