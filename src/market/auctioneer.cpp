/*
 * Walks the saved Lua tables of three statistics modules and merges what they tell about items
 * into the realms. The readers pass nested callbacks to a cursor; a callback returns true once it
 * has read the value at the cursor and false if it has left it unread. Item summaries go through
 * parse_price_list, which reduces their old and new forms to one list of numbers. Auc-Stat-Simple
 * needs two steps: read_entry collects a market's table, and add_to has to run afterwards, because
 * the time that dates the prices can stand behind them.
 */
#include "auctioneer.h"

#include <algorithm>

#include "lua.h"
#include "lua_cursor.h"
#include "realm_key.h"
#include "rounding.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::uint64_t oldestDay = 1500000000;
// A day of Auc-Stat-Simple ends with the first login after this time, in seconds.
constexpr std::uint64_t shortestDay = 57600;

// "#PyrewoodVillage_Alliance" means the Alliance's market of Pyrewood Village and of the realms connected
// with it.
std::string realm_key(const AuctioneerFile& file, std::string_view written, std::string_view faction = {}) {
    std::string name = to_utf8(written);
    if (name.starts_with('#')) name.erase(0, 1);
    // The last underscore counts, so a name may contain others. Without one, `ending` is empty and
    // matches no faction, so `mark` is not used to cut the name.
    const auto mark = name.rfind('_');
    const auto ending = mark == name.npos ? std::string() : name.substr(mark + 1);
    for (const std::string_view known : {"Alliance", "Horde", "Neutral"}) {
        // A faction from the caller wins, and then the name is not cut. The first match also sets
        // `faction`, which ends the search for the other words.
        if (!faction.empty() || !equal_ignoring_case(ending, known)) continue;
        faction = known;
        name.resize(mark);
    }
    for (const auto& folder : file.folders) {
        // A name that a folder already has stays as it is. "PyrewoodVillage" becomes "Pyrewood
        // Village" if there is such a folder.
        if (!equal_ignoring_case(name, folder) && equal_ignoring_case(name, without_blanks(folder)))
            name = folder;
    }
    return normalize_realm_key(name, to_utf8(faction));
}

// Calls `read(realm)` for each realm that the file has in this global variable.
template <class Read>
void read_realm_data(const AuctioneerFile& file, std::string_view global, Read read) {
    auto cursor = find_lua_global_table(file.text, global);
    if (!cursor) return;
    cursor->read_lua_table([&](std::optional<std::string_view> key) {
        if (key != "RealmData") return false;
        cursor->read_lua_table([&](std::optional<std::string_view> realm) {
            if (!realm || !cursor->at_table()) return false;
            read(*cursor, std::string(*realm));
            return true;
        });
        return true;
    });
}

// The item's id in a key: "12345:0:0" is item 12345. 0 if the key has none.
std::uint32_t item_of(std::string_view key) {
    return parse_whole<std::uint32_t>(key.substr(0, key.find(':'))).value_or(0);
}

// A part is a number or a fraction: "1200/4;300" gives 300 and 300. Parts that are no finite
// number, or have a divisor of 0 or less, are dropped, and the numbers behind them move up.
std::vector<double> numbers_of(std::string_view text) {
    std::vector<double> numbers;
    for (const auto part : split(text, ';')) {
        const auto slash = part.find('/');
        auto number = parse_lua_number(trim(part.substr(0, slash)));
        const auto pieces = slash == part.npos ? 1 : parse_lua_number(trim(part.substr(slash + 1)));
        if (number && pieces && *pieces > 0 && std::isfinite(*number)) numbers.push_back(*number / *pieces);
    }
    return numbers;
}

std::uint64_t to_copper(double price) { return to_whole_amount(price).value_or(0); }

struct PricedItem {
    std::uint32_t id = 0;
    std::uint64_t price = 0;
    std::optional<std::uint32_t> quantity = {};
    std::optional<PriceMeans> means = {};
};

// A summary of the last days: the number of days, the number of pieces, and the average prices of 3, 7 and 14
// days. Short summaries do not have all of them.
PricedItem read_means(std::uint32_t id, std::string_view summary) {
    const auto numbers = parse_price_list(summary);
    if (numbers.empty()) return {};
    const auto average = [&](std::size_t place) {
        // A short summary uses its last number for the averages it lacks: "10;70;200" gives 200
        // three times, while "10;70;200;210;220" gives 200, 210 and 220. The list must not be
        // empty here, or the subtraction would wrap around.
        return to_copper(numbers[std::min(place, numbers.size() - 1)]);
    };
    return {.id = id, .price = average(2), .means = PriceMeans{average(3), average(4)}};
}

