#pragma once

#include "app_config.h"
#include "community_packs.h"
#include "guide_store.h"

// Publishes the player's packs and brings those of others. A pack and its copy on the server know each other
// by the server's id, so that publishing and pulling again renew the same one.
namespace tallowick {

CommunityPackSummary publish_addon_pack_to_server(AppStore& store, HttpClient& http,
    const std::optional<std::string>& localPackId, const std::optional<std::string>& serverPackId,
    const std::string& name, const std::string& tagline, const std::string& description, Flavor flavor,
    const std::string& version, const std::vector<std::string>& tags,
    const std::vector<ExportedAddonEntry>& addons);
CustomAddonPack pull_community_addon_pack(AppStore& store, HttpClient& http, const std::string& serverPackId);

CommunityPackSummary publish_leveling_pack_to_server(const AppStore& store, HttpClient& http,
    GuideStore& guide, const std::string& localPackId, const std::string& name, const std::string& tagline,
    const std::string& description, const std::string& flavor, const std::string& faction,
    const std::string& version, const std::vector<std::string>& tags);
LevelingPackSummary pull_community_leveling_pack(const AppStore& store, HttpClient& http, GuideStore& guide,
    const ChosenClient& client, const std::string& serverPackId, bool activate);

}  // namespace tallowick
