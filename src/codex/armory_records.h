/*
 * Holds the data of one character and tells the program's generic code how to read and write it.
 * OutgoingArmoryCharacter contains the other records, directly or through its talents and recipe
 * books, and armory.cpp fills it from the Lua tables. Each record has a describe function that
 * lists its members and what applies when a value is missing or empty. A new member must be added
 * to both the struct and its describe, or the generic code does not see it. Renaming a member can
 * change the key it is read and written under.
 */
#pragma once

#include "codex_records.h"

// The player's characters, in the form in which the Tallowick server's armory shows them.
namespace tallowick {

// The zeros below are only starting values. An item that comes from read_equipped_item has a slot
// from 1 to 19, an itemId of at least 1 and a quality from 0 to 7.
struct OutgoingArmoryEquippedItem {
    std::int64_t slot = 0;
    std::int64_t itemId = 0;
    std::string name;
    // The reader sets this to 1, not 0, if the table does not tell the quality.
    std::int64_t quality = 0;
    std::int64_t itemLevel = 0;
    std::int64_t reqLevel = 0;
    std::string icon;
    std::string equipLoc;
    std::string typeLabel;
    std::string subtypeLabel;
    std::int64_t enchantId = 0;
    std::string enchantText;
    TextList tooltipLines;
};

constexpr auto describe(Type<OutgoingArmoryEquippedItem>) {
    // The slot and the itemId have no option for a missing value, which fits the reader: it drops
    // an item that lacks either.
    return record(field<&OutgoingArmoryEquippedItem::slot>,
        field<&OutgoingArmoryEquippedItem::itemId>,
        field<&OutgoingArmoryEquippedItem::name>(or_default),
        field<&OutgoingArmoryEquippedItem::quality>(or_default),
        field<&OutgoingArmoryEquippedItem::itemLevel>(or_default),
        field<&OutgoingArmoryEquippedItem::reqLevel>(or_default),
        field<&OutgoingArmoryEquippedItem::icon>(or_default),
        field<&OutgoingArmoryEquippedItem::equipLoc>(or_default),
        field<&OutgoingArmoryEquippedItem::typeLabel>(or_default),
        field<&OutgoingArmoryEquippedItem::subtypeLabel>(or_default),
        field<&OutgoingArmoryEquippedItem::enchantId>(or_default),
        field<&OutgoingArmoryEquippedItem::enchantText>(whenFilled),
        field<&OutgoingArmoryEquippedItem::tooltipLines>(whenFilled));
}

// A tree without a name is dropped by read_talent_tree, so the name is filled in each tree it
// returns.
struct OutgoingArmoryTalentTree {
    std::string name;
    std::int64_t points = 0;
    std::string icon;
    // The reader adds only ranks above 0. To find the rank of a talent, treat a missing key as 0.
    Amounts ranks;  // the keys are the talents' places in the tree
};

constexpr auto describe(Type<OutgoingArmoryTalentTree>) {
    return record(field<&OutgoingArmoryTalentTree::name>,
        field<&OutgoingArmoryTalentTree::points>(or_default),
        field<&OutgoingArmoryTalentTree::icon>(whenFilled),
        field<&OutgoingArmoryTalentTree::ranks>(whenFilled));
}

// Filled in steps: first the texts, then the trees, and then place_in_trees works on the whole
// record with the class and the original tables.
struct OutgoingArmoryTalents {
    std::string specName;
    std::string summary;
    std::vector<OutgoingArmoryTalentTree> trees;
};

constexpr auto describe(Type<OutgoingArmoryTalents>) {
    // An empty list of trees is under or_default, while the character's own lists are under
    // whenFilled, so the two are not treated alike.
    return record(field<&OutgoingArmoryTalents::specName>(or_default),
        field<&OutgoingArmoryTalents::summary>(or_default),
        field<&OutgoingArmoryTalents::trees>(or_default));
}

// Read as a whole by read_fields, without code for single stats in armory.cpp.
struct OutgoingArmoryStats {
    std::int64_t health = 0;
    std::int64_t power = 0;
    std::string powerType;
    std::int64_t armor = 0;
    std::int64_t strength = 0;
    std::int64_t agility = 0;
    std::int64_t stamina = 0;
    std::int64_t intellect = 0;
    std::int64_t spirit = 0;
    std::int64_t attackPower = 0;
    std::int64_t spellPower = 0;
    std::int64_t healingPower = 0;
    // This and the next four can have a fraction, such as 5.25; the other numbers here are whole.
    double critPct = 0;
    double spellCritPct = 0;
    double dodgePct = 0;
    double parryPct = 0;
    double blockPct = 0;
    std::int64_t defense = 0;
};

constexpr auto describe(Type<OutgoingArmoryStats>) {
    // Each stat has a default, so a missing number cannot be told from a real 0 afterwards.
    return record(field<&OutgoingArmoryStats::health>(or_default),
        field<&OutgoingArmoryStats::power>(or_default),
        field<&OutgoingArmoryStats::powerType>(or_default),
        field<&OutgoingArmoryStats::armor>(or_default),
        field<&OutgoingArmoryStats::strength>(or_default),
        field<&OutgoingArmoryStats::agility>(or_default),
        field<&OutgoingArmoryStats::stamina>(or_default),
        field<&OutgoingArmoryStats::intellect>(or_default),
        field<&OutgoingArmoryStats::spirit>(or_default),
        field<&OutgoingArmoryStats::attackPower>(or_default),
        field<&OutgoingArmoryStats::spellPower>(or_default),
        field<&OutgoingArmoryStats::healingPower>(or_default),
        field<&OutgoingArmoryStats::critPct>(or_default),
        field<&OutgoingArmoryStats::spellCritPct>(or_default),
        field<&OutgoingArmoryStats::dodgePct>(or_default),
        field<&OutgoingArmoryStats::parryPct>(or_default),
        field<&OutgoingArmoryStats::blockPct>(or_default),
        field<&OutgoingArmoryStats::defense>(or_default));
}

// Professions without a name are left out when the list is read; the two ranks may be missing and
// are then 0.
struct OutgoingArmoryProfession {
    std::string name;
    std::int64_t rank = 0;
    std::int64_t maxRank = 0;
};

constexpr auto describe(Type<OutgoingArmoryProfession>) {
    return record(field<&OutgoingArmoryProfession::name>,
        field<&OutgoingArmoryProfession::rank>(or_default),
        field<&OutgoingArmoryProfession::maxRank>(or_default));
}

struct OutgoingArmoryReputation {
    std::string name;
    // The reader uses 4, which is neutral, if the table has no standing. The 0 here is only the
    // value before reading.
    std::int64_t standingId = 0;
    // The three bar values are copied without being compared. All are 0 if the table lacks them,
    // so check for barMax equal to barMin before dividing by the difference.
    std::int64_t barMin = 0;
    std::int64_t barMax = 0;
    std::int64_t barValue = 0;
};

constexpr auto describe(Type<OutgoingArmoryReputation>) {
    return record(field<&OutgoingArmoryReputation::name>,
        field<&OutgoingArmoryReputation::standingId>(or_default),
        field<&OutgoingArmoryReputation::barMin>(or_default),
        field<&OutgoingArmoryReputation::barMax>(or_default),
        field<&OutgoingArmoryReputation::barValue>(or_default));
}

// A character without any PvP data still has this record, with zeros and an empty rankName.
struct OutgoingArmoryPvpSummary {
    std::int64_t rank = 0;
    std::string rankName;
    double rankProgress = 0;
    std::int64_t lifetimeKills = 0;
    std::int64_t lifetimeHighestRank = 0;
    std::int64_t yesterdayKills = 0;
    std::int64_t yesterdayHonor = 0;
};

constexpr auto describe(Type<OutgoingArmoryPvpSummary>) {
    return record(field<&OutgoingArmoryPvpSummary::rank>(or_default),
        field<&OutgoingArmoryPvpSummary::rankName>(or_default),
        field<&OutgoingArmoryPvpSummary::rankProgress>(or_default),
        field<&OutgoingArmoryPvpSummary::lifetimeKills>(or_default),
        field<&OutgoingArmoryPvpSummary::lifetimeHighestRank>(or_default),
        field<&OutgoingArmoryPvpSummary::yesterdayKills>(or_default),
        field<&OutgoingArmoryPvpSummary::yesterdayHonor>(or_default));
}

struct OutgoingArmoryRecipeItem {
    // The name decides whether a recipe is kept. One without an itemId stays in the book with 0.
    std::string name;
    std::int64_t itemId = 0;
};

constexpr auto describe(Type<OutgoingArmoryRecipeItem>) {
    return record(
        field<&OutgoingArmoryRecipeItem::name>, field<&OutgoingArmoryRecipeItem::itemId>(or_default));
}

// The book does not name its profession; that is the key in the character's `recipes`.
struct OutgoingArmoryRecipeBook {
    std::int64_t skill = 0;
    // Unlike the time of the snapshot, this one is not limited to the present when it is read, so
    // a wrong clock can leave a future time here.
    std::int64_t updatedAt = 0;
    std::vector<OutgoingArmoryRecipeItem> items;
};

constexpr auto describe(Type<OutgoingArmoryRecipeBook>) {
    return record(field<&OutgoingArmoryRecipeBook::skill>(or_default),
        field<&OutgoingArmoryRecipeBook::updatedAt>(or_default),
        field<&OutgoingArmoryRecipeBook::items>(or_default));
}

struct OutgoingArmoryCharacter {
    // Neither the name nor the realm is empty or "unknown" in a character from
    // build_armory_character, which returns nothing otherwise.
    std::string name;
    std::string realm;
    // Nothing here means that the level is not known; a level that is present is at least 1. The
    // texts below are also optional, so that a missing one is not mistaken for an empty one.
    std::optional<std::int64_t> level;
    std::optional<std::string> race;
    // In English if find_class knows the class, otherwise as the client gave it, so do not assume
    // that it is in the program's list.
    std::optional<std::string> className;
    std::optional<std::string> faction;
    std::optional<std::string> guildName;
    std::optional<std::string> title;
    // Sorted by slot.
    std::vector<OutgoingArmoryEquippedItem> equipment;
    OutgoingArmoryTalents talents;
    OutgoingArmoryStats stats;
    std::vector<OutgoingArmoryProfession> professions;
    std::vector<OutgoingArmoryReputation> reputations;
    OutgoingArmoryPvpSummary pvp;
    // The map keeps the professions in the order of their keys, whatever their order in the file,
    // and std::less<> allows searches by std::string_view without making a string.
    std::map<std::string, OutgoingArmoryRecipeBook, std::less<>> recipes;  // the keys are professions
    // When the snapshot was taken, for as long as it waits. Nothing if it must be sent in any case.
    std::optional<std::uint64_t> recordedAt;
};

constexpr auto describe(Type<OutgoingArmoryCharacter>) {
    // recordedAt is listed too, at the end, so it is saved with a waiting character. Code that
    // compares characters by content must do so before it is set, as collect_armory_characters
    // does.
    return record(field<&OutgoingArmoryCharacter::name>,
        field<&OutgoingArmoryCharacter::realm>,
        field<&OutgoingArmoryCharacter::level>(whenKnown),
        field<&OutgoingArmoryCharacter::race>(whenKnown),
        field<&OutgoingArmoryCharacter::className>(whenKnown),
        field<&OutgoingArmoryCharacter::faction>(whenKnown),
        field<&OutgoingArmoryCharacter::guildName>(whenKnown),
        field<&OutgoingArmoryCharacter::title>(whenKnown),
        field<&OutgoingArmoryCharacter::equipment>(whenFilled),
        field<&OutgoingArmoryCharacter::talents>(or_default),
        field<&OutgoingArmoryCharacter::stats>(or_default),
        field<&OutgoingArmoryCharacter::professions>(whenFilled),
        field<&OutgoingArmoryCharacter::reputations>(whenFilled),
        field<&OutgoingArmoryCharacter::pvp>(or_default),
        field<&OutgoingArmoryCharacter::recipes>(whenFilled),
        field<&OutgoingArmoryCharacter::recordedAt>(whenKnown));
}

}  // namespace tallowick
