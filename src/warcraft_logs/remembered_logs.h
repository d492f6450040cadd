#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "linked_logs.h"
#include "store.h"

namespace tallowick {

// The linked character that the player means. What is not known, such as a realm, excludes nobody, and WoW
// Forever has no realms.
const WclLinkedCharacter* find_linked(const std::vector<WclLinkedCharacter>& linked, Flavor flavor,
    std::string_view name, std::string_view realm, std::string_view region);

// Takes the place of the same character, or the last one.
void remember_character(std::vector<WclLinkedCharacter>& linked, const WclLinkedCharacter& character);

// Puts the report first. Only the newest twelve stay.
void remember_report(std::vector<WclSavedReport>& reports, const WclSavedReport& report);

// Does both in the settings. What was found out stays worth showing where that fails.
void remember_logs(AppStore& store, const std::vector<WclLinkedCharacter>& characters,
    const std::optional<WclSavedReport>& report = std::nullopt);

}  // namespace tallowick
