#pragma once

#include <string>

#include "clients.h"

namespace tallowick {

// What the game's launcher calls this client.
std::string product_code(const WowClient& client);

// The command: starts the client through Battle.net and tells the player how. Does not wait for it.
std::string launch_wow_client(const WowClient& client);

}  // namespace tallowick
