#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

// What the game's log does not say: which auras come from a bottle, and where a boss lives.
namespace tallowick {

struct AuraOrigin {
    bool consumable = false;
    bool worldBuff = false;
};

AuraOrigin classify_aura_buff(std::string_view aura);
bool classify_active_consumable(std::string_view spell);  // potions, stones and bombs used in a fight

struct BossPlace {
    std::uint32_t encounterId;
    std::string_view zone;
};

std::optional<BossPlace> zone_for_boss(std::uint32_t npc_id, std::string_view name);

}  // namespace tallowick
