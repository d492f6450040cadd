#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "clients.h"
#include "profile_answers.h"
#include "store.h"
#include "wcl_api.h"
#include "wcl_links.h"

namespace tallowick {

// The character to search for: an id, a link in `name`, or name, realm and region.
struct WantedCharacter {
    std::optional<std::uint64_t> characterId;
    std::optional<std::string> name, realm, region;
    std::optional<std::uint32_t> zoneId;  // if missing, the zone in which the character raided last
};

constexpr auto describe(Type<WantedCharacter>) {
    return record(field<&WantedCharacter::characterId>,
        field<&WantedCharacter::name>,
        field<&WantedCharacter::realm>,
        field<&WantedCharacter::region>,
        field<&WantedCharacter::zoneId>);
}

// What Warcraft Logs is asked for.
struct CharacterLookup {
    WclCharacterLink character;
    std::optional<std::uint64_t> linkedId;  // the character's number in its stored link, if it has one
};

// Throws a Failure if nothing is known about the character.
CharacterLookup choose_lookup(
    const AppConfig& config, const WowClient& client, const WantedCharacter& wanted);

// Finds the character. If its stored link turns out to be wrong, the link is removed.
// Throws a Failure if nobody is found, or several characters.
profile_answers::Character fetch_character(
    AppStore& store, const WclConnection& connection, const CharacterLookup& lookup);

}  // namespace tallowick
