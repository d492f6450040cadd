#pragma once

#include <map>
#include <string>
#include <vector>

#include "companion_characters.h"
#include "leveling_pack.h"

namespace tallowick {

// What the game's characters mean for those of the guide.
struct CompanionLink {
    bool changed = false;                                        // the guide's characters are other ones now
    std::map<std::string, const CompanionGuideCharacter*> seen;  // by the id of the guide's character
    std::vector<std::string> notes;                              // what the quest log brought, for the player
    // By the same id, characters whose game has not been loaded since another pack was chosen.
    std::map<std::string, const CompanionGuideCharacter*> late;
};

// Finds or adds a guide character for each one that the companion has seen, takes over what the player did in
// the game since, and marks the steps that the quest log proves; more eagerly for the character `catchUpId`.
CompanionLink link_companion_characters(GuidePersistedState& state,
    const std::vector<CompanionGuideCharacter>& seen, const std::optional<std::string>& clientId,
    const ActiveGuide& guide, const std::optional<std::string>& catchUpId);

// Whether a character is shown for the client.
bool is_in_scope(const GuideCharacterRecord& character, const CompanionLink& link,
    const std::optional<std::string>& clientId);

// Keeps the selected character while it is shown, else selects the one that was played last.
void choose_character(
    GuidePersistedState& state, CompanionLink& link, const std::optional<std::string>& clientId);

}  // namespace tallowick
