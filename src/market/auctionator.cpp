#include "auctionator.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "cbor.h"
#include "lua_cursor.h"
#include "market_catalogue.h"
#include "realm_key.h"
#include "text.h"
#include "workers.h"

namespace tallowick {
namespace {

// The parts of an item's record, in any order. The same object is used for one item after another.
class PriceTable {
public:
    // Returns false if the key or value is not about prices. Then nothing was read.
    template <class ReadNumber, class ReadDays>
    bool read_entry(std::string_view key, ReadNumber read_number, ReadDays read_days) {
        if (key == "m" || key == "mr") {
            const auto price = read_number();
            if (price) current_ = *price;
            return price.has_value();
        }
        if (key == "h" || key == "l" || key == "a") {
            values_.clear();
            read_days(values_);
            add_days(key[0]);
            return true;
        }
        if (!key.starts_with('H') && !key.starts_with('L')) return false;
        const auto price = read_number();
        const auto day = parse_whole<std::uint32_t>(key.substr(1));
        if (price && day) (key[0] == 'H' ? of_day(*day).high : of_day(*day).low) = *price;
        return price.has_value();
    }

    ItemObservation take() {
        ItemObservation observation{current_};
        observation.days.reserve(days_.size());
        for (const auto& [day, low, high, pieces] : days_) {
            observation.quantity = pieces;  // the add-on looks up single prices without counting the pieces
            if (!low && !high) continue;
            const auto price = low ? *low : *high;
            observation.days.push_back({day, price, price, std::max(price, high.value_or(0))});
        }
        clear();
        return observation;
    }

    void clear() {
        current_ = 0;
        days_.clear();
    }

private:
    struct Day {
        std::uint32_t day = 0;
        std::optional<std::uint64_t> low, high, pieces;
    };
    Day& of_day(std::uint32_t day) { return entry_of_day(days_, day).first; }

    void add_days(char kind) {
        const auto member = kind == 'h' ? &Day::high : kind == 'l' ? &Day::low : &Day::pieces;
        for (const auto& [day, value] : values_) of_day(day).*member = value;
    }

