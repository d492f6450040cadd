#pragma once

#include "clients.h"

// With advanced logging the game adds the health and place of units to its combat log.
namespace tallowick {

bool advanced_logging_enabled(const WowClient& client);
bool enable_client_advanced_logging(const WowClient& client);

}  // namespace tallowick
