#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "games.h"
#include "log_lines.h"

namespace tallowick {

// The game in which a log was written. The log has the game's version at the start of the logging. If that
// part is missing, the client's present game is assumed. Returns nullopt for a version that the program does
// not know.
std::optional<Game> game_of_log(LogLines beginning, std::optional<Game> clientsGame);

// The line with the game's version, written as if the logging had started with this part of the log. It is
// empty if the part has its own.
std::string heading_of_part(LogLines beginning, LogLines part);

}  // namespace tallowick
