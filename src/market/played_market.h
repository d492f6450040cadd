#pragma once

#include <string>

#include "clients.h"

namespace tallowick {

// Where the character that was played last buys and sells, as the companion has noted it: "Firemaw-Horde".
// Without the companion the realm alone, as the game's settings name it; empty where nobody tells.
std::string played_market(const WowClient& client);

}  // namespace tallowick
