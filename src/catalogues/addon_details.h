#pragma once

#include "catalogue_records.h"
#include "catalogues.h"
#include "clients.h"

// All data of a catalogue about one add-on. Both functions throw a Failure with a message for the player.
namespace tallowick {

AddonDetails get_addon_details(
    Catalogues& catalogues, const WowClient& client, Provider provider, const std::string& externalId);

// The changelog of a file, or of the newest file for the client, as HTML or Markdown. Only CurseForge has one
// for each file; for the other catalogues, it is always that of the newest file. May be empty.
std::string get_addon_changelog(Catalogues& catalogues, const WowClient& client, Provider provider,
    const std::string& externalId, const std::optional<std::string>& fileId);

}  // namespace tallowick
