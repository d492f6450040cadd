#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "clients.h"
#include "store.h"

namespace tallowick {

// What the game's own settings say under a name: SET realmName "Area 52". Empty where they say nothing.
std::string game_setting(const WowClient& client, std::string_view name);

// When somebody last left the game, which then writes its settings; in seconds since 1970.
std::optional<std::uint64_t> last_left(const WowClient& client);

// The region whose markets and guilds a client's players belong to, such as "eu": the one that the player
// chose, else the one where the game signs in, else the one that it is updated from.
std::optional<std::string> known_region(const AppConfig& config, const WowClient& client);

// The same, with "us" where nobody tells.
std::string region_of(const AppConfig& config, const WowClient& client);
std::string read_market_region(const AppStore& store, const WowClient& client);  // the command

}  // namespace tallowick
