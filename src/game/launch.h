#pragma once

#include <string>

#include "clients.h"

namespace tallowick {

// The product code that the game's launcher uses for this client.
std::string product_code(const WowClient& client);

// The command: starts the client through Battle.net and returns a message for the player. It does not wait
// for the game.
std::string launch_wow_client(const WowClient& client);

}  // namespace tallowick
