#include "fight_end.h"

#include <algorithm>
#include <limits>

#include "coach.h"
#include "consumables.h"
#include "rounding.h"

namespace tallowick {
namespace {

constexpr std::int64_t shortestEncounterMs = 1'001;
constexpr std::int64_t shortestTrashMs = 5'000;
constexpr std::int64_t shortestUnknownBossMs = 18'000;
constexpr std::uint64_t leastUnknownBossDamage = 45'000;

// Gives back the memory, which clearing a list would not.
template <class... Lists>
void let_go(Lists&... lists) {
    ((lists = Lists()), ...);
}

double share(std::uint64_t part, std::uint64_t whole) {
    return whole == 0 ? 0 : one_decimal(static_cast<double>(part) / static_cast<double>(whole) * 100);
}

template <class Row, class Value>
void keep_highest(std::vector<Row>& rows, Value Row::*value, std::size_t most) {
    std::ranges::stable_sort(rows, std::ranges::greater(), value);
    if (rows.size() > most) rows.erase(rows.begin() + most, rows.end());
}

void sort_names(std::vector<std::string_view>& names) {
    std::ranges::sort(names);
    const auto repeated = std::ranges::unique(names);
    names.erase(repeated.begin(), repeated.end());
}

void name_zone_of_encounter(Pull& pull, std::optional<Game> game) {
    pull.fight.summary.isBoss = true;
    for (const auto& target : pull.targets) {
        if (!pull.zone.empty()) return;
        if (const auto place = zone_for_boss(game, target.unit->npc_id, target.name)) pull.zone = place->zone;
    }
}

// A trash fight turns out to be a boss fight when its main target is a known boss, or took a boss's beating.
void judge_trash(Pull& pull, std::optional<Game> game) {
    if (pull.targets.empty()) return;
    auto& fight = pull.fight.summary;
    const auto& target = *std::ranges::max_element(pull.targets, {}, &TargetTotals::damage);
    const auto npc_id = target.unit->npc_id;
    const bool isNamed = fight.encounterId != 0 || zone_for_boss(game, npc_id, "");
    if (!target.name.empty()) fight.name = target.name;

    if (const auto place = zone_for_boss(game, npc_id, target.name)) {
        fight.isBoss = true;
        fight.encounterId = place->encounterId;
        if (pull.zone.empty()) pull.zone = place->zone;
    } else if (fight.durationMs >= shortestUnknownBossMs && target.damage >= leastUnknownBossDamage) {
        fight.isBoss = true;
        fight.encounterId = npc_id == 0 ? 99'001 : 95'000 + npc_id % 50'000;
    }
    fight.kill = fight.isBoss ? has_died(pull, *target.unit) : pull.hostileDied;
    pull.looksLikeBoss = fight.isBoss && !isNamed;
}

void make_trash(FightSummary& fight, bool hostileDied) {
    fight.isBoss = false;
    fight.encounterId = 0;
    fight.kill = hostileDied;
}

std::vector<std::uint32_t> per_second(const std::vector<std::uint64_t>& timeline, std::uint64_t duration) {
    std::vector<std::uint32_t> rates(std::min(duration / bucketMs + 1, mostBuckets));
    for (std::size_t i = 0; i != std::min(rates.size(), timeline.size()); ++i) {
        rates[i] = static_cast<std::uint32_t>(std::min<std::uint64_t>(timeline[i] / 2, 0xFFFFFFFF));
    }
    return rates;
}

void finish_replay(Pull& pull) {
    auto& frames = pull.fight.replayFrames;
    for (std::size_t bucket = 0; bucket != frames.size(); ++bucket)
        frames[bucket].offsetMs = bucket * bucketMs;
    std::erase_if(frames, [](const auto& frame) { return frame.samples.empty(); });
    if (frames.empty()) return;

    constexpr auto infinity = std::numeric_limits<float>::infinity();
    ReplayBounds bounds{pull.uiMapId, infinity, -infinity, infinity, -infinity, pull.zone};
    for (auto& frame : frames) {
        std::ranges::stable_sort(frame.samples, {}, &ReplayActorSample::actorName);
        for (const auto& sample : frame.samples) {
            bounds.minX = std::min(bounds.minX, sample.x);
            bounds.maxX = std::max(bounds.maxX, sample.x);
            bounds.minY = std::min(bounds.minY, sample.y);
            bounds.maxY = std::max(bounds.maxY, sample.y);
        }
    }
    pull.fight.replayBounds = bounds;
}

void finish_buffs(PlayerTotals& player, std::uint64_t duration, const LogNames& names) {
    auto& summary = player.summary;
    for (auto& [spellId, applications, active, since, uptime] : player.buffs) {
        const auto [name, use] = names.buff(spellId);
        if (name.empty()) continue;
        if (active) uptime += std::max<std::int64_t>(static_cast<std::int64_t>(duration) - since, 0);
        if (use.consumable) summary.consumables.push_back(name_of_consumable(spellId, name));
        if (use.worldBuff) summary.worldBuffs.push_back(name);
        summary.conduct.savedItself |= use.savesLives;
        summary.buffs.push_back({spellId,
            name,
            std::min(share(uptime, duration), 100.0),
            std::max(applications, 1u),
            use.consumable,
            use.worldBuff});
    }
    keep_highest(summary.buffs, &BuffRow::uptimePct, 28);
    sort_names(summary.consumables);
    sort_names(summary.worldBuffs);
}

std::uint64_t active_time(std::vector<Seconds>& active, std::uint64_t duration) {
    std::ranges::sort(active, {}, &Seconds::first);
    std::int64_t seconds = 0, end = 0;
    for (const auto& [first, last] : active) {
        seconds += std::max<std::int64_t>(last + 1 - std::max(first, end), 0);
        end = std::max(end, last + 1);
    }
    return std::min(static_cast<std::uint64_t>(seconds) * 1'000, duration);
}

void finish_player(PlayerTotals& player, const FightSummary& fight) {
    const double seconds = std::max(fight.durationMs / 1'000.0, 1.0);
    auto& summary = player.summary;
    if (const auto* info = player.unit->info) player.described = info->described;
    summary.dps = one_decimal(summary.damageDone / seconds);
    summary.damagePct = share(summary.damageDone, fight.totalDamage);
    summary.overhealPct =
        share(summary.rawHealing - std::min(summary.healingDone, summary.rawHealing), summary.rawHealing);
    summary.hps = one_decimal(summary.healingDone / seconds);
    summary.cpm = one_decimal(summary.casts / std::max(seconds / 60, 0.05));
    summary.activeTimeMs = active_time(player.active, fight.durationMs);
    summary.activePct = std::min(share(summary.activeTimeMs, fight.durationMs), 100.0);
    keep_highest(summary.damageAbilities, &AbilityRow::total, 20);
    keep_highest(summary.healingAbilities, &AbilityRow::total, 16);
    keep_highest(summary.damageTakenAbilities, &AbilityRow::total, 12);
    let_go(player.active, player.recap);
}

std::string_view full_name(const FullNames& fullNames, std::uint32_t unit, std::string_view name) {
    const auto full = fullNames.find(unit);
    return full == fullNames.end() ? name : full->second;
}

void call_in_full(FightDetail& fight, const FullNames& fullNames) {
    if (fullNames.empty()) return;
    const auto call = [&](std::string_view& name, std::uint32_t unit) {
        name = full_name(fullNames, unit, name);
    };
    for (auto& death : fight.deaths) call(death.playerName, death.unit);
    for (auto& event : fight.mechanics) call(event.actorName, event.unit);
    for (auto& frame : fight.replayFrames) {
        for (auto& sample : frame.samples) call(sample.actorName, sample.unit);
    }
}

// What a player turned out to be later also holds for what was noted before.
void fill_in_classes(FightDetail& fight) {
    const auto fill_in = [&](std::string_view player, std::string_view& className) {
        if (className != "Unknown") return;
        const auto known = std::ranges::find(fight.players, player, &PlayerSummary::name);
        if (known != fight.players.end()) className = known->className;
    };
    for (auto& death : fight.deaths) fill_in(death.playerName, death.playerClass);
    for (auto& event : fight.mechanics) fill_in(event.actorName, event.actorClass);
    for (auto& frame : fight.replayFrames) {
        for (auto& sample : frame.samples) fill_in(sample.actorName, sample.className);
    }
}

bool took_part(const PlayerTotals& player) {
    const auto& summary = player.summary;
    return summary.damageDone != 0 || summary.healingDone != 0 || summary.damageTaken != 0 ||
           summary.casts != 0;
}

}  // namespace

bool close_pull(Pull& pull, std::optional<Game> game) {
    auto& fight = pull.fight.summary;
    auto duration = milliseconds_between(pull.startMs, pull.lastCombatMs);
    if (pull.isEncounter && duration < shortestEncounterMs) duration = 1'000;
    for (const auto& player : pull.players) {
        fight.totalDamage += player.summary.damageDone;
        fight.totalHealing += player.summary.healingDone;
    }
    const bool quiet = fight.totalDamage == 0 && fight.totalHealing == 0;
    if (!pull.isEncounter && (duration < shortestTrashMs || quiet)) return false;

    fight.durationMs = static_cast<std::uint64_t>(duration);
    pull.isEncounter ? name_zone_of_encounter(pull, game) : judge_trash(pull, game);

    const double seconds = std::max(duration / 1'000.0, 1.0);
    fight.raidDps = one_decimal(fight.totalDamage / seconds);
    fight.raidHps = one_decimal(fight.totalHealing / seconds);
    fight.deathsCount = static_cast<std::uint32_t>(pull.fight.deaths.size());
    pull.fight.timelineDps = per_second(pull.timelineDamage, fight.durationMs);
    pull.fight.timelineHps = per_second(pull.timelineHealing, fight.durationMs);
    finish_replay(pull);

    std::erase_if(pull.players, [](const auto& player) { return !took_part(player); });
    for (auto& player : pull.players) finish_player(player, fight);
    fight.raidSize = static_cast<std::uint32_t>(pull.players.size());

    let_go(pull.targets, pull.timelineDamage, pull.timelineHealing, pull.places);
    return true;
}

void finish_fight(Pull& pull, const LogFacts& log, const LogNames& names) {
    auto& fight = pull.fight;
    if (log.namesBosses && pull.looksLikeBoss) make_trash(fight.summary, pull.hostileDied);
    for (auto& player : pull.players) {
        auto& summary = player.summary;
        const Unit& unit = *player.unit;
        const UnitInfo info = unit.info ? *unit.info : UnitInfo();
        const auto shown = player.described ? *player.described
                                            : resolve_player_role(info,
                                                  {player.tankSpellUses,
                                                      summary.damageDone,
                                                      summary.healingDone,
                                                      summary.damageTaken,
                                                      fight.summary.totalDamage});
        summary.guid = unit.text;
        summary.name = full_name(log.fullNames.back(), unit.number, name_of(unit));
        summary.realm = info.realm.empty() ? log.realm : info.realm;
        summary.className = shown.className;
        summary.specName = shown.specName;
        summary.role = shown.role;
        finish_buffs(player, fight.summary.durationMs, names);
        fight.players.push_back(std::move(summary));
    }
    std::ranges::stable_sort(fight.players, std::ranges::greater(), &PlayerSummary::damageDone);
    call_in_full(fight, log.fullNames[pull.part]);
    fill_in_classes(fight);
    fight.coachTips = build_coach_tips(fight, log.atLevel60);
}

}  // namespace tallowick
