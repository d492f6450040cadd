/*
 * Turns the companion's tables of creatures and objects into records for the server, and keeps in
 * the ledger what has been seen. Each valid entry goes through three checks: `Counters` works out
 * how far kills, opens and drops have grown, `take_places` picks places in cells that are not
 * stored yet, and `is_news` compares time and digest. The entry is passed on if at least one of
 * them finds something. `take_places` and `is_news` share the ledger's times, so `is_news`, which
 * overwrites them, has to run last.
 */
#include "sightings.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "content_hash.h"
#include "lua_fields.h"
#include "news.h"
#include "text.h"

namespace tallowick {
namespace {

// The keys of a table that are ids, in ascending order.
std::vector<std::int64_t> ids_among_keys(const LuaTable& table) {
    std::vector<std::int64_t> ids;
    for (const auto& entry : table) {
        const auto id = lua_key_number(entry.key()).value_or(0);
        if (id > 0) ids.push_back(id);
    }
    // These lists go into the creature's digest, so their order must not depend on the order in
    // the file.
    std::ranges::sort(ids);
    return ids;
}

// The counters of a record.
struct Tally {
    // For creatures these are `kills` and `qKills`, for objects `opens` and `qOpens`.
    std::int64_t count = 0, questCount = 0;
    KnownCounts drops, questDrops;
};

KnownCounts read_drops(const LuaTable& table) {
    KnownCounts counts;
    counts.reserve(table.size());
    for (const auto& drop : table) counts.emplace(drop.key(), lua_count(drop.number()));
    return counts;
}

std::int64_t count_of(const KnownCounts& counts, std::string_view key) {
    const auto found = counts.find(key);
    return found == counts.end() ? 0 : found->second;
}

// An item that is gone from `counts` counts as 0, while an item that is only in `counts` does not
// matter. So {A: 5, B: 1} is not less than {A: 5}, but {B: 9} is.
bool is_less(const KnownCounts& counts, const KnownCounts& before) {
    return std::ranges::any_of(
        before, [&](const auto& known) { return count_of(counts, known.first) < known.second; });
}

// One smaller counter is enough, even if others have grown: 12 kills after 10 are still less if a
// drop fell from 3 to 2.
bool is_less(const Tally& tally, const Tally& before) {
    return tally.count < before.count || tally.questCount < before.questCount ||
           is_less(tally.drops, before.drops) || is_less(tally.questDrops, before.questDrops);
}

// The numbers in a damaged file must not cause an overflow.
std::int64_t growth(std::int64_t count, std::int64_t before) {
    constexpr std::int64_t most = 1'000'000'000;
    return std::min(count - before, most);
}

// Items without an increase are left out, so an empty result means no growth. {A: 7, B: 2} against
// {A: 4, B: 2} gives only {A: 3}.
Amounts growth(const KnownCounts& drops, const KnownCounts& before) {
    Amounts grown;
    for (const auto& [item, count] : drops) {
        const auto more = growth(count, count_of(before, item));
        if (more > 0) grown.emplace(item, more);
    }
    return grown;
}

// The counters for one kind of records. They always match the file. So if a record was removed from it and
// returns, it starts at 0.
class Counters {
public:
    // Takes the old counters out and leaves the ledger's maps empty, so that `take_growth` fills
    // them only with records that are still in the file. One instance has to serve the whole
    // table, because a second one would take the counters just written for the old ones.
    explicit Counters(SightingsLedger& ledger)
        : ledger_(ledger),
          count_(std::exchange(ledger.count, {})),
          questCount_(std::exchange(ledger.questCount, {})),
          drops_(std::exchange(ledger.drops, {})),
          questDrops_(std::exchange(ledger.questDrops, {})) {}

