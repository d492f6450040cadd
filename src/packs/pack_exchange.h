#pragma once

#include "addon_packs.h"
#include "community_packs.h"
#include "guide_store.h"

// Publishes the player's packs and downloads those of others. Both copies of a pack have the server's id. So
// publishing or downloading it again updates the same pack.
namespace tallowick {

struct AddonPackToPublish {
    std::optional<std::string> localPackId;   // the local pack that is linked with the published one
    std::optional<std::string> serverPackId;  // the id of the published pack that this one replaces
    std::string name, tagline, description;
    Flavor flavor = Flavor::unknown;
    std::string version;
    std::vector<std::string> tags;
    std::vector<ExportedAddonEntry> addons;
};

constexpr auto describe(Type<AddonPackToPublish>) {
    return record(field<&AddonPackToPublish::localPackId>,
        field<&AddonPackToPublish::serverPackId>,
        field<&AddonPackToPublish::name>,
        field<&AddonPackToPublish::tagline>,
        field<&AddonPackToPublish::description>,
        field<&AddonPackToPublish::flavor>,
        field<&AddonPackToPublish::version>,
        field<&AddonPackToPublish::tags>,
        field<&AddonPackToPublish::addons>);
}

CommunityPackSummary publish_addon_pack_to_server(
    AppStore& store, HttpClient& http, const AddonPackToPublish& pack);
CustomAddonPack pull_community_addon_pack(AppStore& store, HttpClient& http, const std::string& serverPackId);

struct LevelingPackToPublish {
    std::string localPackId, name, tagline, description, flavor, faction, version;
    std::vector<std::string> tags;
};

constexpr auto describe(Type<LevelingPackToPublish>) {
    return record(field<&LevelingPackToPublish::localPackId>,
        field<&LevelingPackToPublish::name>,
        field<&LevelingPackToPublish::tagline>,
        field<&LevelingPackToPublish::description>,
        field<&LevelingPackToPublish::flavor>,
        field<&LevelingPackToPublish::faction>,
        field<&LevelingPackToPublish::version>,
        field<&LevelingPackToPublish::tags>);
}

CommunityPackSummary publish_leveling_pack_to_server(
    const AppStore& store, HttpClient& http, GuideStore& guide, const LevelingPackToPublish& pack);
LevelingPackSummary pull_community_leveling_pack(const AppStore& store, HttpClient& http, GuideStore& guide,
    const ChosenClient& client, const std::string& serverPackId, bool activate);

}  // namespace tallowick
