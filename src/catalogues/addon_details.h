#pragma once

#include "catalogue_records.h"
#include "catalogues.h"
#include "clients.h"

// All that a catalogue tells about one add-on. Both throw a Failure with the sentence for the player.
namespace tallowick {

AddonDetails get_addon_details(
    Catalogues& catalogues, const WowClient& client, Provider provider, const std::string& externalId);

// The notes of one file, or of the newest for the client, in HTML or Markdown. Only CurseForge has notes for
// each file; the others give those of the newest. May be empty.
std::string get_addon_changelog(Catalogues& catalogues, const WowClient& client, Provider provider,
    const std::string& externalId, const std::optional<std::string>& fileId);

}  // namespace tallowick
