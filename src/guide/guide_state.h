#pragma once

#include "guide_store.h"

namespace tallowick {

using GuideStateJson = WrittenJson<GuideStatePayload>;

// What a command wants in addition to the new state.
struct GuideStateWish {
    // Mark more steps for this character, from its quests.
    std::optional<std::string> catchUpCharacterId = {};
    std::optional<std::string> syncNote = {};  // a message for the player
};

// The answer of most guide commands: takes over what happened in the game, updates the companion's files and
// returns the new state. Called while the store's lock is held.
GuideStateJson build_guide_state(
    GuideStore& guide, const ChosenClient& client, const GuideStateWish& wish = {});

}  // namespace tallowick
