/*
 * Gathers what the player has chosen into one record and says how each member is stored as JSON.
 * AppStore reads it from config.json as a fresh copy and changes it through a function that is run
 * on the file's content. The initial values below are the settings of a player who has no file
 * yet. Lists of packs, market items and logs bring their own descriptions from the headers
 * included here.
 */
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "addon_packs.h"
#include "auth_session.h"
#include "linked_logs.h"
#include "market_lists.h"
#include "services.h"

namespace tallowick {

// The whole content of config.json.
struct AppConfig {
    // Goes before the environment variable CURSEFORGE_API_KEY, unless it is blank after trimming.
    std::optional<std::string> curseforgeApiKey;
    std::vector<std::string> customPaths;
    std::optional<std::string> selectedClientId;
    ReleaseChannel defaultChannel = ReleaseChannel::release;
    bool closeToTray = true;
    Provider preferredProvider = Provider::curse_forge;
    bool autoBackupWtf = false;
    bool cloudSyncWtfBackups = true;
    std::uint32_t backgroundCheckMinutes = 0;
    bool autoUpdateInBackground = false;
    std::vector<std::string> clientOrder;
    // While awayFavoriteId is set, this names the client that stands in for the real favourite.
    std::optional<std::string> favoriteClientId;
    // The favourite client, if it was not found and another one replaces it now.
    std::optional<std::string> awayFavoriteId;
    std::vector<CustomAddonPack> customPacks;
    std::vector<CustomMarketList> customMarketLists;
    std::vector<std::uint32_t> hiddenStapleIds;
    std::vector<MarketListItem> extraStapleItems;
    // Starts as the address in the built-in table, so a replacement through TALLOWICK_SERVICES
    // does not change this default. The view is copied into a string that the record owns.
    std::optional<std::string> marketServerUrl = std::string(built_in_address(Service::server));
    std::string marketRegion = "us";
    // Set after the player has chosen a region; until then, the player's own is used.
    bool marketRegionChosen = false;
    std::string marketRuleset = "default";
    std::map<std::string, std::string> marketSelectedRealms;
    // Used only together with the secret below: if either is blank, both are taken from the
    // environment instead.
    std::optional<std::string> wclClientId;
    std::optional<std::string> wclClientSecret;
    std::vector<WclLinkedCharacter> wclLinkedCharacters;
    std::vector<WclSavedReport> wclRecentReports;
    // A session with an empty token is dropped when the file is read, so a value here means that
    // there is a token.
    std::optional<TallowickAuthSession> authSession;
};

// A new member has to be listed here as well as in the struct. Mark it as secret if it must not be
// in the file as plain text; the session's token is marked in its own description.
constexpr auto describe(Type<AppConfig>) {
    return record(field<&AppConfig::curseforgeApiKey>(secret),
        field<&AppConfig::customPaths>,
        field<&AppConfig::selectedClientId>,
        field<&AppConfig::defaultChannel>,
        field<&AppConfig::closeToTray>(or_default),
        field<&AppConfig::preferredProvider>(or_default),
        field<&AppConfig::autoBackupWtf>(or_default),
        field<&AppConfig::cloudSyncWtfBackups>(or_default),
        field<&AppConfig::backgroundCheckMinutes>(or_default),
        field<&AppConfig::autoUpdateInBackground>(or_default),
        field<&AppConfig::clientOrder>(or_default),
        field<&AppConfig::favoriteClientId>,
        field<&AppConfig::awayFavoriteId>(left_out),
        field<&AppConfig::customPacks>(or_default),
        field<&AppConfig::customMarketLists>(or_default),
        field<&AppConfig::hiddenStapleIds>(or_default),
        field<&AppConfig::extraStapleItems>(or_default),
        field<&AppConfig::marketServerUrl>,
        field<&AppConfig::marketRegion>(or_default),
        field<&AppConfig::marketRegionChosen>(or_default),
        field<&AppConfig::marketRuleset>(or_default),
        field<&AppConfig::marketSelectedRealms>(or_default),
        field<&AppConfig::wclClientId>,
        field<&AppConfig::wclClientSecret>(secret),
        field<&AppConfig::wclLinkedCharacters>(or_default),
        field<&AppConfig::wclRecentReports>(or_default),
        field<&AppConfig::authSession>(left_out));
}

}  // namespace tallowick
