#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "record.h"

// One instruction of the leveling guide, and the records that it is made of. Lists that may be absent are
// optional ones: for an audience "no list" and "an empty list" are different things.
namespace tallowick {

// The characters that a part of the guide is for. Each list narrows them, an empty one to nobody; with
// `anyOf` the others are not looked at.
struct GuideAudience {
    std::optional<std::vector<std::string>> starts, legs, races, classes, specs, excludeClasses;
    std::optional<std::vector<GuideAudience>> anyOf;
};

constexpr auto describe(Type<GuideAudience>) {
    return record("GuideAudience",
        field("starts", &GuideAudience::starts, left_out),
        field("legs", &GuideAudience::legs, left_out),
        field("races", &GuideAudience::races, left_out),
        field("classes", &GuideAudience::classes, left_out),
        field("specs", &GuideAudience::specs, left_out),
        field("excludeClasses", &GuideAudience::excludeClasses, left_out),
        field("anyOf", &GuideAudience::anyOf, left_out));
}

// For its audience a step stands right behind another one.
struct GuideOrderRule {
    std::optional<GuideAudience> audience;
    std::string stepId;
};

constexpr auto describe(Type<GuideOrderRule>) {
    return record("GuideOrderRule",
        field("audience", &GuideOrderRule::audience, left_out),
        field("stepId", &GuideOrderRule::stepId));
}

struct GuideTextVariant {
    std::optional<GuideAudience> audience;
    std::string text;
};

constexpr auto describe(Type<GuideTextVariant>) {
    return record("GuideTextVariant",
        field("audience", &GuideTextVariant::audience, left_out),
        field("text", &GuideTextVariant::text));
}

struct GuideCardDetail {
    std::optional<std::string> label;
    std::string text;
};

constexpr auto describe(Type<GuideCardDetail>) {
    return record("GuideCardDetail",
        field("label", &GuideCardDetail::label, left_out),
        field("text", &GuideCardDetail::text));
}

// A place of a step. Positions are in percent of the zone's map.
struct GuideLocation {
    std::string name, zone;
    std::optional<std::string> purpose, sourceUrl;
    std::optional<std::vector<double>> coordinates;  // x, y
    std::optional<std::vector<double>> area;         // x, y of one corner and of the other
    std::optional<std::string> note;
    std::optional<bool> essential;
    std::optional<std::uint32_t> entityId;
    std::optional<std::string> entityType;  // "npc", "object" or "waypoint"
    std::optional<GuideAudience> audience;
};

constexpr auto describe(Type<GuideLocation>) {
    return record("GuideLocation",
        field("name", &GuideLocation::name),
        field("zone", &GuideLocation::zone),
        field("purpose", &GuideLocation::purpose, left_out),
        field("sourceUrl", &GuideLocation::sourceUrl, left_out),
        field("coordinates", &GuideLocation::coordinates, left_out),
        field("area", &GuideLocation::area, left_out),
        field("note", &GuideLocation::note, left_out),
        field("essential", &GuideLocation::essential, left_out),
        field("entityId", &GuideLocation::entityId, left_out),
        field("entityType", &GuideLocation::entityType, left_out),
        field("audience", &GuideLocation::audience, left_out));
}

// What to do for a quest at a step. The action is "complete", "partial", "start", "follow", or "progress" for
// what happens along the way and decides nothing.
struct GuideQuestObjective {
    std::string quest;
    std::optional<std::uint32_t> questId;
    std::optional<std::string> sourceUrl;
    std::string action;
    std::optional<std::string> instruction;
    std::vector<std::string> requirements;
    std::optional<GuideAudience> audience;
};

constexpr auto describe(Type<GuideQuestObjective>) {
    return record("GuideQuestObjective",
        field("quest", &GuideQuestObjective::quest),
        field("questId", &GuideQuestObjective::questId, left_out),
        field("sourceUrl", &GuideQuestObjective::sourceUrl, left_out),
        field("action", &GuideQuestObjective::action),
        field("instruction", &GuideQuestObjective::instruction, left_out),
        field("requirements", &GuideQuestObjective::requirements, or_default),
        field("audience", &GuideQuestObjective::audience, left_out));
}

struct GuideTrackerQuest {
    std::uint32_t id = 0;
    std::string name;
};

constexpr auto describe(Type<GuideTrackerQuest>) {
    return record(
        "GuideTrackerQuest", field("id", &GuideTrackerQuest::id), field("name", &GuideTrackerQuest::name));
}

struct GuideTrackerVariant {
    std::optional<GuideAudience> audience;
    std::vector<GuideTrackerQuest> quests;
};

constexpr auto describe(Type<GuideTrackerVariant>) {
    return record("GuideTrackerVariant",
        field("audience", &GuideTrackerVariant::audience, left_out),
        field("quests", &GuideTrackerVariant::quests));
}

// The quests to put on the game's watch list: those of the first variant for the character.
struct GuideQuestTracking {
    std::vector<GuideTrackerVariant> variants;
};

constexpr auto describe(Type<GuideQuestTracking>) {
    return record("GuideQuestTracking", field("variants", &GuideQuestTracking::variants));
}

struct GuideOptionalInstructions {
    std::string title;
    std::vector<std::string> steps;
};

constexpr auto describe(Type<GuideOptionalInstructions>) {
    return record("GuideOptionalInstructions",
        field("title", &GuideOptionalInstructions::title),
        field("steps", &GuideOptionalInstructions::steps));
}

struct GuideStep {
    std::string id, text;
    std::optional<std::vector<GuideTextVariant>> textVariants;
    std::optional<std::string> cardTitle;
    std::optional<std::vector<GuideCardDetail>> cardDetails;
    std::string section;
    std::optional<std::string> chapter;
    std::optional<std::string> path;  // the side route that the step belongs to; none on the main one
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
    std::optional<bool> essential;  // level catch-up does not skip it
};

constexpr auto describe(Type<GuideStep>) {
    return record("GuideStep",
        field("id", &GuideStep::id),
        field("text", &GuideStep::text),
        field("textVariants", &GuideStep::textVariants, left_out),
        field("cardTitle", &GuideStep::cardTitle, left_out),
        field("cardDetails", &GuideStep::cardDetails, left_out),
        field("section", &GuideStep::section),
        field("chapter", &GuideStep::chapter, left_out),
        field("path", &GuideStep::path, left_out),
        field("category", &GuideStep::category),
        field("secondaryCategories", &GuideStep::secondaryCategories, or_default),
        field("conditions", &GuideStep::conditions, or_default),
        field("noteLabel", &GuideStep::noteLabel, or_default),
        field("audience", &GuideStep::audience, left_out),
        field("orderAfter", &GuideStep::orderAfter, left_out),
        field("orderBefore", &GuideStep::orderBefore, left_out),
        field("completionFrom", &GuideStep::completionFrom, left_out),
        field("questId", &GuideStep::questId, left_out),
        field("questIds", &GuideStep::questIds, left_out),
        field("questObjectives", &GuideStep::questObjectives, left_out),
        field("showQuestObjectives", &GuideStep::showQuestObjectives, left_out),
        field("questTracking", &GuideStep::questTracking, left_out),
        field("incidentalText", &GuideStep::incidentalText, left_out),
        field("playerNote", &GuideStep::playerNote, left_out),
        field("optionalInstructions", &GuideStep::optionalInstructions, left_out),
        field("locationSummary", &GuideStep::locationSummary, left_out),
        field("locationNote", &GuideStep::locationNote, left_out),
        field("locations", &GuideStep::locations, left_out),
        field("professionMilestone", &GuideStep::professionMilestone, left_out),
        field("sourceUrl", &GuideStep::sourceUrl, left_out),
        field("targetLevel", &GuideStep::targetLevel, left_out),
        field("essential", &GuideStep::essential, left_out));
}

// The elements of a list that may be absent.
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
