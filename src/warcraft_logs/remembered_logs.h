#pragma once

#include <optional>
#include <vector>

#include "linked_logs.h"
#include "store.h"

namespace tallowick {

// Takes the place of the same character, or the last one.
void remember_character(std::vector<WclLinkedCharacter>& linked, const WclLinkedCharacter& character);

// Puts the report first. Only the newest twelve stay.
void remember_report(std::vector<WclSavedReport>& reports, const WclSavedReport& report);

// Does both in the settings. What was found out stays worth showing where that fails.
void remember_logs(AppStore& store, const std::vector<WclLinkedCharacter>& characters,
    const std::optional<WclSavedReport>& report = std::nullopt);

}  // namespace tallowick
