#include "own_packs.h"

#include <algorithm>

#include "app_config.h"

namespace tallowick {

void save_addon_pack(AppStore& store, const CustomAddonPack& pack) {
    store.update_config([&](AppConfig& config) {
        auto& packs = config.customPacks;
        const auto older = std::ranges::find(packs, pack.id, &CustomAddonPack::id);
        *(older == packs.end() ? packs.emplace(packs.begin()) : older) = pack;
    });
}

void delete_addon_pack(AppStore& store, const std::string& packId) {
    store.update_config([&](AppConfig& config) {
        std::erase_if(config.customPacks, [&](const CustomAddonPack& pack) { return pack.id == packId; });
    });
}

void unlink_addon_packs(AppStore& store, const std::string& serverId) {
    store.update_config([&](AppConfig& config) {
        for (auto& pack : config.customPacks) {
            if (pack.serverId == serverId) pack.serverId.reset();
        }
    });
}

}  // namespace tallowick
