/*
 * Condenses the raw tables and events of one boss pull into an AnalysedPull, on which the later
 * advice is based. PlayerEvents first sorts the events of the whole report by time, so that within
 * can cut out a pull by binary search. analyse_pull then fills the fight from the tables, adds the
 * place in the raid and the top log's values, and finally looks at misses, casts on teammates and
 * the death. These steps build on each other's results, so their order matters. The result points
 * into the PlayerEvents and the top log, which must outlive it.
 */
#include "pull_analysis.h"

#include <algorithm>

#include "fill.h"
#include "pull_tables.h"
#include "sort.h"

namespace tallowick {
namespace {

using report_answers::Event;

constexpr std::uint32_t fullMiss = 0, meleeSwing = 1;
constexpr double lastMilliseconds = 8000;
// On a wipe, a death matters if fewer than a fifth of the raid died before it. With 25 players the
// fifth death still counts (4 * 5 < 25), the sixth does not (5 * 5 = 25).
constexpr std::size_t firstToDie = 5;  // one in so many

// Spells that damage enemies but heal friends.
constexpr std::string_view helpsToo[] = {
    "Cascade", "Chi Wave", "Holy Prism", "Holy Shock", "Living Flame", "Penance"};

// An event without a timestamp counts as time 0 and is sorted to the front.
double time_of(const Event& event) { return event.timestamp.value_or(0); }

// Moves the events out of the answer, so the list must not be used afterwards. A missing list
// gives no events.
PlayerEvents::Events in_order(Perhaps<report_answers::List<Event>>& list) {
    if (!list) return {};
    PlayerEvents::Events events = std::move(list->data);
    // The stable sort keeps events of the same millisecond in the order of the log.
    if (!std::ranges::is_sorted(events, {}, time_of)) std::ranges::stable_sort(events, {}, time_of);
    return events;
}

void add_place_in_raid(
    WclFightAnalysis& fight, report_answers::Rows raid, const WclReportPlayer& player, double milliseconds) {
    // The complement reverses the order, so the greatest total comes first and a missing one, read
    // as 0, comes last. Unlike a minus sign, it also works for unsigned totals.
    sort_by(raid.entries, [](const report_answers::Row& row) { return ~row.total.value_or(0); });
    fight.raidDpsCount = raid.entries.size();
    const auto own = std::ranges::find_if(
        raid.entries, [&](const report_answers::Row& row) { return row.id == player.id; });
    // Without a row for the player, only the size of the raid is known, and the fields below keep
    // their initial values.
    if (own == raid.entries.end()) return;
    fight.raidRank = static_cast<std::uint64_t>(own - raid.entries.begin()) + 1;
    fight.totalDamage = own->total.value_or(0);
    // Needs durationSec, which analyse_pull sets before the call. For healers the rows come from
    // the table that output_of chooses for them.
    fight.dps = double(fight.totalDamage) / fight.durationSec;
    if (milliseconds > 0)
        fight.activePct = std::clamp(own->activeTime.value_or(0) / milliseconds * 100, 0.0, 100.0);
}

// Whoever casts after a death was revived, or only feigned it.
bool is_alive_after(const Event& death, std::span<const Event> casts) {
    // Reads the target without a check, so the death must have one. look_for_death ensures this,
    // as it only passes on deaths whose target is the player.
    return std::ranges::any_of(casts, [&](const Event& cast) {
        return cast.sourceID == *death.targetID && time_of(cast) > time_of(death);
    });
}

void add_death(AnalysedPull& analysed, const RaidReport& report, const BossPull& pull, const Event& death) {
    auto& fight = analysed.fight;
    // The log counts in milliseconds. A death that seems to precede the pull is moved to its
    // start.
    const auto seconds = std::max((time_of(death) - pull.start) / 1000, 0.0);
    const auto ability = death.killingAbilityGameID.value_or(0);
    fight.died = true;
    fight.deathTimeSec = seconds;
    fight.deathAbility =
        report.abilityNames.contains(ability) ? report.ability_name(ability) : "Boss Mechanic";
    // The loss is the damage per second while alive minus that of the whole fight. With 60000
    // damage, a death at 60 s and a fight of 100 s, it is 1000 - 600 = 400. The limits leave out
    // deaths that are too early for a fair rate or too close to the end, and also keep the divisor
    // above zero.
    if (pull.kill && !fight.heals && seconds > 15 && fight.durationSec - seconds > 8 &&
        !is_alive_after(death, analysed.casts))
        fight.estimatedDeathDpsLoss = std::max(double(fight.totalDamage) / seconds - fight.dps, 0.0);
}

// A death in the last seconds of a fight does not matter. If the whole raid dies, a single death does not
// either.
bool is_costly(const BossPull& pull, const Event& death, std::size_t diedBefore) {
    if (pull.end - time_of(death) <= lastMilliseconds) return false;
    // The test for the first death looks redundant, but it still holds if the list of players is
    // empty, where 0 < 0 would fail.
    return pull.kill || diedBefore == 0 || diedBefore * firstToDie < pull.friendlyPlayers.size();
}

void look_for_death(AnalysedPull& analysed, const RaidReport& report, const BossPull& pull,
    const WclReportPlayer& player, std::span<const Event> deaths) {
    // Counts earlier deaths of friendly units, which only works because the deaths are sorted by
    // time.
    std::size_t diedBefore = 0;
    for (const auto& death : deaths) {
        if (death.targetID == player.id) {
            add_death(analysed, report, pull, death);
            analysed.isDeathCostly = is_costly(pull, death, diedBefore);
            // Only the player's first death in the pull is examined.
            return;
        }
        diedBefore += report.friendlyIds.contains(death.targetID.value_or(0));
    }
}

// If several abilities have the same name, for example different ranks, the first one of the top log is
// compared.
void compare_with(const TopLog& top, std::vector<WclAbilityBreakdown>& abilities) {
    for (auto& ability : abilities) {
        const auto same = std::ranges::find(top.abilities, ability.name, &WclAbilityBreakdown::name);
        // Abilities that the top log lacks keep their benchmark fields without values.
        if (same == top.abilities.end()) continue;
        ability.topBenchmarkSharePct = same->sharePct;
        ability.topBenchmarkCpm = same->cpm;
    }
}

void count_misses(AnalysedPull& pull, const RaidReport& report, std::span<const Event> damage) {
    for (const auto& hit : damage) {
        const auto ability = hit.abilityGameID.value_or(0);
        // Melee swings miss regularly and are left out. Misses are counted by name, so several
        // ranks of a spell share one count.
        if (hit.hitType == fullMiss && ability != meleeSwing) pull.misses.add(report.ability_name(ability));
    }
    for (const auto& [name, count] : pull.misses) {
        // The total includes abilities that never hit and so may have no row in the breakdown.
        // Only the count by ability needs a row.
        pull.fight.missCount += count;
        const auto own = std::ranges::find(pull.fight.abilities, name, &WclAbilityBreakdown::name);
        if (own != pull.fight.abilities.end()) own->misses = count;
    }
}

// Attacks on charmed teammates.
void count_friendly_casts(AnalysedPull& pull, const RaidReport& report) {
    const auto is_attack = [&](std::uint32_t ability) {
        const auto name = report.ability_name(ability);
        // A spell is an attack if its name is in the pull's own breakdown. Those that also heal
        // must be excluded first, as they appear there, too.
        return std::ranges::find(helpsToo, name) == std::end(helpsToo) &&
               std::ranges::find(pull.fight.abilities, name, &WclAbilityBreakdown::name) !=
                   pull.fight.abilities.end();
    };
    for (const auto& cast : pull.casts) {
        const auto target = cast.targetID.value_or(0);
        // Leaves out casts without a target, which read as 0, and casts on the player.
        if (target != 0 && target != cast.sourceID.value_or(0) && report.friendlyIds.contains(target) &&
            is_attack(cast.abilityGameID.value_or(0)))
            ++pull.fight.friendlyCastCount;
    }
}

// The player's spells and buffs. Some damage has no cast of its own.
void gather_names(AnalysedPull& pull, const report_answers::Rows& casts) {
    for (const auto& cast : casts.entries) pull.usedNames.insert(cast.name.value_or(""));
    for (const auto& ability : pull.fight.abilities) pull.usedNames.insert(ability.name);
    // emplace keeps the first name for an id, so the table of buffs takes precedence over the
    // auras of the combatant.
    for (const auto& buff : pull.fight.buffs) pull.auras.emplace(buff.abilityId, buff.name);
    if (!pull.combatant) return;
    for (const auto& aura : pull.combatant->auras)
        pull.auras.emplace(aura.ability.value_or(0), aura.name.value_or(""));
}

}  // namespace

void Tally::add(const std::string& name, std::uint32_t times) {
    auto known = std::ranges::find(*this, name, &value_type::first);
    // A new name is appended with a count of 0, and the line below adds to it. The iterator is
    // taken anew because the vector may have moved its elements.
    if (known == end()) known = emplace(known, name, 0);
    known->second += times;
}

Tally Tally::sorted() const {
    Tally sorted = *this;
    // Names with equal counts stay in the order of their first appearance: A 2, B 5, C 2 becomes
    // B, A, C.
    std::ranges::stable_sort(sorted, std::greater(), &value_type::second);
    return sorted;
}

PlayerEvents::PlayerEvents(report_answers::PlayerEvents answer)
    : deaths(in_order(answer.deaths)),
      casts(in_order(answer.casts)),
      damage(in_order(answer.dmg)),
      buffs(in_order(answer.buffs)) {
    if (answer.ci) combatants = std::move(answer.ci->data);
    // Drops events such as the start of a cast, so everything that counts casts later sees only
    // finished ones.
    std::erase_if(casts, [](const Event& event) { return event.type != "cast"; });
}

// Both ends belong to the pull. The search requires a list sorted by in_order, and the span is
// only valid while that list exists and stays unchanged.
std::span<const Event> PlayerEvents::within(const Events& events, const BossPull& pull) {
    const auto first = std::ranges::lower_bound(events, pull.start, {}, time_of);
    return {first, std::ranges::upper_bound(first, events.end(), pull.end, {}, time_of)};
}

const report_answers::Combatant* PlayerEvents::combatant_in(const BossPull& pull) const {
    for (const auto& combatant : combatants) {
        // The default of -1 keeps a combatant without a timestamp out of a pull that starts at 0.
        const auto time = combatant.timestamp.value_or(-1);
        if (time >= pull.start && time <= pull.end) return &combatant;
    }
    return nullptr;
}

bool is_event(const Event& event, std::uint32_t ability, std::string_view type) {
    return event.abilityGameID == ability && event.type == type;
}

AnalysedPull analyse_pull(const RaidReport& report, const WclReportPlayer& player, const BossPull& pull,
    const PlayerEvents& events, report_answers::Tables& tables, const TopLog* top) {
    // The names look like f12_pdmg for the pull with the id 12.
    const auto table = [&](std::string_view kind) { return table_of(tables, fill("f{}_{}", pull.id, kind)); };
    const auto damage = table("pdmg"), casts = table("pcasts");
    const auto ranking = report.ranking_of(pull, player.name);

    AnalysedPull analysed{.top = top, .combatant = events.combatant_in(pull)};
    auto& fight = analysed.fight;
    fight.fightId = pull.id;
    fight.encounterId = pull.encounterId;
    fight.bossName = pull.name;
    fight.kill = pull.kill;
    fight.heals = pull.isHealing();
    fight.bossPct = pull.bossPercentage;
    fight.durationSec = pull.seconds();
    fight.parsePercent = ranking.rankPercent;
    // The spec of this pull's ranking is more exact than the player's general one, which is used
    // if the ranking has none.
    fight.spec = ranking.spec ? ranking.spec : player.spec;
    fight.cpm = count_casts(casts) / (fight.durationSec / 60);
    fight.offTargetDamagePct = off_target_percent(damage);
    fight.abilities = break_down_abilities(damage, casts, fight.durationSec);
    fight.buffs = list_uptimes(table("pbuffs"), pull.milliseconds());
    // Uses heals and durationSec from above, and sets the totalDamage and dps that add_death needs
    // below.
    add_place_in_raid(fight, table(output_of(fight.heals)), player, pull.milliseconds());
    if (top) {
        fight.topBenchmarkOffTargetPct = top->offTargetPct;
        compare_with(*top, fight.abilities);
    }

    // Must come before the checks below, since count_friendly_casts and add_death read the casts
    // from the result.
    analysed.casts = PlayerEvents::within(events.casts, pull);
    analysed.buffs = PlayerEvents::within(events.buffs, pull);
    // For healers the misses and the casts on teammates stay at zero.
    if (!fight.heals) {
        count_misses(analysed, report, PlayerEvents::within(events.damage, pull));
        count_friendly_casts(analysed, report);
    }
    look_for_death(analysed, report, pull, player, PlayerEvents::within(events.deaths, pull));
    gather_names(analysed, casts);
    return analysed;
}

}  // namespace tallowick
