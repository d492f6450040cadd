#pragma once

#include "guide_store.h"

// The commands for leveling packs, for the page and for the exchange of packs with the server. Every function
// takes the store's lock itself. Without an id they use the active pack.
namespace tallowick {

// The official guide has the name and the number of steps that it has in the client's game.
LevelingPackList list_leveling_packs(GuideStore& guide, const ChosenClient& client);
LevelingPackList activate_leveling_pack(
    GuideStore& guide, const ChosenClient& client, const std::string& packId);
LevelingPackList delete_local_leveling_pack(
    GuideStore& guide, const ChosenClient& client, const std::string& packId);

// For the official guide, returns a copy that the player can change into a pack of their own.
LevelingPackFile build_leveling_pack_file(GuideStore& guide, const std::optional<std::string>& packId);
std::string export_leveling_pack_json(GuideStore& guide, const std::optional<std::string>& packId);
std::string encode_leveling_pack_share_code(GuideStore& guide, const std::optional<std::string>& packId);

LevelingPackSummary import_leveling_pack_input(
    GuideStore& guide, const ChosenClient& client, const std::string& rawInput, bool activate);
// A pack that names no game becomes one for the client's game.
LevelingPackSummary store_leveling_pack(
    GuideStore& guide, const ChosenClient& client, LevelingPackFile file, bool activate, PackOrigin origin);

// Called after a pack was published, with the server's data about it.
void update_local_pack_meta(GuideStore& guide, const std::string& packId, const LevelingPackMeta& meta);
// Called after a pack was deleted from the server.
void unlink_local_packs(GuideStore& guide, const std::string& serverId);

}  // namespace tallowick
