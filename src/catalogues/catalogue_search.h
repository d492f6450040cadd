#pragma once

#include "catalogue_records.h"
#include "catalogues.h"
#include "clients.h"

namespace tallowick {

// Finds add-ons by name, or the one whose GitHub or CurseForge address was pasted. `provider` is "all",
// "tukui", "github" or "wowinterface"; any other text means CurseForge. With "all", a catalogue that fails
// only costs its own hits. Throws a Failure with the sentence for the player.
std::vector<AddonSearchResult> search_addons(Catalogues& catalogues, const WowClient& client,
    const std::string& query, const std::string& provider, std::uint32_t sortField,
    const std::optional<std::vector<std::uint32_t>>& categoryIds, std::optional<std::uint32_t> page);

}  // namespace tallowick
