/*
 * Builds the JSON that describes the guide's characters and their next steps. A plain question
 * gets the kept text back if its sources are unchanged. Otherwise the game's data is merged into
 * the stored progress, the companion's files are renewed, and a payload is filled from the result.
 * The link made during the merge is used again for showing and sorting the characters and for
 * looking ahead, so the merge must come first.
 */
#include "guide_state.h"

#include <algorithm>
#include <tuple>

#include "companion_link.h"
#include "guidance.h"
#include "guide_characters.h"
#include "guide_files.h"
#include "installation.h"
#include "known_steps.h"
#include "letters.h"
#include "pack_marks.h"
#include "sort.h"
#include "text.h"

namespace tallowick {
namespace {

// Everything that a state is made from, except for the files.
GuideStore::Sources find_sources(GuideStore& guide, const ChosenClient& client) {
    // One list shared by all calls. The sources are compared by pointer, so a new empty list each
    // time would look like a change.
    static const auto nobody = std::make_shared<const std::vector<CompanionGuideCharacter>>();
    const auto active = guide.active(client);
    const bool isServed = client && !active->madeFor;
    return {client ? client->id : "",
        active,
        isServed ? guide.companions.read_companion_guide_live(*client) : nobody};
}

FileStamps stamp_files(const GuideStore& guide, const ChosenClient& client) {
    FileStamps files;
    files.add(guide.progress.path());
    if (!client) return files;
    add_companion_files(files, *client);
    add_companion_guide_files(files, *client);
    return files;
}

// Only the kept stamps are checked. Today's sources have none yet when this is called, because
// files are stamped only for a rebuild.
bool are_unchanged(const std::optional<GuideStore::Sources>& kept, const GuideStore::Sources& today) {
    return kept && kept->clientId == today.clientId && kept->guide == today.guide &&
           kept->characters == today.characters && kept->files.unchanged();
}

// The page only gets the next undo and redo. The whole history is a hundred times as large, and the page asks
// every four seconds.
std::vector<StepChange> newest(const std::vector<StepChange>& changes) {
    // A history of a, b, c gives just c; an empty one gives an empty list.
    return {changes.end() - (changes.empty() ? 0 : 1), changes.end()};
}

// The result is for display and must not be stored: it has only the newest undo and redo, and
// lacks fields such as the flavor. The live data comes from the link, not from the record.
GuideCharacterRecord show(const GuideCharacterRecord& it, const CompanionLink& link) {
    const auto seen = link.seen.find(it.id);
    return {.id = it.id,
        .name = it.name,
        .realm = it.realm,
        .charKey = it.charKey,
        .clientId = it.clientId,
        .settings = it.settings,
        .progress = it.progress,
        .stepNotes = it.stepNotes,
        .updatedAt = it.updatedAt,
        .live = seen == link.seen.end() ? std::nullopt : std::optional(seen->second->live),
        .undo = newest(it.undo),
        .redo = newest(it.redo),
        .chosen = it.chosen};
}

std::vector<GuideCharacterRecord> shown_characters(
    const GuidePersistedState& state, const CompanionLink& link, const std::optional<std::string>& clientId) {
    std::vector<GuideCharacterRecord> shown;
    for (const auto& character : state.characters) {
        if (is_in_scope(character, link, clientId)) shown.push_back(show(character, link));
    }
    // Characters with live data come first, because false sorts before true. The complement
    // reverses the order of lastSeen: 200 comes before 100, since ~200 is less than ~100. Equal
    // keys fall back to the folded name.
    sort_by(shown, [](const GuideCharacterRecord& it) {
        return std::tuple(!it.live, it.live ? ~it.live->lastSeen : 0, folded(it.name));
    });
    return shown;
}

// Older records do not name the game. It cannot be taken from the client either: the folder may contain
// another game today.
bool note_game(GuidePersistedState& state, const WowClient& client) {
    bool isNew = false;
    for (auto& character : state.characters) {
        // A record that already has this flavor does not count as new, so that an unchanged state
        // is not saved again.
        if (character.clientId != client.id || character.flavor == client.flavor) continue;
        character.flavor = client.flavor;
        isNew = true;
    }
    return isNew;
}

// Writes the companion's files if they are out of date. Returns whether the game can load the guide.
bool renew_companion_files(GuideStore& guide, const WowClient& client, bool refreshed, bool saved) {
    const auto files = look_at_companion_guide(guide, client);
    // A full update takes precedence. The lighter sync is only needed when the progress was saved
    // while the files were current.
    if (refreshed || !files.current) {
        update_companion_guide_files(guide, client);
    } else if (saved) {
        sync_companion_guide_files(guide, client);
    }
    return files.loaded;
}

// The names of quests, as the guide's objectives have them.
std::vector<std::string> names_of(const std::vector<std::uint32_t>& quests, const GuideDataset& dataset) {
    // Keyed by id, so a quest with several objectives is named once and the names come in the
    // order of the ids: quests 7 and 3 give the name of 3, then that of 7. A quest without an
    // objective in the guide gets no name.
    std::map<std::uint32_t, std::string> names;
    for (const auto& step : dataset.steps) {
        for (const auto& objective : each(step.questObjectives)) {
            const auto id = objective.questId.value_or(0);
            if (is_among(quests, id)) names[id] = objective.quest;
        }
    }
    std::vector<std::string> found;
    for (const auto& [id, name] : names) found.push_back(name);
    return found;
}

// Adds what the selected character can do next, and what it leaves out.
void look_ahead(GuideStatePayload& state, const std::vector<GuideCharacterRecord>& characters,
    const CompanionLink& link, const ActiveGuide& guide) {
    const auto selected =
        std::ranges::find(characters, state.lastCharacterId.value_or(""), &GuideCharacterRecord::id);
    // Without a selected character, the fields for its next steps keep their defaults.
    if (selected == characters.end()) return;
    const auto seen = link.seen.find(selected->id);
    const auto follower = as_follower(*selected, seen == link.seen.end() ? nullptr : seen->second, guide);
    auto outlook = guide.rules.look_ahead(guide, follower);
    state.leftOut = {
        std::move(outlook.leftOut), std::move(outlook.waiting), names_of(outlook.questsInLog, guide.dataset)};
    state.upNext = {std::move(outlook.next), outlook.level};
    state.canCatchUp = outlook.canCatchUp;
}

// Turns the state into text. If nothing has changed, it keeps its number.
const std::string& tell(GuideStore& guide, GuideStatePayload state) {
    // The old number goes in first, so that the comparison depends on the content alone. If the
    // number is 4 and the content is the same, the kept text stays; if it differs, the text is
    // written again with 5.
    state.number = guide.toldNumber;
    if (auto text = write_json(state); text != guide.told) {
        state.number = ++guide.toldNumber;
        guide.told = write_json(state);
    }
    return guide.told;
}

}  // namespace

GuideStateJson build_guide_state(GuideStore& guide, const ChosenClient& client, const GuideStateWish& wish) {
    auto sources = find_sources(guide, client);
    const bool isPlain = !wish.catchUpCharacterId && !wish.syncNote;
    if (isPlain && are_unchanged(guide.sources, sources)) return {{guide.told}};
    // If something below throws, the next question must not find the old sources and return the
    // old text.
    guide.sources.reset();
    // Must come before the files are read, so that no change is missed.
    sources.files = stamp_files(guide, client);

    const auto clientId = client ? std::optional(client->id) : std::nullopt;
    const auto& active = *sources.guide;
    const bool refreshed = client && ensure_companion_current(*client, guide.reportedVersion());
    CompanionLink link;
    const auto look_at_game = [&](GuidePersistedState& state) {
        // Kept outside the lambda, because the payload needs the link after the progress has been
        // stored.
        link =
            link_companion_characters(state, *sources.characters, clientId, active, wish.catchUpCharacterId);
        for (const auto& [id, seen] : link.late) {
            auto& character = find_character(state, id);
            if (!has_late_marks(character, *seen)) continue;
            // On another computer, this id may belong to another pack.
            if (!are_alike(seen->likeness, guide.packs.likeness_in(*seen->packId))) continue;
            keep_late_marks(character, *seen);
            link.changed = true;
        }
        // The call stands on the right of the assignment, so the game is noted even if the link
        // has already changed something.
        link.changed |= client && note_game(state, *client);
        choose_character(state, link, clientId);
        return link.changed;
    };
    // A plain question still gets its answer when the progress cannot be written. A wish fails
    // with the Failure instead, so the player is not told of a change that was not kept.
    const bool saved = isPlain ? guide.progress.note(look_at_game) : guide.progress.update(look_at_game);

    GuideStatePayload payload;
    payload.companionInstalled = client && is_companion_installed(*client);
    payload.companionGuideReady = client && renew_companion_files(guide, *client, refreshed, saved);
    payload.guideSource = active.source;
    payload.guideRevision = active.dataset.sourceRevision.value_or("");
    payload.activePackId = active.packId;
    payload.activePackName = active.packName;
    payload.lastCharacterId = guide.progress.read().lastCharacterId;
    payload.characters = shown_characters(guide.progress.read(), link, clientId);
    payload.syncNote = wish.syncNote;
    // The message of the wish wins; notes from the link are shown only without one.
    if (!payload.syncNote && !link.notes.empty()) payload.syncNote = join(link.notes, " · ");
    // Takes the stored records rather than the shown ones, which have been cut down for the page.
    look_ahead(payload, guide.progress.read().characters, link, active);

    // A save changes the progress file after it was stamped, so those stamps would already be out
    // of date. The next plain question then builds the state again, and its sources are kept if it
    // has nothing to save. After a wish nothing is kept, because the text may contain its one-time
    // message.
    if (isPlain && !saved) guide.sources = std::move(sources);
    return {{tell(guide, std::move(payload))}};
}

}  // namespace tallowick
