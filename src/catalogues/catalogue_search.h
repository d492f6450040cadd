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

struct WantedAddons {
    std::string query;     // a name, or the address of one add-on at GitHub or CurseForge
    std::string provider;  // "all", "tukui", "github" or "wowinterface"; any other text means CurseForge
    std::uint32_t sortField = most_popular;
    std::vector<std::uint32_t> categoryIds;  // any category when empty
    std::uint32_t page = 0;
    std::optional<std::string> progressKey;  // under which the page hears of the first hits
};

constexpr auto describe(Type<WantedAddons>) {
    return record(field<&WantedAddons::query>,
        field<&WantedAddons::provider>,
        field<&WantedAddons::sortField>,
        field<&WantedAddons::categoryIds>(mayBeNull),
        field<&WantedAddons::page>(mayBeNull),
        field<&WantedAddons::progressKey>);
}

// Among all catalogues, one that fails, or does not answer within four seconds, only costs its own hits; with
// a key, the others' are told meanwhile. Throws a Failure with the sentence for the player, also when nothing
// was found and one of them could not be reached.
std::vector<AddonSearchResult> search_addons(
    Catalogues& catalogues, const Events& events, const WowClient& client, const WantedAddons& wanted);

}  // namespace tallowick