    std::uint64_t current_ = 0;
    std::vector<Day> days_;
    std::vector<std::pair<std::uint32_t, std::uint64_t>> values_;
};

struct AuctionatorItem {
    std::uint32_t id = 0;
    bool isBase = false;  // the entry is for the item itself, not for a variant with another level or suffix
};

std::optional<std::uint32_t> parse_item_id(std::string_view digits) {
    if (digits.starts_with('+')) return std::nullopt;
    const auto id = parse_whole<std::uint32_t>(digits);
    return id && *id != 0 ? id : std::nullopt;
}

std::optional<AuctionatorItem> parse_item_key(std::string_view key) {
    key = trim_ascii(key);
    if (key.empty() || key.starts_with("p:") || key.starts_with("__") || key == "serialized" ||
        key == "version")
        return std::nullopt;
    auto rest = key;
    for (const std::string_view prefix : {"gr:", "g:", "s:", "i:", "item:"}) {
        if (!key.starts_with(prefix)) continue;
        rest = key.substr(prefix.size());
        break;
    }
    const auto colon = rest.find(':');
    if (const auto id = parse_item_id(rest.substr(0, colon))) return AuctionatorItem{*id, colon == rest.npos};
    // The first versions, which only existed for the classic game, wrote names.
    if (const auto id = find_catalogue_name(Flavor::classic_era, key)) return AuctionatorItem{*id, true};
    return std::nullopt;
}

void add_for_sale(ItemObservation& known, const ItemObservation& variant) {
    if (known.current == 0 || variant.current == 0) {
        known.current = std::max(known.current, variant.current);
    } else {
        known.current = std::min(known.current, variant.current);
    }
    if (!variant.quantity) return;
    const auto sum = std::uint64_t(known.quantity.value_or(0)) + *variant.quantity;
    known.quantity = std::min<std::uint64_t>(sum, std::numeric_limits<std::uint32_t>::max());
}

// If there is an entry for the item itself, it is used. Otherwise its variants are joined, with the lowest
// prices and the sum of all pieces. Variants that were not there on the newest day are not for sale any more.
void read_auctionator_item_table(ScannedItems& items, AuctionatorItem item, ItemObservation observation) {
    if (!observation.has_price()) return;
    const auto [place, isNew] = items.try_emplace(item.id);
    auto& [isBase, known] = place->second;
    known.isMixed = observation.isMixed = known.isMixed || observation.isMixed || !item.isBase;
    if (isNew || (item.isBase && !isBase)) {
        place->second = {item.isBase, std::move(observation)};
        return;
    }
    if (isBase && !item.isBase) return;

    if (known.newest_day() < observation.newest_day()) {
        known.current = observation.current;
        known.quantity = observation.quantity;
    } else if (known.newest_day() == observation.newest_day()) {
        add_for_sale(known, observation);
    }
    if (observation.days.empty()) return;
    for (auto& day : known.days) day.price = day.low;
    for (auto day : observation.days) {
        const auto [sameDay, isNewDay] = entry_of_day(known.days, day.day);
        if (!isNewDay) day.price = std::min(day.price, sameDay.price);
        if (isNewDay) sameDay = day;
        known.add_day(day);
    }
}

ItemObservation read_prices(LuaCursor& cursor, PriceTable& prices) {
    cursor.read_lua_table([&](std::optional<std::string_view> key) {
        return key && prices.read_entry(
                          *key,
                          [&] { return cursor.read_lua_number(); },
                          [&](auto& days) { cursor.read_lua_number_list(days); });
    });
    return prices.take();
}

// --- Realms have a hundred thousand items: they are read on all processors at once ---

constexpr std::size_t pieceSize = 1 << 20;

void add_items(ScannedItems& items, ScannedItems& more) {
    items.merge(more);
    for (auto& [id, item] : more)  // variants of items that were already read
        read_auctionator_item_table(items, {id, item.isBase}, std::move(item.observation));
}

// The text is read in several parts at the same time. Each part, except for the first, starts where an item
// seems to begin. That was right if the part before it ends exactly there. Otherwise reading continues from
// that end.
template <class Reader, class FindItem, class Read>
void read_in_pieces(
    Reader& reader, std::string_view text, FindItem find_item, Read read, ScannedItems& items) {
    struct Piece {
        Reader reader;
        const char *begin, *end;
        ScannedItems items = {};
        bool isLast = false;
    };
    for (bool ended = false; !ended;) {
        std::vector<Piece> pieces;
        const char* begin = reader.place();
        while (pieces.size() < worker_threads() && begin != text.end()) {
            const std::size_t next = begin - text.data() + pieceSize;
            const char* end = next < text.size() ? text.data() + find_item(text, next) : text.end();
            pieces.push_back({reader, begin, end});
            pieces.back().reader.go_to(begin);
            begin = end;
        }
        in_parallel(pieces.size(), [&](std::size_t i) {
            pieces[i].isLast = read(pieces[i].reader, pieces[i].end, pieces[i].items);
        });
        ended = pieces.empty();
        for (auto& piece : pieces) {
            if (ended || piece.begin != reader.place()) break;
            reader.go_to(piece.reader.place());
            ended = piece.isLast;
            add_items(items, piece.items);
        }
    }
}

// Finds a place after the ends of two tables: an item's days and the item itself.
std::size_t find_table_item(std::string_view text, std::size_t from) {
    const auto skip = [&](std::size_t at) {
        return std::min(text.find_first_not_of(" \t\r\n,", at), text.size());
    };
    for (auto brace = text.find('}', from); brace != text.npos; brace = text.find('}', brace + 1)) {
        const auto second = skip(brace + 1);
        if (second == text.size() || text[second] != '}') continue;
        const auto next = skip(second + 1);
        if (next != text.size() && text[next] == '[') return next;
    }
    return text.size();
}

// Whether an item seems to begin here: a short text of digits, followed by a map with one of the keys that
// items have.
std::size_t find_cbor_item(std::string_view blob, std::size_t from) {
    for (auto key = blob.find('\x41', from); key < blob.size() - 1; key = blob.find('\x41', key + 1)) {
        const bool beginsItem = (blob[key - 1] & 0xF0) == 0xA0 && contains("mhla", blob.substr(key + 1, 1));
        if (!beginsItem) continue;
        auto digits = key - 1;
        while (digits > from && is_digit(blob[digits - 1])) --digits;
        const auto size = key - 1 - digits;
        if (size > 0 && digits > from && blob[digits - 1] == static_cast<char>(0x40 | size))
            return digits - 1;
    }
    return blob.size();
}

bool read_table_items(LuaCursor& cursor, const char* until, ScannedItems& items) {
    PriceTable prices;
    const auto read_item = [&](std::optional<std::string_view> key) {
        if (key == "serialized" || key == "version") return false;
        const auto item = key ? parse_item_key(*key) : std::nullopt;
        if (cursor.at_string()) {
            const auto blob = cursor.read_lua_string();
            if (blob) decode_auctionator_cbor(*blob, items);
            return blob.has_value();
        }
        if (item) read_auctionator_item_table(items, *item, read_prices(cursor, prices));
        return item.has_value();
    };
    return cursor.read_lua_entries(read_item, until);
}

bool read_cbor_items(CborReader& reader, const char* until, ScannedItems& items) {
    PriceTable prices;
    const auto read_prices = [&](std::string_view key) {
        return prices.read_entry(
                   key,
                   [&] { return reader.cbor_read_number(); },
                   [&](auto& days) { reader.cbor_read_day_values(days); }) ||
               reader.cbor_skip_item();
    };
    const auto read_item = [&](std::string_view key) {
        const auto item = parse_item_key(key);
        if (!item) return reader.cbor_skip_item();
        const bool isWhole = reader.cbor_read_map(read_prices);
        auto observation = prices.take();
        if (isWhole) read_auctionator_item_table(items, *item, std::move(observation));
        return true;
    };
    return reader.cbor_read_entries(read_item, until);
}

}  // namespace

void decode_auctionator_cbor(std::string_view blob, ScannedItems& items) {
    CborReader reader(blob);
    if (reader.cbor_enter_map()) read_in_pieces(reader, blob, find_cbor_item, read_cbor_items, items);
}

void read_auctionator_file(const std::string& text, RealmMap& realms) {
    const LocalDays localDays;
    auto cursor = find_lua_global_table(text, "AUCTIONATOR_PRICE_DATABASE");
    if (!cursor) return;
    cursor->read_lua_table([&](std::optional<std::string_view> key) {
        if (!key || key->starts_with("__")) return false;
        const auto realm = normalize_realm_key(to_utf8(*key));
        ScannedItems items;
        if (cursor->at_table()) {
            cursor->enter_lua_table();
            read_in_pieces(*cursor, text, find_table_item, read_table_items, items);
        } else if (const auto blob = cursor->read_lua_string()) {
            decode_auctionator_cbor(*blob, items);
        } else {
            return false;
        }
        auto& known = realms[realm];
        for (auto& [id, item] : items) {
            auto& observation = item.observation;
            if (!observation.days.empty())
                observation.within = localDays.span_of(observation.days.back().day);
            merge_market_observation(known, id, std::move(observation));
        }
        return true;
    });
}

}  // namespace tallowick
