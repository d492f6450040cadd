#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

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
    return record("GuideRouteSettings",
        field("race", &GuideRouteSettings::race, or_default),
        field("class", &GuideRouteSettings::class_, or_default),
        field("start", &GuideRouteSettings::start, or_default),
        field("spec", &GuideRouteSettings::spec, or_default | left_out));
}

struct GuideActiveQuestLive {
    std::uint32_t questId = 0;
    bool complete = false;
    std::optional<std::string> objectivesText;
};

constexpr auto describe(Type<GuideActiveQuestLive>) {
    return record("GuideActiveQuestLive",
        field("questId", &GuideActiveQuestLive::questId),
        field("complete", &GuideActiveQuestLive::complete),
        field("objectivesText", &GuideActiveQuestLive::objectivesText, left_out));
}

// What the companion last saw of a character in the game.
struct GuideCompanionLive {
    std::string charKey, name, realm, classFile;
    std::optional<std::string> raceKey;
    std::uint32_t level = 0;
    std::optional<std::uint64_t> xp, xpMax;
    std::optional<std::string> zone, subZone;
    std::optional<double> x, y;
    std::uint64_t lastSeen = 0;
    std::optional<std::string> bindLocation;
    std::vector<std::uint32_t> completedQuestIds;
    std::vector<GuideActiveQuestLive> activeQuests;
};

constexpr auto describe(Type<GuideCompanionLive>) {
    return record("GuideCompanionLive",
        field("charKey", &GuideCompanionLive::charKey),
        field("name", &GuideCompanionLive::name),
        field("realm", &GuideCompanionLive::realm),
        field("classFile", &GuideCompanionLive::classFile),
        field("raceKey", &GuideCompanionLive::raceKey, left_out),
        field("level", &GuideCompanionLive::level),
        field("xp", &GuideCompanionLive::xp, left_out),
        field("xpMax", &GuideCompanionLive::xpMax, left_out),
        field("zone", &GuideCompanionLive::zone, left_out),
        field("subZone", &GuideCompanionLive::subZone, left_out),
        field("x", &GuideCompanionLive::x, left_out),
        field("y", &GuideCompanionLive::y, left_out),
        field("lastSeen", &GuideCompanionLive::lastSeen),
        field("bindLocation", &GuideCompanionLive::bindLocation, left_out),
        field("completedQuestIds", &GuideCompanionLive::completedQuestIds, or_default),
        field("activeQuests", &GuideCompanionLive::activeQuests, or_default));
}

// By step id: "done", "skipped" or "deferred". A step without an entry is still to be done.
using StepStatuses = std::map<std::string, std::string>;
using StepNotes = std::map<std::string, std::string>;

// Statuses as they once were. A character may have two hundred of these, each as large as its progress, so
// they are kept as the JSON text that they are written with.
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
    std::optional<GuideRouteSettings> settings;
    StepStatuses progress;
    StepNotes stepNotes;
    std::vector<ProgressSnapshot> history, redoHistory;  // the newest last
    std::uint64_t updatedAt = 0;
    std::optional<GuideCompanionLive> live;
};

constexpr auto describe(Type<GuideCharacterRecord>) {
    return record("GuideCharacterRecord",
        field("id", &GuideCharacterRecord::id),
        field("name", &GuideCharacterRecord::name),
        field("realm", &GuideCharacterRecord::realm, left_out),
        field("charKey", &GuideCharacterRecord::charKey, left_out),
        field("clientId", &GuideCharacterRecord::clientId, left_out),
        field("settings", &GuideCharacterRecord::settings),
        field("progress", &GuideCharacterRecord::progress, or_default),
        field("stepNotes", &GuideCharacterRecord::stepNotes, or_default),
        field("history", &GuideCharacterRecord::history, or_default),
        field("redoHistory", &GuideCharacterRecord::redoHistory, or_default),
        field("updatedAt", &GuideCharacterRecord::updatedAt, or_default),
        field("live", &GuideCharacterRecord::live, left_out));
}

// The content of guide_progress.json.
struct GuidePersistedState {
    std::uint32_t version = 1;
    std::string guideId{officialGuide};
    std::optional<std::string> activePackId;
    std::optional<std::string> lastCharacterId;  // the character selected last
    std::map<std::string, std::string> lastCharacterByClient;
    std::vector<GuideCharacterRecord> characters;
};

constexpr auto describe(Type<GuidePersistedState>) {
    return record("GuidePersistedState",
        field("version", &GuidePersistedState::version),
        field("guideId", &GuidePersistedState::guideId),
        field("activePackId", &GuidePersistedState::activePackId, left_out),
        field("lastCharacterId", &GuidePersistedState::lastCharacterId, needed_in_array),
        field("lastCharacterByClient", &GuidePersistedState::lastCharacterByClient, or_default),
        field("characters", &GuidePersistedState::characters));
}

// What the page shows; most of the guide's commands answer with it.
struct GuideStatePayload {
    bool companionInstalled = false;
    bool companionGuideReady = false;  // the game will load the guide's data
    std::string guideSource;           // "bundled", "live-cache", or "pack:" and the pack's id
    std::string guideRevision;
    std::string activePackId, activePackName;
    std::optional<std::string> lastCharacterId;
    std::vector<GuideCharacterRecord> characters;
    std::optional<std::string> syncNote;  // what the game's quest log changed
};

constexpr auto describe(Type<GuideStatePayload>) {
    return record("GuideStatePayload",
        field("companionInstalled", &GuideStatePayload::companionInstalled),
        field("companionGuideReady", &GuideStatePayload::companionGuideReady),
        field("guideSource", &GuideStatePayload::guideSource),
        field("guideRevision", &GuideStatePayload::guideRevision),
        field("activePackId", &GuideStatePayload::activePackId),
        field("activePackName", &GuideStatePayload::activePackName),
        field("lastCharacterId", &GuideStatePayload::lastCharacterId),
        field("characters", &GuideStatePayload::characters),
        field("syncNote", &GuideStatePayload::syncNote, left_out));
}

}  // namespace tallowick
