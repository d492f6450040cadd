#pragma once

#include <optional>
#include <string_view>

#include "games.h"
#include "log_lines.h"

namespace tallowick {

// The game that wrote a log. It names itself where the logging begins; of a log without its beginning it is
// that of the client, whose flavor is given as text. What the test realm of the classic games plays, only its
// log knows.
std::optional<Game> game_of_log(LogLines beginning, std::string_view flavor);

}  // namespace tallowick
