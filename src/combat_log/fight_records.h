#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "games.h"
#include "record.h"

// The page's data about a combat log. A result has several hundred thousand names, so the records only point
// to them. The analysis that made the records owns the names and must live as long.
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

    // Only needed by the coach.
    std::uint32_t stopped = 0;  // misses that more hit could not avoid: blocked, absorbed or immune
    bool isMagic = false;
};

constexpr auto describe(Type<AbilityRow>) {
    return part_of_record(field<&AbilityRow::spellId>,
        field<&AbilityRow::name>,
        field<&AbilityRow::total>,
        field<&AbilityRow::overheal>,
        field<&AbilityRow::hits>,
        field<&AbilityRow::crits>,
        field<&AbilityRow::glancing>,
        field<&AbilityRow::crushing>,
        field<&AbilityRow::misses>,
        field<&AbilityRow::dodges>,
        field<&AbilityRow::parries>,
        field<&AbilityRow::maxHit>,
        field<&AbilityRow::isPet>);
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
    return record(field<&BuffRow::spellId>,
        field<&BuffRow::name>,
        field<&BuffRow::uptimePct>,
        field<&BuffRow::applications>,
        field<&BuffRow::isConsumable>,
        field<&BuffRow::isWorldBuff>);
}

// Damage or healing ("dmg" or "heal") that a player received before dying.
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

    // These two are not sent to the page. Only the coach needs them.
    bool isMagic = false;
    bool byPlayer = false;
};

constexpr auto describe(Type<DeathEvent>) {
    return part_of_record(field<&DeathEvent::offsetMs>,
        field<&DeathEvent::kind>,
        field<&DeathEvent::sourceName>,
        field<&DeathEvent::abilityName>,
        field<&DeathEvent::spellId>,
        field<&DeathEvent::amount>,
        field<&DeathEvent::overkill>,
        field<&DeathEvent::crit>,
        field<&DeathEvent::crushing>);
}

struct DeathRecord {
    std::string_view playerName;
    std::string_view playerClass = "Unknown";
    std::int64_t offsetMs = 0;
    std::string_view killingSource;
    std::string_view killingAbility;
    std::uint64_t killingAmount = 0;
    std::vector<DeathEvent> events;
    std::uint32_t unit = 0;  // the player's number in this part of the log
    bool killedByMagic = false;
    bool killedAtOnce = false;  // killed by the first attack for a while
    bool isHopeless = false;    // a potion could not have prevented it
};

constexpr auto describe(Type<DeathRecord>) {
    return part_of_record(field<&DeathRecord::playerName>,
        field<&DeathRecord::playerClass>,
        field<&DeathRecord::offsetMs>,
        field<&DeathRecord::killingSource>,
        field<&DeathRecord::killingAbility>,
        field<&DeathRecord::killingAmount>,
        field<&DeathRecord::events>);
}

// An interrupted or removed spell: "interrupt" or "dispel".
struct MechanicEvent {
    std::int64_t offsetMs = 0;
    std::string_view kind;
    std::string_view actorName;
    std::string_view actorClass = "Unknown";
    std::string_view targetName;
    std::string_view extraSpellName;
    std::uint32_t unit = 0;  // the actor's number in this part of the log
};

constexpr auto describe(Type<MechanicEvent>) {
    return part_of_record(field<&MechanicEvent::offsetMs>,
        field<&MechanicEvent::kind>,
        field<&MechanicEvent::actorName>,
        field<&MechanicEvent::actorClass>,
        field<&MechanicEvent::targetName>,
        field<&MechanicEvent::extraSpellName>);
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
    return record(field<&CoachTip::severity>,
        field<&CoachTip::category>,
        field<&CoachTip::targetPlayer>,
        field<&CoachTip::title>,
        field<&CoachTip::detail>,
        field<&CoachTip::marketQuery>(left_out));
}

// What the coach needs in addition to the other values.
struct Conduct {
    bool savedItself = false;  // the player used a potion or healthstone, or tried to
    bool dualWields = false;
    std::vector<bool> activeSeconds;  // the seconds of the fight in which the player did something
    std::size_t firstSecond = 0;      // the first second in which the player could do something
};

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
    // Their spells, in the same order. The names are in the language of the log.
    std::vector<std::uint32_t> consumableSpells;
    // Whether an oil or the like was on a weapon when the boss was pulled. Empty if the log does not tell.
    std::optional<bool> hasWeaponOil;
    std::vector<std::string_view> worldBuffs;
    std::vector<AbilityRow> damageAbilities;
    std::vector<AbilityRow> healingAbilities;
    std::vector<AbilityRow> damageTakenAbilities;
    std::vector<BuffRow> buffs;
    Conduct conduct;
};

constexpr auto describe(Type<PlayerSummary>) {
    return part_of_record(field<&PlayerSummary::guid>,
        field<&PlayerSummary::name>,
        field<&PlayerSummary::realm>,
        field<&PlayerSummary::className>,
        field<&PlayerSummary::specName>,
        field<&PlayerSummary::role>,
        field<&PlayerSummary::damageDone>,
        field<&PlayerSummary::dps>,
        field<&PlayerSummary::damagePct>,
        field<&PlayerSummary::healingDone>,
        field<&PlayerSummary::rawHealing>,
        field<&PlayerSummary::overhealPct>,
        field<&PlayerSummary::hps>,
        field<&PlayerSummary::damageTaken>,
        field<&PlayerSummary::deaths>,
        field<&PlayerSummary::casts>,
        field<&PlayerSummary::cpm>,
        field<&PlayerSummary::activeTimeMs>,
        field<&PlayerSummary::activePct>,
        field<&PlayerSummary::interrupts>,
        field<&PlayerSummary::dispels>,
        field<&PlayerSummary::parsePct>,
        field<&PlayerSummary::consumables>,
        field<&PlayerSummary::consumableSpells>,
        field<&PlayerSummary::hasWeaponOil>(left_out),
        field<&PlayerSummary::worldBuffs>,
        field<&PlayerSummary::damageAbilities>,
        field<&PlayerSummary::healingAbilities>,
        field<&PlayerSummary::damageTakenAbilities>,
        field<&PlayerSummary::buffs>);
}

