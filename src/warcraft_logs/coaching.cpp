/*
 * Turns what was noted about a player's pulls into a list of findings with advice. `coach` first
 * gathers one set of notes from all the pulls, then hands it to a row of `find_` functions, which
 * return a finding or nothing. What they find keeps the order in which they are called. Afterwards
 * `coach` removes the estimated gains where they don't apply, adds a closing finding if there was
 * no comparison or nothing to improve, and last swaps in other advice for players who are not
 * warlocks in WoW Forever. The category text links a finding to that other advice.
 */
#include "coaching.h"

#include <algorithm>
#include <set>

#include "consumables.h"
#include "fill.h"
#include "game_tables.h"
#include "pull_notes.h"
#include "text.h"

namespace tallowick {
namespace {

// The advice for players who are not warlocks in WoW Forever, by the kind of problem.
constexpr std::pair<std::string_view, std::string_view> fixesForOthers[] = {
    {"Cleave & Target Priority",
        "All boss & add damage on these encounters counts toward WCL rankings. Keep hitting secondary bosses "
        "and long-lived adds with whatever strikes more than one target."},
    {"Consumables & Pre-Pull",
        "Use a pre-pull ready-check list after every wipe so all that the top logs show is up from Boss #1."},
    {"Gear & Hit Cap", "Fill every slot that the top logs enchant."},
    {"Gear", "Fill every slot that the top logs enchant."},
    {"Survival & Mechanics",
        "Move before lethal mechanics hit, with a Healthstone or a healing potion ready. On mind-control "
        "bosses, leave charmed teammates alone."},
    {"Cast Efficiency & Cooldowns",
        "Be at work the moment the boss is pulled, use burst trinkets and potions together with your "
        "cooldowns, and spend movement on instant abilities."},
    {"Execution",
        "Focus on tighter raid kill times, on being at work the moment the boss is pulled, and on potions "
        "together with your cooldowns."},
};

// "Shadow Bolt: 3, Corruption: 1".
std::string list_counts(const Tally& tally, TextToFill<2> form) {
    std::vector<std::string> counts;
    for (const auto& [name, count] : tally.sorted()) counts.push_back(fill(form, name, count));
    return join(counts, ", ");
}

// Adds up the counts, not the number of different names: "Shadow Bolt: 3, Corruption: 1" gives 4,
// which is what the limits for misses are compared with.
std::uint32_t sum_of(const Tally& tally) {
    std::uint32_t sum = 0;
    for (const auto& [name, count] : tally) sum += count;
    return sum;
}

// The titles that are not empty, joined into one.
std::string join_found(std::vector<std::string> titles) {
    // Callers pass "" for a part that doesn't apply. Without this step, {"", "Enchant Upgrades"}
    // would become " & Enchant Upgrades".
    std::erase(titles, "");
    return join(titles, " & ");
}

// Used in two places that have to agree: from this many misses on, they make a gear finding even
// without enchant gaps, and `rewrite_fix` puts the advice about hit in front.
constexpr std::uint32_t missesWorthTelling = 4;

// Looks the finding up by the exact text of its category, so a category renamed in one of the
// functions below must be renamed in `fixesForOthers` too. A category that is not in the table,
// such as "Comparison", keeps its action. The advice about hit is put in front after the table's
// text is set; the other way round it would be overwritten.
void rewrite_fix(WclFinding& finding, const ReportNotes& notes) {
    for (const auto& [category, fix] : fixesForOthers) {
        if (finding.category == category) finding.action = fix;
    }
    // If none of these players ever misses, the game's gear may have no hit at all.
    if (finding.category == "Gear & Hit Cap" && sum_of(notes.misses) >= missesWorthTelling)
        finding.action = "Prioritize hit on your gear until you stop missing. " + finding.action;
}

// The entries of `notes.cleave` are joined as they are, so each must make sense on its own.
std::optional<WclFinding> find_missed_cleave(const ReportNotes& notes) {
    if (notes.cleave.empty()) return std::nullopt;
    return WclFinding{.severity = "high",
        .category = "Cleave & Target Priority",
        .title = "Massive Multi-Target / Cleave Damage Left on the Table",
        .estimatedDpsGain = "+120 to +300 DPS on multi-target bosses",
        .detail = join(notes.cleave, " • "),
        .action =
            "All boss & add damage on these encounters counts toward WCL rankings. Maintain multi-DoTs / "
            "cleave on secondary bosses and long-lived adds (e.g. Bane of Doom on one boss + Bane of Agony "
            "on the second, plus Corruption/cleave on adds living ≥12s)."};
}

// `pulls` is the number of all pulls given to `coach`, also of those without a top log. A
// consumable missed on 2 of 5 pulls reads "missed on 2/5 pulls".
std::optional<WclFinding> find_missed_consumables(const ReportNotes& notes, std::size_t pulls) {
    if (notes.missedConsumables.empty()) return std::nullopt;
    std::vector<std::string> names, items;
    for (const auto& [name, count] : notes.missedConsumables.sorted()) {
        names.push_back(fill("{} (missed on {}/{} pulls)", name, count, pulls));
        // Several missed names can lead to the same item, so an item is added only once, at the
        // place of its first name. A name without a known item still appears in the detail but
        // gives no search term.
        const auto item = notes.marketItems.find(name);
        if (item != notes.marketItems.end() && std::ranges::find(items, item->second) == items.end())
            items.push_back(item->second);
    }
    return WclFinding{.severity = "high",
        .category = "Consumables & Pre-Pull",
        .title = "Missing Consumables or Post-Wipe Buffs vs. Top-10 Logs",
        .estimatedDpsGain = "+75 to +140 DPS",
        .detail =
            fill("Compared against #1 same-spec logs on these bosses, you missed: {}.", join(names, ", ")),
        .action =
            "Use a pre-pull ready-check list after every wipe so full stacking elixirs, weapon oil, combat "
            "spell/haste potions, and permanent class buffs (like Demonic Sacrifice / auras) have 100% "
            "uptime from Boss #1.",
        .marketSearchTerms = items};
}

// Reports misses and enchant gaps together, as either alone can be reason enough. Three misses
// without a gap give nothing. Three misses and one gap give a "medium" finding whose title and
// detail name both. Ten misses, or two gaps, make it "high".
std::optional<WclFinding> find_gear_gaps(
    Game game, const ReportNotes& notes, const std::vector<std::string>& gaps, std::size_t pulls) {
    // For retail the misses are taken as 0, however many were noted. The finding then depends on
    // the gaps alone, and its category is "Gear", which has its own entry in `fixesForOthers`.
    const bool canMiss = game != Game::retail;  // in these games nobody needs hit
    const auto misses = canMiss ? sum_of(notes.misses) : 0;
    if (misses < missesWorthTelling && gaps.empty()) return std::nullopt;
    std::string detail;
    // The text ends with a space so that the sentence about enchants can follow. If there are no
    // gaps, `trim` removes that space below.
    if (misses > 0)
        detail =
            fill("{} full misses across {} pulls ({}). ", misses, pulls, list_counts(notes.misses, "{}: {}"));
    if (!gaps.empty()) detail += fill("Gear enchant gaps vs. top parses: {}.", join(gaps, "; "));
    return WclFinding{.severity = misses >= 10 || gaps.size() >= 2 ? "high" : "medium",
        .category = canMiss ? "Gear & Hit Cap" : "Gear",
        .title = join_found(
            {misses > 0 ? "Full Misses (Under Hit Cap)" : "", gaps.empty() ? "" : "Enchant Upgrades"}),
        .estimatedDpsGain = "+45 to +85 DPS",
        .detail = std::string(trim(detail)),
        .action =
            "Prioritize hit-rating pieces toward the +3 boss hit cap (e.g. +6% gear spell hit with 5/5 "
            "Suppression) and fill every throughput enchant slot (Head +8 SP, Bracers +16 SP, 2H +65 "
            "Spellblasting / +30 SP)."};
}

// Deaths and attacks on charmed teammates are independent of each other. Each adds its own
// sentence and its own half of the title, and one of them is enough for a finding.
std::optional<WclFinding> find_deaths(const ReportNotes& notes) {
    std::vector<std::string> details;
    if (!notes.deaths.empty())
        details.push_back(fill("Died {} time(s): {}", notes.deaths.size(), join(notes.deaths, ", ")));
    if (!notes.charmedTeammates.empty())
        details.push_back(
            fill("Spent {} casts attacking mind-controlled teammates on {} (0 WCL boss DPS credit, "
                 "and persistent DoTs keep ticking on teammates after MC breaks)",
                notes.charmedCasts,
                join(notes.charmedTeammates, ", ")));
    if (details.empty()) return std::nullopt;
    return WclFinding{.severity = "high",
        .category = "Survival & Mechanics",
        .title = join_found({notes.deaths.empty() ? "" : "Early Deaths",
            notes.charmedTeammates.empty() ? "" : "Zero-Credit Mind-Control Swaps"}),
        .estimatedDpsGain = "+80 to +160 DPS on affected bosses",
        .detail = join(details, ". "),
        .action =
            "Pre-move using instant GCDs (Life Tap / instant refreshes) + proactive Healthstone/wards for "
            "lethal mechanics. On mind-control bosses, let melee/instant shocks & slows break charms—never "
            "apply persistent DoTs or Death Coil to teammates."};
}

std::optional<WclFinding> find_wasted_casts(const ReportNotes& notes) {
    // Decides whether there is a finding at all. Each condition here also adds a detail below, so
    // the detail can't end up empty. Keep that so when a condition is added.
    const bool isWorthIt = !notes.channels.empty() || notes.analyzersLost > 0 ||
                           !notes.amplifyCurse.empty() || notes.trances > notes.shadowBolts + 2 ||
                           !notes.downtime.empty();
    if (!isWorthIt) return std::nullopt;
    std::vector<std::string> details;
    if (!notes.channels.empty())
        details.push_back(fill("Lower ticks/cast on channeled filler: {}", join(notes.channels, "; ")));
    if (notes.analyzersLost > 0)
        details.push_back(
            fill("Weakness Analyzer (+5% crit for 20s) was deleted early on {} pull(s) by a "
                 "non-periodic direct crit",
                notes.analyzersLost));
    // This limit is one lower than the one above. With 3 Shadow Bolts, 6 trances are enough for a
    // finding of their own, while 5 are only mentioned if something else has already led to one.
    if (notes.trances > notes.shadowBolts + 1)
        details.push_back(
            fill("On kills, procced {} Shadow Trance (Nightfall) buffs ({} munched) vs. {} total "
                 "Shadow Bolts cast",
                notes.trances,
                notes.trancesMunched,
                notes.shadowBolts));
    if (!notes.amplifyCurse.empty())
        details.push_back(
            fill("Only used 1 Amplify Curse (3m CD) on >3:15 kills: {}", join(notes.amplifyCurse, ", ")));
    if (!notes.downtime.empty())
        details.push_back(fill("Movement/idle downtime on kills: {}", join(notes.downtime, ", ")));
    return WclFinding{.severity = "medium",
        .category = "Cast Efficiency & Cooldowns",
        .title = "Opener Sequencing, Channel Sub-Ticks & Proc Discipline",
        .estimatedDpsGain = "+35 to +70 DPS",
        .detail = join(details, " • "),
        .action =
            "Pre-cast on pull (-2.5s), pop 20s burst trinkets/potions AFTER DoTs are applied (and hold "
            "direct Shadow Bolts while Weakness Analyzer is active), use `[nochanneling:Wrack]` on Wrack so "
            "you never self-clip tick #6 while clipping right *after* a tick bar for DoTs/procs, and spend "
            "movement GCDs on Life Tap."};
}

// The areas that could be checked. Attacks tell little about a healer, and some logs have no gear.
struct Looked {
    // One suitable pull sets a flag for the whole report. A pull on which the player heals never
    // sets `atFighting`, but can still set `atGear`.
    bool atFighting = false, atGear = false;
};

// Praises only what was compared, so the text depends on both flags. `coach` calls this only when
// at least one of them is set.
WclFinding praise(const Looked& looked) {
    std::string detail =
        "High active time, clean consumable/enchant coverage, and solid target selection compared to top "
        "same-spec benchmarks.";
    if (!looked.atGear)
        detail =
            "High active time and solid target selection compared to top same-spec benchmarks. This log does "
            "not tell gear and consumables.";
    if (!looked.atFighting)
        detail = "Clean consumable/enchant coverage compared to top same-spec benchmarks.";
    return {.severity = "good",
        .category = "Execution",
        .title = "Clean Fundamentals Across Boss Pulls",
        .detail = detail,
        .action =
            "Focus on tighter raid kill times, pre-casting at -2.5s on pull, and syncing 2nd combat potions "
            "with execute/cooldown windows."};
}

// The buffs at the start of the pulls, such as "Well Fed (3/5)".
std::vector<std::string> list_consumables(Game game, const std::vector<AnalysedPull>& pulls) {
    // Every pull must have a `combatant`, because it is read below without a check.
    // `tell_without_comparison` makes sure of that before it calls this.
    Tally tally;
    for (const auto& pull : pulls) {
        // A set for each pull, because the same consumable can turn up both among the buffs of the
        // fight and among the auras of the combatant. Counted twice, it could read "Well Fed
        // (6/5)".
        std::set<std::string> names;
        const auto add = [&](std::uint32_t id, const std::string& name) {
            if (classify_spell(game, id, name).consumable) names.emplace(name_of_consumable(game, id, name));
        };
        for (const auto& buff : pull.fight.buffs) add(buff.abilityId, buff.name);
        for (const auto& aura : pull.combatant->auras) add(aura.ability.value_or(0), aura.name.value_or(""));
        for (const auto& name : names) tally.add(name);
    }
    std::vector<std::string> consumables;
    for (const auto& [name, count] : tally.sorted())
        consumables.push_back(fill("{} ({}/{})", name, count, pulls.size()));
    return consumables;
}

// Without a log for comparison, nobody can say what was missing. What the player's own log shows is still
// reported.
WclFinding tell_without_comparison(
    Game game, const PlayerEvents& events, const std::vector<AnalysedPull>& pulls) {
    // The consumables are listed only if the auras of every pull are known. A single pull without
    // them would count as one on which nothing was up, though the log just doesn't tell.
    std::string detail = "None of these pulls could be held against the log of a top player.";
    const bool isTold = std::ranges::all_of(
        pulls, [](const AnalysedPull& pull) { return pull.combatant && !pull.combatant->auras.empty(); });
    if (isTold) {
        const auto consumables = list_consumables(game, pulls);
        detail += fill(
            " Consumables up on your pulls: {}.", consumables.empty() ? "none" : join(consumables, ", "));
    }
    // Only the gear of the first combatant entry is looked at, not that of each pull.
    if (!events.combatants.empty()) {
        const auto slots = slots_without_enchant(game, events.combatants.front().gear);
        if (!slots.empty()) detail += fill(" Without an enchant: {}.", join(slots, ", "));
    }
    // One pull with a parse shows that the kills are ranked, so the top logs must have been what
    // was lacking. Otherwise the advice is to pick a report with a ranked kill.
    const bool isRanked = std::ranges::any_of(
        pulls, [](const AnalysedPull& pull) { return pull.fight.parsePercent.has_value(); });
    return {.severity = "note",
        .category = "Comparison",
        .title = "Nothing to Compare With",
        .detail = detail,
        .action = isRanked
                      ? "Your kills are ranked, but Warcraft Logs did not show the logs of the best players. "
                        "They may be private. Analyze this report again in a few minutes."
                      : "Warcraft Logs only ranks kills of raid bosses, and the ranking tells your spec. "
                        "Analyze a report with such a kill, or this one again once its kills are ranked."};
}

}  // namespace

Coaching coach(const Raider& raider, const PlayerEvents& events, std::vector<AnalysedPull>& pulls) {
    ReportNotes notes;
    // All pulls must be noted before the first `find_` function runs, since these work with totals
    // over the whole report. `take_notes` gets each pull by reference that can be changed, so the
    // caller's pulls change too.
    for (auto& pull : pulls) take_notes(notes, pull, raider, events);

    Looked looked;
    for (const auto& pull : pulls) {
        looked.atFighting |= pull.top && !pull.fight.heals;
        looked.atGear |= pull.top && pull.combatant;
    }
    // The gaps are kept in the result and also passed to `find_gear_gaps`, so the list and the
    // finding can't differ.
    Coaching coaching{.missingEnchants = find_enchant_gaps(raider, events, pulls),
        .compared = looked.atFighting || looked.atGear};
    // The order of this list is the order in which the findings are returned.
    for (auto& finding : {find_missed_cleave(notes),
             find_missed_consumables(notes, pulls.size()),
             find_gear_gaps(raider.game, notes, coaching.missingEnchants, pulls.size()),
             find_deaths(notes),
             find_wasted_casts(notes)}) {
        if (finding) coaching.findings.push_back(*finding);
    }
    // How much damage each improvement would add, for a character of level 60.
    const auto heals = [](const AnalysedPull& pull) { return pull.fight.heals; };
    // A single pull with healing is enough to remove the gains from all findings, also from those
    // about other pulls.
    if (!raider.isOfLevel60() || std::ranges::any_of(pulls, heals)) {
        for (auto& finding : coaching.findings) finding.estimatedDpsGain.reset();
    }
    // Without a comparison the note is added even if there are findings already, while praise
    // needs a comparison and an empty list. Either way, at least one finding is returned.
    if (!coaching.compared) {
        coaching.findings.push_back(tell_without_comparison(raider.game, events, pulls));
    } else if (coaching.findings.empty()) {
        coaching.findings.push_back(praise(looked));
    }
    // This has to come last, so that the praise is rewritten as well: its category "Execution" is
    // in the table.
    if (!raider.isWarlockOfForever()) {
        for (auto& finding : coaching.findings) rewrite_fix(finding, notes);
    }
    return coaching;
}

}  // namespace tallowick
