#pragma once

#include <string>
#include <vector>

#include "clients.h"

namespace tallowick {

// Where the client's characters buy and sell, as the companion has noted it: "Firemaw-Horde". That of the one
// who was played last comes first. Without the companion it is the realm alone, as the game's settings name
// it, and none where nobody tells.
std::vector<std::string> played_markets(const WowClient& client);

}  // namespace tallowick