// The summary of one fight. Its line numbers are the same as in the list of events.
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
    std::optional<bool> unfinished;  // the log ends during the fight, so it is neither a kill nor a wipe
};

constexpr auto describe(Type<FightSummary>) {
    return record(field<&FightSummary::fightId>,
        field<&FightSummary::encounterId>,
        field<&FightSummary::name>,
        field<&FightSummary::isBoss>,
        field<&FightSummary::kill>,
        field<&FightSummary::startOffsetMs>,
        field<&FightSummary::durationMs>,
        field<&FightSummary::raidSize>,
        field<&FightSummary::raidDps>,
        field<&FightSummary::raidHps>,
        field<&FightSummary::totalDamage>,
        field<&FightSummary::totalHealing>,
        field<&FightSummary::deathsCount>,
        field<&FightSummary::rawStartLine>,
        field<&FightSummary::rawEndLine>,
        field<&FightSummary::unfinished>(left_out));
}

struct ReplayBounds {
    std::uint32_t uiMapId = 0;
    float minX = 0;
    float maxX = 0;
    float minY = 0;
    float maxY = 0;
    std::string_view zoneName = {};  // empty if the log does not contain it
};

constexpr auto describe(Type<ReplayBounds>) {
    return record(field<&ReplayBounds::uiMapId>,
        field<&ReplayBounds::minX>,
        field<&ReplayBounds::maxX>,
        field<&ReplayBounds::minY>,
        field<&ReplayBounds::maxY>,
        field<&ReplayBounds::zoneName>);
}

// The position of a unit in one frame.
struct ReplayActorSample {
    std::string_view actorName;
    std::string_view className;
    std::string_view role;
    bool isBoss = false;
    std::uint8_t hpPct = 0;
    float x = 0;
    float y = 0;
    std::uint32_t unit = 0;              // its number in this part of the log
    std::optional<std::uint32_t> enemy;  // its number in the fight: many enemies share a name
};

constexpr auto describe(Type<ReplayActorSample>) {
    return part_of_record(field<&ReplayActorSample::actorName>,
        field<&ReplayActorSample::className>,
        field<&ReplayActorSample::role>,
        field<&ReplayActorSample::isBoss>,
        field<&ReplayActorSample::x>,
        field<&ReplayActorSample::y>,
        field<&ReplayActorSample::hpPct>,
        field<&ReplayActorSample::enemy>(left_out));
}

struct ReplayFrame {
    std::uint64_t offsetMs = 0;
    std::vector<ReplayActorSample> samples;
};

constexpr auto describe(Type<ReplayFrame>) {
    return record(field<&ReplayFrame::offsetMs>, field<&ReplayFrame::samples>);
}

struct FightDetail {
    FightSummary summary;
    std::uint32_t bucketSec = 2;
    std::vector<std::uint32_t> timelineDps;
    std::vector<std::uint32_t> timelineHps;
    std::vector<PlayerSummary> players;
    std::vector<DeathRecord> deaths;
    std::vector<MechanicEvent> mechanics;
    // Whether players prepare for it with all that there is: a boss of a raid at the game's last levels.
    bool needsFullKit = false;
    std::vector<CoachTip> coachTips;
    std::optional<ReplayBounds> replayBounds;
    std::vector<ReplayFrame> replayFrames;
};

constexpr auto describe(Type<FightDetail>) {
    return record(field<&FightDetail::summary>,
        field<&FightDetail::bucketSec>,
        field<&FightDetail::timelineDps>,
        field<&FightDetail::timelineHps>,
        field<&FightDetail::players>,
        field<&FightDetail::deaths>,
        field<&FightDetail::mechanics>,
        field<&FightDetail::needsFullKit>,
        field<&FightDetail::coachTips>,
        field<&FightDetail::replayBounds>,
        field<&FightDetail::replayFrames>);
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
    return record(field<&Participant::name>,
        field<&Participant::className>,
        field<&Participant::specName>,
        field<&Participant::role>,
        field<&Participant::totalDamage>,
        field<&Participant::totalHealing>,
        field<&Participant::deaths>);
}

// The summary of a log. Local files and reports of the log service have the same.
struct LogReport {
    std::string_view code;
    std::string title;
    std::string zoneName;
    std::string flavor;  // of the client
    // The game when the log was written; the client may have moved on to the next one.
    std::optional<Game> game;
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
    return record(field<&LogReport::code>,
        field<&LogReport::title>,
        field<&LogReport::zoneName>,
        field<&LogReport::flavor>,
        field<&LogReport::game>(left_out),
        field<&LogReport::realm>,
        field<&LogReport::authorName>,
        field<&LogReport::authorUserId>,
        field<&LogReport::startedAt>,
        field<&LogReport::durationMs>,
        field<&LogReport::bossKills>,
        field<&LogReport::wipes>,
        field<&LogReport::hasRawLog>,
        field<&LogReport::rawGzBytes>,
        field<&LogReport::createdAt>,
        field<&LogReport::participants>,
        field<&LogReport::fights>);
}

}  // namespace tallowick
