#pragma once

#include "guide_store.h"

namespace tallowick {

using GuideStateJson = WrittenJson<GuideStatePayload>;

// What a command asks for beyond the state itself.
struct GuideStateWish {
    std::optional<std::string> catchUpCharacterId = {};  // catch up eagerly with this character's quests
    std::optional<std::string> syncNote = {};            // tell the player this
};

// The answer of most guide commands, a GuideStatePayload: takes over what happened in the game, sees to the
// companion's files and tells how things stand. Called with the store's lock held.
GuideStateJson build_guide_state(
    GuideStore& guide, const ChosenClient& client, const GuideStateWish& wish = {});

}  // namespace tallowick
