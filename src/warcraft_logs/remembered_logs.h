#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "linked_logs.h"
#include "store.h"

namespace tallowick {

// The linked character that the player means in this game. Values that are not known, such as a realm, match
// everything.
const WclLinkedCharacter* find_linked(const std::vector<WclLinkedCharacter>& linked, Flavor flavor,
    std::string_view name, std::string_view realm, std::string_view region);

// Whether both games use the same site, so that a number means the same character.
bool have_same_site(Flavor one, Flavor other);

// Replaces the link to the same character, or adds it at the end.
void remember_character(std::vector<WclLinkedCharacter>& linked, const WclLinkedCharacter& character);

// Puts the report at the top of the list. Only the newest twelve are kept.
void remember_report(std::vector<WclSavedReport>& reports, const WclSavedReport& report);

// Stores both in the settings. If that fails, the error is ignored, because the results can still be shown.
void remember_logs(AppStore& store, const std::vector<WclLinkedCharacter>& characters,
    const std::optional<WclSavedReport>& report = std::nullopt);

// Removes the link to a character if the game's site does not know the character's name.
void forget_character(AppStore& store, std::uint64_t id, Flavor flavor);

}  // namespace tallowick
