#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "linked_logs.h"
#include "store.h"

namespace tallowick {

// The linked character that the player means in this game. What is not known, such as a realm, excludes
// nobody, and WoW Forever has no realms.
const WclLinkedCharacter* find_linked(const std::vector<WclLinkedCharacter>& linked, Flavor flavor,
    std::string_view name, std::string_view realm, std::string_view region);

// Whether both games have one site, so that a number means the same character there.
bool have_same_site(Flavor one, Flavor other);

// Replaces the link to the same character, or adds one at the end.
void remember_character(std::vector<WclLinkedCharacter>& linked, const WclLinkedCharacter& character);

// Puts the report first. Only the newest twelve stay.
void remember_report(std::vector<WclSavedReport>& reports, const WclSavedReport& report);

// Keeps both in the settings. A failure to save them is ignored: what was found out can still be shown.
void remember_logs(AppStore& store, const std::vector<WclLinkedCharacter>& characters,
    const std::optional<WclSavedReport>& report = std::nullopt);

// Forgets the link to a character that the game's site does not know by its name.
void forget_character(AppStore& store, std::uint64_t id, Flavor flavor);

}  // namespace tallowick
