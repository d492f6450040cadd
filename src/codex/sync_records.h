#pragma once

#include <set>
#include <unordered_map>

#include "armory_records.h"

// The data that the sync stores between its runs, and its reports for the page.
namespace tallowick {

// Tables by id, as text. They have tens of thousands of entries and need no order.
struct TextHash : std::hash<std::string_view> {
    using is_transparent = void;
};
template <class Value>
using Known = std::unordered_map<std::string, Value, TextHash, std::equal_to<>>;

using KnownCounts = Known<std::int64_t>;
using KnownTimes = Known<std::uint64_t>;
using KnownTexts = Known<std::string>;
using KnownPlaces = Known<std::set<std::string, std::less<>>>;

// How far one of the companion's files was read. The times are the newest ones that were ever seen. The
// counters are those of the present file: if an old copy replaces it, they go back, too.
struct FileSyncCursor {
    std::string lastFileSha256;
    std::string origin;  // the companion's name for its recordings
    std::string cachedFlavor;
    std::uint64_t cachedLocalItems = 0;
    std::uint64_t cachedLocalQuests = 0;
    std::uint64_t cachedLocalNpcs = 0;
    std::uint64_t cachedLocalObjects = 0;
    std::uint64_t cachedLocalSpells = 0;
    KnownTimes itemTs;
    KnownTexts itemHashes;
    KnownTimes questTs;
    KnownTexts questHashes;
    KnownTimes npcTs;
    KnownTexts npcHashes;
    KnownPlaces npcSpawnCells;
    KnownCounts npcKills;
    KnownCounts npcQKills;
    Known<KnownCounts> npcDrops;
    Known<KnownCounts> npcQDrops;
    KnownTimes objectTs;
    KnownTexts objectHashes;
    KnownPlaces objectSpawnCells;
    KnownCounts objectOpens;
    KnownCounts objectQOpens;
    Known<KnownCounts> objectDrops;
    Known<KnownCounts> objectQDrops;
    KnownTimes spellTs;
    KnownTexts spellHashes;
    KnownTexts recipeHashes;
    KnownTexts zoneMapHashes;
    KnownTexts armoryCharHashes;             // the characters that the present account has or gets next
    Known<KnownTexts> armoryHashesOfOthers;  // the same for the other accounts at the server
};

constexpr auto describe(Type<FileSyncCursor>) {
    return record(field<&FileSyncCursor::lastFileSha256>(or_default),
        field<&FileSyncCursor::origin>(whenFilled),
        field<&FileSyncCursor::cachedFlavor>(or_default),
        field<&FileSyncCursor::cachedLocalItems>(or_default),
        field<&FileSyncCursor::cachedLocalQuests>(or_default),
        field<&FileSyncCursor::cachedLocalNpcs>(or_default),
        field<&FileSyncCursor::cachedLocalObjects>(or_default),
        field<&FileSyncCursor::cachedLocalSpells>(or_default),
        field<&FileSyncCursor::itemTs>(or_default),
        field<&FileSyncCursor::itemHashes>(or_default),
        field<&FileSyncCursor::questTs>(or_default),
        field<&FileSyncCursor::questHashes>(or_default),
        field<&FileSyncCursor::npcTs>(or_default),
        field<&FileSyncCursor::npcHashes>(or_default),
        field<&FileSyncCursor::npcSpawnCells>(or_default),
        field<&FileSyncCursor::npcKills>(or_default),
        field<&FileSyncCursor::npcQKills>(or_default),
        field<&FileSyncCursor::npcDrops>(or_default),
        field<&FileSyncCursor::npcQDrops>(or_default),
        field<&FileSyncCursor::objectTs>(or_default),
        field<&FileSyncCursor::objectHashes>(or_default),
        field<&FileSyncCursor::objectSpawnCells>(or_default),
        field<&FileSyncCursor::objectOpens>(or_default),
        field<&FileSyncCursor::objectQOpens>(or_default),
        field<&FileSyncCursor::objectDrops>(or_default),
        field<&FileSyncCursor::objectQDrops>(or_default),
        field<&FileSyncCursor::spellTs>(or_default),
        field<&FileSyncCursor::spellHashes>(or_default),
        field<&FileSyncCursor::recipeHashes>(or_default),
        field<&FileSyncCursor::zoneMapHashes>(or_default),
        field<&FileSyncCursor::armoryCharHashes>(or_default),
        field<&FileSyncCursor::armoryHashesOfOthers>(whenFilled));
}

// How much is waiting in the spool.
struct PendingRecords {
    std::uint64_t pendingItems = 0;
    std::uint64_t pendingQuests = 0;
    std::uint64_t pendingNpcs = 0;
    std::uint64_t pendingObjects = 0;
    std::uint64_t pendingSpells = 0;
    std::int64_t pendingDropSamples = 0;
};

constexpr auto describe(Type<PendingRecords>) {
    return record(field<&PendingRecords::pendingItems>,
        field<&PendingRecords::pendingQuests>,
        field<&PendingRecords::pendingNpcs>,
        field<&PendingRecords::pendingObjects>,
        field<&PendingRecords::pendingSpells>,
        field<&PendingRecords::pendingDropSamples>);
}

struct CodexSyncLedger {
    Known<FileSyncCursor> files;         // by the files' paths
    KnownTexts lastUploadedBatchSha256;  // by the flavor's name at the server, like the next member
    KnownTimes lastUploadedAt;
    Known<KnownTimes> characterTimes;  // by flavor: the time of the newest state of each character
    std::string armoryAccount;         // the account at the server that got characters last
    // The ledger's name for the companion, which gets it when it is installed.
    std::string id;
    // How much is waiting in the spool, which can have hundreds of megabytes.
    std::optional<PendingRecords> pending;
};

constexpr auto describe(Type<CodexSyncLedger>) {
    return record(field<&CodexSyncLedger::files>(or_default),
        field<&CodexSyncLedger::lastUploadedBatchSha256>(or_default),
        field<&CodexSyncLedger::lastUploadedAt>(or_default),
        field<&CodexSyncLedger::characterTimes>(or_default),
        field<&CodexSyncLedger::armoryAccount>(whenFilled),
        field<&CodexSyncLedger::id>(whenFilled),
        field<&CodexSyncLedger::pending>(whenKnown));
}

// The waiting records of one flavor.
struct SpooledFlavorBatch {
    std::optional<std::string> realm;
    std::vector<std::string> sourceWatermarks;  // digests of the files from which the records come
    Known<OutgoingIngestItem> items;
    Known<OutgoingIngestQuest> quests;
    Known<OutgoingIngestNpc> npcs;
    Known<OutgoingIngestObject> objects;
    Known<OutgoingIngestSpell> spells;
    Known<OutgoingIngestRecipe> recipes;
    Known<OutgoingIngestZoneMap> zoneMaps;

