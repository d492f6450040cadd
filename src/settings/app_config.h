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
    return record("ExportedAddonEntry",
        field("provider", &ExportedAddonEntry::provider),
        field("externalId", &ExportedAddonEntry::externalId),
        field("name", &ExportedAddonEntry::name));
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
    return record("CustomAddonPack",
        field("id", &CustomAddonPack::id),
        field("name", &CustomAddonPack::name),
        field("tagline", &CustomAddonPack::tagline, or_default),
        field("flavor", &CustomAddonPack::flavor),
        field("addons", &CustomAddonPack::addons),
        field("serverId", &CustomAddonPack::serverId, left_out),
        field("author", &CustomAddonPack::author, left_out),
        field("version", &CustomAddonPack::version, left_out),
        field("tags", &CustomAddonPack::tags, or_default | left_out),
        field("downloads", &CustomAddonPack::downloads, left_out),
        field("updatedAt", &CustomAddonPack::updatedAt, left_out));
}

struct MarketListItem {
    std::uint32_t itemId = 0;
    std::string name;
    std::optional<std::string> category;
};

constexpr auto describe(Type<MarketListItem>) {
    return record("MarketListItem",
        field("itemId", &MarketListItem::itemId),
        field("name", &MarketListItem::name),
        field("category", &MarketListItem::category));
}

struct CustomMarketList {
    std::string id;
    std::string name;
    std::vector<MarketListItem> items;
};

constexpr auto describe(Type<CustomMarketList>) {
    return record("CustomMarketList",
        field("id", &CustomMarketList::id),
        field("name", &CustomMarketList::name),
        field("items", &CustomMarketList::items));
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
    return record("WclLinkedCharacter",
        field("id", &WclLinkedCharacter::id),
        field("name", &WclLinkedCharacter::name),
        field("serverName", &WclLinkedCharacter::serverName),
        field("serverSlug", &WclLinkedCharacter::serverSlug),
        field("region", &WclLinkedCharacter::region),
        field("className", &WclLinkedCharacter::className),
        field("flavor", &WclLinkedCharacter::flavor));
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
    return record("WclSavedReport",
        field("code", &WclSavedReport::code),
        field("title", &WclSavedReport::title),
        field("zoneName", &WclSavedReport::zoneName),
        field("startTime", &WclSavedReport::startTime),
        field("webUrl", &WclSavedReport::webUrl),
        field("playerName", &WclSavedReport::playerName));
}

struct TallowickAuthUser {
    std::int64_t id = 0;
    std::string bnetSub;
    std::string battletag;
    std::int64_t createdAt = 0;
};

constexpr auto describe(Type<TallowickAuthUser>) {
    return record("TallowickAuthUser",
        field("id", &TallowickAuthUser::id),
        field("bnetSub", &TallowickAuthUser::bnetSub),
        field("battletag", &TallowickAuthUser::battletag),
        field("createdAt", &TallowickAuthUser::createdAt, or_default));
}

struct TallowickAuthSession {
    std::string token;
    TallowickAuthUser user;
    std::uint64_t loggedInAt = 0;
};

constexpr auto describe(Type<TallowickAuthSession>) {
    return record("TallowickAuthSession",
        field("token", &TallowickAuthSession::token, secret),
        field("user", &TallowickAuthSession::user),
        field("loggedInAt", &TallowickAuthSession::loggedInAt));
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
    return record("AppConfig",
        field("curseforgeApiKey", &AppConfig::curseforgeApiKey),
        field("customPaths", &AppConfig::customPaths),
        field("selectedClientId", &AppConfig::selectedClientId),
        field("defaultChannel", &AppConfig::defaultChannel),
        field("closeToTray", &AppConfig::closeToTray, or_default),
        field("preferredProvider", &AppConfig::preferredProvider, or_default),
        field("autoBackupWtf", &AppConfig::autoBackupWtf, or_default),
        field("cloudSyncWtfBackups", &AppConfig::cloudSyncWtfBackups, or_default),
        field("backgroundCheckMinutes", &AppConfig::backgroundCheckMinutes, or_default),
        field("autoUpdateInBackground", &AppConfig::autoUpdateInBackground, or_default),
        field("clientOrder", &AppConfig::clientOrder, or_default),
        field("favoriteClientId", &AppConfig::favoriteClientId),
        field("customPacks", &AppConfig::customPacks, or_default),
        field("customMarketLists", &AppConfig::customMarketLists, or_default),
        field("hiddenStapleIds", &AppConfig::hiddenStapleIds, or_default),
        field("extraStapleItems", &AppConfig::extraStapleItems, or_default),
        field("marketServerUrl", &AppConfig::marketServerUrl),
        field("marketRegion", &AppConfig::marketRegion, or_default),
        field("marketRuleset", &AppConfig::marketRuleset, or_default),
        field("marketSelectedRealms", &AppConfig::marketSelectedRealms, or_default),
        field("wclClientId", &AppConfig::wclClientId),
        field("wclClientSecret", &AppConfig::wclClientSecret, secret),
        field("wclLinkedCharacters", &AppConfig::wclLinkedCharacters, or_default),
        field("wclRecentReports", &AppConfig::wclRecentReports, or_default),
        field("authSession", &AppConfig::authSession, left_out));
}

}  // namespace tallowick
