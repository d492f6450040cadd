#pragma once

#include <string>
#include <vector>

#include "clients.h"
#include "item_observation.h"

namespace tallowick {

// One auction add-on identifies markets by a number, such as "6931-Horde", which nobody else understands.
// These markets get the name of the market on which the player plays. Returns those whose name is only
// likely; their prices must not be shared. If another add-on has scanned the same market, an uncertain one is
// left out.
std::vector<std::string> name_numbered_markets(
    RealmMap& realms, const std::vector<std::string>& played, Flavor flavor);

// Adds another source's prices for each realm.
void add_realms(RealmMap& realms, RealmMap more);

}  // namespace tallowick
