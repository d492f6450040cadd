/*
 * Carries out the page's requests for the leveling guide, from reading the guide to changing
 * characters, marks and notes, refreshing the guide and handling backups. A typical change checks
 * its input, takes the guide's lock, loads the active guide, alters the stored progress, writes
 * the companion's files and answers with a newly built state. change_guide does this for most
 * commands, and change_character adds the lookup of one character. Catch-up, selecting and
 * deleting lock and update by themselves, as their last steps differ. Finding the game's clients
 * and downloading happen before the lock is taken, so that other commands need not wait for them.
 */
#include "guide_commands.h"

#include <algorithm>

#include "client_folders.h"
#include "clock.h"
#include "discovery.h"
#include "failure.h"
#include "flavors.h"
#include "guidance.h"
#include "guide_backup.h"
#include "guide_characters.h"
#include "guide_files.h"
#include "guide_state.h"
#include "installation.h"
#include "official_guide.h"
#include "pack_marks.h"
#include "playable.h"
#include "step_progress.h"
#include "text.h"

namespace tallowick {
namespace {

std::optional<std::string> id_of(const ChosenClient& client) {
    return client ? std::optional(client->id) : std::nullopt;
}

// Every command that changes the guide's data goes through here: it changes and saves the data, writes them
// for the companion, and returns the new state.
template <class Change>
GuideStateJson change_guide(GuideStore& guide, const ChosenClient& client, Change change) {
    // Held until the state is built, so that the answer shows this change and not half of another
    // command's.
    const std::lock_guard guard(guide.lock);
    guide.active(client);  // must come first: loading the guide may change the progress, too
    // The change itself returns whether it altered anything, and the companion's files are left
    // alone when update reports no change.
    if (guide.progress.update(change)) sync_companion_guide_files(guide, client);
    return build_guide_state(guide, client);
}

// Passes the result on, so that a change can end with it. The time must not move when nothing was
// altered: the later change wins over the game's, and an idle command would then beat real
// progress.
bool touch_if(bool changed, GuideCharacterRecord& character) {
    if (changed) touch(character);
    return changed;
}

// The lookup happens inside the update, so the reference points into the very state that is being
// changed. An unknown id ends the command with a Failure before the change runs.
template <class Change>
GuideStateJson change_character(
    GuideStore& guide, const ChosenClient& client, const std::string& characterId, Change change) {
    return change_guide(guide, client, [&](GuidePersistedState& state) {
        auto& character = find_character(state, characterId);
        return touch_if(change(character), character);
    });
}

// Trims before measuring, so a name of nothing but blanks is refused as empty, and the trimmed
// form is the one that gets compared and stored.
std::string check_name(std::string_view name) {
    constexpr std::size_t longest = 48;
    name = trim(name);
    if (name.empty() || name.size() > longest)
        throw Failure("Enter a character name between 1 and 48 characters.");
    return std::string(name);
}

// A name is free if only characters of other clients have it.
bool is_name_taken(const GuidePersistedState& state, const std::string& name, const ChosenClient& client,
    const std::string& exceptId = {}) {
    // Another client's character is passed over only if both sides name a client. A character
    // without a client, or a call without one, therefore competes with everybody. exceptId leaves
    // out the character being renamed, so that "thrall" can become "Thrall".
    return std::ranges::any_of(state.characters, [&](const GuideCharacterRecord& other) {
        const bool playsElsewhere = client && other.clientId && *other.clientId != client->id;
        return other.id != exceptId && !playsElsewhere && equal_ignoring_case(other.name, name);
    });
}

// Brings race, class, start and spec into the form in which they are stored.
GuideRouteSettings check_settings(GuideRouteSettings settings) {
    // An empty field means that the player has not chosen yet, and it passes. Race and class are
    // only checked against each other once both are there, so the page can save the settings one
    // by one.
    if (!settings.race.empty()) {
        if (!is_playable_race(settings.race)) throw Failure("Invalid race selection.");
        if (!settings.class_.empty() && !race_class_allowed(settings.race, settings.class_))
            throw Failure("That class is not available for the selected race.");
    }
    if (!settings.start.empty() && !is_known_start(settings.start))
        throw Failure("Invalid starting route selection.");
    // Without a class there is nothing to check the spec against, so it stays as it was given.
    if (settings.class_.empty()) return settings;
    if (!spec_valid_for_class(settings.class_, settings.spec))
        throw Failure("Invalid leveling spec for the selected class.");
    settings.spec = normalize_spec_key(settings.class_, settings.spec);
    return settings;
}

// With 3 steps skipped at level 24 the text begins "Caught up to Level 24 — skipped 3 outleveled
// filler steps"; with 1 it says "step". Zero gets its own sentence, because nothing was changed
// and there is nothing to undo.
std::string catch_up_note(std::size_t skipped, std::uint32_t level) {
    const auto number = std::to_string(level);
    if (skipped == 0)
        return "Route is already aligned with Level " + number + " (no outleveled filler steps to skip).";
    return "Caught up to Level " + number + " — skipped " + std::to_string(skipped) +
           " outleveled filler step" + (skipped == 1 ? "" : "s") +
           " (preserved flight paths, class quests & active log quests; Undo available).";
}

// Without a client this gives an empty list instead of a null pointer, so callers can search it
// without asking first.
CompanionCharacters::List characters_in_game(GuideStore& guide, const ChosenClient& client) {
    return client ? guide.companions.read_companion_guide_live(*client)
                  : std::make_shared<const std::vector<CompanionGuideCharacter>>();
}

// The character for the guide's rules, with what the game knows of it.
GuideFollower follower_of(
    GuideStore& guide, const ChosenClient& client, const GuideCharacterRecord& character) {
    const auto seen = characters_in_game(guide, client);
    return as_follower(character, find_seen(seen, character), *guide.active(client));
}

// Reads what the games know of all characters. The page may not have shown some of them yet, or not what they
// did since.
void get_to_know_characters(GuideStore& guide, const std::vector<WowClient>& clients) {
    const std::lock_guard guard(guide.lock);
    // Called for its effect alone: building the state takes over what the client's game has
    // recorded. The returned JSON is dropped.
    for (const auto& client : clients) build_guide_state(guide, client);
}

}  // namespace

// Only fetching the active guide needs the lock. Writing a whole dataset as JSON takes longer and
// happens after the unlock.
WrittenJson<GuideDataset> get_leveling_guide_dataset(GuideStore& guide, const ChosenClient& client) {
    std::unique_lock guard(guide.lock);
    const auto active = guide.active(client);
    guard.unlock();
    return {{write_json(active->dataset)}};
}

GuideStateJson get_guide_state(
    GuideStore& guide, const ChosenClient& client, const std::optional<std::string>& catchUpCharacterId) {
    const std::lock_guard guard(guide.lock);
    return build_guide_state(guide, client, {.catchUpCharacterId = catchUpCharacterId});
}

WrittenJson<std::optional<GuideStatePayload>> get_guide_news(
    GuideStore& guide, const ChosenClient& client, std::uint32_t number) {
    const std::lock_guard guard(guide.lock);
    auto state = build_guide_state(guide, client);
    // The numbers are compared after building, because building takes in what the game has
    // recorded since the last question. Asked earlier, that news would be missed until the next
    // call. "null" is the JSON for an empty optional.
    if (guide.toldNumber == number) return {{"null"}};
    return {{std::move(state.json)}};
}

WrittenJson<CharacterGuide> get_character_guide(
    GuideStore& guide, const ChosenClient& client, const std::optional<std::string>& characterId) {
    // Everything taken from the store is gathered under the lock, and the guide is put together
    // after it. The settings are copied for that reason, and `seen` stays alive to the end because
    // `known` was found in it. An unknown character is no error here: the guide is then made
    // without settings and without live data.
    std::unique_lock guard(guide.lock);
    const auto active = guide.active(client);
    const auto seen = characters_in_game(guide, client);
    const auto& characters = guide.progress.read().characters;
    const auto follower = std::ranges::find(characters, characterId.value_or(""), &GuideCharacterRecord::id);
    const bool isKnown = follower != characters.end();
    const auto settings = isKnown ? follower->settings : std::nullopt;
    const auto* known = isKnown ? find_seen(seen, *follower) : nullptr;
    guard.unlock();
    // A guide with madeFor set is answered with that alone, whatever the character's settings are.
    if (active->madeFor) return {{write_json(CharacterGuide{.madeFor = active->madeFor})}};
    return {{write_json(guide_for(*active, settings, known ? &known->live : nullptr))}};
}

WrittenJson<GuideDataset> refresh_leveling_guide(
    const AppStore& store, GuideStore& guide, HttpClient& http, const ChosenClient& client) {
    auto dataset = download_official_guide(http);
    check_guide_size(dataset);
    const auto clients = discover_wow_clients(store);
    {
        const std::lock_guard guard(guide.lock);
        // The download is kept even while a pack is active, and only put to use at once if the
        // official guide is the active one. Keeping has to come first, since the dataset is moved
        // away below.
        keep_downloaded_guide(guide.folder, dataset);
        if (guide.active_pack() == builtInPack) {
            guide.activate(make_active({merge_bundled_expansion(std::move(dataset)), "live-cache"}), client);
            // Takes over what was done in each game, and gives all of them the new guide.
            for (const auto& one : clients) build_guide_state(guide, one);
        }
    }
    // The block above has given the lock back, as this call takes it again. With a pack active,
    // the answer is the pack's dataset and not the downloaded one.
    return get_leveling_guide_dataset(guide, client);
}

GuideStateJson add_guide_character(GuideStore& guide, const ChosenClient& client, const std::string& name) {
    const auto checked = check_name(name);
    return change_guide(guide, client, [&](GuidePersistedState& state) {
        if (state.characters.size() >= mostCharacters)
            throw Failure("Maximum of 100 characters reached. Export a backup first.");
        if (is_name_taken(state, checked, client))
            throw Failure("That character name already exists. Select it to resume.");
        auto& character = append_character(state, checked);
        // Must be set before select_character, which requires that the character belongs to the
        // given client.
        character.clientId = id_of(client);
        touch(character);
        select_character(state, id_of(client), character.id);
        return true;
    });
}

GuideStateJson rename_guide_character(
    GuideStore& guide, const ChosenClient& client, const std::string& characterId, const std::string& name) {
    const auto checked = check_name(name);
    return change_guide(guide, client, [&](GuidePersistedState& state) {
        auto& character = find_character(state, characterId);
        if (is_name_taken(state, checked, client, characterId))
            throw Failure("That character name already exists.");
        character.name = checked;
        touch(character);
        return true;
    });
}

GuideStateJson select_guide_character(
    GuideStore& guide, const ChosenClient& client, const std::string& characterId) {
    // Selecting is no progress, so the character's time stays as it is and does not win over what
    // the game has recorded.
    const std::lock_guard guard(guide.lock);
    guide.progress.update([&](GuidePersistedState& state) {
        // Going through find_character makes an unknown id fail before the selection changes.
        select_character(state, id_of(client), find_character(state, characterId).id);
        return true;
    });
    return build_guide_state(guide, client);
}

GuideStateJson delete_guide_character(
    GuideStore& guide, const ChosenClient& client, const std::string& characterId) {
    const std::lock_guard guard(guide.lock);
    guide.progress.update([&](GuidePersistedState& state) {
        remove_character(state, characterId);
        return true;
    });
    // Has to follow the removal, because the sync file is written from the stored progress.
    sync_companion_guide_files(guide, client);
    return build_guide_state(guide, client);
}

GuideStateJson update_guide_route_settings(GuideStore& guide, const ChosenClient& client,
    const std::string& characterId, GuideRouteSettings settings) {
    // Checked and normalized before the lock is taken, so invalid settings never reach the stored
    // state.
    settings = check_settings(std::move(settings));
    return change_guide(guide, client, [&](GuidePersistedState& state) {
        auto& character = find_character(state, characterId);
        character.settings = settings;
        // The time always moves forward, even if the clock was set back: with 1000 stored and a
        // clock at 990 it becomes 1001. Without an earlier time it is simply the current one.
        character.settingsAt = std::max(unix_time_secs(), character.settingsAt.value_or(0) + 1);
        touch(character);
        select_character(state, id_of(client), characterId);
        return true;
    });
}

GuideStateJson set_guide_step_status(GuideStore& guide, const ChosenClient& client,
    const std::string& characterId, const std::string& stepId, const std::optional<std::string>& status) {
    // No status at all means that the step is to be opened again.
    if (status && !is_among(stepStatuses, *status)) throw Failure("Invalid step status.");
    return change_guide(guide, client, [&](GuidePersistedState& state) {
        const auto active = guide.active(client);
        const auto step = std::ranges::find(active->dataset.steps, stepId, &GuideStep::id);
        if (step == active->dataset.steps.end()) throw Failure("Unknown guide step.");
        auto& character = find_character(state, characterId);
        // Any status but "skipped" concerns this step alone. Skipping and reopening go on below,
        // because the guide's rules may take other steps along.
        if (status && status != "skipped")
            return touch_if(apply_step_status(character, *step, *status), character);
        const bool isOpen = effective_step_status(character.progress, *step).empty();
        // The step is open already, so this counts as no change: no new time and no new files.
        if (!status && isOpen) return false;
        const auto follower = follower_of(guide, client, character);
        const auto& rules = active->rules;
        const auto together = status ? rules.find_skipped_with(*active, follower, stepId)
                                     : rules.find_reopened_with(*active, follower, {stepId});
        const auto steps = find_steps(*active, together.steps);
        return touch_if(status ? skip_steps(character, steps) : reopen_steps(character, steps), character);
    });
}

GuideStateJson set_guide_active_step(GuideStore& guide, const ChosenClient& client,
    const std::string& characterId, const std::string& stepId) {
    return change_character(guide, client, characterId, [&](GuideCharacterRecord& character) {
        const auto active = guide.active(client);
        // The step must be in the route for this character's settings, not just somewhere in the
        // dataset. What gets applied is its position there, counted from zero: the third step of
        // the route is 2.
        const auto route = find_route(*active, character.settings);
        const auto step = std::ranges::find(route, stepId, &GuideStep::id);
        if (step == route.end()) throw Failure("Selected step is not in this character's route.");
        return apply_active_step(character, route, step - route.begin());
    });
}

GuideStateJson set_guide_step_note(GuideStore& guide, const ChosenClient& client,
    const std::string& characterId, const std::string& stepId, const std::string& note) {
    const auto text = trim(note);
    // Cutting a text that fits leaves it unchanged, so any difference means that the note is too
    // long. Such a note is refused rather than shortened.
    if (first_characters(text, longestNote) != text) throw Failure("Notes must be 500 characters or fewer.");
    return change_character(guide, client, characterId, [&](GuideCharacterRecord& character) {
        // Saving an empty note deletes it, so no empty entries stay behind in the map.
        if (text.empty()) {
            character.stepNotes.erase(stepId);
        } else {
            character.stepNotes[stepId] = text;
        }
        return true;
    });
}

GuideStateJson undo_guide_progress(
    GuideStore& guide, const ChosenClient& client, const std::string& characterId) {
    return change_character(guide, client, characterId, [&](GuideCharacterRecord& character) {
        // Taken before the undo, because the loop below compares the two moments and the rules
        // need to see the steps as they were while skipped.
        const auto before = follower_of(guide, client, character);
        if (!undo_character_progress(character)) return false;
        const auto active = guide.active(client);
        std::vector<std::string> reopened;
        for (const auto& step : active->dataset.steps) {
            const bool wasSkipped = status_in(before.progress, step.id) == "skipped";
            // Collects the steps that the undo has opened. If A and B were skipped, and afterwards
            // A has no mark while B is "done", only A is collected.
            if (wasSkipped && !character.progress.contains(step.id)) reopened.push_back(step.id);
        }
        // The undo itself was a change, even if it opened no skipped step.
        if (reopened.empty()) return true;
        const auto together = active->rules.find_reopened_with(*active, before, reopened);
        open_steps(character, find_steps(*active, together.steps));
        return true;
    });
}

GuideStateJson redo_guide_progress(
    GuideStore& guide, const ChosenClient& client, const std::string& characterId) {
    // The result of the redo goes straight to touch_if, so a redo that reports no change leaves
    // the time alone.
    return change_character(guide, client, characterId, redo_character_progress);
}

GuideStateJson catch_up_guide_by_level(GuideStore& guide, const ChosenClient& client,
    const std::string& characterId, const std::optional<std::uint32_t>& overrideLevel) {
    const std::lock_guard guard(guide.lock);
    const auto seen = characters_in_game(guide, client);
    // Lives outside the change because the answer needs it, also when no step was skipped. That is
    // why this command does not use change_guide, which builds its state without a note.
    std::string note;
    const auto catchUp = [&](GuidePersistedState& state) {
        auto& character = find_character(state, characterId);
        if (!route_settings_complete(character.settings))
            throw Failure("Finish configuring Race, Class, and Route first.");
        const auto* known = find_seen(seen, character);
        // A level entered by the player goes before the one the game knows. With neither the level
        // is 0, which the check below refuses, as it does 1. Level 60 passes for every guide, 61
        // only for one that is_in_order accepts.
        const auto level = overrideLevel.value_or(known ? known->live.level : 0);
        const auto active = guide.active(client);
        // Packs can also be for games with levels above 60.
        if (level < 2 || (level > 60 && !is_in_order(*active)))
            throw Failure("Enter or sync a character level between 2 and 60 to run level catch-up.");
        // A copy from before the catch-up, which remember_change needs below to make the step
        // undoable.
        const auto former = character.progress;
        const auto skipped = catch_up(character, known, *active, level);
        note = catch_up_note(skipped, level);
        // Leaves before remember_change, so a catch-up without effect adds nothing to undo.
        if (skipped == 0) return false;
        remember_change(character, former);
        touch(character);
        return true;
    };
    if (guide.progress.update(catchUp)) sync_companion_guide_files(guide, client);
    return build_guide_state(guide, client, {.syncNote = note});
}

TradeskillCooldowns read_tradeskill_cooldowns(
    const AppStore& store, GuideStore& guide, const WowClient& client) {
    refuse_absent_addons(store, client);
    TradeskillCooldowns result{is_companion_installed(client), false, recorded_cooldowns(client)};
    try {
        // The lock covers only the look into the guide's progress; the cooldowns were read before
        // it.
        const std::lock_guard guard(guide.lock);
        const auto& state = guide.progress.read();
        std::erase_if(result.characters, [&](const TradeskillCharacter& character) {
            return is_removed(state, character.key, client.id, character.lastSeen);
        });
    } catch (const Failure&) {
        // If the guide cannot be read, no character counts as removed.
    }
    // Decided after the removed characters are gone, so that they do not count as data. The check
    // for an empty list must come first, as front() needs an element.
    result.hasData = !result.characters.empty() && !result.characters.front().cooldowns.empty();
    return result;
}

// Backups hold the progress of the official guide, also while another pack is active. Like those of older
// programs, they also have the marks and notes of that pack.
std::string export_guide_backup(const AppStore& store, GuideStore& guide) {
    // Runs before the lock below, since it takes the lock itself. It brings the progress up to
    // date with the games, so the backup has their latest steps.
    get_to_know_characters(guide, discover_wow_clients(store));
    const std::lock_guard guard(guide.lock);
    const bool isPackActive = guide.active_pack() != builtInPack;
    // A copy, so the marks merged in below end up in the backup only and not in the stored
    // progress.
    GuidePersistedState state = guide.progress.read();
    if (isPackActive) {
        for (auto& character : state.characters) {
            auto official = marks_in(character, builtInPack);
            // Merging adds only the steps that have no entry yet. If the active pack and the
            // official guide both have a mark for a step, the pack's stays.
            character.progress.merge(official.progress);
            character.stepNotes.merge(official.stepNotes);
        }
    }
    return build_guide_backup(state);
}

GuideStateJson import_guide_backup(
    const AppStore& store, GuideStore& guide, const ChosenClient& client, const std::string& rawJson) {
    // Read before anything else, so that an unreadable backup stops the command while the progress
    // is still untouched.
    const auto characters = read_guide_backup(rawJson, guide_host());
    const auto clients = discover_wow_clients(store);
    get_to_know_characters(guide, clients);
    return change_guide(guide, client, [&](GuidePersistedState& state) {
        // Copied before the restore, and then switched to the marks of the official guide, so that
        // the backup can be restored a second time on top of those.
        auto inOfficial = state;
        for (auto& character : inOfficial.characters) show_marks(character, builtInPack);
        restore_guide_backup(state, characters, client, clients);
        // No stored pack id means that the official guide is active. Its marks are then the ones
        // just restored, and the copy is not needed.
        if (state.activePackId.value_or(std::string(builtInPack)) == builtInPack) return true;
        // A pack is active, and the backup does not tell whether its marks belong to the pack or to the
        // official guide. So both get them.
        restore_guide_backup(inOfficial, characters, client, clients);
        // The index pairs the right characters only because both lists began alike and had the
        // same backup restored.
        for (std::size_t i = 0; i != state.characters.size(); ++i)
            keep_marks(state.characters[i], builtInPack, inOfficial.characters[i]);
        return true;
    });
}

}  // namespace tallowick
