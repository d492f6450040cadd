/*
 * Keeps the list of characters, the selection and the entries for removed characters in step, and
 * moves a record's time forward when it changes. A removed character with a key leaves an entry,
 * which is_removed weighs against the time of the last sighting and take_back deletes. References
 * that are returned point into the state's list, so they should not be kept while it grows or
 * shrinks.
 */
#include "guide_characters.h"

#include <algorithm>

#include "clock.h"
#include "failure.h"
#include "text.h"

namespace tallowick {

GuideCharacterRecord& find_character(GuidePersistedState& state, std::string_view id) {
    const auto found = std::ranges::find(state.characters, id, &GuideCharacterRecord::id);
    if (found == state.characters.end()) throw Failure("Character not found.");
    return *found;
}

std::string make_character_id(std::string_view name, std::string_view realm) {
    constexpr std::size_t longest = 72;
    const auto base = trim(realm).empty() ? std::string(trim(name))
                                          : std::string(trim(realm)) + "-" + std::string(trim(name));
    std::string id;
    for (const char c : ascii_lower(base)) {
        if (is_ascii_letter_or_digit(c)) id += c;
        const bool separates = c == ' ' || c == '-' || c == '_';
        // A run of separators becomes one hyphen, and other signs and non-ASCII letters vanish:
        // realm "Area 52" and name "Anna" give "area-52-anna".
        if (separates && !id.empty() && !id.ends_with('-')) id += '-';
    }
    if (id.ends_with('-')) id.pop_back();
    // Without a single ASCII letter or digit nothing is left, so the id is made from the time.
    return id.empty() ? "char-" + std::to_string(unix_time_secs()) : id.substr(0, longest);
}

GuideCharacterRecord& append_character(
    GuidePersistedState& state, std::string_view name, std::string_view realm) {
    const auto base = make_character_id(name, realm);
    const auto taken = [&](const std::string& id) {
        return std::ranges::find(state.characters, id, &GuideCharacterRecord::id) != state.characters.end();
    };
    auto id = base;
    for (int number = 2; taken(id); ++number) id = base + "-" + std::to_string(number);
    auto& character = state.characters.emplace_back();
    character.id = std::move(id);
    character.name = name;
    character.markTimes.emplace();
    return character;
}

bool is_removed(const GuidePersistedState& state, std::string_view charKey,
    const std::optional<std::string>& clientId, std::uint64_t lastSeen) {
    return std::ranges::any_of(state.removed, [&](const RemovedCharacter& it) {
        // A sighting after the removal ends it: with removedAt 1000, a lastSeen of 1000 still
        // counts as removed and 1001 does not.
        return it.charKey == charKey && it.clientId == clientId && credible_time(lastSeen) <= it.removedAt;
    });
}

void remove_character(GuidePersistedState& state, std::string_view id) {
    const auto character = find_character(state, id);
    // is_removed matches by key, so a character without one leaves no entry.
    if (character.charKey)
        state.removed.push_back({*character.charKey, character.clientId, unix_time_secs()});
    auto& characters = state.characters;
    std::erase_if(characters, [&](const auto& it) { return it.id == id; });
    std::erase_if(state.lastCharacterByClient, [&](const auto& it) { return it.second == id; });
    if (state.lastCharacterId == id)
        state.lastCharacterId = characters.empty() ? std::nullopt : std::optional(characters.front().id);
}

bool take_back(
    GuidePersistedState& state, std::string_view charKey, const std::optional<std::string>& clientId) {
    return 0 != std::erase_if(state.removed,
                    [&](const auto& it) { return it.charKey == charKey && it.clientId == clientId; });
}

void touch(GuideCharacterRecord& character) {
    touch_lightly(character);
    // touch_lightly has already added a second, so two changes within one second still get
    // different times: at clock time 1000, an updatedAt of 1000 becomes 1001.
    character.updatedAt = std::max(unix_time_secs(), character.updatedAt);
}

void touch_lightly(GuideCharacterRecord& character) {
    // Has to come before updatedAt is raised, since the mark times start from the old value.
    if (!character.markTimes) character.markTimes = MarkTimes{character.updatedAt, {}};
    character.updatedAt = credible_time(character.updatedAt) + 1;
}

std::uint64_t credible_time(std::uint64_t time) {
    constexpr std::uint64_t day = 86400;
    // A time up to a day ahead is kept; one further ahead counts as 0, so touch then sets the
    // record back to the present.
    return time > unix_time_secs() + day ? 0 : time;
}

void select_character(
    GuidePersistedState& state, const std::optional<std::string>& clientId, const std::string& characterId) {
    state.lastCharacterId = characterId;
    // Without a client only the overall selection changes, and the choices stored for each client
    // stay.
    if (clientId) state.lastCharacterByClient[*clientId] = characterId;
}

}  // namespace tallowick
