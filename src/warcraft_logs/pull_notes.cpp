/*
 * Turns analysed pulls into notes for the player: missing consumables, lost buffs, mistakes, weak
 * cleave, broken channels, idle time and bad enchants. take_notes runs the checks for one pull.
 * Texts about that pull go into its own fight, and whatever is summed up over the report goes into
 * the shared ReportNotes. Most comparisons need a top log and are skipped without one. The two
 * functions at the end look at gear instead: find_enchant_gaps compares it with the top logs,
 * slots_without_enchant only with the slots that the game allows.
 */
#include "pull_notes.h"

#include <algorithm>

#include "classes.h"
#include "consumables.h"
#include "fill.h"
#include "raid_gear.h"
#include "rounding.h"
#include "table_by_game.h"
#include "text.h"

namespace tallowick {
namespace {

// Spells and auras by their ids in the game.
constexpr std::uint32_t burningShadow = 18789;
constexpr std::uint32_t demons[] = {688, 691, 697, 712};  // the spells that summon the demons
constexpr std::uint32_t weaknessAnalyzer = 1291101, shadowTrance = 17941;
constexpr std::uint32_t amplifyCurse = 18288;
constexpr std::uint32_t shadowBolts[] = {11661, 25307};  // the last rank must be learned from a book

// Fewer casts in a pull are neither noted nor added to the sum of the report.
constexpr std::uint32_t charmedCastsNoted = 3;

// Enchants that many players use at level 60, while the best players use a better one.
struct WeakEnchant {
    // The index into the list of gear, as in enchanted_slots.
    std::size_t slot;
    // Ids of enchants. An entry applies only if the top log has the first and the player has the
    // second.
    std::uint32_t top, own;
    std::string_view spec;  // empty means any specialization
    std::string_view gap;
};
constexpr WeakEnchant weakEnchants[] = {
    {8, 7665, 929, "", "Wrist (+7 Stamina equipped — top parses run +16 Greater Spellpower)"},
    {15,
        7662,
        8217,
        "Affliction",
        "Weapon (Revelation non-periodic crit proc equipped — top Affliction parses run 2H +65 "
        "Spellblasting or +30 Spell Power)"},
};

bool is_caster(const Raider& raider) {
    const auto& [player, game] = raider;
    // A player without a known spec is judged by the class alone, with an empty spec.
    return way_of_fighting(game, player.className, player.spec.value_or("")) == "caster";
}

// Removes names that come twice: characters wear two rings, and both may lack an enchant.
std::vector<std::string> each_once(std::vector<std::string> names) {
    // unique only removes neighbours, so equal names must stand next to each other.
    // find_enchant_gaps sorts its list for this reason.
    names.erase(std::ranges::unique(names).begin(), names.end());
    return names;
}

std::uint32_t count(
    std::span<const report_answers::Event> events, std::uint32_t ability, std::string_view type) {
    return static_cast<std::uint32_t>(std::ranges::count_if(
        events, [&](const report_answers::Event& event) { return is_event(event, ability, type); }));
}

// Whether both are the same consumable, or one replaces the other.
bool is_instead(Game game, const Aura& one, const Aura& other) {
    // An id of 0 means that it is unknown, so two of them prove nothing.
    if (one.id != 0 && one.id == other.id) return true;
    const auto* known = find_consumable(game, one.id, one.name);
    const auto* otherKnown = find_consumable(game, other.id, other.name);
    // If the table lacks one of the two, only the names can decide. An empty name matches nothing,
    // so a cast, which has() passes without a name, is then recognized by its id alone.
    if (!known || !otherKnown) return !one.name.empty() && equal_ignoring_case(one.name, other.name);
    // Different buffs can come from the same item. Entries without an item must not match each
    // other by their empty names.
    return (!known->item.empty() && known->item == otherKnown->item) ||
           exclude_each_other(*known, *otherKnown);
}

// Whether the player used this consumable or another one that replaces it. Some potions leave no aura, so the
// casts count, too.
bool has(const AnalysedPull& pull, Game game, const Aura& wanted) {
    const auto isWorn = [&](const auto& own) { return is_instead(game, {own.first, own.second}, wanted); };
    const auto isUsed = [&](const auto& cast) {
        return is_instead(game, {cast.abilityGameID.value_or(0), ""}, wanted);
    };
    return std::ranges::any_of(pull.auras, isWorn) || std::ranges::any_of(pull.casts, isUsed);
}

// If a consumable is newer than the table, it is usually sold under the name of its buff.
std::string_view sold_as(Game game, std::string_view buff) {
    // Static, so the table is set up at the first call and kept for all later ones.
    static const TableByGame<std::string_view> sold(
        "market-items.tsv", [](const TableLine& line) { return line["item"]; });
    const auto items = sold.of(game);
    const auto found =
        std::ranges::find_if(items, [&](std::string_view item) { return equal_ignoring_case(item, buff); });
    // Returns the spelling of the market table, not that of the buff, or nothing if no such item
    // is sold.
    return found == items.end() ? "" : *found;
}

void note_missing(AnalysedPull& pull, const std::string& name, std::string_view item) {
    pull.fight.missingConsumables.push_back(name);
    // Without an item to buy, the consumable is still noted as missing, just without an entry for
    // the market.
    if (!item.empty()) pull.fight.marketItems[name] = item;
}

// If a log has no gear and no buffs, it does not prove that something was missing.
void note_consumables(AnalysedPull& pull, const Raider& raider) {
    // After this check the code below may use both pointers.
    if (!pull.top || !pull.combatant) return;
    std::vector<Aura> missing;
    for (const auto& aura : pull.top->consumables) {
        const auto isNoted = [&](const Aura& other) { return is_instead(raider.game, other, aura); };
        // A combatant without any auras skips all consumables here, but the check of the weapon
        // oil below still runs, since it reads the gear.
        if (pull.combatant->auras.empty() || has(pull, raider.game, aura)) continue;
        // The top log may contain two consumables that replace each other. If the player lacks
        // both, only the first one is noted.
        if (std::ranges::any_of(missing, isNoted)) continue;
        missing.push_back(aura);
        const auto* known = find_consumable(raider.game, aura.id, aura.name);
        note_missing(pull,
            std::string(name_of_consumable(raider.game, aura.id, aura.name)),
            known ? known->item : sold_as(raider.game, aura.name));
    }
    if (!pull.top->hasWeaponOil || has_weapon_oil(pull.combatant->gear)) return;
    const auto oil = weapon_oil_for(raider.game, pull.fight.heals);
    if (oil.empty()) return;
    // Players who fight with weapons may need a stone or an oil, so the note stays general and
    // names no item to buy.
    if (!pull.fight.heals && !is_caster(raider)) return note_missing(pull, "Weapon Stone / Oil", "");
    const std::string_view kind = "Wizard Oil";  // has several ranks
    // The note names the kind, the market the exact item. A Brilliant Wizard Oil is noted as
    // Wizard Oil, so that different ranks count as the same thing, but its full name is kept for
    // buying.
    note_missing(pull, std::string(contains(oil, kind) ? kind : oil), oil);
}

// A warlock who dies loses the demon and the buff from sacrificing one. So nothing counts as missing after a
// death.
void note_lost_sacrifice(AnalysedPull& pull, const Raider& raider, const PlayerEvents& events) {
    const auto summons = [](std::uint32_t id) { return std::ranges::find(demons, id) != std::end(demons); };
    if (!raider.isWarlockOfForever() || !pull.fight.died || raider.player.spec != "Affliction") return;
    if (pull.auras.contains(burningShadow)) return;
    // Searches the events of the whole report, not just this pull. If the buff was never applied,
    // the player does not sacrifice demons and has lost nothing.
    if (count(events.buffs, burningShadow, "applybuff") == 0) return;
    // A demon summoned during the pull replaces the lost buff. The summoning can show up in the
    // breakdown or among the casts, so both are searched.
    if (std::ranges::any_of(pull.fight.abilities, summons, &WclAbilityBreakdown::abilityId)) return;
    if (std::ranges::any_of(
            pull.casts, [&](const auto& cast) { return summons(cast.abilityGameID.value_or(0)); }))
        return;
    // Added directly because there is nothing to buy. take_notes counts it together with the
    // consumables.
    pull.fight.missingConsumables.push_back("Burning Shadow (Demonic Sacrifice +15%)");
    pull.fight.pullNotes.push_back("Missing Burning Shadow (+15% Shadow) & no active pet!");
}

// Pairs each start of the buff with the next end. An end without a start in this pull is ignored,
// as its duration is unknown.
void note_lost_analyzers(ReportNotes& notes, AnalysedPull& pull) {
    const report_answers::Event* begun = nullptr;
    for (const auto& buff : pull.buffs) {
        if (is_event(buff, weaknessAnalyzer, "applybuff")) begun = &buff;
        if (!begun || !is_event(buff, weaknessAnalyzer, "removebuff")) continue;
        const auto seconds = (buff.timestamp.value_or(0) - begun->timestamp.value_or(0)) / 1000;
        // Forgets the start, so that a second end cannot be paired with it.
        begun = nullptr;
        // Of the buff's 20 s, an end after 6.2 s counts as lost. Close to the full time it simply
        // ran out, and an end within half a second is not counted either.
        if (seconds <= 0.5 || seconds >= 17.5) continue;
        ++notes.analyzersLost;
        pull.fight.pullNotes.push_back(fill(
            "Weakness Analyzer consumed early after {}s / 20s by a direct crit", in_decimals(seconds, 1)));
    }
}

void note_warlock_kill(ReportNotes& notes, const AnalysedPull& pull) {
    // A refresh means that a new trance came while the old one was still unused, so one was
    // wasted.
    const auto munched = count(pull.buffs, shadowTrance, "refreshbuff");
    // Refreshes are trances, too: 5 applied and 2 refreshed make 7 trances, 2 of them munched.
    notes.trances += count(pull.buffs, shadowTrance, "applybuff") + munched;
    notes.trancesMunched += munched;
    // Players may cast either rank, so both are added up.
    for (const auto shadowBolt : shadowBolts) notes.shadowBolts += count(pull.casts, shadowBolt, "cast");

    const auto& fight = pull.fight;
    // The aura shows that the player has the spell at all. A kill of 200 s with a single cast is
    // noted, one of 190 s is not.
    if (fight.durationSec >= 198 && pull.auras.contains(amplifyCurse) &&
        count(pull.casts, amplifyCurse, "cast") < 2)
        notes.amplifyCurse.push_back(fill("{} ({}s)", fight.bossName, in_decimals(fight.durationSec, 0)));
}

void note_mistakes(ReportNotes& notes, AnalysedPull& pull) {
    auto& fight = pull.fight;
    if (fight.missCount > 0)
        fight.pullNotes.push_back(fill("{} full spell/attack miss(es)", fight.missCount));
    // Collects the misses of all pulls by name. For healers the tally is empty, because
    // analyse_pull does not count their misses.
    for (const auto& [ability, count] : pull.misses) notes.misses.add(ability, count);

    if (fight.friendlyCastCount >= charmedCastsNoted) {
        fight.pullNotes.push_back(
            fill("{} casts into charmed teammates (0 boss DPS credit)", fight.friendlyCastCount));
        // Sums only the pulls that reach the limit: pulls with 2 and 4 such casts add 4.
        notes.charmedCasts += fight.friendlyCastCount;
        notes.charmedTeammates.push_back(
            fill("{} (#{} — {} casts on teammates)", fight.bossName, fight.fightId, fight.friendlyCastCount));
    }
    // Ends the function, so the loss of damage is also mentioned only for a death that mattered.
    if (!pull.isDeathCostly) return;
    notes.deaths.push_back(fill("{} (#{} at {}s to {})",
        fight.bossName,
        fight.fightId,
        in_decimals(*fight.deathTimeSec, 0),
        *fight.deathAbility));
    if (fight.estimatedDeathDpsLoss)
        fight.pullNotes.push_back(fill("Died {}s before kill (~{} DPS lost)",
            in_decimals(fight.durationSec - *fight.deathTimeSec, 0),
            in_decimals(*fight.estimatedDeathDpsLoss, 0)));
}

void note_cleave(ReportNotes& notes, const AnalysedPull& pull) {
    const auto& fight = pull.fight;
    // Without a top log this is 0 and the next line returns, so pull.top needs no check of its own
    // further down.
    const auto top = fight.topBenchmarkOffTargetPct.value_or(0);
    // With 40% in the top log, a player with 20% gets a note, one with 25% does not, since the gap
    // is only 15 points.
    if (top < 22 || top - fight.offTargetDamagePct < 18) return;
    std::vector<std::string> unused;
    for (const auto& ability : pull.top->abilities) {
        // Lists the important abilities of the top log that the player neither cast nor did damage
        // with, as a possible cause of the gap.
        if (ability.sharePct >= 10 && !pull.usedNames.contains(ability.name))
            unused.push_back(fill("{} ({}% of top parse)", ability.name, in_decimals(ability.sharePct, 0)));
    }
    notes.cleave.push_back(fill("{}: top {} dealt {}% multi-target/cleave damage{} vs. your {}%",
        fight.bossName,
        pull.top->player,
        in_decimals(top, 0),
        unused.empty() ? "" : " + " + join(unused, ", "),
        in_decimals(fight.offTargetDamagePct, 0)));
}

void note_channels(ReportNotes& notes, const AnalysedPull& pull) {
    if (!pull.top) return;
    for (const auto& ability : pull.fight.abilities) {
        // Only abilities that matter for the damage and have enough casts for a stable average are
        // compared.
        if (ability.sharePct < 15 || ability.casts < 12 || !ability.ticksPerCast) continue;
        const auto top = std::ranges::find(pull.top->abilities, ability.name, &WclAbilityBreakdown::name);
        if (top == pull.top->abilities.end() || !top->ticksPerCast) continue;
        // An average of 2.40 ticks per cast against 3.00 is noted, 2.50 is not. Fewer ticks
        // suggest that channels were broken off early.
        if (*top->ticksPerCast - *ability.ticksPerCast < 0.55) continue;
        notes.channels.push_back(fill("{} on {} ({} ticks/cast vs. {} on #1 benchmark)",
            ability.name,
            pull.fight.bossName,
            in_decimals(*ability.ticksPerCast, 2),
            in_decimals(*top->ticksPerCast, 2)));
    }
}

}  // namespace

void take_notes(ReportNotes& notes, AnalysedPull& pull, const Raider& raider, const PlayerEvents& events) {
    // A reference, so it also shows what the checks below add to the fight.
    const auto& fight = pull.fight;
    note_consumables(pull, raider);
    note_lost_sacrifice(pull, raider, events);
    // Must follow both checks above, because they fill this list.
    for (const auto& consumable : pull.fight.missingConsumables) notes.missedConsumables.add(consumable);
    // insert keeps an item that an earlier pull stored under the same name.
    notes.marketItems.insert(pull.fight.marketItems.begin(), pull.fight.marketItems.end());
    note_lost_analyzers(notes, pull);
    if (raider.isKnownWarlock() && fight.kill) note_warlock_kill(notes, pull);
    note_mistakes(notes, pull);
    if (fight.heals) return;  // everything below is about damage
    // Cleave and idle time are only judged on kills, channels on wipes as well.
    if (fight.kill) note_cleave(notes, pull);
    note_channels(notes, pull);
    if (fight.kill && !fight.died && fight.activePct < 95)
        notes.downtime.push_back(fill("{} ({}% active)", fight.bossName, in_decimals(fight.activePct, 1)));
}

std::vector<std::string> find_enchant_gaps(
    const Raider& raider, const PlayerEvents& events, const std::vector<AnalysedPull>& pulls) {
    std::vector<std::string> gaps;
    // Without a combatant the gear is unknown, so no gap can be claimed.
    if (events.combatants.empty()) return gaps;
    // The gear of the first combatant in the log stands for the whole report.
    const auto& gear = events.combatants.front().gear;
    const auto own = enchants_of(gear);
    for (const auto& [slot, name] : enchanted_slots(raider.game)) {
        // Takes the first pull whose top log has an enchant in this slot. Slots that no top log
        // enchants are not mentioned.
        const auto compared = std::ranges::find_if(
            pulls, [&](const AnalysedPull& pull) { return pull.top && pull.top->enchants.contains(slot); });
        // An id of 0 is an empty slot, which cannot have an enchant.
        if (compared == pulls.end() || slot >= gear.size() || gear[slot].id.value_or(0) == 0) continue;
        const auto enchant = own.find(slot);
        if (enchant == own.end()) {
            gaps.push_back(fill("{} (unenchanted)", name));
            continue;
        }
        // The weaker enchants are only known for level 60. Elsewhere a slot counts as fine as soon
        // as it has any enchant.
        if (!raider.isOfLevel60()) continue;
        const auto top = compared->top->enchants.at(slot);
        for (const auto& weak : weakEnchants) {
            // An entry for one spec does not match a player whose spec is unknown.
            if (weak.slot == slot && weak.top == top && weak.own == enchant->second &&
                (weak.spec.empty() || weak.spec == raider.player.spec))
                gaps.emplace_back(weak.gap);
        }
    }
    // Brings equal texts together, as each_once requires. The gaps are therefore in alphabetical
    // order, not in that of the slots.
    std::ranges::sort(gaps);
    return each_once(std::move(gaps));
}

std::vector<std::string> slots_without_enchant(Game game, const std::vector<report_answers::Gear>& gear) {
    std::vector<std::string> slots;
    // Needs no top log, and keeps the order of the slots. Empty slots and those beyond the end of
    // the list are skipped, as there is no item to enchant.
    for (const auto& [slot, name] : enchanted_slots(game)) {
        if (slot < gear.size() && gear[slot].id.value_or(0) != 0 &&
            gear[slot].permanentEnchant.value_or(0) == 0)
            slots.emplace_back(name);
    }
    return each_once(std::move(slots));
}

}  // namespace tallowick