    // Writes the increase of the record's counters into its fields. Returns whether there is any.
    template <class Record>
    bool take_growth(const LuaValue& entry, std::string_view count, std::string_view questCount,
        std::int64_t Record::* delta, std::int64_t Record::* questDelta, Record& record) {
        const auto& table = entry.table();
        const Tally tally{lua_count(table.number(count)),
            lua_count(table.number(questCount)),
            read_drops(table.table("drops")),
            read_drops(table.table("qDrops"))};
        // Without an earlier tally no growth is reported. The counters are stored below all the
        // same, so the next run measures from the numbers that are in the file now.
        if (const auto before = held_against(entry, tally)) {
            record.*delta = growth(tally.count, before->count);
            record.*questDelta = growth(tally.questCount, before->questCount);
            record.dropDeltas = growth(tally.drops, before->drops);
            record.questDropDeltas = growth(tally.questDrops, before->questDrops);
        }
        ledger_.count.emplace(entry.key(), tally.count);
        ledger_.questCount.emplace(entry.key(), tally.questCount);
        if (!tally.drops.empty()) ledger_.drops.emplace(entry.key(), tally.drops);
        if (!tally.questDrops.empty()) ledger_.questDrops.emplace(entry.key(), tally.questDrops);
        return record.*delta + record.*questDelta > 0 || !record.dropDeltas.empty() ||
               !record.questDropDeltas.empty();
    }

private:
    // The earlier counters of a record. Returns nothing if there is no increase, if another ledger counts the
    // record, or if the file is an old copy in which the player went on: then nobody can tell how much is
    // new.
    std::optional<Tally> held_against(const LuaValue& entry, const Tally& tally) {
        if (ledger_.isCountedElsewhere) return std::nullopt;
        const auto key = entry.key();
        const auto time = change_time(entry.table());
        const bool hasTime = time > 1;
        // This has to come before the check of `hasBegunAnew`. Otherwise the whole tally of a
        // record that is no later than `newest` would be reported as growth.
        if (hasTime && time <= ledger_.newest) return std::nullopt;
        if (ledger_.hasBegunAnew) return Tally{};
        Tally before{count_of(count_, key), count_of(questCount_, key)};
        // The old drops are moved out, not copied, so this gives the right answer only once for
        // each key.
        if (const auto drops = drops_.find(key); drops != drops_.end())
            before.drops = std::move(drops->second);
        if (const auto drops = questDrops_.find(key); drops != questDrops_.end())
            before.questDrops = std::move(drops->second);
        if (!is_less(tally, before)) return before;
        // Lower counters without a time are taken as a fresh start: 3 kills after 10 are reported
        // as 3. With a time, nothing is reported. In both cases 3 is what the ledger holds
        // afterwards.
        return hasTime ? std::nullopt : std::optional(Tally{});
    }

