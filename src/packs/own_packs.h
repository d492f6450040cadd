#pragma once

#include <string>

#include "addon_packs.h"
#include "store.h"

// The player's own packs of add-ons, which are in the settings. Each change only touches the packs that it
// names, because another one may be published or downloaded at the same time.
namespace tallowick {

// Replaces the pack that has the same id. If there is none, the pack becomes the first one.
void save_addon_pack(AppStore& store, const CustomAddonPack& pack);
void delete_addon_pack(AppStore& store, const std::string& packId);

// Called after a pack was deleted from the server. The player's copy stays.
void unlink_addon_packs(AppStore& store, const std::string& serverId);

}  // namespace tallowick
