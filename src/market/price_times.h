#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <unordered_map>

#include "market_item.h"
#include "record.h"

// When a price was seen. The game writes an auction add-on's file again at each logout, with last week's
// prices in it, and most add-ons tell no more of a price than its day. So each file is held against what it
// said before: what is new was seen since then, at the latest when the file was written. This is decided here
// alone, for one file at a time; a price carries its time from there on.
namespace tallowick {

// What a file said of an item, and since when.
struct KnownPrice {
    std::uint32_t mark = 0;  // of what it said
    std::uint64_t seen = 0;
    std::uint64_t reading = 0;  // the first reading of the files in which it said so
};

struct KnownPrices {
    std::uint64_t written = 0;  // the time of the file that was read last; 0 when none was
    std::map<std::string, std::unordered_map<std::uint32_t, KnownPrice>> realms = {};
};

constexpr auto describe(Type<KnownPrices>) {
    return record(field<&KnownPrices::written>, field<&KnownPrices::realms>);
}
void read_value(JsonReader& reader, std::unordered_map<std::uint32_t, KnownPrice>& prices);
void write_value(JsonWriter& writer, const std::unordered_map<std::uint32_t, KnownPrice>& prices);

// What a market tells of the files that it was made of, the last of them written at that time. It is needed
// where no PriceTimes were kept, as by older versions.
KnownPrices prices_in_market(const std::map<std::string, MarketItems>& byRealm, std::uint64_t written);

// What is known of all files of a client.
struct PriceTimes {
    std::uint64_t reading = 0;  // goes up with each reading of the files
    std::map<std::string, KnownPrices> files = {};

    // What lies in the future was seen before the clock was set right: it counts as seen now, once.
    void begin_reading(std::uint64_t now);
};

constexpr auto describe(Type<PriceTimes>) {
    return record(field<&PriceTimes::reading>, field<&PriceTimes::files>);
}

// The server tells the days of each item, and when anything of its realm was seen last. It knows the player's
// own scans, too: of two prices of one day its own is the later one. `before` is what it told the last time,
// if that is known.
void date_server_prices(MarketItems& items, std::uint64_t updated, const MarketItems* before);

// Gives each price of a file its time, and keeps what the file says now.
void date_prices(RealmMap& realms, std::uint64_t written, std::uint64_t reading, KnownPrices& known);

}  // namespace tallowick