    SightingsLedger& ledger_;
    KnownCounts count_, questCount_;
    Known<KnownCounts> drops_, questDrops_;
};

std::optional<OutgoingSpawnPin> read_pin(const LuaTable& place) {
    auto zone = lua_trimmed_string(place.text("zone"));
    const auto x = lua_number_or_zero(place, "x"), y = lua_number_or_zero(place, "y");
    if (!zone || x <= 0 || y <= 0) return std::nullopt;
    return OutgoingSpawnPin{std::move(*zone), x, y};
}

// Each run only looks at 24 of the places that the companion has stored. It starts at another one whenever
// the file has changed, so that all places are sent after some time. The record's own place is sent in
// addition.
std::vector<OutgoingSpawnPin> read_spawn_pins(const LuaTable& record, std::size_t start) {
    std::vector<OutgoingSpawnPin> pins;
    const auto& places = record.table("spawns");
    for (std::size_t i = 0; i != std::min(places.size(), mostSpawnPins); ++i) {
        // The index wraps round: with 30 places and a start of 28, it reads 28 and 29, then 0 to
        // 21. If there are no places, the loop does not run and nothing is divided by 0.
        const auto& place = places.begin()[(start + i) % places.size()];
        if (auto pin = read_pin(place.table())) pins.push_back(std::move(*pin));
    }
    if (auto own = read_pin(record)) pins.push_back(std::move(*own));
    return pins;
}

// Stores the places and returns those that are new. With `areOld`, none counts as new.
std::vector<OutgoingSpawnPin> select_new_spawn_pins(
    std::vector<OutgoingSpawnPin> pins, std::set<std::string, std::less<>>& cells, bool areOld) {
    std::erase_if(pins, [&](const OutgoingSpawnPin& pin) {
        // The cell is inserted before `areOld` is looked at, so old places are remembered as well
        // and do not appear as new later. Of two pins in the same cell, only the first remains.
        return !cells.insert(spawn_cell_key(pin.zone, pin.x, pin.y)).second || areOld;
    });
    if (pins.size() > mostSpawnPins) pins.resize(mostSpawnPins);
    return pins;
}

// Adds the places that are new. Returns whether there are any.
template <class Record>
bool take_places(const LuaValue& entry, SightingsLedger& ledger, std::size_t start, Record& record) {
    const auto key = entry.key();
    const auto& table = entry.table();
    auto& cells = entry_of(ledger.cells, key);
    const auto knownTime = entry_of(ledger.times, key);
    // Applies to a record that has a known time but no stored cells. If the known time is 50 and
    // the record still says 50, its places only fill the cells; at 51 they are reported.
    const bool areOld = cells.empty() && knownTime != 0 && change_time(table) <= knownTime;
    record.spawns = select_new_spawn_pins(read_spawn_pins(table, start), cells, areOld);
    if (record.spawns.empty()) return false;
    const auto coordinate = [&](std::string_view name) -> std::optional<double> {
        const auto number = table.number(name);
        return number && std::isfinite(*number) ? number : std::nullopt;
    };
    record.x = coordinate("x");
    record.y = coordinate("y");
    return true;
}

std::optional<std::int64_t> first_number(
    const LuaTable& table, std::string_view key, std::string_view older) {
    // The older key is only used if the newer one has no number, for example `minLvl` if `minL` is
    // missing.
    const auto number = table.number(key);
    const auto found = number ? number : table.number(older);
    return found ? std::optional(to_whole(*found)) : std::nullopt;
}

// What a creature casts, teaches and offers. It is always sent as a whole.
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
            // A cost below 1 is raised to 1, so a valid currency never appears as free.
            costs.emplace(cost.key(), std::max<std::int64_t>(1, lua_count(cost.number())));
        }
        if (!costs.empty()) npc.currencyCosts.emplace(item.key(), std::move(costs));
    }
}

void clear_trade(OutgoingIngestNpc& npc) {
    npc.vendorPrices.clear();
    npc.casts.clear();
    npc.teaches.clear();
    npc.startsQuests.clear();
    npc.endsQuests.clear();
    npc.currencyCosts.clear();
}

std::string content_hash_npc(const OutgoingIngestNpc& npc) {
    // The order of these values is part of the digest. If it changes, or a value is added for all
    // creatures, the stored digests no longer match and unchanged creatures count as news.
    const auto hash = [&](const auto&... more) {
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
            npc.vendorPrices,
            more...);
    };
    // Older versions calculated this digest without these values. Most creatures are still stored with such a
    // digest.
    const bool hasMore = !npc.casts.empty() || !npc.teaches.empty() || !npc.startsQuests.empty() ||
                         !npc.endsQuests.empty() || !npc.currencyCosts.empty();
    return hasMore ? hash(npc.casts, npc.teaches, npc.startsQuests, npc.endsQuests, npc.currencyCosts)
                   : hash();
}

// Ids from 900,000,000 to 998,999,999 belong to objects that are known only by name.
// `object_id_from_name` creates them and `is_known_by_name` recognizes them, so both must use the
// same bounds.
constexpr std::int64_t firstIdOfName = 900'000'000, idsOfNames = 99'000'000;

