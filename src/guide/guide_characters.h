#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "guide_progress.h"

// The list of guide characters: adds, removes and finds them.
namespace tallowick {

inline constexpr std::size_t mostCharacters = 100;

// Throws a Failure if there is no such character.
GuideCharacterRecord& find_character(GuidePersistedState& state, std::string_view id);

// Makes an id such as "ever-look-thrall" of a name and perhaps a realm.
std::string make_character_id(std::string_view name, std::string_view realm = {});

// Adds a character with this name and a new id.
GuideCharacterRecord& append_character(
    GuidePersistedState& state, std::string_view name, std::string_view realm = {});

// Whether the player removed this character from the guide and has not played it since.
bool is_removed(const GuidePersistedState& state, std::string_view charKey,
    const std::optional<std::string>& clientId, std::uint64_t lastSeen);

// Removes a character from the list. It does not return because of what the game recorded before.
void remove_character(GuidePersistedState& state, std::string_view id);

// Forgets that the character was removed. Returns whether it was.
bool take_back(
    GuidePersistedState& state, std::string_view charKey, const std::optional<std::string>& clientId);

// Notes that the character has changed now. The new time is always later than the old one, even if the clock
// was set back: if the game has changed the character as well, the later change wins.
void touch(GuideCharacterRecord& character);
// The same for a change that the player did not make. The time stays as early as possible, so that it does
// not replace what the player has done in the game since the game's file was written.
void touch_lightly(GuideCharacterRecord& character);

// Returns 0 for a time that is more than a day in the future. It came from a wrong clock, and nothing would
// count as newer for years.
std::uint64_t credible_time(std::uint64_t time);

// The character that the player has selected. With a client, it must also belong to that client.
void select_character(
    GuidePersistedState& state, const std::optional<std::string>& clientId, const std::string& characterId);

}  // namespace tallowick
