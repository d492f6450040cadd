/*
 * Joins newly read records with those that wait for the server, flavor by flavor, and moves
 * finished batches on for sending. New records enter through merge_into_spool, get a key, and are
 * either stored as they are or merged field by field into the record that has this key. Closing
 * moves a flavor's batch from `flavors` to `sent`, where nothing here changes it any more. Records
 * that come later start a new batch under `flavors`, and counting looks at both places.
 */
#include "spool.h"

#include <algorithm>
#include <cmath>

#include "sightings.h"
#include "text.h"

namespace tallowick {
namespace {

template <class Value>
void replace_if_known(std::optional<Value>& old, std::optional<Value>& news) {
    if (news) old = std::move(news);
}
template <class Filled>
    requires requires(Filled value) { value.empty(); }
void replace_if_known(Filled& old, Filled& news) {
    if (!news.empty()) old = std::move(news);
}
// A plain number cannot say that it is missing, so the newer one wins even if it is 0. Counters
// must therefore be added up in `news` before the fields are replaced.
void replace_if_known(std::int64_t& old, std::int64_t& news) { old = news; }

// Values in a newer record replace older ones. Values that are missing in the newer one stay.
template <class T, auto... members>
void replace_known_fields(T& old, T& news, Record<members...>) {
    (..., replace_if_known(old.*members, news.*members));
}

template <class T>
void merge(T& old, T& news) {
    replace_known_fields(old, news, describe(Type<T>{}));
}

// Joins places without adding their counts: if a place has 3 and arrives again with 5, it keeps 5.
// The first pin's coordinates stay. When the list is full, new places are dropped, but known ones
// can still get a higher count.
void merge_spawn_pins(
    std::vector<OutgoingSpawnPin>& existing, const std::vector<OutgoingSpawnPin>& incoming) {
    // The distance is tested on each axis separately: 40.0 and 40.5 are the same spot, 40.0 and
    // 41.0 are not.
    constexpr double sameSpot = 0.6;
    for (const auto& pin : incoming) {
        const auto known = std::ranges::find_if(existing, [&](const OutgoingSpawnPin& other) {
            return std::abs(other.x - pin.x) < sameSpot && std::abs(other.y - pin.y) < sameSpot &&
                   equal_ignoring_case(other.zone, pin.zone);
        });
        if (known != existing.end()) {
            known->count = std::max(known->count, pin.count);
        } else if (existing.size() < mostSpawnPins) {
            existing.push_back(pin);
        }
    }
}

// A negative amount counts as 0, so a sum never shrinks here, but its key is still entered.
void add(Amounts& sum, const Amounts& more) {
    for (const auto& [key, amount] : more) sum[key] += std::max<std::int64_t>(0, amount);
}

void unite(std::vector<std::int64_t>& ids, const std::vector<std::int64_t>& more) {
    ids.insert(ids.end(), more.begin(), more.end());
    // std::unique only removes equal neighbours, so the ids have to be sorted first: 7, 3 and 3, 9
    // become 3, 7, 9.
    std::ranges::sort(ids);
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
}

// 0 means that the companion has not seen a price.
void take_known_prices(Amounts& prices, const Amounts& news) {
    for (const auto& [key, price] : news) {
        // A key is entered even if its price is 0. A known price of 250 survives a 0 but gives way
        // to 300.
        auto& known = prices[key];
        if (price > 0) known = price;
    }
}

std::optional<std::int64_t> larger(std::optional<std::int64_t> one, std::optional<std::int64_t> other) {
    return std::max(one, other);  // "empty" counts as less than every number
}

// The lower of two lowest levels. 0 means that there is none.
std::optional<std::int64_t> lowest(std::optional<std::int64_t> known, std::optional<std::int64_t> news) {
    return known.value_or(0) > 0 && news && *known < *news ? known : news;
}

// Creatures and objects both have counters, which are added up, and places.
template <class Record>
void merge_sightings(Record& old, Record& news) {
    merge_spawn_pins(old.spawns, news.spawns);
    add(old.dropDeltas, news.dropDeltas);
    add(old.questDropDeltas, news.questDropDeltas);
    news.spawns.clear();
    news.dropDeltas.clear();
    news.questDropDeltas.clear();
}

// Joins two records of the same thing. First the values that must be combined are calculated. Then the newer
// record's values replace those of the older one.
void merge(OutgoingIngestNpc& old, OutgoingIngestNpc& news) {
    merge_sightings(old, news);
    // The sum goes into `news` because that value replaces the old one at the end. With 4 waiting
    // and 3 new, `news` holds 7; a sum stored in `old` would be overwritten with 3.
    news.killDelta = old.killDelta + std::max<std::int64_t>(0, news.killDelta);
    news.questKillDelta = old.questKillDelta + std::max<std::int64_t>(0, news.questKillDelta);
    news.maxHealth = larger(old.maxHealth, news.maxHealth);
    news.minLevel = lowest(old.minLevel, news.minLevel);
    news.maxLevel = larger(old.maxLevel, news.maxLevel);
    news.rank = larger(old.rank, news.rank);
    unite(news.casts, old.casts);
    unite(news.startsQuests, old.startsQuests);
    unite(news.endsQuests, old.endsQuests);
    // Here the result is built in `old`. Emptying the newer map keeps the final replacement from
    // overwriting it.
    take_known_prices(old.vendorPrices, std::exchange(news.vendorPrices, {}));
    take_known_prices(old.teaches, std::exchange(news.teaches, {}));
    // Takes over only the keys that the newer record lacks, so newer costs win.
    news.currencyCosts.merge(old.currencyCosts);
    replace_known_fields(old, news, describe(Type<OutgoingIngestNpc>{}));
}

void merge(OutgoingIngestObject& old, OutgoingIngestObject& news) {
    merge_sightings(old, news);
    news.openDelta = old.openDelta + std::max<std::int64_t>(0, news.openDelta);
    news.questOpenDelta = old.questOpenDelta + std::max<std::int64_t>(0, news.questOpenDelta);
    replace_known_fields(old, news, describe(Type<OutgoingIngestObject>{}));
}

// Recipes and zone maps are replaced as a whole, so a value that is missing in the newer one does
// not stay.
void merge(OutgoingIngestRecipe& old, OutgoingIngestRecipe& news) { old = std::move(news); }
void merge(OutgoingIngestZoneMap& old, OutgoingIngestZoneMap& news) { old = std::move(news); }

std::string key_of(const OutgoingIngestRecipe& recipe) { return std::to_string(recipe.spellId); }
std::string key_of(const OutgoingIngestZoneMap& map) { return ascii_lower(map.zone); }
std::string key_of(const auto& record) { return std::to_string(record.id); }

// The overloads of merge and key_of must stay above this template. They are in an unnamed
// namespace, so later ones would not be found through their arguments' types.
template <class Record>
void merge_all(Known<Record>& waiting, std::vector<Record> records) {
    waiting.reserve(waiting.size() + records.size());
    for (auto& record : records) {
        const auto [known, isNew] = waiting.try_emplace(key_of(record), std::move(record));
        // try_emplace leaves `record` untouched if the key exists, so it can still be merged.
        // Duplicates within one run are joined in the same way.
        if (!isNew) merge(known->second, record);
    }
}

std::int64_t sum_of_drops(const auto& records) {
    std::int64_t sum = 0;
    for (const auto& [key, record] : records) {
        for (const auto& [item, amount] : record.dropDeltas) sum += amount;
    }
    return sum;
}

}  // namespace

void merge_into_spool(
    SpooledFlavorBatch& batch, const std::optional<std::string>& realm, CodexRecords records) {
    // The first realm that is known stays for the whole batch.
    if (!batch.realm) batch.realm = realm;
    merge_all(batch.items, std::move(records.items));
    merge_all(batch.quests, std::move(records.quests));
    merge_all(batch.npcs, std::move(records.npcs));
    merge_all(batch.objects, std::move(records.objects));
    merge_all(batch.spells, std::move(records.spells));
    merge_all(batch.recipes, std::move(records.recipes));
    merge_all(batch.zoneMaps, std::move(records.zoneMaps));
}

void merge_into_spool(
    Known<OutgoingArmoryCharacter>& waiting, std::vector<OutgoingArmoryCharacter> characters) {
    for (auto& character : characters) {
        // Spaces around the names and the case of ASCII letters make no difference: " Area " and
        // "Lina" give "area:lina". The key must be built before the character is moved.
        auto key = ascii_lower(trim(character.realm)) + ":" + ascii_lower(trim(character.name));
        waiting.insert_or_assign(std::move(key), std::move(character));
    }
}

void add_watermark(SpooledFlavorBatch& batch, const std::string& digest) {
    constexpr std::size_t mostWatermarks = 32;
    auto& digests = batch.sourceWatermarks;
    // A digest that is noted again keeps its place, so the 33rd different one pushes out the one
    // that was noted first.
    if (std::ranges::find(digests, digest) != digests.end()) return;
    digests.push_back(digest);
    if (digests.size() > mostWatermarks) digests.erase(digests.begin());
}

bool close_batches(CodexLocalSpool& spool) {
    const auto before = spool.flavors.size();
    for (auto next = spool.flavors.begin(); next != spool.flavors.end();) {
        // The iterator moves on first, because erasing the entry makes `waiting` invalid.
        const auto waiting = next++;
        auto& [flavor, batch] = *waiting;
        // If `sent` still has a batch of this flavor, try_emplace moves nothing, and the waiting
        // batch stays complete and keeps growing.
        const bool isClosed = !batch.empty() && spool.sent.try_emplace(flavor, std::move(batch)).second;
        if (isClosed) spool.flavors.erase(waiting);
    }
    return spool.flavors.size() < before;
}

// A record that is in both a sent and a waiting batch counts twice. Recipes, zone maps and drops
// for quests are left out.
PendingRecords count_pending(const CodexLocalSpool& spool) {
    PendingRecords pending;
    for (const auto* batches : {&spool.sent, &spool.flavors}) {
        for (const auto& [flavor, batch] : *batches) {
            pending.pendingItems += batch.items.size();
            pending.pendingQuests += batch.quests.size();
            pending.pendingNpcs += batch.npcs.size();
            pending.pendingObjects += batch.objects.size();
            pending.pendingSpells += batch.spells.size();
            pending.pendingDropSamples += sum_of_drops(batch.npcs) + sum_of_drops(batch.objects);
        }
    }
    return pending;
}

}  // namespace tallowick
