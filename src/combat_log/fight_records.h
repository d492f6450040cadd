#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "record.h"

// What the page shows of a combat log. A result holds some hundred thousand names, so the records only point
// to them: they live in the analysis that made the records.
namespace tallowick {

// One ability of one player in one fight. Melee swings are spell 1.
struct AbilityRow {
    std::uint32_t spellId = 0;
    std::string_view name;
    std::uint64_t total = 0;
    std::uint64_t overheal = 0;
    std::uint32_t hits = 0;
    std::uint32_t crits = 0;
    std::uint32_t glancing = 0;
    std::uint32_t crushing = 0;
    std::uint32_t misses = 0;
    std::uint32_t dodges = 0;
    std::uint32_t parries = 0;
    std::uint64_t maxHit = 0;
    bool isPet = false;
};

constexpr auto describe(Type<AbilityRow>) {
    return record("AbilityRow",
        field("spellId", &AbilityRow::spellId),
        field("name", &AbilityRow::name),
        field("total", &AbilityRow::total),
        field("overheal", &AbilityRow::overheal),
        field("hits", &AbilityRow::hits),
        field("crits", &AbilityRow::crits),
        field("glancing", &AbilityRow::glancing),
        field("crushing", &AbilityRow::crushing),
        field("misses", &AbilityRow::misses),
        field("dodges", &AbilityRow::dodges),
        field("parries", &AbilityRow::parries),
        field("maxHit", &AbilityRow::maxHit),
        field("isPet", &AbilityRow::isPet));
}

// One aura of one player in one fight. Percentages run from 0 to 100 everywhere.
struct BuffRow {
    std::uint32_t spellId = 0;
    std::string_view name;
    double uptimePct = 0;
    std::uint32_t applications = 0;
    bool isConsumable = false;
    bool isWorldBuff = false;
};

constexpr auto describe(Type<BuffRow>) {
    return record("BuffRow",
        field("spellId", &BuffRow::spellId),
        field("name", &BuffRow::name),
        field("uptimePct", &BuffRow::uptimePct),
        field("applications", &BuffRow::applications),
        field("isConsumable", &BuffRow::isConsumable),
        field("isWorldBuff", &BuffRow::isWorldBuff));
}

// A blow or a heal ("dmg", "heal") that a player received before dying.
struct DeathEvent {
    std::int64_t offsetMs = 0;
    std::string_view kind;
    std::string_view sourceName;
    std::string_view abilityName;
    std::uint32_t spellId = 0;
    std::uint64_t amount = 0;
    std::uint64_t overkill = 0;
    bool crit = false;
    bool crushing = false;
};

constexpr auto describe(Type<DeathEvent>) {
    return record("DeathEvent",
        field("offsetMs", &DeathEvent::offsetMs),
        field("kind", &DeathEvent::kind),
        field("sourceName", &DeathEvent::sourceName),
        field("abilityName", &DeathEvent::abilityName),
        field("spellId", &DeathEvent::spellId),
        field("amount", &DeathEvent::amount),
        field("overkill", &DeathEvent::overkill),
        field("crit", &DeathEvent::crit),
        field("crushing", &DeathEvent::crushing));
}

struct DeathRecord {
    std::string_view playerName;
    std::string_view playerClass;
    std::int64_t offsetMs = 0;
    std::string_view killingSource;
    std::string_view killingAbility;
    std::uint64_t killingAmount = 0;
    std::vector<DeathEvent> events;
};

constexpr auto describe(Type<DeathRecord>) {
    return record("DeathRecord",
        field("playerName", &DeathRecord::playerName),
        field("playerClass", &DeathRecord::playerClass),
        field("offsetMs", &DeathRecord::offsetMs),
        field("killingSource", &DeathRecord::killingSource),
        field("killingAbility", &DeathRecord::killingAbility),
        field("killingAmount", &DeathRecord::killingAmount),
        field("events", &DeathRecord::events));
}

// An "interrupt" or a "dispel".
struct MechanicEvent {
    std::int64_t offsetMs = 0;
    std::string_view kind;
    std::string_view actorName;
    std::string_view actorClass;
    std::string_view targetName;
    std::string_view extraSpellName;
};

constexpr auto describe(Type<MechanicEvent>) {
    return record("MechanicEvent",
        field("offsetMs", &MechanicEvent::offsetMs),
        field("kind", &MechanicEvent::kind),
        field("actorName", &MechanicEvent::actorName),
        field("actorClass", &MechanicEvent::actorClass),
        field("targetName", &MechanicEvent::targetName),
        field("extraSpellName", &MechanicEvent::extraSpellName));
}

// Advice on one fight: "high", "medium" or "good". Without a target player it is for the whole raid.
struct CoachTip {
    std::string_view severity;
    std::string_view category;
    std::optional<std::string_view> targetPlayer;
    std::string title;
    std::string detail;
    std::optional<std::string_view> marketQuery;
};

constexpr auto describe(Type<CoachTip>) {
    return record("CoachTip",
        field("severity", &CoachTip::severity),
        field("category", &CoachTip::category),
        field("targetPlayer", &CoachTip::targetPlayer),
        field("title", &CoachTip::title),
        field("detail", &CoachTip::detail),
        field("marketQuery", &CoachTip::marketQuery, left_out));
}

struct PlayerSummary {
    std::string_view guid;
    std::string_view name;
    std::string_view realm;
    std::string_view className;
    std::string_view specName;
    std::string_view role;
    std::uint64_t damageDone = 0;
    double dps = 0;
    double damagePct = 0;
    std::uint64_t healingDone = 0;
    std::uint64_t rawHealing = 0;
    double overhealPct = 0;
    double hps = 0;
    std::uint64_t damageTaken = 0;
    std::uint32_t deaths = 0;
    std::uint32_t casts = 0;
    double cpm = 0;
    std::uint64_t activeTimeMs = 0;
    double activePct = 0;
    std::uint32_t interrupts = 0;
    std::uint32_t dispels = 0;
    std::optional<double> parsePct;
    std::vector<std::string_view> consumables;
    std::vector<std::string_view> worldBuffs;
    std::vector<AbilityRow> damageAbilities;
    std::vector<AbilityRow> healingAbilities;
    std::vector<AbilityRow> damageTakenAbilities;
    std::vector<BuffRow> buffs;
};

constexpr auto describe(Type<PlayerSummary>) {
    return record("PlayerSummary",
        field("guid", &PlayerSummary::guid),
        field("name", &PlayerSummary::name),
        field("realm", &PlayerSummary::realm),
        field("className", &PlayerSummary::className),
        field("specName", &PlayerSummary::specName),
        field("role", &PlayerSummary::role),
        field("damageDone", &PlayerSummary::damageDone),
        field("dps", &PlayerSummary::dps),
        field("damagePct", &PlayerSummary::damagePct),
        field("healingDone", &PlayerSummary::healingDone),
        field("rawHealing", &PlayerSummary::rawHealing),
        field("overhealPct", &PlayerSummary::overhealPct),
        field("hps", &PlayerSummary::hps),
        field("damageTaken", &PlayerSummary::damageTaken),
        field("deaths", &PlayerSummary::deaths),
        field("casts", &PlayerSummary::casts),
        field("cpm", &PlayerSummary::cpm),
        field("activeTimeMs", &PlayerSummary::activeTimeMs),
        field("activePct", &PlayerSummary::activePct),
        field("interrupts", &PlayerSummary::interrupts),
        field("dispels", &PlayerSummary::dispels),
        field("parsePct", &PlayerSummary::parsePct),
        field("consumables", &PlayerSummary::consumables),
        field("worldBuffs", &PlayerSummary::worldBuffs),
        field("damageAbilities", &PlayerSummary::damageAbilities),
        field("healingAbilities", &PlayerSummary::healingAbilities),
        field("damageTakenAbilities", &PlayerSummary::damageTakenAbilities),
        field("buffs", &PlayerSummary::buffs));
}

// The headline of one fight. The line numbers are those that the event query counts.
struct FightSummary {
    std::uint32_t fightId = 0;
    std::uint32_t encounterId = 0;
    std::string_view name;
    bool isBoss = false;
    bool kill = false;
    std::int64_t startOffsetMs = 0;
    std::uint64_t durationMs = 0;
    std::uint32_t raidSize = 0;
    double raidDps = 0;
    double raidHps = 0;
    std::uint64_t totalDamage = 0;
    std::uint64_t totalHealing = 0;
    std::uint32_t deathsCount = 0;
    std::uint64_t rawStartLine = 0;
    std::uint64_t rawEndLine = 0;
};

constexpr auto describe(Type<FightSummary>) {
    return record("FightSummary",
        field("fightId", &FightSummary::fightId),
        field("encounterId", &FightSummary::encounterId),
        field("name", &FightSummary::name),
        field("isBoss", &FightSummary::isBoss),
        field("kill", &FightSummary::kill),
        field("startOffsetMs", &FightSummary::startOffsetMs),
        field("durationMs", &FightSummary::durationMs),
        field("raidSize", &FightSummary::raidSize),
        field("raidDps", &FightSummary::raidDps),
        field("raidHps", &FightSummary::raidHps),
        field("totalDamage", &FightSummary::totalDamage),
        field("totalHealing", &FightSummary::totalHealing),
        field("deathsCount", &FightSummary::deathsCount),
        field("rawStartLine", &FightSummary::rawStartLine),
        field("rawEndLine", &FightSummary::rawEndLine));
}

struct ReplayBounds {
    std::uint32_t uiMapId = 0;
    float minX = 0;
    float maxX = 0;
    float minY = 0;
    float maxY = 0;
};

constexpr auto describe(Type<ReplayBounds>) {
    return record("ReplayBounds",
        field("uiMapId", &ReplayBounds::uiMapId),
        field("minX", &ReplayBounds::minX),
        field("maxX", &ReplayBounds::maxX),
        field("minY", &ReplayBounds::minY),
        field("maxY", &ReplayBounds::maxY));
}

// Where a unit stood in one frame.
struct ReplayActorSample {
    std::string_view actorName;
    std::string_view className;
    std::string_view role;
    bool isBoss = false;
    float x = 0;
    float y = 0;
    std::uint8_t hpPct = 0;
};

constexpr auto describe(Type<ReplayActorSample>) {
    return record("ReplayActorSample",
        field("actorName", &ReplayActorSample::actorName),
        field("className", &ReplayActorSample::className),
        field("role", &ReplayActorSample::role),
        field("isBoss", &ReplayActorSample::isBoss),
        field("x", &ReplayActorSample::x),
        field("y", &ReplayActorSample::y),
        field("hpPct", &ReplayActorSample::hpPct));
}

struct ReplayFrame {
    std::uint64_t offsetMs = 0;
    std::vector<ReplayActorSample> samples;
};

constexpr auto describe(Type<ReplayFrame>) {
    return record(
        "ReplayFrame", field("offsetMs", &ReplayFrame::offsetMs), field("samples", &ReplayFrame::samples));
}

struct FightDetail {
    FightSummary summary;
    std::uint32_t bucketSec = 2;
    std::vector<std::uint32_t> timelineDps;
    std::vector<std::uint32_t> timelineHps;
    std::vector<PlayerSummary> players;
    std::vector<DeathRecord> deaths;
    std::vector<MechanicEvent> mechanics;
    std::vector<CoachTip> coachTips;
    std::optional<ReplayBounds> replayBounds;
    std::vector<ReplayFrame> replayFrames;
};

constexpr auto describe(Type<FightDetail>) {
    return record("FightDetail",
        field("summary", &FightDetail::summary),
        field("bucketSec", &FightDetail::bucketSec),
        field("timelineDps", &FightDetail::timelineDps),
        field("timelineHps", &FightDetail::timelineHps),
        field("players", &FightDetail::players),
        field("deaths", &FightDetail::deaths),
        field("mechanics", &FightDetail::mechanics),
        field("coachTips", &FightDetail::coachTips),
        field("replayBounds", &FightDetail::replayBounds),
        field("replayFrames", &FightDetail::replayFrames));
}

// One player over the whole log.
struct Participant {
    std::string_view name;
    std::string_view className;
    std::string_view specName;
    std::string_view role;
    std::uint64_t totalDamage = 0;
    std::uint64_t totalHealing = 0;
    std::uint32_t deaths = 0;
};

constexpr auto describe(Type<Participant>) {
    return record("Participant",
        field("name", &Participant::name),
        field("className", &Participant::className),
        field("specName", &Participant::specName),
        field("role", &Participant::role),
        field("totalDamage", &Participant::totalDamage),
        field("totalHealing", &Participant::totalHealing),
        field("deaths", &Participant::deaths));
}

// The summary of a log, alike for local files and for reports of the log service.
struct LogReport {
    std::string_view code;
    std::string title;
    std::string zoneName;
    std::string flavor;
    std::string realm;
    std::string_view authorName;
    std::optional<std::int64_t> authorUserId;
    std::int64_t startedAt = 0;
    std::uint64_t durationMs = 0;
    std::uint32_t bossKills = 0;
    std::uint32_t wipes = 0;
    bool hasRawLog = false;
    std::uint64_t rawGzBytes = 0;
    std::int64_t createdAt = 0;
    std::vector<Participant> participants;
    std::vector<FightSummary> fights;
};

constexpr auto describe(Type<LogReport>) {
    return record("LogReport",
        field("code", &LogReport::code),
        field("title", &LogReport::title),
        field("zoneName", &LogReport::zoneName),
        field("flavor", &LogReport::flavor),
        field("realm", &LogReport::realm),
        field("authorName", &LogReport::authorName),
        field("authorUserId", &LogReport::authorUserId),
        field("startedAt", &LogReport::startedAt),
        field("durationMs", &LogReport::durationMs),
        field("bossKills", &LogReport::bossKills),
        field("wipes", &LogReport::wipes),
        field("hasRawLog", &LogReport::hasRawLog),
        field("rawGzBytes", &LogReport::rawGzBytes),
        field("createdAt", &LogReport::createdAt),
        field("participants", &LogReport::participants),
        field("fights", &LogReport::fights));
}

}  // namespace tallowick
