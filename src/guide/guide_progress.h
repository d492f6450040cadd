#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "flavor.h"
#include "record.h"

// What the guide knows of a player's characters: guide_progress.json and what the page is told of it.
namespace tallowick {

inline constexpr std::string_view officialGuide = "forever-session-1";  // the id of the official guide's data

// The route that was chosen for a character. An empty text is not chosen yet.
struct GuideRouteSettings {
    std::string race, class_, start, spec;
    bool operator==(const GuideRouteSettings&) const = default;
};

constexpr auto describe(Type<GuideRouteSettings>) {
    return record(field<&GuideRouteSettings::race>(or_default),
        field<&GuideRouteSettings::class_>(or_default),
        field<&GuideRouteSettings::start>(or_default),
        field<&GuideRouteSettings::spec>(or_default | left_out));
}

struct GuideActiveQuestLive {
    std::uint32_t questId = 0;
    bool complete = false;
    std::optional<std::string> objectivesText;
};

constexpr auto describe(Type<GuideActiveQuestLive>) {
    return record(field<&GuideActiveQuestLive::questId>,
        field<&GuideActiveQuestLive::complete>,
        field<&GuideActiveQuestLive::objectivesText>(left_out));
}

// What the companion last saw of a character in the game.
struct GuideCompanionLive {
    std::string charKey, name, realm, classFile;
    std::optional<std::string> raceKey;
    std::optional<std::string> unknownRace;  // one that the guide does not know, as the game calls it
    std::optional<std::string> faction;      // "horde" or "alliance"
    std::uint32_t level = 0;
    std::optional<std::uint64_t> xp, xpMax;
    std::optional<std::string> zone, subZone;  // the zone in English, when the guide knows it
    std::optional<double> x, y;
    std::uint64_t lastSeen = 0;
    std::optional<std::string> bindLocation;
    std::vector<std::uint32_t> completedQuestIds;
    std::vector<GuideActiveQuestLive> activeQuests;
};

constexpr auto describe(Type<GuideCompanionLive>) {
    return record(field<&GuideCompanionLive::charKey>,
        field<&GuideCompanionLive::name>,
        field<&GuideCompanionLive::realm>,
        field<&GuideCompanionLive::classFile>,
        field<&GuideCompanionLive::raceKey>(left_out),
        field<&GuideCompanionLive::unknownRace>(left_out),
        field<&GuideCompanionLive::faction>(left_out),
        field<&GuideCompanionLive::level>,
        field<&GuideCompanionLive::xp>(left_out),
        field<&GuideCompanionLive::xpMax>(left_out),
        field<&GuideCompanionLive::zone>(left_out),
        field<&GuideCompanionLive::subZone>(left_out),
        field<&GuideCompanionLive::x>(left_out),
        field<&GuideCompanionLive::y>(left_out),
        field<&GuideCompanionLive::lastSeen>,
        field<&GuideCompanionLive::bindLocation>(left_out),
        field<&GuideCompanionLive::completedQuestIds>(or_default),
        field<&GuideCompanionLive::activeQuests>(or_default));
}

inline constexpr std::string_view stepStatuses[] = {"done", "skipped", "deferred"};
inline constexpr std::size_t longestNote = 500;  // characters

// By step id, one of stepStatuses. A step without an entry is still to be done.
using StepStatuses = std::map<std::string, std::string>;
using StepNotes = std::map<std::string, std::string>;

// What the steps of one change were before it. An empty status is that of an open step.
using StepChange = std::map<std::string, std::string>;

// Statuses as they once were: backups hold them, and older programs kept a hundred for each character, each
// as large as its progress. They stay the JSON text that they are written with.
class ProgressSnapshot {
public:
    using Content = StepStatuses;
    ProgressSnapshot() = default;
    explicit ProgressSnapshot(const StepStatuses& statuses) : json_(write_json(statuses)) {}
    StepStatuses statuses() const { return read_json<StepStatuses>(json_); }
    const std::string& json() const { return json_; }

private:
    std::string json_ = "{}";
};

inline void read_value(JsonReader& reader, ProgressSnapshot& snapshot) {
    StepStatuses statuses;
    read_value(reader, statuses);
    snapshot = ProgressSnapshot(statuses);
}
inline void write_value(JsonWriter& writer, const ProgressSnapshot& snapshot) { writer.raw(snapshot.json()); }

struct GuideCharacterRecord {
    std::string id, name;
    std::optional<std::string> realm;
    std::optional<std::string> charKey;   // of the character in the game, once it was seen there
    std::optional<std::string> clientId;  // of the game client that it plays on
    std::optional<Flavor> flavor;         // the same client's
    std::optional<std::string> guid;      // the game's own number: names are given again
    std::optional<GuideRouteSettings> settings;
    StepStatuses progress;
    StepNotes stepNotes;
    std::vector<ProgressSnapshot> history, redoHistory;  // of older programs
    std::uint64_t updatedAt = 0;
    std::optional<GuideCompanionLive> live;
    // By pack, how new the progress is that is kept for it while another one is active.
    std::map<std::string, std::uint64_t> keptAt;
    std::vector<StepChange> undo, redo;  // the newest last
    // The steps that the player has taken back or reopened. Only a quest that is done ends them.
    std::set<std::string> keptOpen;
    std::map<std::string, std::set<std::string>> keptOpenIn;  // the same for packs that are not active
    std::map<std::string, StepNotes> stepNotesIn;             // the notes in those packs
    std::optional<std::string> chosen;  // the step that the player has set as the active one
};

constexpr auto describe(Type<GuideCharacterRecord>) {
    return record(field<&GuideCharacterRecord::id>,
        field<&GuideCharacterRecord::name>,
        field<&GuideCharacterRecord::realm>(left_out),
        field<&GuideCharacterRecord::charKey>(left_out),
        field<&GuideCharacterRecord::clientId>(left_out),
        field<&GuideCharacterRecord::flavor>(left_out),
        field<&GuideCharacterRecord::guid>(left_out),
        field<&GuideCharacterRecord::settings>,
        field<&GuideCharacterRecord::progress>(or_default),
        field<&GuideCharacterRecord::stepNotes>(or_default),
        field<&GuideCharacterRecord::history>(or_default),
        field<&GuideCharacterRecord::redoHistory>(or_default),
        field<&GuideCharacterRecord::updatedAt>(or_default),
        field<&GuideCharacterRecord::live>(left_out),
        field<&GuideCharacterRecord::keptAt>(or_default | left_out),
        field<&GuideCharacterRecord::undo>(or_default | left_out),
        field<&GuideCharacterRecord::redo>(or_default | left_out),
        field<&GuideCharacterRecord::keptOpen>(or_default | left_out),
        field<&GuideCharacterRecord::keptOpenIn>(or_default | left_out),
        field<&GuideCharacterRecord::stepNotesIn>(or_default | left_out),
        field<&GuideCharacterRecord::chosen>(left_out));
}

// A character of the game that the player does not want to see any more.
struct RemovedCharacter {
    std::string charKey;
    std::optional<std::string> clientId;
    std::uint64_t removedAt = 0;
};

constexpr auto describe(Type<RemovedCharacter>) {
    return record(field<&RemovedCharacter::charKey>,
        field<&RemovedCharacter::clientId>(left_out),
        field<&RemovedCharacter::removedAt>);
}

// The content of guide_progress.json.
struct GuidePersistedState {
    std::uint32_t version = 1;
    std::string guideId{officialGuide};
    std::optional<std::string> activePackId;
    std::optional<std::string> lastCharacterId;  // the character selected last
    std::map<std::string, std::string> lastCharacterByClient;
    std::vector<GuideCharacterRecord> characters;
    std::vector<RemovedCharacter> removed;
};

constexpr auto describe(Type<GuidePersistedState>) {
    return record(field<&GuidePersistedState::version>,
        field<&GuidePersistedState::guideId>,
        field<&GuidePersistedState::activePackId>(left_out),
        field<&GuidePersistedState::lastCharacterId>(needed_in_array),
        field<&GuidePersistedState::lastCharacterByClient>(or_default),
        field<&GuidePersistedState::characters>,
        field<&GuidePersistedState::removed>(or_default | left_out));
}

// What the selected character leaves out with quests that it does without.
struct GuideLeftOut {
    std::vector<std::string> steps;        // their ids
    std::vector<std::string> questsInLog;  // their names: these can be abandoned
};

constexpr auto describe(Type<GuideLeftOut>) {
    return record(field<&GuideLeftOut::steps>, field<&GuideLeftOut::questsInLog>);
}

// What the selected character can do next. Empty when the game has not told of it.
struct GuideUpNext {
    std::vector<std::string> steps;      // their ids, the one to do now in front
    std::optional<std::uint32_t> level;  // when there are none: from this one on there are more
};

constexpr auto describe(Type<GuideUpNext>) {
    return record(field<&GuideUpNext::steps>, field<&GuideUpNext::level>(left_out));
}

// What the page shows; most of the guide's commands answer with it.
struct GuideStatePayload {
    bool companionInstalled = false;
    bool companionGuideReady = false;  // the game will load the guide's data
    std::string guideSource;           // "bundled", "live-cache", or "pack:" and the pack's id
    std::string guideRevision;
    std::string activePackId, activePackName;
    std::optional<std::string> lastCharacterId;
    std::vector<GuideCharacterRecord> characters;  // of their histories only the newest entry
    std::optional<std::string> syncNote;           // what the game's quest log changed
    GuideLeftOut leftOut;
    GuideUpNext upNext;
    std::uint32_t number = 0;  // tells a state from the one before
};

constexpr auto describe(Type<GuideStatePayload>) {
    return record(field<&GuideStatePayload::companionInstalled>,
        field<&GuideStatePayload::companionGuideReady>,
        field<&GuideStatePayload::guideSource>,
        field<&GuideStatePayload::guideRevision>,
        field<&GuideStatePayload::activePackId>,
        field<&GuideStatePayload::activePackName>,
        field<&GuideStatePayload::lastCharacterId>,
        field<&GuideStatePayload::characters>,
        field<&GuideStatePayload::syncNote>(left_out),
        field<&GuideStatePayload::leftOut>,
        field<&GuideStatePayload::upNext>,
        field<&GuideStatePayload::number>);
}

}  // namespace tallowick
