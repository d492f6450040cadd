#pragma once

#include <string>
#include <vector>

#include "clients.h"
#include "item_observation.h"

namespace tallowick {

// One auction add-on calls markets by a number, "6931-Horde", which says nothing to players and others. They
// get the name of the market that is played there. Returns those whose name is only likely: nobody else
// should be told their prices. What is uncertain is left out beside another add-on's scan of the same market.
std::vector<std::string> name_numbered_markets(
    RealmMap& realms, const std::vector<std::string>& played, Flavor flavor);

// Adds what another source says of each realm.
void add_realms(RealmMap& realms, RealmMap more);

}  // namespace tallowick