    bool empty() const {
        return items.empty() && quests.empty() && npcs.empty() && objects.empty() && spells.empty() &&
               recipes.empty() && zoneMaps.empty();
    }
};

constexpr auto describe(Type<SpooledFlavorBatch>) {
    return record(field<&SpooledFlavorBatch::realm>(whenKnown),
        field<&SpooledFlavorBatch::sourceWatermarks>(or_default),
        field<&SpooledFlavorBatch::items>(or_default),
        field<&SpooledFlavorBatch::quests>(or_default),
        field<&SpooledFlavorBatch::npcs>(or_default),
        field<&SpooledFlavorBatch::objects>(or_default),
        field<&SpooledFlavorBatch::spells>(or_default),
        field<&SpooledFlavorBatch::recipes>(or_default),
        field<&SpooledFlavorBatch::zoneMaps>(or_default));
}

struct CodexLocalSpool {
    Known<SpooledFlavorBatch> flavors;
    Known<SpooledFlavorBatch> sent;  // the records as they were sent, kept until the server answers
    Known<Known<OutgoingArmoryCharacter>> armoryByFlavor;
    // The texts of these quests no longer contain their reader's name; older versions do not have this mark.
    bool isWithoutReaders = false;
};

constexpr auto describe(Type<CodexLocalSpool>) {
    return record(field<&CodexLocalSpool::flavors>(or_default),
        field<&CodexLocalSpool::sent>(or_default),
        field<&CodexLocalSpool::armoryByFlavor>(or_default),
        field<&CodexLocalSpool::isWithoutReaders>(or_default));
}

// What the page shows about a run.
struct CodexSyncStatus : PendingRecords {
    std::uint64_t localItemsTracked = 0;
    std::uint64_t localQuestsTracked = 0;
    std::uint64_t localNpcsTracked = 0;
    std::uint64_t localObjectsTracked = 0;
    std::uint64_t localSpellsTracked = 0;
    std::uint64_t uploadedItems = 0;
    std::uint64_t uploadedQuests = 0;
    std::uint64_t uploadedNpcs = 0;
    std::uint64_t uploadedObjects = 0;
    std::uint64_t uploadedSpells = 0;
    std::int64_t uploadedDropSamples = 0;
    std::uint64_t uploadedCharacters = 0;  // the number of characters that were sent to the armory
    bool requiresAuth = false;
    std::optional<std::string> clientId;
    std::optional<std::string> fileSha256;
    std::optional<std::string> batchSha256;
    std::optional<std::uint64_t> lastUploadedAt;

    bool has_uploaded() const {
        return uploadedItems + uploadedQuests + uploadedNpcs + uploadedObjects + uploadedSpells > 0 ||
               uploadedDropSamples > 0;
    }
};

constexpr auto describe(Type<CodexSyncStatus>) {
    return record(field<&CodexSyncStatus::localItemsTracked>,
        field<&CodexSyncStatus::localQuestsTracked>,
        field<&CodexSyncStatus::localNpcsTracked>,
        field<&CodexSyncStatus::localObjectsTracked>,
        field<&CodexSyncStatus::localSpellsTracked>,
        field<&CodexSyncStatus::uploadedItems>,
        field<&CodexSyncStatus::uploadedQuests>,
        field<&CodexSyncStatus::uploadedNpcs>,
        field<&CodexSyncStatus::uploadedObjects>,
        field<&CodexSyncStatus::uploadedSpells>,
        field<&CodexSyncStatus::uploadedDropSamples>,
        field<&CodexSyncStatus::uploadedCharacters>,
        field<&CodexSyncStatus::requiresAuth>,
        field<&PendingRecords::pendingItems>,
        field<&PendingRecords::pendingQuests>,
        field<&PendingRecords::pendingNpcs>,
        field<&PendingRecords::pendingObjects>,
        field<&PendingRecords::pendingSpells>,
        field<&PendingRecords::pendingDropSamples>,
        field<&CodexSyncStatus::clientId>(left_out),
        field<&CodexSyncStatus::fileSha256>(left_out),
        field<&CodexSyncStatus::batchSha256>(left_out),
        field<&CodexSyncStatus::lastUploadedAt>(left_out));
}

}  // namespace tallowick
