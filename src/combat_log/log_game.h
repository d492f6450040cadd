#pragma once

#include <optional>
#include <string_view>

#include "games.h"
#include "log_lines.h"

namespace tallowick {

// The game in which a log was written. The log names it where the logging begins; a log without its beginning
// counts for the game that the client has now. Returns nullopt if the log names a game that nobody knows.
std::optional<Game> game_of_log(LogLines beginning, std::optional<Game> clientsGame);

}  // namespace tallowick
