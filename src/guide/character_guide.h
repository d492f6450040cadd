#pragma once

#include "guide_store.h"

namespace tallowick {

// The active guide for one character, as the page shows it: the steps of its route in order, each with only
// the parts that are for this character. Without a route there are no steps.
struct CharacterGuide {
    std::optional<std::string> madeFor;        // set if the guide is for another game: that game
    std::optional<std::string> strangersRace;  // set if the guide is not for the character's race: that race
    // Set if the guide is for the other faction: the character's faction.
    std::optional<std::string> strangersSide;
    bool isInOrder = false;  // a pack whose steps everybody follows in the same order
    std::vector<GuidePath> paths;
    std::vector<GuideChapter> chapters;
    std::vector<GuideClassPlan> classGuides;
    std::vector<GuideStep> steps;
};

constexpr auto describe(Type<CharacterGuide>) {
    return record(field<&CharacterGuide::madeFor>(left_out),
        field<&CharacterGuide::strangersRace>(left_out),
        field<&CharacterGuide::strangersSide>(left_out),
        field<&CharacterGuide::isInOrder>,
        field<&CharacterGuide::paths>,
        field<&CharacterGuide::chapters>,
        field<&CharacterGuide::classGuides>,
        field<&CharacterGuide::steps>);
}

// `live` is what the game last said of the character; nullptr when it has said nothing.
CharacterGuide guide_for(const ActiveGuide& guide, const std::optional<GuideRouteSettings>& settings,
    const GuideCompanionLive* live);

}  // namespace tallowick
