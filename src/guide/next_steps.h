#pragma once

#include <optional>
#include <string>

#include "left_out.h"

// The steps that a character can do next. The companion in the game uses the same rules.
namespace tallowick {

// The lowest level at which a character can do the step.
std::uint32_t unlock_level(const GuideStep& step);

// A class trainer in the character's zone who can give the lesson, if the route has the lesson in another
// zone. nullptr if there is none.
const GuideLocation* find_trainer_here(const GuideStep& lesson, const GuideRoute& route,
    const GuideRouteSettings& settings, const GuideCompanionLive& live);

// The open steps that the character can do; the one to do now comes first. `chosen` is a step that the player
// wants to do first. `told` holds the marks at the time of the game's last data: newer marks tell what the
// character has done since.
GuideUpNext find_next_steps(const GuideRoute& route, const GuideRouteSettings& settings,
    const LeftOut& leftOut, const GuideCompanionLive& live, const std::optional<std::string>& chosen,
    const StepStatuses& told = {}, std::size_t questLogSize = 100);

}  // namespace tallowick
