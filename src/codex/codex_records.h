/*
 * Defines the records that are sent for items, quests, spells, creatures, objects, recipes and
 * zone maps. Each struct is followed by a describe function, which lists its members in order,
 * with words that say how a missing or empty value is treated. collect_codex_records gathers the
 * filled structs, and content_hash writes a finished one as JSON by that list and digests the
 * text. A member that is not listed there is therefore neither sent nor noticed when it changes.
 */
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "record.h"
#include "text_list.h"

// What companions have found out about the game's world, in the form in which the Tallowick server accepts
// it. Values that a companion has not recorded are left out.
namespace tallowick {

constexpr Words whenKnown = left_out | needed_in_array;  // for optional values
// These members are not optional: an empty list, table or text already stands for nothing
// recorded.
constexpr Words whenFilled = left_out | or_default;      // for lists, tables and texts

// A number for each of several things. The keys are ids as texts.
using Amounts = std::map<std::string, std::int64_t, std::less<>>;

// One place where a creature or object was seen, in percent of the zone's map.
struct OutgoingSpawnPin {
    std::string zone;
    double x = 0;
    double y = 0;
    std::int64_t count = 1;
};

constexpr auto describe(Type<OutgoingSpawnPin>) {
    return record(field<&OutgoingSpawnPin::zone>,
        field<&OutgoingSpawnPin::x>,
        field<&OutgoingSpawnPin::y>,
        field<&OutgoingSpawnPin::count>);
}

struct OutgoingIngestItem {
    // The reader refuses an item whose id is below 1 or whose name is empty, so these two are
    // listed without a word for missing values.
    std::int64_t id = 0;
    std::string name;
    std::optional<std::int64_t> quality;
    std::optional<std::int64_t> ilvl;
    std::optional<std::int64_t> rlvl;
    // Decides the English labels together with itemSubclass: 4 and 6 give Armor and Shields. Items
    // of classes other than 2 and 4 keep the labels that the companion wrote.
    std::optional<std::int64_t> itemClass;
    std::optional<std::int64_t> itemSubclass;
    std::optional<std::string> typeLabel;
    // Is replaced only if typeLabel is not yet the English one. An item that already says Armor
    // keeps its own subtype text, whatever its number is.
    std::optional<std::string> subtypeLabel;
    std::optional<std::string> equipLoc;
    std::optional<std::string> icon;
    // Optional, so that a price of 0 can be told from one that was not recorded.
    std::optional<std::int64_t> sellCopper;
    TextList tooltipLines;
};

// An item's hash is that of the JSON written from this list. Reordering the fields gives other
// hashes for items whose content is the same, and these no longer match the ones kept in a cursor.
constexpr auto describe(Type<OutgoingIngestItem>) {
    return record(field<&OutgoingIngestItem::id>,
        field<&OutgoingIngestItem::name>,
        field<&OutgoingIngestItem::quality>(whenKnown),
        field<&OutgoingIngestItem::ilvl>(whenKnown),
        field<&OutgoingIngestItem::rlvl>(whenKnown),
        field<&OutgoingIngestItem::itemClass>(whenKnown),
        field<&OutgoingIngestItem::itemSubclass>(whenKnown),
        field<&OutgoingIngestItem::typeLabel>(whenKnown),
        field<&OutgoingIngestItem::subtypeLabel>(whenKnown),
        field<&OutgoingIngestItem::equipLoc>(whenKnown),
        field<&OutgoingIngestItem::icon>(whenKnown),
        field<&OutgoingIngestItem::sellCopper>(whenKnown),
        field<&OutgoingIngestItem::tooltipLines>(whenFilled));
}

struct OutgoingIngestQuest {
    std::int64_t id = 0;
    std::string name;
    std::optional<std::int64_t> questLevel;
    std::optional<std::int64_t> reqLevel;
    std::optional<std::string> zone;
    std::optional<std::string> objectives;
    std::optional<std::string> description;
    std::optional<std::int64_t> xpReward;
    std::optional<std::int64_t> moneyCopper;
    // A quest may start or end at a creature or at an object, so each of these four ids can be
    // missing on its own.
    std::optional<std::int64_t> startNpcId;
    std::optional<std::int64_t> endNpcId;
    std::optional<std::int64_t> startObjectId;
    std::optional<std::int64_t> endObjectId;
    // Filled from the entry's rewards, while its choices are kept apart in choiceItems.
    std::vector<std::int64_t> rewardItems;
    std::vector<std::int64_t> choiceItems;
};

constexpr auto describe(Type<OutgoingIngestQuest>) {
    return record(field<&OutgoingIngestQuest::id>,
        field<&OutgoingIngestQuest::name>,
        field<&OutgoingIngestQuest::questLevel>(whenKnown),
        field<&OutgoingIngestQuest::reqLevel>(whenKnown),
        field<&OutgoingIngestQuest::zone>(whenKnown),
        field<&OutgoingIngestQuest::objectives>(whenKnown),
        field<&OutgoingIngestQuest::description>(whenKnown),
        field<&OutgoingIngestQuest::xpReward>(whenKnown),
        field<&OutgoingIngestQuest::moneyCopper>(whenKnown),
        field<&OutgoingIngestQuest::startNpcId>(whenKnown),
        field<&OutgoingIngestQuest::endNpcId>(whenKnown),
        field<&OutgoingIngestQuest::startObjectId>(whenKnown),
        field<&OutgoingIngestQuest::endObjectId>(whenKnown),
        field<&OutgoingIngestQuest::rewardItems>(whenFilled),
        field<&OutgoingIngestQuest::choiceItems>(whenFilled));
}

struct OutgoingIngestSpell {
    std::int64_t id = 0;
    std::string name;
    std::optional<std::string> rankText;
    std::optional<std::string> icon;
    // In the spelling of find_class if that knows the class, otherwise as the companion wrote it.
    std::optional<std::string> className;
    std::optional<std::string> costText;
    std::optional<std::string> rangeText;
    std::optional<std::string> castTimeText;
    std::optional<std::string> cooldownText;
    TextList tooltipLines;
};

constexpr auto describe(Type<OutgoingIngestSpell>) {
    return record(field<&OutgoingIngestSpell::id>,
        field<&OutgoingIngestSpell::name>,
        field<&OutgoingIngestSpell::rankText>(whenKnown),
        field<&OutgoingIngestSpell::icon>(whenKnown),
        field<&OutgoingIngestSpell::className>(whenKnown),
        field<&OutgoingIngestSpell::costText>(whenKnown),
        field<&OutgoingIngestSpell::rangeText>(whenKnown),
        field<&OutgoingIngestSpell::castTimeText>(whenKnown),
        field<&OutgoingIngestSpell::cooldownText>(whenKnown),
        field<&OutgoingIngestSpell::tooltipLines>(whenFilled));
}

// Values that grow while people play, such as kills, drops and places. Only the increase since the last
// upload is sent.
struct OutgoingIngestNpc {
    std::int64_t id = 0;
    std::string name;
    std::optional<std::string> subName;
    std::optional<std::string> creatureType;
    std::optional<std::int64_t> maxHealth;
    std::optional<std::string> faction;
    std::optional<std::int64_t> minLevel;
    std::optional<std::int64_t> maxLevel;
    std::optional<std::int64_t> rank;
    std::optional<std::string> zone;
    // One position for the whole creature, besides the counted places in spawns. Both numbers are
    // optional, so 0 remains a real coordinate.
    std::optional<double> x;
    std::optional<double> y;
    std::vector<OutgoingSpawnPin> spawns;
    std::int64_t killDelta = 0;
    std::int64_t questKillDelta = 0;
    // Holds only increases, like killDelta: if a drop was known 5 times and is now known 7 times,
    // its id stands here with 2. Drops that belong to quests are kept apart in questDropDeltas.
    Amounts dropDeltas;
    Amounts questDropDeltas;
    Amounts vendorPrices;
    std::vector<std::int64_t> casts;
    Amounts teaches;
    std::vector<std::int64_t> startsQuests;
    std::vector<std::int64_t> endsQuests;
    // Holds a whole table of amounts for each outer key. With std::less<>, a std::string_view can
    // look up a key without a new string being made.
    std::map<std::string, Amounts, std::less<>> currencyCosts;
};

constexpr auto describe(Type<OutgoingIngestNpc>) {
    return record(field<&OutgoingIngestNpc::id>,
        field<&OutgoingIngestNpc::name>,
        field<&OutgoingIngestNpc::subName>(whenKnown),
        field<&OutgoingIngestNpc::creatureType>(whenKnown),
        field<&OutgoingIngestNpc::maxHealth>(whenKnown),
        field<&OutgoingIngestNpc::faction>(whenKnown),
        field<&OutgoingIngestNpc::minLevel>(whenKnown),
        field<&OutgoingIngestNpc::maxLevel>(whenKnown),
        field<&OutgoingIngestNpc::rank>(whenKnown),
        field<&OutgoingIngestNpc::zone>(whenKnown),
        field<&OutgoingIngestNpc::x>(whenKnown),
        field<&OutgoingIngestNpc::y>(whenKnown),
        field<&OutgoingIngestNpc::spawns>(whenFilled),
        field<&OutgoingIngestNpc::killDelta>,
        field<&OutgoingIngestNpc::questKillDelta>(or_default),
        field<&OutgoingIngestNpc::dropDeltas>(whenFilled),
        field<&OutgoingIngestNpc::questDropDeltas>(whenFilled),
        field<&OutgoingIngestNpc::vendorPrices>(whenFilled),
        field<&OutgoingIngestNpc::casts>(whenFilled),
        field<&OutgoingIngestNpc::teaches>(whenFilled),
        field<&OutgoingIngestNpc::startsQuests>(whenFilled),
        field<&OutgoingIngestNpc::endsQuests>(whenFilled),
        field<&OutgoingIngestNpc::currencyCosts>(whenFilled));
}

// Has the same counts as a creature, with opens in place of kills. Both kinds are collected
// through a SightingsLedger.
struct OutgoingIngestObject {
    std::int64_t id = 0;
    std::string name;
    std::optional<std::string> zone;
    std::optional<double> x;
    std::optional<double> y;
    std::vector<OutgoingSpawnPin> spawns;
    std::int64_t openDelta = 0;
    std::int64_t questOpenDelta = 0;
    Amounts dropDeltas;
    Amounts questDropDeltas;
};

constexpr auto describe(Type<OutgoingIngestObject>) {
    return record(field<&OutgoingIngestObject::id>,
        field<&OutgoingIngestObject::name>,
        field<&OutgoingIngestObject::zone>(whenKnown),
        field<&OutgoingIngestObject::x>(whenKnown),
        field<&OutgoingIngestObject::y>(whenKnown),
        field<&OutgoingIngestObject::spawns>(whenFilled),
        field<&OutgoingIngestObject::openDelta>,
        field<&OutgoingIngestObject::questOpenDelta>(or_default),
        field<&OutgoingIngestObject::dropDeltas>(whenFilled),
        field<&OutgoingIngestObject::questDropDeltas>(whenFilled));
}

struct OutgoingIngestRecipe {
    // A recipe is known by the id of its spell, which must be at least 1, and not by the item that
    // it makes.
    std::int64_t spellId = 0;
    std::string name;
    std::optional<std::string> profession;
    std::int64_t outputItemId = 0;
    // The reader raises this to at least 1, so a recipe without a recorded number makes one item.
    std::int64_t outputCount = 0;
    Amounts reagents;
};

// The profession is the one optional value here, and it has left_out alone instead of whenKnown.
constexpr auto describe(Type<OutgoingIngestRecipe>) {
    return record(field<&OutgoingIngestRecipe::spellId>,
        field<&OutgoingIngestRecipe::name>,
        field<&OutgoingIngestRecipe::profession>(left_out),
        field<&OutgoingIngestRecipe::outputItemId>(or_default),
        field<&OutgoingIngestRecipe::outputCount>(or_default),
        field<&OutgoingIngestRecipe::reagents>(whenFilled));
}

// The pictures of a zone's map.
struct OutgoingIngestZoneMap {
    std::string zone;
    std::int64_t uiMapId = 0;
    std::int64_t layerWidth = 0;
    std::int64_t layerHeight = 0;
    std::int64_t tileWidth = 0;
    std::int64_t tileHeight = 0;
    std::vector<std::int64_t> tiles;
};

// No field has a word, because none can be missing: the reader fills in the sizes and refuses a
// map without a zone or tiles.
constexpr auto describe(Type<OutgoingIngestZoneMap>) {
    return record(field<&OutgoingIngestZoneMap::zone>,
        field<&OutgoingIngestZoneMap::uiMapId>,
        field<&OutgoingIngestZoneMap::layerWidth>,
        field<&OutgoingIngestZoneMap::layerHeight>,
        field<&OutgoingIngestZoneMap::tileWidth>,
        field<&OutgoingIngestZoneMap::tileHeight>,
        field<&OutgoingIngestZoneMap::tiles>);
}

}  // namespace tallowick
