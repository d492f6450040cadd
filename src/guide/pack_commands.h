#pragma once

#include "guide_store.h"

// What the page, and the exchange of packs with the server, ask of the leveling packs. Every function takes
// the store's lock for itself. Without an id the active pack is meant.
namespace tallowick {

LevelingPackList list_leveling_packs(GuideStore& guide);
LevelingPackList activate_leveling_pack(
    GuideStore& guide, const ChosenClient& client, const std::string& packId);
LevelingPackList delete_local_leveling_pack(
    GuideStore& guide, const ChosenClient& client, const std::string& packId);

// For the official guide, a pack of the player's own to begin with.
LevelingPackFile build_leveling_pack_file(GuideStore& guide, const std::optional<std::string>& packId);
std::string export_leveling_pack_json(GuideStore& guide, const std::optional<std::string>& packId);
std::string encode_leveling_pack_share_code(GuideStore& guide, const std::optional<std::string>& packId);

LevelingPackSummary import_leveling_pack_input(
    GuideStore& guide, const ChosenClient& client, const std::string& rawInput, bool activate);
// A pack that does not say for which game it is serves the client's.
LevelingPackSummary store_leveling_pack(
    GuideStore& guide, const ChosenClient& client, LevelingPackFile file, bool activate, PackOrigin origin);

// After a pack was published: what the server knows of it now.
void update_local_pack_meta(GuideStore& guide, const std::string& packId, const LevelingPackMeta& meta);
// After a pack was deleted from the server.
void unlink_local_packs(GuideStore& guide, const std::string& serverId);

}  // namespace tallowick
