// Measures how long reading the files of auction add-ons takes, and for comparison how long Lua takes to load
// the same file.

#include <chrono>
#include <cstdio>
#include <random>
#include <string>

#include "files.h"
#include "market_cache.h"
#include "market_search.h"
#include "timing.h"

using namespace tallowick;

namespace {

constexpr int rounds = 5;
constexpr int daysOfItem = 21;  // the number of days that Auctionator keeps

// Lua 5.1 loads a file with at most 2^18 different texts and numbers.
constexpr int mostForLua = 60'000, hundredMegabytes = 100'000;

// Calls write(item, price) for the items of an invented auction house. As in the game, most items cost
// little, and prices change from day to day.
template <class Write>
void for_items(int count, Write write) {
    // The fixed seed gives table_of() and blob_of() the same items at the same prices, from 100 to
    // 20,099.
    std::mt19937 random(1);
    for (int item = 1; item <= count; ++item) write(item, 100 + random() % 20'000);
}

std::string table_of(int items) {
    std::string text =
        "\nAUCTIONATOR_PRICE_DATABASE = {\n[\"__dbversion\"] = 8,\n[\"Firemaw Alliance\"] = {\n";
    const auto add_days = [&](const char* key, int price) {
        text += std::string("[\"") + key + "\"] = {\n";
        for (int day = 0; day != daysOfItem; ++day) {
            // The remainder applies to day * 7, so the price moves by 0 to 49: day 8 adds 56 % 50
            // = 6. As "h" starts 60 above "l", it is higher on each day.
            text +=
                "[\"" + std::to_string(2500 + day) + "\"] = " + std::to_string(price + day * 7 % 50) + ",\n";
        }
        text += "},\n";
    };
    for_items(items, [&](int item, int price) {
        text += "[\"" + std::to_string(item) + "\"] = {\n[\"m\"] = " + std::to_string(price) + ",\n";
        add_days("h", price + 60);
        add_days("l", price);
        add_days("a", 20);
        text += "},\n";
    });
    return text + "},\n}\n";
}

// The prices of an auction add-on as CBOR inside a Lua string, escaped in the same way as by the game.
std::string blob_of(int items) {
    std::string blob;
    // The upper three bits of the first byte are the kind and the lower five a small value: a map
    // of 21 pairs is 0xB5. From 24 on, the value follows in one byte, so 60 as a number is 0x18
    // 0x3C. From 256 on it takes four bytes, highest first; the form with two bytes is not used.
    const auto head = [&](int kind, unsigned value) {
        if (value < 24) {
            blob += static_cast<char>(kind << 5 | value);
        } else if (value < 256) {
            blob += static_cast<char>(kind << 5 | 24);
            blob += static_cast<char>(value);
        } else {
            blob += static_cast<char>(kind << 5 | 26);
            for (int shift = 24; shift >= 0; shift -= 8) blob += static_cast<char>(value >> shift);
        }
    };
    // Kind 2 is a byte string; CBOR has kind 3 for text.
    const auto text = [&](const std::string& value) { head(2, value.size()), blob += value; };
    const auto add_days = [&](const char* key, int price) {
        text(key);
        head(5, daysOfItem);
        for (int day = 0; day != daysOfItem; ++day)
            text(std::to_string(2500 + day)), head(0, price + day * 7 % 50);
    };
    head(5, items);
    for_items(items, [&](int item, int price) {
        text(std::to_string(item));
        // Must equal the number of keys written below, "m", "h", "l" and "a", or a reader would
        // take the next item for a part of this one.
        head(5, 4);
        text("m"), head(0, price);
        add_days("h", price + 60);
        add_days("l", price);
        add_days("a", 20);
    });

    std::string escaped;
    for (const char c : blob) {
        if (c == '\0') {
            // Always three digits: Lua reads up to three after a backslash, so a shorter escape
            // would swallow a digit that follows it in the blob.
            escaped += "\\000";
        } else if (c == '\n') {
            escaped += "\\n";
        } else if (c == '\r') {
            escaped += "\\r";
        } else {
            if (c == '"' || c == '\\') escaped += '\\';
            escaped += c;
        }
    }
    return "\nAUCTIONATOR_PRICE_DATABASE = {\n[\"__dbversion\"] = 8,\n[\"Firemaw Alliance\"] = \"" + escaped +
           "\",\n}\n";
}

double time_market(const fs::path& cache, const WowClient& client, bool withCache) {
    return best_of_rounds(rounds, [&] {
        // Without the cache, each round has to read the add-on's file. The last of these rounds
        // leaves a cache behind, which the rounds with cache need, so measure() calls them in that
        // order.
        if (!withCache) fs::remove_all(cache);
        // A new object for each round, so that nothing held in memory by the last one shortens the
        // time. Its construction is not measured.
        MarketCaches caches(cache);
        const auto start = std::chrono::steady_clock::now();
        const auto market = caches.load_market_cache(client);
        const auto end = std::chrono::steady_clock::now();
        if (!market || market->by_realm.size() != 1) std::puts("read wrongly");
        return std::chrono::duration<double>(end - start).count();
    });
}

// Most items have no name yet, so a search also looks into their ids.
double time_search(const fs::path& cache, const WowClient& client) {
    MarketCaches caches(cache);
    const auto market = caches.load_market_cache(client);
    // Refers into market, which therefore has to live until the last round.
    const auto& items = market->by_realm.begin()->second;
    return best_of_rounds(rounds, [&] {
        const auto start = std::chrono::steady_clock::now();
        const auto found = search_market(Flavor::classic_era, items, {}, {.query = "7"});
        const auto end = std::chrono::steady_clock::now();
        // Of the ids from 1 to 60,000, 20,634 contain a 7, but the expected answer has 80 items.
        if (found.items.size() != 80) std::puts("searched wrongly");
        return std::chrono::duration<double>(end - start).count();
    });
}

void report(const char* name, double seconds, double megabytes) {
    std::printf("  %-28s %7.3f s %6.0f MB/s\n", name, seconds, megabytes / seconds);
}

void measure(const char* form, int items, const std::string& text) {
    const TemporaryFolder folder;
    const auto saved = folder.path() / "WTF/Account/PLAYER#1/SavedVariables";
    fs::create_directories(saved);
    const auto file = saved / "Auctionator.lua";
    replace_file(file, text);
    // The size of the add-on's file also serves for the line about the cache, so both speeds refer
    // to the same amount of data and can be compared.
    const double megabytes = text.size() / 1e6;
    std::printf("%s, %d items, %.0f MB\n", form, items, megabytes);

    WowClient client;
    client.id = client.path = folder.path();
    client.addonsPath = folder.path() / "Interface/AddOns";
    const auto cache = folder.path() / "cache";
    report("read the add-on's file", time_market(cache, client, false), megabytes);
    report("open the cache", time_market(cache, client, true), megabytes);
    report("lua5.1", time_lua(rounds, file), megabytes);
    std::printf("  %-28s %7.1f ms\n", "search the realm", time_search(cache, client) * 1000);
}

}  // namespace

int main() {
    measure("table", mostForLua, table_of(mostForLua));
    measure("table", hundredMegabytes, table_of(hundredMegabytes));
    // The same items and prices as in the measurement before, so the two differ only in the form
    // of the file.
    measure("CBOR", hundredMegabytes, blob_of(hundredMegabytes));
}
