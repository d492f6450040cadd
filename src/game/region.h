#pragma once

#include <string>

#include "app_config.h"
#include "clients.h"
#include "store.h"

namespace tallowick {

// The region whose markets and guilds a client's players belong to, such as "eu": the one that the player
// chose, else that of the game's own settings.
std::string region_of(const AppConfig& config, const WowClient& client);
std::string read_market_region(const AppStore& store, const WowClient& client);  // the command

}  // namespace tallowick
