#include "sightings.h"

#include <algorithm>
#include <cmath>

#include "content_hash.h"
#include "lua_fields.h"
#include "news.h"
#include "text.h"

namespace tallowick {
namespace {

// The keys of a table that are ids, in their order.
std::vector<std::int64_t> ids_among_keys(const LuaTable& table) {
    std::vector<std::int64_t> ids;
    for (const auto& entry : table) {
        const auto id = lua_key_number(entry.key()).value_or(0);
        if (id > 0) ids.push_back(id);
    }
    std::ranges::sort(ids);
    return ids;
}

// How much a counter has grown. One that is lower than before began anew; what a damaged file says must not
// overflow the sums.
std::int64_t growth(std::int64_t& known, std::optional<double> number) {
    constexpr std::int64_t most = 1'000'000'000;
    const auto count = lua_count(number);
    const auto before = std::exchange(known, count);
    return std::min(before <= count ? count - before : count, most);
}

Amounts drop_growth(const LuaValue* drops, Known<KnownCounts>& known, std::string_view key) {
    Amounts grown;
    if (drops == nullptr || !drops->is_table()) return grown;
    auto& counts = entry_of(known, key);
    for (const auto& drop : drops->table()) {
        const auto more = growth(entry_of(counts, drop.key()), drop.number());
        if (more > 0) grown.emplace(drop.key(), more);
    }
    return grown;
}

std::optional<OutgoingSpawnPin> read_pin(const LuaTable& place) {
    auto zone = lua_trimmed_string(place.text("zone"));
    const auto x = lua_number_or_zero(place, "x"), y = lua_number_or_zero(place, "y");
    if (!zone || x <= 0 || y <= 0) return std::nullopt;
    return OutgoingSpawnPin{std::move(*zone), x, y};
}

// A run looks at 24 of the places that the companion keeps, beginning elsewhere each time that the file
// changes, so that all of them get their turn. The record's own place is one more.
std::vector<OutgoingSpawnPin> read_spawn_pins(const LuaTable& record, std::size_t start) {
    std::vector<OutgoingSpawnPin> pins;
    const auto& places = record.table("spawns");
    for (std::size_t i = 0; i != std::min(places.size(), mostSpawnPins); ++i) {
        const auto& place = places.begin()[(start + i) % places.size()];
        if (auto pin = read_pin(place.table())) pins.push_back(std::move(*pin));
    }
    if (auto own = read_pin(record)) pins.push_back(std::move(*own));
    return pins;
}

// Notes the places; gives those that were not known. With `areOld` none is news.
std::vector<OutgoingSpawnPin> select_new_spawn_pins(
    std::vector<OutgoingSpawnPin> pins, std::set<std::string, std::less<>>& cells, bool areOld) {
    std::erase_if(pins, [&](const OutgoingSpawnPin& pin) {
        return !cells.insert(spawn_cell_key(pin.zone, pin.x, pin.y)).second || areOld;
    });
    if (pins.size() > mostSpawnPins) pins.resize(mostSpawnPins);
    return pins;
}

// The fields that creatures and objects share; tells whether any of them is news.
template <class Record>
bool take_sightings(const LuaValue& entry, const Sightings& known, std::size_t start, Record& record) {
    const auto key = entry.key();
    const auto& table = entry.table();
    record.dropDeltas = drop_growth(table.find("drops"), known.drops, key);
    record.questDropDeltas = drop_growth(table.find("qDrops"), known.questDrops, key);

    auto& cells = entry_of(known.cells, key);
    const auto knownTime = entry_of(known.times, key);
    const bool areOld = cells.empty() && knownTime != 0 && change_time(table) <= knownTime;
    record.spawns = select_new_spawn_pins(read_spawn_pins(table, start), cells, areOld);
    if (!record.spawns.empty()) {
        const auto place = [&](std::string_view name) -> std::optional<double> {
            const auto number = table.number(name);
            return number && std::isfinite(*number) ? number : std::nullopt;
        };
        record.x = place("x");
        record.y = place("y");
    }
    return !record.spawns.empty() || !record.dropDeltas.empty() || !record.questDropDeltas.empty();
}

std::optional<std::int64_t> first_number(
    const LuaTable& table, std::string_view key, std::string_view older) {
    const auto number = table.number(key);
    const auto found = number ? number : table.number(older);
    return found ? std::optional(to_whole(*found)) : std::nullopt;
}

// What a creature teaches and asks for is only read when it is sent whole.
void take_trade(const LuaTable& table, OutgoingIngestNpc& npc) {
    npc.casts = ids_among_keys(table.table("casts"));
    npc.startsQuests = ids_among_keys(table.table("startsQuests"));
    npc.endsQuests = ids_among_keys(table.table("endsQuests"));
    for (const auto& spell : table.table("teaches")) {
        const auto id = lua_key_number(spell.key()).value_or(0);
        if (id > 0) npc.teaches[std::to_string(id)] = lua_count(spell.number());
    }
    for (const auto& item : table.table("currencyCosts")) {
        if (lua_key_number(item.key()).value_or(0) < 1) continue;
        Amounts costs;
        for (const auto& cost : item.table()) {
            if (lua_key_number(cost.key()).value_or(0) < 1) continue;
            costs.emplace(cost.key(), std::max<std::int64_t>(1, lua_count(cost.number())));
        }
        if (!costs.empty()) npc.currencyCosts.emplace(item.key(), std::move(costs));
    }
}

std::string content_hash_npc(const OutgoingIngestNpc& npc) {
    return content_hash_of(npc.id,
        npc.name,
        npc.subName,
        npc.creatureType,
        npc.maxHealth,
        npc.faction,
        npc.minLevel,
        npc.maxLevel,
        npc.rank,
        npc.zone,
        npc.vendorPrices);
}

// Objects that the companion knows by their name alone have ids made of it.
std::int64_t object_id_from_name(std::string_view name) {
    constexpr std::uint32_t basis = 2166136261, prime = 16777619;
    constexpr std::int64_t first = 900'000'000, count = 99'000'000;
    std::uint32_t hash = basis;
    for (const char letter : ascii_lower(name)) hash = (hash ^ static_cast<unsigned char>(letter)) * prime;
    return first + hash % count;
}

std::int64_t object_id(const LuaValue& entry, const std::string& name) {
    const auto id = entry_id(entry);
    return id > 0 || name.empty() ? id : object_id_from_name(name);
}

}  // namespace

void collect_npc_records(const LuaTable& entries, const Sightings& known, std::size_t start,
    std::vector<OutgoingIngestNpc>& found) {
    for (const auto& entry : entries) {
        OutgoingIngestNpc npc{.id = entry.is_table() ? entry_id(entry) : 0};
        if (npc.id < 1) continue;
        const auto& table = entry.table();
        take(table, "name", npc.name);
        take(table, "sub", npc.subName);
        take(table, "ctype", npc.creatureType);
        take(table, "fac", npc.faction);
        take(table, "maxHp", npc.maxHealth);
        take(table, "rank", npc.rank);
        take(table, "zone", npc.zone);
        npc.minLevel = first_number(table, "minL", "minLvl");
        npc.maxLevel = first_number(table, "maxL", "maxLvl");
        npc.killDelta = growth(entry_of(known.count, entry.key()), table.number("kills"));
        npc.questKillDelta = growth(entry_of(known.questCount, entry.key()), table.number("qKills"));
        npc.vendorPrices = positive_amounts(table.table("vendor"));
        const bool hasGrown =
            take_sightings(entry, known, start, npc) || npc.killDelta + npc.questKillDelta > 0;

        const bool isChanged = is_news(entry, content_hash_npc(npc), known.times, known.hashes);
        if (isChanged) take_trade(table, npc);
        if (!isChanged) npc.vendorPrices.clear();
        if (isChanged || hasGrown) found.push_back(std::move(npc));
    }
}

void collect_object_records(const LuaTable& entries, const Sightings& known, std::size_t start,
    std::vector<OutgoingIngestObject>& found) {
    for (const auto& entry : entries) {
        if (!entry.is_table()) continue;
        const auto& table = entry.table();
        OutgoingIngestObject object;
        take(table, "name", object.name);
        object.id = object_id(entry, object.name);
        if (object.id < 1) continue;
        take(table, "zone", object.zone);
        object.openDelta = growth(entry_of(known.count, entry.key()), table.number("opens"));
        object.questOpenDelta = growth(entry_of(known.questCount, entry.key()), table.number("qOpens"));
        const bool hasGrown =
            take_sightings(entry, known, start, object) || object.openDelta + object.questOpenDelta > 0;

        const auto hash = content_hash_of(object.id, object.name, object.zone);
        if (is_news(entry, hash, known.times, known.hashes) || hasGrown) found.push_back(std::move(object));
    }
}

std::string spawn_cell_key(std::string_view zone, double x, double y) {
    const auto cell = [](double place) { return std::to_string(to_whole(std::round(2 * place))); };
    return ascii_lower(trim(zone)) + ":" + cell(x) + ":" + cell(y);
}

}  // namespace tallowick