// This is the 32-bit FNV-1a hash of the name in lower case, moved into the range above; the
// multiplication is meant to wrap. A hash of 123,456,789 leaves a remainder of 24,456,789 and
// gives the id 924,456,789. The same name gets the same id on every machine, but two names can
// share one.
std::int64_t object_id_from_name(std::string_view name) {
    constexpr std::uint32_t basis = 2166136261, prime = 16777619;
    std::uint32_t hash = basis;
    for (const char letter : ascii_lower(name)) hash = (hash ^ static_cast<unsigned char>(letter)) * prime;
    return firstIdOfName + hash % idsOfNames;
}

// Without an id and a name the result stays below 1, and the caller skips the entry.
std::int64_t object_id(const LuaValue& entry, const std::string& name) {
    const auto id = entry_id(entry);
    return id > 0 || name.empty() ? id : object_id_from_name(name);
}

}  // namespace

void collect_npc_records(const LuaTable& entries, SightingsLedger& ledger, std::size_t start,
    std::vector<OutgoingIngestNpc>& found) {
    Counters counters(ledger);
    for (const auto& entry : entries) {
        // `entry_id` reads the entry as a table, so anything else gets 0 here and is skipped.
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
        npc.vendorPrices = positive_amounts(table.table("vendor"));
        take_trade(table, npc);
        // Both results are kept in variables because the calls also update the ledger. Inside the
        // condition below, `||` could skip one of them, and its counters or cells would not be
        // stored.
        const bool hasGrown = counters.take_growth(
            entry, "kills", "qKills", &OutgoingIngestNpc::killDelta, &OutgoingIngestNpc::questKillDelta, npc);
        const bool hasPlaces = take_places(entry, ledger, start, npc);

        const bool isChanged = is_news(entry, content_hash_npc(npc), ledger.times, ledger.hashes);
        // If only counters or places are new, the trade data are left out of the record. This must
        // follow the digest, which covers them; clearing them earlier would make the creature look
        // changed.
        if (!isChanged) clear_trade(npc);
        if (isChanged || hasGrown || hasPlaces) found.push_back(std::move(npc));
    }
}

void collect_object_records(const LuaTable& entries, SightingsLedger& ledger, std::size_t start,
    std::vector<OutgoingIngestObject>& found) {
    Counters counters(ledger);
    for (const auto& entry : entries) {
        if (!entry.is_table()) continue;
        const auto& table = entry.table();
        OutgoingIngestObject object;
        take(table, "name", object.name);
        // The name has to be read first, since it replaces a missing id.
        object.id = object_id(entry, object.name);
        if (object.id < 1) continue;
        take(table, "zone", object.zone);
        const bool hasGrown = counters.take_growth(entry,
            "opens",
            "qOpens",
            &OutgoingIngestObject::openDelta,
            &OutgoingIngestObject::questOpenDelta,
            object);
        const bool hasPlaces = take_places(entry, ledger, start, object);

        // Counters and places are not in this digest. Their changes are noticed only through
        // `hasGrown` and `hasPlaces`.
        const auto hash = content_hash_of(object.id, object.name, object.zone);
        const bool isChanged = is_news(entry, hash, ledger.times, ledger.hashes);
        if (isChanged || hasGrown || hasPlaces) found.push_back(std::move(object));
    }
}

bool is_known_by_name(std::int64_t objectId) {
    return objectId >= firstIdOfName && objectId < firstIdOfName + idsOfNames;
}

std::string spawn_cell_key(std::string_view zone, double x, double y) {
    // A cell is half a percent wide: 45.3 and 45.6 both become 91, while 45.2 becomes 90. Small
    // differences in position therefore do not make a new place.
    const auto cell = [](double percent) { return std::to_string(to_whole(std::round(2 * percent))); };
    return ascii_lower(trim(zone)) + ":" + cell(x) + ":" + cell(y);
}

}  // namespace tallowick
