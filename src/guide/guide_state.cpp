#include "guide_state.h"

#include <tuple>

#include "companion_link.h"
#include "guide_characters.h"
#include "guide_files.h"
#include "installation.h"
#include "sort.h"
#include "text.h"

namespace tallowick {
namespace {

// All that an answer is made of, but for the files.
GuideStore::Answer find_sources(GuideStore& guide, const ChosenClient& client) {
    static const auto nobody = std::make_shared<const std::vector<CompanionGuideCharacter>>();
    return {client ? client->id : "",
        guide.active(),
        client ? guide.companions.read_companion_guide_live(*client) : nobody};
}

FileStamps stamp_files(const GuideStore& guide, const ChosenClient& client) {
    FileStamps files;
    files.add(guide.progress.path());
    if (!client) return files;
    add_companion_files(files, *client);
    add_companion_guide_files(files, *client);
    return files;
}

bool is_still_right(const std::optional<GuideStore::Answer>& kept, const GuideStore::Answer& sources) {
    return kept && kept->clientId == sources.clientId && kept->guide == sources.guide &&
           kept->characters == sources.characters && kept->files.unchanged();
}

// The page is told what the next undo and redo would bring. All that could be taken back is a hundred times
// as much, and it asks every four seconds.
std::vector<ProgressSnapshot> newest(const std::vector<ProgressSnapshot>& history) {
    return {history.end() - (history.empty() ? 0 : 1), history.end()};
}

GuideCharacterRecord show(const GuideCharacterRecord& it, const CompanionLink& link) {
    const auto live = link.live.find(it.id);
    return {it.id,
        it.name,
        it.realm,
        it.charKey,
        it.clientId,
        it.settings,
        it.progress,
        it.stepNotes,
        newest(it.history),
        newest(it.redoHistory),
        it.updatedAt,
        live == link.live.end() ? std::nullopt : std::optional(*live->second)};
}

std::vector<GuideCharacterRecord> shown_characters(
    const GuidePersistedState& state, const CompanionLink& link, const std::optional<std::string>& clientId) {
    std::vector<GuideCharacterRecord> shown;
    for (const auto& character : state.characters) {
        if (is_in_scope(character, link, clientId)) shown.push_back(show(character, link));
    }
    sort_by(shown, [](const GuideCharacterRecord& it) {
        return std::tuple(!it.live, it.live ? ~it.live->lastSeen : 0, lower(it.name));
    });
    return shown;
}

// Writes the companion's files where they are not those of today. Gives whether the game will load the guide.
bool renew_companion_files(GuideStore& guide, const WowClient& client, bool refreshed, bool saved) {
    const auto files = look_at_companion_guide(guide, client);
    if (refreshed || !files.current) {
        update_companion_guide_files(guide, client);
    } else if (saved) {
        sync_companion_guide_files(guide, client);
    }
    return files.loaded;
}

}  // namespace

GuideStateJson build_guide_state(GuideStore& guide, const ChosenClient& client, const GuideStateWish& wish) {
    auto answer = find_sources(guide, client);
    const bool isPlain = !wish.catchUpCharacterId && !wish.syncNote;
    if (isPlain && is_still_right(guide.answer, answer)) return {{guide.answer->json}};
    answer.files = stamp_files(guide, client);  // before they are read, so that no change is missed

    const auto clientId = client ? std::optional(client->id) : std::nullopt;
    const auto& active = *answer.guide;
    const bool refreshed = client && ensure_companion_current(*client, guide.reportedVersion());
    CompanionLink link;
    const auto look_at_game = [&](GuidePersistedState& state) {
        link =
            link_companion_characters(state, *answer.characters, clientId, active, wish.catchUpCharacterId);
        for (const auto& [id, seen] : link.late)
            link.changed |= guide.packs.keep_late_progress(find_character(state, id), *seen);
        choose_character(state, link, clientId);
        return link.changed;
    };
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
    if (!payload.syncNote && !link.notes.empty()) payload.syncNote = join(link.notes, " · ");

    answer.json = write_json(payload);
    GuideStateJson json{{answer.json}};
    if (isPlain && !saved) guide.answer = std::move(answer);
    return json;
}

}  // namespace tallowick
