#pragma once

#include "pull.h"

namespace tallowick {

// Works out everything that the pull alone decides and lets go of what only its events needed. False: the
// pull was too short or too quiet to be a fight.
bool close_pull(Pull& pull);

// Settles what the rest of the log had a say in: what the players are and where they come from.
FightDetail finish_fight(Pull&& pull, std::string_view logRealm);

}  // namespace tallowick