// A summary with the total price, the number of pieces, and the lowest price of a single piece.
PricedItem read_daily(std::uint32_t id, std::string_view summary) {
    const auto numbers = parse_price_list(summary);
    if (numbers.size() < 2) return {};
    const double total = numbers[0], pieces = numbers[1];
    PricedItem item{id};
    if (pieces > 0) item.quantity = std::min<std::uint64_t>(to_copper(pieces), 0xFFFFFFFF);
    // The lowest price is preferred. "1200;4;250" gives 250, but "1200;4" has no lowest price and
    // gives the average, 1200 / 4 = 300.
    if (numbers.size() > 2 && numbers[2] > 0) {
        item.price = to_copper(numbers[2]);
    } else if (total > 0 && pieces > 0) {
        item.price = to_copper(total / pieces);
    }
    return item;
}

// The table of one market in Auc-Stat-Simple. Only the prices since the last day began have a day. The others
// are averages.
class SimpleStatistics {
public:
    explicit SimpleStatistics(const AuctioneerFile& file) : written_(file.written) {}

    // Returns false for entries that do not belong to the statistics. read_auc_stat_simple_file
    // then tries them as a faction's table.
    bool read_entry(LuaCursor& cursor, std::optional<std::string_view> key) {
        // This time is the end of the shortest day, so the day began 57600 seconds earlier:
        // 1700057600 gives 1700000000.
        if (key == "dailypush") return read_beginning(cursor, shortestDay);
        const bool isDaily = key == "daily";
        if ((!isDaily && key != "means") || !cursor.at_table()) return false;
        return cursor.read_lua_table([&](std::optional<std::string_view> item) {
            // This has to come before the item ids: "created" contains none and would be skipped.
            if (isDaily && item == "created") return read_beginning(cursor);
            const auto id = item ? item_of(*item) : 0;
            const auto summary = id != 0 ? cursor.read_lua_string() : std::nullopt;
            if (!summary) return false;
            if (isDaily)
                daily_.push_back(read_daily(id, *summary));
            else
                means_.push_back(read_means(id, *summary));
            return true;
        });
    }

    void add_to(RealmItems& items) const {
        for (const auto& item : means_)
            merge_market_observation(items, item.id, {.current = item.price, .means = item.means});
        // Without a known beginning, the prices get the day on which the file was written, and
        // `within` is not set.
        const auto day = LocalDays().day_of(dayBegan_.value_or(written_));
        for (const auto& [id, price, quantity, means] : daily_) {
            if (price == 0) continue;
            ItemObservation observation{price, quantity, {{day, price, price, price}}};
            if (dayBegan_) observation.within = day_from(*dayBegan_);
            observation.isLowestOfDay = true;
            merge_market_observation(items, id, std::move(observation));
        }
    }

private:
    // The file may tell a later time. `after` is the time in between.
    bool read_beginning(LuaCursor& cursor, std::uint64_t after = 0) {
        const auto time = cursor.read_lua_number();
        // A number that is too small counts as read, but leaves an earlier beginning in place. Of
        // several valid ones, the last in the table wins.
        if (time && *time > oldestDay) dayBegan_ = *time - after;
        return time.has_value();
    }

    std::uint64_t written_;
    std::optional<std::uint64_t> dayBegan_;
    std::vector<PricedItem> means_, daily_;
};

void read_auc_stat_simple_realm(LuaCursor& cursor, const AuctioneerFile& file, RealmItems& items) {
    SimpleStatistics statistics(file);
    cursor.read_lua_table([&](const auto& key) { return statistics.read_entry(cursor, key); });
    statistics.add_to(items);
}

}  // namespace

std::vector<double> parse_price_list(std::string_view summary) {
    // Newer summaries look like "0@1200;4;250_15@90;1", older ones like "0:1200;4;250,15:90;1".
    // Both give 1200, 4 and 250.
    const bool isNewer = contains(summary, "@");
    std::optional<std::string_view> first;
    for (auto variant : split(summary, isNewer ? '_' : ',')) {
        variant = trim(variant);
        if (variant.empty()) continue;
        const auto mark = variant.find(isNewer ? '@' : ':');
        const auto numbers = mark == variant.npos ? variant : variant.substr(mark + 1);
        // Variant 0 is the item itself and ends the search wherever it stands. Numbers without a
        // mark belong to no variant and can only serve as the first ones.
        if (mark != variant.npos && trim(variant.substr(0, mark)) == "0") return numbers_of(numbers);
        if (!first) first = numbers;
    }
    return first ? numbers_of(*first) : std::vector<double>();
}

