#pragma once

#include <string>
#include <vector>

#include "clients.h"

namespace tallowick {

// The markets on which the client's characters trade, as the companion has recorded them: "Firemaw-Horde".
// The market of the character that was played last comes first. Without the companion, the realm in the
// game's settings is used, without a faction. Empty if nothing is known.
std::vector<std::string> played_markets(const WowClient& client);

}  // namespace tallowick
