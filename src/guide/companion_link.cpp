/*
 * Joins the characters that the companion saw in the game with those that the guide keeps. For
 * each seen character, a record is found, renewed or added, and bound to the game's key. Then
 * notes, settings, marks and the chosen step are taken over where the game's side is later, a
 * missing route is filled in, and completed quests are turned into steps. The resulting link holds
 * pointers into the list of seen characters, so that list must outlive it. Choosing the character
 * to show comes after linking, as it prefers characters that the link has seen.
 */
#include "companion_link.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "guidance.h"
#include "guide_characters.h"
#include "joined_marks.h"
#include "known_steps.h"
#include "leveling_packs.h"
#include "playable.h"
#include "quest_ids.h"
#include "route.h"
#include "step_progress.h"
#include "text.h"

namespace tallowick {
namespace {

using ClientId = std::optional<std::string>;

// Removes characters that were added only because the game had them, if the game has them no longer and
// nobody has used them.
bool drop_unused_characters(GuidePersistedState& state, const std::vector<CompanionGuideCharacter>& seen) {
    // All conditions must hold together. A record without a key was not matched to the game, so it
    // stays even if it is empty.
    return 0 != std::erase_if(state.characters, [&](const GuideCharacterRecord& character) {
        const bool unused = character.charKey && character.updatedAt == 0 && character.progress.empty() &&
                            !character.settings && character.stepNotes.empty();
        return unused && std::ranges::none_of(
                             seen, [&](const auto& it) { return it.live.charKey == character.charKey; });
    });
}

GuideCharacterRecord* find_linked(
    GuidePersistedState& state, const GuideCompanionLive& live, const ClientId& clientId) {
    const auto belongs = [&](const auto& it) { return !it.clientId || it.clientId == clientId; };
    const auto isSame = [&](const auto& it) { return belongs(it) && it.charKey == live.charKey; };
    const auto isMeant = [&](const auto& it) {
        return !it.charKey && belongs(it) && equal_ignoring_case(it.name, live.name) &&
               (!it.realm || it.realm == live.realm);
    };
    auto& characters = state.characters;
    // The exact key is searched in the whole list before names are compared. In a single pass, an
    // unlinked record of the same name further up could take the place of the one already linked.
    // The pointer is valid until a record is added or removed.
    auto found = std::ranges::find_if(characters, isSame);
    if (found == characters.end()) found = std::ranges::find_if(characters, isMeant);
    return found == characters.end() ? nullptr : &*found;
}

// Finds the guide character of somebody who was renamed: the game only knows the new name.
GuideCharacterRecord* find_renamed(GuidePersistedState& state, const CompanionGuideCharacter& one,
    const std::vector<CompanionGuideCharacter>& seen, const ClientId& clientId) {
    const auto renamed = std::ranges::find_if(state.characters, [&](const auto& it) {
        const auto isIt = [&](const auto& other) { return other.live.charKey == it.charKey; };
        // The old key must be gone from the game's list. If it is still there, that record has a
        // character of its own and must not be renamed.
        return one.guid && it.guid == one.guid && it.clientId == clientId && std::ranges::none_of(seen, isIt);
    });
    if (renamed == state.characters.end()) return nullptr;
    renamed->name = one.live.name;
    renamed->charKey.reset();  // it gets the new key when it is linked
    return &*renamed;
}

GuideCharacterRecord& add_seen_character(
    GuidePersistedState& state, const GuideCompanionLive& live, const ClientId& clientId) {
    // Determined before the new record joins the list, where it could match its own name. A second
    // "Mira" on the realm "Dawn" is then called "Mira (Dawn)". Without a realm the name stays
    // repeated.
    const bool repeated = std::ranges::any_of(state.characters,
        [&](const auto& it) { return it.clientId == clientId && equal_ignoring_case(it.name, live.name); });
    auto& character = append_character(state, live.name, live.realm);
    if (repeated && !live.realm.empty()) character.name += " (" + live.realm + ")";
    return character;
}

// Players delete characters and give the name to a new one.
bool is_former(const GuideCharacterRecord& character, const CompanionGuideCharacter& seen) {
    if (!character.charKey || !seen.guid) return false;
    // Two known ids decide alone. Otherwise the times must do: if the name was taken over at 500,
    // a record last changed at 300 belongs to the deleted character, but one changed at 700 is
    // kept.
    if (character.guid) return character.guid != seen.guid;
    return seen.since > 0 && credible_time(character.updatedAt) <= seen.since;
}

// The new character takes the old one's place in the list but gets a new id.
GuideCharacterRecord& begin_anew(GuidePersistedState& state, const GuideCharacterRecord& former) {
    const auto index = &former - state.characters.data();
    // These are copies, because appending can move the records in memory and leave `former`
    // dangling. The index stays valid.
    const auto charKey = former.charKey, clientId = former.clientId, realm = former.realm;
    // A copy, too: the appended record is removed again below, after it has served to give the
    // heir its new id.
    auto heir = append_character(state, std::string(former.name), realm.value_or(""));
    // Set again from the optional, so that an unknown realm does not become an empty one.
    heir.realm = realm;
    heir.charKey = charKey;
    heir.clientId = clientId;
    state.characters.pop_back();
    return state.characters[index] = std::move(heir);
}

// Key and realm only fill gaps, while the client and the game's id follow what was seen last. The
// comparison at the end keeps a repeated sync from counting as a change. A different id must have
// been judged by is_former before, as it is overwritten here.
bool link(GuideCharacterRecord& character, const CompanionGuideCharacter& seen, const ClientId& clientId) {
    const auto& live = seen.live;
    const auto former = std::tuple(character.charKey, character.clientId, character.realm, character.guid);
    if (!character.charKey) character.charKey = live.charKey;
    if (clientId) character.clientId = clientId;
    if (!character.realm && !live.realm.empty()) character.realm = live.realm;
    if (seen.guid) character.guid = seen.guid;
    return former != std::tuple(character.charKey, character.clientId, character.realm, character.guid);
}

// The later choice wins. If the player never chose or an older companion does not know when, the newer side
// does.
bool take_over_settings(GuideCharacterRecord& character, const CompanionGuideCharacter& seen, bool isNewer) {
    // A missing time on the game's side is replaced by the one here, which makes both equal and
    // leaves the decision to isNewer. With 200 here and 150 there, the settings here stay, even if
    // the game's marks are newer.
    const auto here = character.settingsAt.value_or(0), there = seen.settingsAt.value_or(here);
    const bool isLater = here == there ? isNewer : here < there;
    if (!isLater || !seen.settings || seen.settings->race.empty()) return false;
    character.settings = seen.settings;
    character.settingsAt = there;
    return true;
}

// The newer side tells which step the player has chosen, unless that step was marked later on the other side.
void take_over_choice(GuideCharacterRecord& character, const StepStatuses& former,
    const CompanionGuideCharacter& seen, bool isNewer) {
    if (isNewer) character.chosen = seen.chosen;
    const auto& known = isNewer ? seen.progress : former;
    const auto step = character.chosen.value_or("");
    // `known` holds the marks of the side that the choice came from. If joining gave the step
    // another status, the other side marked it later, and the choice is outdated. Without a
    // choice, both lookups use the empty name and agree.
    if (status_in(character.progress, step) != status_in(known, step)) character.chosen.reset();
}

// The game does not show notes, but still has those from the time when it was loaded. So they are only taken
// if none of them can have been changed or deleted here since.
bool take_over_notes(GuideCharacterRecord& character, const CompanionGuideCharacter& seen) {
    // A record with neither notes nor marks has nothing that old notes could overwrite, so it
    // takes them in any case.
    const bool isNewHere = character.stepNotes.empty() && character.progress.empty();
    const bool areOld = seen.loadedFrom != 0 && seen.loadedFrom <= character.updatedAt;
    if (areOld && !isNewHere) return false;
    const auto former = character.stepNotes;
    // Notes are added or replaced step by step. A note that the game lacks is not deleted here.
    for (const auto& [step, note] : seen.stepNotes) character.stepNotes[step] = note;
    return character.stepNotes != former;
}

// Both the game and the desktop keep marks, and for each step the later change wins. Undo brings back marks
// that the player has made here meanwhile.
bool take_over_changes(
    GuideCharacterRecord& character, const CompanionGuideCharacter& seen, const ActiveGuide& guide) {
    // Determined first, since the steps below change the record and its time.
    const bool isNewer = credible_time(seen.updatedAt) > credible_time(character.updatedAt);
    // Must come before the marks are joined: take_over_notes recognizes a new record by its empty
    // progress.
    const bool hasNotes = take_over_notes(character, seen);
    const bool hasSettings = take_over_settings(character, seen, isNewer);
    auto former = character.progress;
    const bool hasMarks = join_marks(character, seen);
    if (!isNewer && !hasMarks) return hasNotes || hasSettings;
    take_over_choice(character, former, seen, isNewer);
    if (seen.loadedFrom < character.updatedAt) {
        // Inserting does not replace entries that exist. From {a: x} before and {a: y, b: z} now,
        // undo gets {a: x, b: z}: the former mark of a returns, and the step b that came from the
        // game is not lost.
        former.insert(character.progress.begin(), character.progress.end());
        remember_for_undo(character, former);
    }
    // Only now may the time change, as the check for undo above compares it with the time of the
    // data that the game had loaded.
    if (isNewer) character.updatedAt = seen.updatedAt;
    const bool isOfFormerGuide = seen.edition != edition_of(guide.dataset.steps);
    if (isOfFormerGuide && pass_new_steps(character, &seen, guide)) touch_lightly(character);
    return true;
}

std::string_view side_in_game(std::string_view race, const GuideCompanionLive& live) {
    return side_of(race, "", live.faction ? std::string_view(*live.faction) : "");
}

// Completes the chosen route with the race and class that the game tells. Returns nullopt if they do not
// suffice.
std::optional<GuideRouteSettings> infer_settings(const std::optional<GuideRouteSettings>& chosen,
    const GuideCompanionLive& live, const ActiveGuide& guide) {
    // What the player has chosen goes before what the game tells, and the game's values fill the
    // gaps. An empty result means that the present settings stay as they are.
    if (live.unknownRace) return std::nullopt;
    const auto known = chosen.value_or(GuideRouteSettings{});
    auto seenClass = ascii_lower(trim(live.classFile));
    if (!is_playable_class(seenClass)) seenClass.clear();

    GuideRouteSettings settings;
    settings.race = is_playable_race(known.race) ? known.race : live.raceKey.value_or("");
    if (settings.race.empty()) {
        if (seenClass.empty()) return std::nullopt;
        const auto allowed = [&](std::string_view race) { return race_class_allowed(race, seenClass); };
        const auto races = races_of(horde);
        // The class alone is enough if exactly one race of the Horde can play it.
        if (std::ranges::count_if(races, allowed) == 1) {
            settings.race = *std::ranges::find_if(races, allowed);
        } else if (!known.class_.empty()) {
            // The player has already chosen a class. The bare suggestion below would replace this
            // choice, so nothing is suggested.
            return std::nullopt;
        } else {
            // Several races or none fit. The class and its usual specialization are offered, and
            // race and start stay open for the player.
            return GuideRouteSettings{"", seenClass, "", std::string(default_spec_for_class(seenClass))};
        }
    }
    // The chosen class holds as long as the race can play it, otherwise the class from the game
    // takes its place. If that does not fit either, the next check gives up.
    settings.class_ = race_class_allowed(settings.race, known.class_) ? known.class_ : seenClass;
    if (!race_class_allowed(settings.race, settings.class_)) return std::nullopt;
    const bool isStranger = !is_for_side(guide, side_in_game(settings.race, live));
    // In a guide for the other side no start is inferred. Only a player who has chosen one gets a
    // route there.
    if (isStranger && known.start.empty()) return std::nullopt;
    settings.spec = normalize_spec_key(settings.class_, known.spec);
    settings.start = known.start;
    // The search for a start gets the finished settings, including a start chosen earlier, so the
    // other fields must be set before.
    settings.start = guide.rules.find_start(guide, {.settings = settings, .live = live}).start;
    return settings;
}

// A character of the Alliance cannot start in the Horde's regions, but older versions gave some of them such
// a start.
bool has_foreign_start(const GuideRouteSettings& settings, const GuideCompanionLive& live) {
    const auto side = side_in_game(settings.race, live);
    return side == alliance && is_start_of(horde, settings.start);
}

bool fill_settings(
    GuideCharacterRecord& character, const GuideCompanionLive& live, const ActiveGuide& guide) {
    const auto& chosen = character.settings;
    // A complete route is left alone, except for a start in the other faction's regions, which
    // sends it through infer_settings again.
    if (route_settings_complete(chosen) && !has_foreign_start(*chosen, live)) return false;
    const auto settings = infer_settings(character.settings, live, guide);
    // Equal settings do not count as a change. Otherwise a route that stays incomplete would be
    // reported at each sync.
    if (!settings || settings == character.settings) return false;
    character.settings = settings;
    if (route_settings_complete(settings)) touch_lightly(character);
    return true;
}

// One step gives "Synced 1 step for Mira from WoW quest progress", three give "Synced 3 steps".
std::string note_of(std::size_t steps, const std::string& name) {
    return "Synced " + std::to_string(steps) + " step" + (steps == 1 ? "" : "s") + " for " + name +
           " from WoW quest progress";
}

}  // namespace

CompanionLink link_companion_characters(GuidePersistedState& state,
    const std::vector<CompanionGuideCharacter>& seen, const ClientId& clientId, const ActiveGuide& guide,
    const std::optional<std::string>& catchUpId) {
    CompanionLink result;
    // Comes first, so that records nobody used make room below the limit of characters before new
    // ones are added.
    result.changed = drop_unused_characters(state, seen);
    for (const auto& one : seen) {
        auto* known = find_linked(state, one.live, clientId);
        if (!known) known = find_renamed(state, one, seen, clientId);
        // Checked before link, which overwrites the id that shows the difference between the old
        // and the new character.
        if (known && is_former(*known, one)) known = &begin_anew(state, *known);
        const auto& charKey = one.live.charKey;
        // This check and the limit concern newcomers only. A character that already has a record
        // is linked even if the list is full.
        if (!known && is_removed(state, charKey, clientId, one.live.lastSeen)) continue;
        if (!known && state.characters.size() >= mostCharacters) continue;
        auto& character = known ? *known : add_seen_character(state, one.live, clientId);
        result.changed |= !known;
        result.changed |= take_back(state, charKey, clientId);
        result.changed |= link(character, one, clientId);
        // The game saved this data while another pack was active, so its main marks name steps of
        // that pack. What it kept for the present pack can still be among the other packs.
        const bool isLate = !belongs_to(one, guide);
        if (!isLate) result.changed |= take_over_changes(character, one, guide);
        for (const auto& other : one.inOtherPacks) {
            if (belongs_to(other, guide)) result.changed |= take_over_changes(character, other, guide);
        }
        // Follows the takeover, so that a route chosen in the game comes first and only what is
        // still missing gets inferred.
        result.changed |= fill_settings(character, one.live, guide);

        // Judged after the marks were joined: a record that is still without marks, although the
        // game knows completed quests, catches up without being asked.
        const bool isFirst = character.progress.empty() && !one.live.completedQuestIds.empty();
        const bool catchUp = catchUpId == character.id || isFirst;
        const auto steps = learn_from_game(character, one, guide, catchUp);
        if (steps > 0) {
            touch_lightly(character);
            result.notes.push_back(note_of(steps, character.name));
            result.changed = true;
        }
        // The record's id is the key, not its address, because a later round may append records
        // and move this one.
        result.seen[character.id] = &one;
        if (isLate) result.late[character.id] = &one;
    }
    return result;
}

// Without a client everybody is in scope. With one, these are the characters just seen, those
// bound to this client, and those that are bound to no client and have no key yet.
bool is_in_scope(const GuideCharacterRecord& character, const CompanionLink& link, const ClientId& clientId) {
    return !clientId || link.seen.contains(character.id) || (!character.clientId && !character.charKey) ||
           character.clientId == clientId;
}

void choose_character(GuidePersistedState& state, CompanionLink& link, const ClientId& clientId) {
    auto chosen = state.lastCharacterId;
    // The choice made for this client goes before the general last choice, which remains the
    // fallback.
    if (const auto own = state.lastCharacterByClient.find(clientId.value_or(""));
        clientId && own != state.lastCharacterByClient.end())
        chosen = own->second;

    const auto played = [&](const GuideCharacterRecord& character) {
        const auto seen = link.seen.find(character.id);
        const bool isSeen = seen != link.seen.end();
        // Compared from left to right: a character seen in the game at 100 goes before an unseen
        // one whose record changed at 900. The record's own time decides only if the first two are
        // equal.
        return std::tuple(isSeen, isSeen ? seen->second->live.lastSeen : 0, character.updatedAt);
    };
    const GuideCharacterRecord* best = nullptr;
    for (const auto& character : state.characters) {
        if (!is_in_scope(character, link, clientId)) continue;
        // The earlier choice wins at once, but only if it passed the scope check above. Otherwise
        // the one played last is taken, and among equals the later in the list.
        if (character.id == chosen) {
            best = &character;
            break;
        }
        if (!best || played(character) >= played(*best)) best = &character;
    }
    const auto former = std::tuple(state.lastCharacterId, state.lastCharacterByClient);
    if (best) {
        select_character(state, clientId, best->id);
    } else {
        // Nobody is in scope. The general choice is cleared, while the choices remembered for the
        // clients stay.
        state.lastCharacterId.reset();
    }
    link.changed |= former != std::tuple(state.lastCharacterId, state.lastCharacterByClient);
}

}  // namespace tallowick
