#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "guide_progress.h"

// The list of guide characters: who is in it, and how new ones get their ids.
namespace tallowick {

inline constexpr std::size_t mostCharacters = 100;

// Throws a Failure when there is none.
GuideCharacterRecord& find_character(GuidePersistedState& state, std::string_view id);

// "ever-look-thrall" of a name and perhaps a realm.
std::string make_character_id(std::string_view name, std::string_view realm = {});

// Adds a character of that name under an id that no other has.
GuideCharacterRecord& append_character(
    GuidePersistedState& state, std::string_view name, std::string_view realm = {});

// Whether the player has removed this character of the game, and the game has not seen it since.
bool is_removed(const GuidePersistedState& state, std::string_view charKey,
    const std::optional<std::string>& clientId, std::uint64_t lastSeen);

// Takes a character off the list. What the game recorded of it does not bring it back.
void remove_character(GuidePersistedState& state, std::string_view id);

// Forgets that the character was removed; gives whether it was.
bool take_back(
    GuidePersistedState& state, std::string_view charKey, const std::optional<std::string>& clientId);

// Notes that the character has changed now. The noted time is always later than the last one, even if the
// clock has gone back: the newer side wins when the game has changed the character, too.
void touch(GuideCharacterRecord& character);

// 0 for a time that lies more than a day ahead: a clock was wrong, and for years nothing would be newer.
std::uint64_t credible_time(std::uint64_t time);

// The character that the player looks at, with a client also the one that belongs to it.
void select_character(
    GuidePersistedState& state, const std::optional<std::string>& clientId, const std::string& characterId);

}  // namespace tallowick
