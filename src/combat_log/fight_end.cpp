/*
 * Turns what was collected during a pull into a finished fight, in two steps. close_pull runs when
 * the pull is over: it drops short or quiet trash, decides whether the fight was against a boss,
 * computes totals, rates and the replay, and frees what is no longer needed. finish_fight needs
 * facts about the whole log, so it comes later and only for pulls that were kept. It corrects
 * names, classes and doubtful bosses, completes each player's buffs, moves the players into the
 * fight and has the tips built from the result.
 */
#include "fight_end.h"

#include <algorithm>
#include <limits>
#include <unordered_map>

#include "coach.h"
#include "consumables.h"
#include "rounding.h"

namespace tallowick {
namespace {

constexpr std::int64_t shortestEncounterMs = 1'001;
constexpr std::int64_t shortestTrashMs = 5'000;
// A fight without a known boss must reach both this length and the damage below to count as a boss
// fight.
constexpr std::int64_t shortestUnknownBossMs = 18'000;
constexpr std::uint64_t leastUnknownBossDamage = 45'000;
constexpr std::uint32_t dungeonGroup = 5;
// A player who first appears later than this was not there at the start of the fight.
constexpr std::uint64_t leastAbsenceMs = 10'000;

// Frees the memory; clear() would keep it.
template <class... Lists>
void let_go(Lists&... lists) {
    ((lists = Lists()), ...);
}

double share(std::uint64_t part, std::uint64_t whole) {
    return whole == 0 ? 0 : one_decimal(static_cast<double>(part) / static_cast<double>(whole) * 100);
}

template <class Row, class Value>
void keep_highest(std::vector<Row>& rows, Value Row::* value, std::size_t most) {
    // Rows with equal values keep their order, so the same log gives the same list.
    std::ranges::stable_sort(rows, std::ranges::greater(), value);
    if (rows.size() > most) rows.erase(rows.begin() + most, rows.end());
}

void sort_names(std::vector<std::string_view>& names) {
    std::ranges::sort(names);
    // This only finds repeated names that are neighbours, so the names are sorted before.
    const auto repeated = std::ranges::unique(names);
    names.erase(repeated.begin(), repeated.end());
}

void name_zone_of_encounter(Pull& pull, std::optional<Game> game) {
    pull.fight.summary.isBoss = true;
    for (const auto& target : pull.targets) {
        // A zone that is already known stays, and the first target that is a known boss ends the
        // search.
        if (!pull.zone.empty()) return;
        if (const auto place = zone_for_boss(game, target.unit->npc_id, target.name)) pull.zone = place->zone;
    }
    if (pull.zone.empty() && game == Game::forever)
        pull.zone = zone_of_encounter(*game, pull.fight.summary.encounterId);
}

// Makes a fight against weak enemies a boss fight, if its main target is a known boss or a boss was fighting
// in it.
void judge_trash(Pull& pull, std::optional<Game> game) {
    // Without a target there is nothing to judge, and the fight keeps its values.
    if (pull.targets.empty()) return;
    auto& fight = pull.fight.summary;
    const auto& target = *std::ranges::max_element(pull.targets, {}, &TargetTotals::damage);
    const auto npc_id = target.unit->npc_id;
    // Whether the id alone is that of a known boss. A match by name only, or by length and damage,
    // leaves some doubt, which looksLikeBoss records for finish_fight.
    const bool isNamed = zone_for_boss(game, npc_id, "").has_value();
    if (!target.name.empty()) fight.name = target.name;

    if (const auto place = zone_for_boss(game, npc_id, target.name)) {
        fight.isBoss = true;
        fight.encounterId = place->encounterId;
        if (pull.zone.empty()) pull.zone = place->zone;
    } else if (fight.durationMs >= shortestUnknownBossMs && target.damage >= leastUnknownBossDamage) {
        fight.isBoss = true;
        // Gives an unknown boss a number that is the same in each fight against it: NPC 11502 gets
        // 106,502, and NPC 60000 gets 105,000. The result stays between 95,000 and 144,999.
        fight.encounterId = npc_id == 0 ? 99'001 : 95'000 + npc_id % 50'000;
    }
    // A boss fight is only won if its main target died. For trash, the death of any enemy is
    // enough.
    fight.kill = fight.isBoss ? has_died(pull, *target.unit) : pull.hostileDied;
    pull.looksLikeBoss = fight.isBoss && !isNamed;
}

// Takes back the verdict of judge_trash, so the outcome must again follow the rule for trash. The
// fight keeps the name of its main target.
void make_trash(FightSummary& fight, bool hostileDied) {
    fight.isBoss = false;
    fight.encounterId = 0;
    fight.kill = hostileDied;
}

std::vector<std::uint32_t> per_second(const std::vector<std::uint64_t>& timeline, std::uint64_t duration) {
    // One value for each bucket that the fight has begun, up to the limit. Buckets after the end
    // of the timeline stay 0.
    std::vector<std::uint32_t> rates(std::min(duration / bucketMs + 1, mostBuckets));
    for (std::size_t i = 0; i != std::min(rates.size(), timeline.size()); ++i) {
        // Half of a bucket's sum is a rate per second if a bucket lasts two seconds, so the
        // divisor depends on bucketMs. Larger rates than 32 bits can hold are capped.
        rates[i] = static_cast<std::uint32_t>(std::min<std::uint64_t>(timeline[i] / 2, 0xFFFFFFFF));
    }
    return rates;
}

void finish_replay(Pull& pull) {
    auto& frames = pull.fight.replayFrames;
    // A frame's index tells its time only as long as the empty frames are still there, so this
    // comes before they are removed.
    for (std::size_t bucket = 0; bucket != frames.size(); ++bucket)
        frames[bucket].offsetMs = bucket * bucketMs;
    std::erase_if(frames, [](const auto& frame) { return frame.samples.empty(); });
    if (frames.empty()) return;

    constexpr auto infinity = std::numeric_limits<float>::infinity();
    // The infinities make the first sample set all four limits. They cannot remain, because at
    // least one frame with samples is left here.
    ReplayBounds bounds{pull.uiMapId, infinity, -infinity, infinity, -infinity, pull.zone};
    std::unordered_map<std::uint32_t, std::uint32_t> enemies;
    for (auto& frame : frames) {
        std::ranges::stable_sort(frame.samples, {}, &ReplayActorSample::actorName);
        for (auto& sample : frame.samples) {
            // Enemies are numbered from 1 in the order in which they first appear, and each unit
            // keeps its number in later frames. Within a frame that order is the one by name, so
            // the sorting must come first.
            if (sample.isBoss)
                sample.enemy = enemies.try_emplace(sample.unit, enemies.size() + 1).first->second;
            bounds.minX = std::min(bounds.minX, sample.x);
            bounds.maxX = std::max(bounds.maxX, sample.x);
            bounds.minY = std::min(bounds.minY, sample.y);
            bounds.maxY = std::max(bounds.maxY, sample.y);
        }
    }
    pull.fight.replayBounds = bounds;
}

// Drums work for the whole group. A player who only has the effect of somebody else's did not use any.
bool is_of_others(const BuffState& buff, std::optional<Game> game) {
    // A player's own buff is never that of others. Somebody else's is only left out if it is of a
    // kind for special occasions, so a flask or food still counts.
    const auto* known = buff.isOwn ? nullptr : find_consumable(game, buff.spellId);
    return known && known->isForOccasions();
}

// Lists each name once.
void list_consumables(PlayerTotals& player) {
    auto& used = player.consumables;
    std::ranges::sort(used);
    // Sorting has put equal names next to each other. If a name came with several spells, one of
    // them stays.
    const auto repeated = std::ranges::unique(used, {}, &UsedConsumable::name);
    used.erase(repeated.begin(), repeated.end());
    for (const auto& [name, spellId] : used) {
        // The two lists belong together: the spell at an index is that of the name at the same
        // index.
        player.summary.consumables.push_back(name);
        player.summary.consumableSpells.push_back(spellId);
    }
    let_go(used);
}

void finish_buffs(PlayerTotals& player, std::uint64_t duration, const LogNames& names) {
    auto& summary = player.summary;
    for (const auto& buff : player.buffs) {
        const auto [name, use] = names.buff(buff.spellId);
        if (name.empty()) continue;
        // Added to what the player already has from other events, so a name may be there twice
        // until list_consumables runs.
        if (use.consumable && !is_of_others(buff, names.game))
            player.consumables.push_back({name_of_consumable(names.game, buff.spellId, name), buff.spellId});
        if (use.worldBuff) summary.worldBuffs.push_back(name);
        summary.conduct.savedItself |= use.savesLives;
        summary.buffs.push_back({buff.spellId,
            name,
            std::min(share(buff.uptime_in(duration), duration), 100.0),
            std::max(buff.applications, 1u),
            use.consumable,
            use.worldBuff});
    }
    // Only now may the list be cut. A consumable or world buff with a low uptime has already been
    // noted above, even if its row is dropped here.
    keep_highest(summary.buffs, &BuffRow::uptimePct, 28);
    list_consumables(player);
    sort_names(summary.worldBuffs);
}

// A player who joins later or is revived could do nothing before that moment. So that time does not count.
void measure_activity(PlayerTotals& player, std::uint64_t duration) {
    auto& summary = player.summary;
    const auto firstSeen = static_cast<std::uint64_t>(player.firstSeen.value_or(0));
    // Someone first seen after 4 seconds has missed nothing, but after 30 seconds of a fight of
    // 120 the first 30 do not count. With 45 active seconds, that is 45 of 90, or 50%. The minimum
    // keeps the subtractions below from wrapping.
    const auto missed = firstSeen >= leastAbsenceMs ? std::min(firstSeen, duration) : 0;
    const auto seconds = std::ranges::count(summary.conduct.activeSeconds, true);
    summary.activeTimeMs = std::min<std::uint64_t>(seconds * 1'000, duration - missed);
    summary.activePct = share(summary.activeTimeMs, duration - missed);
    summary.conduct.firstSecond = missed / 1'000;
}

void finish_player(PlayerTotals& player, const FightSummary& fight) {
    // At least one second, so that a very short fight does not divide by zero or give absurd
    // rates.
    const double seconds = std::max(fight.durationMs / 1'000.0, 1.0);
    auto& summary = player.summary;
    if (const auto* info = player.unit->info) player.described = info->described;
    if (fight.isBoss) summary.hasWeaponOil = player.described.hasWeaponOil;
    summary.dps = one_decimal(summary.damageDone / seconds);
    summary.damagePct = share(summary.damageDone, fight.totalDamage);
    // Of 1000 raw healing, 700 effective gives 30% overheal. The minimum avoids a negative result
    // in unsigned numbers if more healing was counted than the raw sum.
    summary.overhealPct =
        share(summary.rawHealing - std::min(summary.healingDone, summary.rawHealing), summary.rawHealing);
    summary.hps = one_decimal(summary.healingDone / seconds);
    // At least 0.05 minutes, or three seconds: two casts in a fight of one second give 40 per
    // minute, not 120.
    summary.cpm = one_decimal(summary.casts / std::max(seconds / 60, 0.05));
    measure_activity(player, fight.durationMs);
    keep_highest(summary.damageAbilities, &AbilityRow::total, 20);
    keep_highest(summary.healingAbilities, &AbilityRow::total, 16);
    keep_highest(summary.damageTakenAbilities, &AbilityRow::total, 12);
    let_go(player.recap);
}

// The players' classes and names are only certain after the whole log was read.
void name_players(Pull& pull, const Players& players) {
    auto& fight = pull.fight;
    const auto name = [&](std::uint32_t unit, std::string_view& playerName, std::string_view& className) {
        // Units that are not known as players keep what they have. A known player without a name
        // keeps the old name but still gets the class.
        if (players[unit] == nullptr) return;
        if (!players[unit]->name.empty()) playerName = players[unit]->name;
        className = players[unit]->className;
    };
    for (auto& death : fight.deaths) name(death.unit, death.playerName, death.playerClass);
    for (auto& event : fight.mechanics) name(event.unit, event.actorName, event.actorClass);

    // Indexed by the player's number in the log, like `players`, so each number must be below its
    // size.
    std::vector<std::string_view> roles(players.size());
    for (const auto& player : pull.players) roles[player.number] = player.summary.role;
    for (auto& frame : fight.replayFrames) {
        for (auto& sample : frame.samples) {
            if (players[sample.unit] == nullptr) continue;
            name(sample.unit, sample.actorName, sample.className);
            // The role in this fight goes before the one from the whole log, which is used for
            // players without a role here.
            const auto role = roles[sample.unit];
            sample.role = role.empty() ? players[sample.unit]->role : role;
        }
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
    // A boss fight is kept however short it is, with a duration of one second.
    if (pull.isEncounter && duration < shortestEncounterMs) duration = 1'000;
    for (const auto& player : pull.players) {
        // These sums are added to the fight's totals, so a pull must not be closed twice.
        // finish_player later needs the complete damage for each player's share.
        fight.totalDamage += player.summary.damageDone;
        fight.totalHealing += player.summary.healingDone;
    }
    const bool quiet = fight.totalDamage == 0 && fight.totalHealing == 0;
    // The caller must drop the pull if this returns false, as its fight is left without a
    // duration, rates or a verdict.
    if (!pull.isEncounter && (duration < shortestTrashMs || quiet)) return false;

    fight.durationMs = static_cast<std::uint64_t>(duration);
    // If the log lacks the beginning of a boss fight, its end has told the number and the outcome.
    const bool isBossFight = pull.isEncounter || fight.encounterId != 0;
    if (isBossFight)
        name_zone_of_encounter(pull, game);
    else
        judge_trash(pull, game);

    const double seconds = std::max(duration / 1'000.0, 1.0);
    fight.raidDps = one_decimal(fight.totalDamage / seconds);
    fight.raidHps = one_decimal(fight.totalHealing / seconds);
    fight.deathsCount = static_cast<std::uint32_t>(pull.fight.deaths.size());
    pull.fight.timelineDps = per_second(pull.timelineDamage, fight.durationMs);
    pull.fight.timelineHps = per_second(pull.timelineHealing, fight.durationMs);
    finish_replay(pull);

    // Players who did nothing go first, so that they count neither for the size of the raid nor in
    // the lists.
    std::erase_if(pull.players, [](const auto& player) { return !took_part(player); });
    for (auto& player : pull.players) finish_player(player, fight);
    fight.raidSize = static_cast<std::uint32_t>(pull.players.size());

    // The targets are freed next, but finish_fight still needs the level of the strongest.
    for (const auto& target : pull.targets) pull.foeLevel = std::max(pull.foeLevel, target.unit->level);
    let_go(pull.targets, pull.timelineDamage, pull.timelineHealing, pull.rows);
    return true;
}

void finish_fight(Pull& pull, const LogFacts& log, const LogNames& names) {
    auto& fight = pull.fight;
    // If the log itself names its bosses, a fight that only looked like one is trash after all.
    // This must be settled before the gear and the tips are judged below.
    if (log.namesBosses && pull.looksLikeBoss) make_trash(fight.summary, pull.hostileDied);
    // This reads the roles from the pull's players, so it comes before their summaries are moved
    // away.
    name_players(pull, log.players[pull.part]);
    for (auto& player : pull.players) {
        auto& summary = player.summary;
        const auto* info = player.unit->info;
        summary.guid = player.unit->text;
        summary.name = name_of(*player.unit);
        // The log's own realm stands for players whose realm is not known.
        summary.realm = info == nullptr || info->realm.empty() ? log.realm : info->realm;
        finish_buffs(player, fight.summary.durationMs, names);
        // The pull's summary is spent after this, so a fight can only be finished once.
        fight.players.push_back(std::move(summary));
    }
    std::ranges::stable_sort(fight.players, std::ranges::greater(), &PlayerSummary::damageDone);
    // A group size of 0 does not count as a dungeon.
    const bool isInDungeon = pull.groupSize != 0 && pull.groupSize <= dungeonGroup;
    fight.needsFullKit = fight.summary.isBoss && !isInDungeon && is_at_last_level(names.game, pull.foeLevel);
    fight.coachTips = build_coach_tips(fight, names.game, pull.foeLevel);
    // The seconds stay until the tips are built, since those get the whole fight, and are then
    // freed.
    for (auto& player : fight.players) let_go(player.conduct.activeSeconds);
}

}  // namespace tallowick
