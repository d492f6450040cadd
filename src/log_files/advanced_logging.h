#pragma once

#include "clients.h"

// Switches on the game's "advanced logging", which adds the health and position of units to the combat log.
namespace tallowick {

bool advanced_logging_enabled(const WowClient& client);
bool enable_client_advanced_logging(const WowClient& client);

}  // namespace tallowick
