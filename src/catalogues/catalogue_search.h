#pragma once

#include "catalogue_records.h"
#include "catalogues.h"
#include "clients.h"
#include "events.h"

namespace tallowick {

// An event with the first results, sent while another catalogue is slow. If catalogues did not answer, there
// is also one before the search returns, which names them.
struct AddonSearchProgress {
    std::string key;
    std::vector<AddonSearchResult> results;
    std::vector<Provider> silent = {};  // their results are missing
};

constexpr auto describe(Type<AddonSearchProgress>) {
    return record(field<&AddonSearchProgress::key>,
        field<&AddonSearchProgress::results>,
        field<&AddonSearchProgress::silent>);
}

constexpr Event<AddonSearchProgress> addonSearchProgress{"addon-search-progress"};

struct WantedAddons {
    std::string query;     // a name, or the address of an add-on at GitHub or CurseForge
    std::string provider;  // "all", "tukui", "github" or "wowinterface"; any other text means CurseForge
    std::uint32_t sortField = most_popular;
    std::vector<std::uint32_t> categoryIds;  // any category when empty
    std::uint32_t page = 0;
    std::optional<std::string> progressKey;  // the key with which the page receives the first results
};

constexpr auto describe(Type<WantedAddons>) {
    return record(field<&WantedAddons::query>,
        field<&WantedAddons::provider>,
        field<&WantedAddons::sortField>,
        field<&WantedAddons::categoryIds>(mayBeNull),
        field<&WantedAddons::page>(mayBeNull),
        field<&WantedAddons::progressKey>);
}

// If all catalogues are searched and one fails or needs more than four seconds, only its results are missing.
// With a key, the page gets the others' results earlier, and hears which ones are missing. Throws a Failure
// with a message for the player, also if nothing was found and a catalogue could not be reached.
std::vector<AddonSearchResult> search_addons(
    Catalogues& catalogues, const Events& events, const WowClient& client, const WantedAddons& wanted);

}  // namespace tallowick
