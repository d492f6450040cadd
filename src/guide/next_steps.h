#pragma once

#include <optional>
#include <string>

#include "left_out.h"

// What a character can do next. The companion in the game knows the same rules.
namespace tallowick {

// The lowest level at which a step is not too early for a character.
std::uint32_t unlock_level(const GuideStep& step);

// Who teaches a lesson of the character's level where it is, when the route has it elsewhere and another one
// there.
const GuideLocation* find_trainer_here(const GuideStep& lesson, const GuideRoute& route,
    const GuideRouteSettings& settings, const GuideCompanionLive& live);

// The open steps that are not too early for the character as the game last saw it, the one to do now in
// front. `chosen` is the step that the player wants to do, whatever would be better. `told` holds the marks
// that the game knew then: what is done since, only these steps tell.
GuideUpNext find_next_steps(const GuideRoute& route, const GuideRouteSettings& settings,
    const LeftOut& leftOut, const GuideCompanionLive& live, const std::optional<std::string>& chosen,
    const StepStatuses& told = {}, std::size_t questLogSize = 100);

}  // namespace tallowick
