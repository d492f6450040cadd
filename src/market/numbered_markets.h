#pragma once

#include <string>
#include <vector>

#include "clients.h"
#include "item_observation.h"

namespace tallowick {

// Joins the markets that the add-ons have under several names: each add-on has its own way to write them, and
// a file keeps the names of older versions for years. For each item, the price that was seen last is used.
void join_spellings(RealmMap& realms, Flavor flavor);

// Some markets have no name that tells which one it is. One auction add-on writes numbers, such as
// "6931-Horde", which nobody else understands, and in WoW Forever, older versions wrote no faction or nothing
// at all. These markets get the name of the market on which the player plays. Returns those whose name is
// only likely; their prices must not be shared. If another add-on has scanned the same market, an uncertain
// one is left out.
std::vector<std::string> name_numbered_markets(
    RealmMap& realms, const std::vector<std::string>& played, Flavor flavor);

// Adds another source's prices for each realm.
void add_realms(RealmMap& realms, RealmMap more);

}  // namespace tallowick