void read_auc_stat_simple_file(const AuctioneerFile& file, RealmMap& realms) {
    read_realm_data(file, "AucAdvancedStatSimpleData", [&](LuaCursor& cursor, const std::string& realm) {
        SimpleStatistics statistics(file);
        cursor.read_lua_table([&](std::optional<std::string_view> key) {
            // The order matters: "daily" and "means" are tables too and would otherwise be taken
            // for factions.
            if (statistics.read_entry(cursor, key)) return true;
            if (!key || !cursor.at_table()) return false;
            // In older files, each realm has a table for every faction, and the statistics are inside it.
            read_auc_stat_simple_realm(cursor, file, realms[realm_key(file, realm, *key)]);
            return true;
        });
        statistics.add_to(realms[realm_key(file, realm)]);
    });
}

void read_auc_stat_stddev_file(const AuctioneerFile& file, RealmMap& realms) {
    // The prices are those of the last auctions. The add-on does not store the days on which it saw them.
    const auto add_price = [](RealmItems& items, std::uint32_t id, std::string_view summary) {
        auto prices = parse_price_list(summary);
        // After this, the last price is a real one: "500;0" gives 500.
        std::erase_if(prices, [](double price) { return price <= 0; });
        if (!prices.empty()) merge_market_observation(items, id, {to_copper(prices.back())});
    };
    read_realm_data(file, "AucAdvancedStatStdDevData", [&](LuaCursor& cursor, const std::string& realm) {
        auto& items = realms[realm_key(file, realm)];
        const auto read_item = [&](std::optional<std::string_view> key) {
            const auto id = key ? item_of(*key) : 0;
            const auto summary = id != 0 ? cursor.read_lua_string() : std::nullopt;
            if (summary) add_price(items, id, *summary);
            return summary.has_value();
        };
        cursor.read_lua_table([&](std::optional<std::string_view> key) {
            // Items stand either in "means" or directly in the realm's table. If "means" is not a
            // table, read_item leaves it unread, because the key has no id.
            return key == "means" && cursor.at_table() ? cursor.read_lua_table(read_item) : read_item(key);
        });
    });
}

void read_stats_over_time_file(const AuctioneerFile& file, RealmMap& realms) {
    struct Hour {
        std::uint64_t hour = 0;
        std::vector<std::pair<std::uint32_t, std::uint64_t>> prices, counts;
    };
    const LocalDays localDays;
    auto cursor = find_lua_global_table(file.text, "AuctioneerStatsOverTimeData");
    if (!cursor) return;
    cursor->read_lua_table([&](std::optional<std::string_view> realm) {
        if (!realm || !cursor->at_table()) return false;
        auto& items = realms[realm_key(file, *realm)];
        std::vector<Hour> hours;
        cursor->read_lua_table([&](std::optional<std::string_view> key) {
            const auto number = key ? parse_whole<std::uint64_t>(*key) : std::nullopt;
            if (!number || !cursor->at_table()) return false;
            auto& hour = hours.emplace_back(*number);
            return cursor->read_lua_table([&](std::optional<std::string_view> list) {
                if (list != "price" && list != "count") return false;
                cursor->read_lua_number_list(list == "price" ? hour.prices : hour.counts);
                return true;
            });
        });
        // The entries of a Lua table have no fixed order. Sorting puts the newest hour last, so
        // that its values overwrite the older ones in `seen`.
        std::ranges::sort(hours, {}, &Hour::hour);
        RealmItems seen;
        for (const auto& [hour, prices, counts] : hours) {
            // Hour 472222 begins at 472222 × 3600 = 1699999200. The limit keeps this product
            // within 64 bits.
            const auto day = localDays.day_of(std::min<std::uint64_t>(hour, 0xFFFFFFFF) * 3600);
            for (const auto& [id, price] : prices) {
                if (price == 0) continue;
                auto& item = seen[id];
                item.current = price;
                item.within = TimeSpan{hour * 3600, (hour + 1) * 3600};
                item.add_day({day, price, price, price});
            }
            for (const auto& [id, count] : counts) {
                // A count needs a price from this hour or an earlier one; otherwise it is ignored.
                // The quantity can therefore be newer than the price.
                if (const auto item = seen.find(id); item != seen.end()) item->second.quantity = count;
            }
        }
        seen.erase(0);
        for (auto& [id, item] : seen) merge_market_observation(items, id, std::move(item));
        return true;
    });
}

}  // namespace tallowick
