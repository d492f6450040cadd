#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "clients.h"

// The crafting cooldowns that the companion has recorded for each character.
namespace tallowick {

struct TradeskillCooldown {
    std::string id;
    std::string name;
    std::string profession;
    std::uint64_t readyAt = 0;
    std::uint64_t duration = 0;
    std::uint64_t recordedAt = 0;
    std::string group;  // crafts with the same group share their cooldown
    std::string craft;  // its English name, if the game uses another language
};

constexpr auto describe(Type<TradeskillCooldown>) {
    return record(field<&TradeskillCooldown::id>,
        field<&TradeskillCooldown::name>,
        field<&TradeskillCooldown::profession>,
        field<&TradeskillCooldown::readyAt>,
        field<&TradeskillCooldown::duration>,
        field<&TradeskillCooldown::recordedAt>,
        field<&TradeskillCooldown::group>(left_out),
        field<&TradeskillCooldown::craft>(left_out));
}

struct TradeskillCharacter {
    std::string key;
    std::string name;
    std::string realm;
    std::string classFile;
    std::uint32_t level = 0;
    std::string account;
    std::uint64_t lastSeen = 0;
    std::vector<TradeskillCooldown> cooldowns;
    std::string guid;  // the game's number for the character; empty in older files
};

constexpr auto describe(Type<TradeskillCharacter>) {
    return record(field<&TradeskillCharacter::key>,
        field<&TradeskillCharacter::name>,
        field<&TradeskillCharacter::realm>,
        field<&TradeskillCharacter::classFile>,
        field<&TradeskillCharacter::level>,
        field<&TradeskillCharacter::account>,
        field<&TradeskillCharacter::lastSeen>,
        field<&TradeskillCharacter::cooldowns>,
        field<&TradeskillCharacter::guid>(left_out));
}

struct TradeskillCooldowns {
    bool companionInstalled = false;
    bool hasData = false;
    std::vector<TradeskillCharacter> characters;
};

constexpr auto describe(Type<TradeskillCooldowns>) {
    return record(field<&TradeskillCooldowns::companionInstalled>,
        field<&TradeskillCooldowns::hasData>,
        field<&TradeskillCooldowns::characters>);
}

// Characters with cooldowns come first. Their cooldowns are sorted by the time at which they end.
std::vector<TradeskillCharacter> recorded_cooldowns(const WowClient& client);

}  // namespace tallowick
