#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "record.h"

// One step of the leveling guide, and the records that it is made of. Lists that may be missing are optional,
// because in an audience a missing list means everybody and an empty one nobody.
namespace tallowick {

// The characters that a part of the guide is for. A character must be in each list that is present, so an
// empty list means nobody. If `anyOf` is present, the other lists are ignored.
struct GuideAudience {
    std::optional<std::vector<std::string>> starts, legs, races, classes, specs, excludeClasses;
    std::optional<std::vector<GuideAudience>> anyOf;
};

constexpr auto describe(Type<GuideAudience>) {
    return record(field<&GuideAudience::starts>(left_out),
        field<&GuideAudience::legs>(left_out),
        field<&GuideAudience::races>(left_out),
        field<&GuideAudience::classes>(left_out),
        field<&GuideAudience::specs>(left_out),
        field<&GuideAudience::excludeClasses>(left_out),
        field<&GuideAudience::anyOf>(left_out));
}

// For this audience, the step comes right after the step `stepId`.
struct GuideOrderRule {
    std::optional<GuideAudience> audience;
    std::string stepId;
};

constexpr auto describe(Type<GuideOrderRule>) {
    return record(field<&GuideOrderRule::audience>(left_out), field<&GuideOrderRule::stepId>);
}

struct GuideTextVariant {
    std::optional<GuideAudience> audience;
    std::string text;
};

constexpr auto describe(Type<GuideTextVariant>) {
    return record(field<&GuideTextVariant::audience>(left_out), field<&GuideTextVariant::text>);
}

struct GuideCardDetail {
    std::optional<std::string> label;
    std::string text;
};

constexpr auto describe(Type<GuideCardDetail>) {
    return record(field<&GuideCardDetail::label>(left_out), field<&GuideCardDetail::text>);
}

// What proves a part of a quest: some of an item in the bags, or a line of the quest log, counted from 1.
struct GuidePartProof {
    std::optional<std::uint32_t> questId;  // missing where the quest is known anyway
    std::optional<std::uint32_t> item, count;
    std::optional<std::uint32_t> madeInto;  // the item that is made of this one, and proves the same
    std::optional<std::uint32_t> line;
};

constexpr auto describe(Type<GuidePartProof>) {
    return record(field<&GuidePartProof::questId>(left_out),
        field<&GuidePartProof::item>(left_out),
        field<&GuidePartProof::count>(left_out),
        field<&GuidePartProof::madeInto>(left_out),
        field<&GuidePartProof::line>(left_out));
}

// A place of a step. Positions are in percent of the zone's map.
struct GuideLocation {
    std::string name, zone;
    std::optional<std::string> purpose, sourceUrl;
    std::optional<std::vector<double>> coordinates;  // x and y
    std::optional<std::vector<double>> area;         // x and y of two opposite corners
    std::optional<std::string> note;
    std::optional<bool> essential;
    std::optional<std::uint32_t> entityId;
    std::optional<std::string> entityType;  // "npc", "object" or "waypoint"
    std::optional<GuideAudience> audience;
    // If a step has several places: what proves that nothing is left to do at this one.
    std::optional<std::vector<GuidePartProof>> proof;
};

constexpr auto describe(Type<GuideLocation>) {
    return record(field<&GuideLocation::name>,
        field<&GuideLocation::zone>,
        field<&GuideLocation::purpose>(left_out),
        field<&GuideLocation::sourceUrl>(left_out),
        field<&GuideLocation::coordinates>(left_out),
        field<&GuideLocation::area>(left_out),
        field<&GuideLocation::note>(left_out),
        field<&GuideLocation::essential>(left_out),
        field<&GuideLocation::entityId>(left_out),
        field<&GuideLocation::entityType>(left_out),
        field<&GuideLocation::audience>(left_out),
        field<&GuideLocation::proof>(left_out));
}

// What to do for a quest at a step. The action is "complete", "partial", "start" or "follow"; or "progress"
// for a part that is done on the way and does not decide whether the step is done.
struct GuideQuestObjective {
    std::string quest;
    std::optional<std::uint32_t> questId;
    std::optional<std::string> sourceUrl;
    std::string action;
    std::optional<std::string> instruction;
    std::vector<std::string> requirements;
    std::optional<GuideAudience> audience;
    // Parts of quests in packs have no proofs. Then the words of the requirements are looked for in the log.
    std::optional<std::vector<GuidePartProof>> proof;
    std::optional<bool> comesLast;  // needs what the quest's other parts give

