#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "flavor.h"
#include "record.h"

// The guide's data about a player's characters: the content of guide_progress.json, and the part of it that
// the page gets.
namespace tallowick {

// The id of the official guide's dataset.
inline constexpr std::string_view officialGuide = "forever-session-1";

// The route of a character, as the player chose it. An empty text means "not chosen yet".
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
    // How many of the things that prove parts of the quest are in the bags, by their item numbers.
    std::map<std::string, std::uint64_t> items;
};

constexpr auto describe(Type<GuideActiveQuestLive>) {
    return record(field<&GuideActiveQuestLive::questId>,
        field<&GuideActiveQuestLive::complete>,
        field<&GuideActiveQuestLive::objectivesText>(left_out),
        field<&GuideActiveQuestLive::items>(or_default | left_out));
}

// What the companion last saw of a character in the game.
struct GuideCompanionLive {
    std::string charKey, name, realm, classFile;
    std::optional<std::string> raceKey;
    std::optional<std::string> unknownRace;  // its name in the game; set if the guide does not know it
    std::optional<std::string> faction;      // "horde" or "alliance"
    std::uint32_t level = 0;
    std::optional<std::uint64_t> xp, xpMax;
    std::optional<std::string> zone, subZone;  // the zone's English name, if the guide knows the zone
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

// A status for each step id; the possible ones are in stepStatuses. A step without an entry is open.
using StepStatuses = std::map<std::string, std::string>;
using StepNotes = std::map<std::string, std::string>;

// When the steps' marks were last changed. Taking a mark away is a change, too.
struct MarkTimes {
    // The time for all steps that have no entry in `steps`. It is never later than the entries.
    std::uint64_t others = 0;
    std::map<std::string, std::uint64_t> steps;

    bool operator==(const MarkTimes&) const = default;
};

constexpr auto describe(Type<MarkTimes>) {
    return record(field<&MarkTimes::others>, field<&MarkTimes::steps>);
}

// What a character has marked and noted in a leveling pack that is not active.
struct PackMarks {
    StepStatuses progress;
    StepNotes stepNotes;
    std::set<std::string> keptOpen;
    MarkTimes markTimes;
    std::uint64_t updatedAt = 0;
};

constexpr auto describe(Type<PackMarks>) {
    return record(field<&PackMarks::progress>,
        field<&PackMarks::stepNotes>,
        field<&PackMarks::keptOpen>,
        field<&PackMarks::markTimes>,
        field<&PackMarks::updatedAt>);
}

// The statuses that steps had before a change. An empty status means that the step was open.
using StepChange = std::map<std::string, std::string>;

// A copy of all statuses at an earlier time. A backup has a hundred for each character. They stay JSON text,
// since each is as large as the whole progress.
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
    std::optional<std::string> charKey;   // the character's key in the game, once the game has seen it
    std::optional<std::string> clientId;  // the game client on which it is played
    std::optional<Flavor> flavor;         // the same client's
    // The game's own id of the character, since a name can be given to another one.
    std::optional<std::string> guid;
    std::optional<GuideRouteSettings> settings;
    StepStatuses progress;
    StepNotes stepNotes;
    std::vector<ProgressSnapshot> history, redoHistory;  // see older_progress.h
    std::uint64_t updatedAt = 0;
    std::optional<GuideCompanionLive> live;
    std::vector<StepChange> undo, redo;  // the newest entry is the last
    // Steps that the player has reopened. They are only marked again if a quest proves that they are done.
    std::set<std::string> keptOpen;
    std::optional<std::string> chosen;        // the step that the player chose to do now
    std::optional<MarkTimes> markTimes;       // only missing if the first version wrote the record
    std::optional<std::uint64_t> settingsAt;  // when the player last chose the route settings
    std::map<std::string, PackMarks> packs;   // those that are not active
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
        field<&GuideCharacterRecord::undo>(or_default | left_out),
        field<&GuideCharacterRecord::redo>(or_default | left_out),
        field<&GuideCharacterRecord::keptOpen>(or_default | left_out),
        field<&GuideCharacterRecord::chosen>(left_out),
        field<&GuideCharacterRecord::markTimes>(left_out),
        field<&GuideCharacterRecord::settingsAt>(left_out),
        field<&GuideCharacterRecord::packs>(or_default | left_out));
}

// A character of the game that the player removed from the guide.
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
    std::optional<std::string> lastCharacterId;  // the character that was selected last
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

// The steps and quests that the selected character leaves out, because of quests that the player does not
// want to do.
struct GuideLeftOut {
    std::vector<std::string> steps;  // step ids
    // Ids of open steps that have to wait for a postponed one, or for a skipped part of their quest.
    std::vector<std::string> waiting;
    // Names of such quests in the quest log, which the player can abandon.
    std::vector<std::string> questsInLog;
};

constexpr auto describe(Type<GuideLeftOut>) {
    return record(field<&GuideLeftOut::steps>,
        field<&GuideLeftOut::waiting>(or_default | left_out),
        field<&GuideLeftOut::questsInLog>);
}

// The steps that the selected character can do next. Empty if the game has no data about it.
struct GuideUpNext {
    std::vector<std::string> steps;      // step ids; the first one is to be done now
    std::optional<std::uint32_t> level;  // set if there are no steps: the level at which there are more
};

constexpr auto describe(Type<GuideUpNext>) {
    return record(field<&GuideUpNext::steps>, field<&GuideUpNext::level>(left_out));
}

// The guide's state for the page. Most of the guide's commands return it.
struct GuideStatePayload {
    bool companionInstalled = false;
    bool companionGuideReady = false;  // the game can load the guide's data
    std::string guideSource;           // "bundled", "live-cache", or "pack:" and the pack's id
    std::string guideRevision;
    std::string activePackId, activePackName;
    std::optional<std::string> lastCharacterId;
    std::vector<GuideCharacterRecord> characters;  // with only the newest entry of each history
    std::optional<std::string> syncNote;           // a message about what the game's quest log has changed
    GuideLeftOut leftOut;
    GuideUpNext upNext;
    // Whether a catch-up to the level that the selected character has in the game would skip any step.
    bool canCatchUp = false;
    std::uint32_t number = 0;  // increases with every change of the state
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
        field<&GuideStatePayload::canCatchUp>,
        field<&GuideStatePayload::number>);
}

}  // namespace tallowick
