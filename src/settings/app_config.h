#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "flavor.h"
#include "record.h"
#include "services.h"
#include "tracked_addons.h"

namespace tallowick {

// One add-on of a list that players share.
struct ExportedAddonEntry {
    Provider provider = Provider::local;
    std::string externalId;
    std::string name;
};

constexpr auto describe(Type<ExportedAddonEntry>) {
    return record(field<&ExportedAddonEntry::provider>,
        field<&ExportedAddonEntry::externalId>,
        field<&ExportedAddonEntry::name>);
}

// A named list of add-ons that the player keeps, perhaps published to or pulled from the server.
struct CustomAddonPack {
    std::string id;
    std::string name;
    std::string tagline;
    Flavor flavor = Flavor::unknown;
    std::vector<ExportedAddonEntry> addons;
    std::optional<std::string> serverId;
    std::optional<std::string> author;
    std::optional<std::string> version;
    std::vector<std::string> tags;
    std::optional<std::uint64_t> downloads;
    std::optional<std::uint64_t> updatedAt;
};

constexpr auto describe(Type<CustomAddonPack>) {
    return record(field<&CustomAddonPack::id>,
        field<&CustomAddonPack::name>,
        field<&CustomAddonPack::tagline>(or_default),
        field<&CustomAddonPack::flavor>,
        field<&CustomAddonPack::addons>,
        field<&CustomAddonPack::serverId>(left_out),
        field<&CustomAddonPack::author>(left_out),
        field<&CustomAddonPack::version>(left_out),
        field<&CustomAddonPack::tags>(or_default | left_out),
        field<&CustomAddonPack::downloads>(left_out),
        field<&CustomAddonPack::updatedAt>(left_out));
}

struct MarketListItem {
    std::uint32_t itemId = 0;
    std::string name;
    std::optional<std::string> category;
};

constexpr auto describe(Type<MarketListItem>) {
    return record(
        field<&MarketListItem::itemId>, field<&MarketListItem::name>, field<&MarketListItem::category>);
}

struct CustomMarketList {
    std::string id;
    std::string name;
    std::vector<MarketListItem> items;
};

constexpr auto describe(Type<CustomMarketList>) {
    return record(
        field<&CustomMarketList::id>, field<&CustomMarketList::name>, field<&CustomMarketList::items>);
}

// A character whose Warcraft Logs profile is known.
struct WclLinkedCharacter {
    std::uint64_t id = 0;
    std::string name;
    std::string serverName;
    std::string serverSlug;
    std::string region;
    std::string className;
    Flavor flavor = Flavor::unknown;
};

constexpr auto describe(Type<WclLinkedCharacter>) {
    return record(field<&WclLinkedCharacter::id>,
        field<&WclLinkedCharacter::name>,
        field<&WclLinkedCharacter::serverName>,
        field<&WclLinkedCharacter::serverSlug>,
        field<&WclLinkedCharacter::region>,
        field<&WclLinkedCharacter::className>,
        field<&WclLinkedCharacter::flavor>);
}

struct WclSavedReport {
    std::string code;
    std::string title;
    std::string zoneName;
    std::uint64_t startTime = 0;
    std::string webUrl;
    std::optional<std::string> playerName;
};

constexpr auto describe(Type<WclSavedReport>) {
    return record(field<&WclSavedReport::code>,
        field<&WclSavedReport::title>,
        field<&WclSavedReport::zoneName>,
        field<&WclSavedReport::startTime>,
        field<&WclSavedReport::webUrl>,
        field<&WclSavedReport::playerName>);
}

struct TallowickAuthUser {
    std::int64_t id = 0;
    std::string bnetSub;
    std::string battletag;
    std::int64_t createdAt = 0;
};

constexpr auto describe(Type<TallowickAuthUser>) {
    return record(field<&TallowickAuthUser::id>,
        field<&TallowickAuthUser::bnetSub>,
        field<&TallowickAuthUser::battletag>,
        field<&TallowickAuthUser::createdAt>(or_default));
}

struct TallowickAuthSession {
    std::string token;
    TallowickAuthUser user;
    std::uint64_t loggedInAt = 0;
};

constexpr auto describe(Type<TallowickAuthSession>) {
    return record(field<&TallowickAuthSession::token>(secret),
        field<&TallowickAuthSession::user>,
        field<&TallowickAuthSession::loggedInAt>);
}

// All of config.json.
struct AppConfig {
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
    std::optional<std::string> favoriteClientId;
    std::vector<CustomAddonPack> customPacks;
    std::vector<CustomMarketList> customMarketLists;
    std::vector<std::uint32_t> hiddenStapleIds;
    std::vector<MarketListItem> extraStapleItems;
    std::optional<std::string> marketServerUrl = std::string(built_in_address(Service::server));
    std::string marketRegion = "us";
    std::string marketRuleset = "default";
    std::map<std::string, std::string> marketSelectedRealms;
    std::optional<std::string> wclClientId;
    std::optional<std::string> wclClientSecret;
    std::vector<WclLinkedCharacter> wclLinkedCharacters;
    std::vector<WclSavedReport> wclRecentReports;
    std::optional<TallowickAuthSession> authSession;
};

constexpr auto describe(Type<AppConfig>) {
    return record(field<&AppConfig::curseforgeApiKey>,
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
        field<&AppConfig::customPacks>(or_default),
        field<&AppConfig::customMarketLists>(or_default),
        field<&AppConfig::hiddenStapleIds>(or_default),
        field<&AppConfig::extraStapleItems>(or_default),
        field<&AppConfig::marketServerUrl>,
        field<&AppConfig::marketRegion>(or_default),
        field<&AppConfig::marketRuleset>(or_default),
        field<&AppConfig::marketSelectedRealms>(or_default),
        field<&AppConfig::wclClientId>,
        field<&AppConfig::wclClientSecret>(secret),
        field<&AppConfig::wclLinkedCharacters>(or_default),
        field<&AppConfig::wclRecentReports>(or_default),
        field<&AppConfig::authSession>(left_out));
}

}  // namespace tallowick
