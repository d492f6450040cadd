#pragma once

#include <optional>
#include <string_view>

#include "flavor.h"
#include "games.h"
#include "guide_dataset.h"

// A guide is made for one game. Which others it serves, and what of it holds there.
namespace tallowick {

// What players call the game that a pack is for.
std::string_view game_name(std::string_view packFlavor);

// Whether players of a client can follow a guide for `packFlavor`. The old world is nearly the same in WoW
// Forever, Classic Era and Burning Crusade; the other games have rebuilt it since.
bool serves_client(std::string_view packFlavor, Flavor client);

// A guide for WoW Forever as it holds in another game: without the quests that are new there, and without
// talents where there are other ones.
GuideDataset guide_in(std::optional<Game> game, std::string_view packFlavor, GuideDataset guide);

}  // namespace tallowick
