#pragma once

#include "catalogue_records.h"
#include "catalogues.h"
#include "clients.h"
#include "events.h"

namespace tallowick {

// What the page hears while a catalogue is slow: the hits of the others.
struct AddonSearchProgress {
    std::string key;
    std::vector<AddonSearchResult> results;
};

constexpr auto describe(Type<AddonSearchProgress>) {
    return record(field<&AddonSearchProgress::key>, field<&AddonSearchProgress::results>);
}

constexpr Event<AddonSearchProgress> addonSearchProgress{"addon-search-progress"};

// Finds add-ons by name, or the one whose GitHub or CurseForge address was pasted. `provider` is "all",
// "tukui", "github" or "wowinterface"; any other text means CurseForge. With "all", a catalogue that fails,
// or does not answer within four seconds, only costs its own hits; with a key, the others' are told
// meanwhile. Throws a Failure with the sentence for the player.
std::vector<AddonSearchResult> search_addons(Catalogues& catalogues, const Events& events,
    const WowClient& client, const std::string& query, const std::string& provider, std::uint32_t sortField,
    const std::optional<std::vector<std::uint32_t>>& categoryIds, std::optional<std::uint32_t> page,
    const std::optional<std::string>& progressKey);

}  // namespace tallowick
