#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "clients.h"
#include "linked_logs.h"
#include "store.h"

namespace tallowick {

// A character of the player, found in the game's folders or linked at Warcraft Logs.
struct WtfCharacter {
    static constexpr const char* onlyLinked = "WCL";  // shown in place of an account

    std::string name;
    std::string realm;
    std::string classFile;    // such as "WARLOCK", or "UNKNOWN"
    std::uint32_t level = 0;  // 0: not known
    std::string account;      // or `onlyLinked`
    std::optional<std::uint64_t> wclCharacterId;

    // If not, it may be anybody who was searched for.
    bool hasFolder() const { return account != onlyLinked; }
};

constexpr auto describe(Type<WtfCharacter>) {
    return record(field<&WtfCharacter::name>,
        field<&WtfCharacter::realm>,
        field<&WtfCharacter::classFile>,
        field<&WtfCharacter::level>,
        field<&WtfCharacter::account>,
        field<&WtfCharacter::wclCharacterId>);
}

// Lists the characters. Those with a folder in the game come first, because every character that was ever
// searched for has a link. Then follow those with a link, then by level and by name. The region is the one
// where the game signs in; it may be empty.
std::vector<WtfCharacter> scan_wtf_characters(
    const WowClient& client, const std::vector<WclLinkedCharacter>& linked, std::string_view region);

std::vector<WtfCharacter> discover_wtf_characters(const AppStore& store, const WowClient& client);

}  // namespace tallowick
