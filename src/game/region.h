#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "clients.h"
#include "store.h"

namespace tallowick {

// A value from the game's own settings, such as SET realmName "Area 52". Empty if the name is not there.
std::string game_setting(const WowClient& client, std::string_view name);

// When a player last left the game, in seconds since 1970. The game writes its settings at that moment.
std::optional<std::uint64_t> last_left(const WowClient& client);

// The region of a client's players, such as "eu": it decides which markets and guilds they see. It is the
// region that the player chose, else the one where the game signs in, else the one from which it is updated.
std::optional<std::string> known_region(const AppConfig& config, const WowClient& client);

// The region of a client's players, or "us" if it is not known.
std::string region_of(const AppConfig& config, const WowClient& client);
std::string read_market_region(const AppStore& store, const WowClient& client);  // the command

}  // namespace tallowick