    bool decides() const { return action != "progress"; }
};

constexpr auto describe(Type<GuideQuestObjective>) {
    return record(field<&GuideQuestObjective::quest>,
        field<&GuideQuestObjective::questId>(left_out),
        field<&GuideQuestObjective::sourceUrl>(left_out),
        field<&GuideQuestObjective::action>,
        field<&GuideQuestObjective::instruction>(left_out),
        field<&GuideQuestObjective::requirements>(or_default),
        field<&GuideQuestObjective::audience>(left_out),
        field<&GuideQuestObjective::proof>(left_out),
        field<&GuideQuestObjective::comesLast>(left_out));
}

struct GuideTrackerQuest {
    std::uint32_t id = 0;
    std::string name;
};

constexpr auto describe(Type<GuideTrackerQuest>) {
    return record(field<&GuideTrackerQuest::id>, field<&GuideTrackerQuest::name>);
}

struct GuideTrackerVariant {
    std::optional<GuideAudience> audience;
    std::vector<GuideTrackerQuest> quests;
};

constexpr auto describe(Type<GuideTrackerVariant>) {
    return record(field<&GuideTrackerVariant::audience>(left_out), field<&GuideTrackerVariant::quests>);
}

// The quests for the game's watch list. The first variant that fits the character is used.
struct GuideQuestTracking {
    std::vector<GuideTrackerVariant> variants;
};

constexpr auto describe(Type<GuideQuestTracking>) { return record(field<&GuideQuestTracking::variants>); }

struct GuideOptionalInstructions {
    std::string title;
    std::vector<std::string> steps;
};

constexpr auto describe(Type<GuideOptionalInstructions>) {
    return record(field<&GuideOptionalInstructions::title>, field<&GuideOptionalInstructions::steps>);
}

struct GuideStep {
    std::string id, text;
    std::optional<std::vector<GuideTextVariant>> textVariants;
    std::optional<std::string> cardTitle;
    std::optional<std::vector<GuideCardDetail>> cardDetails;
    std::string section;
    std::optional<std::string> chapter;
    std::optional<std::string> path;  // the side route of the step; empty on the main route
    std::string category;  // "accept", "objectives", "turn-in", "travel", "train", "supplies", "note"
    std::vector<std::string> secondaryCategories, conditions;
    std::string noteLabel;
    std::optional<GuideAudience> audience;
    std::optional<std::vector<GuideOrderRule>> orderAfter;
    std::optional<std::string> orderBefore;
    std::optional<std::vector<std::string>> completionFrom;  // steps whose statuses give this one's
    std::optional<std::uint32_t> questId;
    std::optional<std::vector<std::uint32_t>> questIds;
    std::optional<std::vector<GuideQuestObjective>> questObjectives;
    std::optional<bool> showQuestObjectives;
    std::optional<GuideQuestTracking> questTracking;
    std::optional<std::string> incidentalText, playerNote;
    std::optional<GuideOptionalInstructions> optionalInstructions;
    std::optional<std::string> locationSummary, locationNote;
    std::optional<std::vector<GuideLocation>> locations;
    std::optional<std::string> professionMilestone, sourceUrl;
    std::optional<std::uint32_t> targetLevel;
    std::optional<bool> essential;  // catch-up by level does not skip it
};

constexpr auto describe(Type<GuideStep>) {
    return record(field<&GuideStep::id>,
        field<&GuideStep::text>,
        field<&GuideStep::textVariants>(left_out),
        field<&GuideStep::cardTitle>(left_out),
        field<&GuideStep::cardDetails>(left_out),
        field<&GuideStep::section>,
        field<&GuideStep::chapter>(left_out),
        field<&GuideStep::path>(left_out),
        field<&GuideStep::category>,
        field<&GuideStep::secondaryCategories>(or_default),
        field<&GuideStep::conditions>(or_default),
        field<&GuideStep::noteLabel>(or_default),
        field<&GuideStep::audience>(left_out),
        field<&GuideStep::orderAfter>(left_out),
        field<&GuideStep::orderBefore>(left_out),
        field<&GuideStep::completionFrom>(left_out),
        field<&GuideStep::questId>(left_out),
        field<&GuideStep::questIds>(left_out),
        field<&GuideStep::questObjectives>(left_out),
        field<&GuideStep::showQuestObjectives>(left_out),
        field<&GuideStep::questTracking>(left_out),
        field<&GuideStep::incidentalText>(left_out),
        field<&GuideStep::playerNote>(left_out),
        field<&GuideStep::optionalInstructions>(left_out),
        field<&GuideStep::locationSummary>(left_out),
        field<&GuideStep::locationNote>(left_out),
        field<&GuideStep::locations>(left_out),
        field<&GuideStep::professionMilestone>(left_out),
        field<&GuideStep::sourceUrl>(left_out),
        field<&GuideStep::targetLevel>(left_out),
        field<&GuideStep::essential>(left_out));
}

// The elements of a list, or none if the list is missing.
template <class T>
const std::vector<T>& each(const std::optional<std::vector<T>>& list) {
    static const std::vector<T> none;
    return list ? *list : none;
}

template <class List, class Value>
constexpr bool is_among(const List& list, const Value& value) {
    for (const auto& element : list) {
        if (element == value) return true;
    }
    return false;
}

}  // namespace tallowick
