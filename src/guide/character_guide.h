#pragma once

#include "guide_store.h"

namespace tallowick {

// The active guide as one character follows it, which is what the page shows: the steps of its route in their
// order, and of each what is for this character. Without a route there are no steps.
struct CharacterGuide {
    std::optional<std::string> madeFor;        // the game that the guide is for, when it is another one
    std::optional<std::string> strangersRace;  // the character's, when the guide is not for it
    std::optional<std::string> strangersSide;  // and its side, when the guide is for the other one
    bool isInOrder = false;                    // a pack that leads everybody, step after step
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
