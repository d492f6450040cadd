#pragma once

#include <map>
#include <string>
#include <vector>

#include "companion_characters.h"
#include "leveling_pack.h"

namespace tallowick {

// Connects the game's characters with those of the guide.
struct CompanionLink {
    // Whether the list of guide characters has changed.
    bool changed = false;
    std::map<std::string, const CompanionGuideCharacter*> seen;  // by the id of the guide character
    // Messages for the player about what the quest log has changed.
    std::vector<std::string> notes;
    // Characters whose game still uses the pack that was active before, by the id of the guide character.
    std::map<std::string, const CompanionGuideCharacter*> late;
};

// Finds or creates a guide character for each one that the companion has seen, takes over what the player did
// in the game since then, and marks the steps that the quest log proves. More steps are marked for the
// character `catchUpId`.
CompanionLink link_companion_characters(GuidePersistedState& state,
    const std::vector<CompanionGuideCharacter>& seen, const std::optional<std::string>& clientId,
    const ActiveGuide& guide, const std::optional<std::string>& catchUpId);

// Whether a character is shown while this client is chosen.
bool is_in_scope(const GuideCharacterRecord& character, const CompanionLink& link,
    const std::optional<std::string>& clientId);

// Keeps the selected character if it is shown, else selects the one that was played last.
void choose_character(
    GuidePersistedState& state, CompanionLink& link, const std::optional<std::string>& clientId);

}  // namespace tallowick
