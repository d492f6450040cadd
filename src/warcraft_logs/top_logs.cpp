/*
 * Finds a top player's log to compare with each pull, and reads what that player did in it. The
 * caller fetches the pages named by pages_with_best and hands them to fetch_top_logs, which
 * chooses the logs and merges equal choices. For each batch, fetch_reports comes first, because it
 * finds the player's id and the length of the fight, which fetch_tables needs. The lists of
 * choices and logs run in parallel, and ofPull leads from the position of a pull to an index in
 * both.
 */
#include "top_logs.h"

#include <algorithm>
#include <span>

#include "consumables.h"
#include "fill.h"
#include "game_tables.h"
#include "pull_tables.h"
#include "wcl_names.h"

namespace tallowick {

namespace {

constexpr double shortestKill = 45000, comparableShare = 0.68;
constexpr std::size_t logsPerQuery = 15;  // the site refuses queries that are too complex

// A log that is used for one or several pulls.
struct Choice {
    std::string player, code;
    std::uint32_t fight = 0;
    bool ofHealing = false;
    // Empty until read_report finds the player in the log. If it stays empty, no tables are
    // fetched and the log is not used.
    std::optional<std::uint32_t> actor;
    // This also compares actor, so equal choices have to be merged before fetch_reports fills it
    // in.
    bool operator==(const Choice&) const = default;
};

// The best log whose fight was not much shorter, or else the best of all. All pulls of a boss are compared
// with the same log, because each one costs points.
std::optional<Choice> choose_log(
    const RankingPages& pages, const BossPull& pull, const std::vector<BossPull>& pulls) {
    const auto list = pull.list ? pages.kills.find({*pull.list}) : pages.kills.end();
    if (list == pages.kills.end()) return std::nullopt;
    double seconds = 0;
    for (const auto& other : pulls) {
        // The longest pull of the same ranking counts, not this one, so that all its pulls get the
        // same limit.
        if (other.list == pull.list) seconds = std::max(seconds, other.seconds());
    }
    // In milliseconds. If the longest pull took 200 seconds, a kill needs 136000. For 60 seconds
    // it would be 40800, so the limit of 45000 applies.
    const auto shortest = std::max(comparableShare * seconds * 1000, shortestKill);
    std::optional<Choice> first;
    for (const auto& kill : list->second) {
        if (kill.hidden.value_or(false)) continue;  // nobody can tell which player of the log it is
        // Without a code and a fight there is nothing to query. A fight id of 0 counts as missing.
        if (!kill.report || kill.report->code.value_or("").empty() || kill.report->fightID.value_or(0) == 0)
            continue;
        const Choice choice{
            kill.name.value_or(""), *kill.report->code, *kill.report->fightID, pull.isHealing()};
        // The kills are tried in the order of the ranking, so the first one that is long enough
        // wins. A kill without a duration counts as 0 and can only become the fallback.
        if (kill.duration.value_or(0) >= shortest) return choice;
        if (!first) first = choice;
    }
    return first;
}

// Called for the auras at the start of the fight and again for the table of buffs, so the same id
// can come twice but is added once. Consumables that are only for certain occasions are left out.
void add_consumable(TopLog& log, Game game, const Aura& aura) {
    const auto* known = find_consumable(game, aura.id, aura.name);
    const bool isForOccasions = known && known->isForOccasions();
    if (classify_spell(game, aura.id, aura.name).consumable && !isForOccasions &&
        std::ranges::find(log.consumables, aura.id, &Aura::id) == log.consumables.end())
        log.consumables.push_back(aura);
}

// The top player's id in the report, the gear, and the length of the fight.
void read_report(TopLog& log, Choice& choice, Game game, const report_answers::TopReport& report) {
    for (const auto& actor : report.masterData.value_or(report_answers::MasterData()).actors) {
        // The first actor with a matching name is kept, and later ones are ignored.
        if (!choice.actor && is_same_character(actor.name.value_or(""), choice.player))
            choice.actor = actor.id;
    }
    for (const auto& fight : report.fights) {
        // Turns milliseconds into seconds. The minimum of 1 also covers missing times, so that the
        // later rates have a usable length.
        if (fight.id == choice.fight)
            log.seconds = std::max((fight.endTime.value_or(0) - fight.startTime.value_or(0)) / 1000, 1.0);
    }
    if (!choice.actor || !report.ci) return;
    for (const auto& combatant : report.ci->data) {
        // The actor is known to be set here, so an entry without a sourceID cannot match.
        if (combatant.sourceID != choice.actor) continue;
        log.enchants = enchants_of(combatant.gear);
        log.hasWeaponOil = has_weapon_oil(combatant.gear);
        for (const auto& [id, name] : combatant.auras)
            add_consumable(log, game, {id.value_or(0), name.value_or("")});
        return;
    }
}

void fetch_reports(
    const WclConnection& connection, Game game, std::span<TopLog> logs, std::span<Choice> choices) {
    std::vector<std::string> queries;
    for (std::size_t i = 0; i != choices.size(); ++i) {
        // The names r0, r1 and so on count within this batch. They match the positions in the two
        // spans, not those in the full lists.
        queries.push_back(fill(R"(
            r{place}: report(code: "{code}") {
              masterData { actors(type: "Player") { id name } }
              fights(fightIDs: [{fight}]) { id startTime endTime }
              ci: events(fightIDs: [{fight}], dataType: CombatantInfo, limit: 100) { data }
            }
            )",
            i,
            plain_code(choices[i].code),
            choices[i].fight));
    }
    const auto json =
        wcl_graphql_details(connection, fill("query { reportData { {} } }", join(queries, "\n")));
    auto reports = report_answers::read_reports<report_answers::TopReport>(json);
    for (std::size_t i = 0; i != choices.size(); ++i) {
        // A report that did not arrive leaves the actor empty, so fetch_tables skips it.
        if (const auto& report = reports[fill("r{}", i)]) read_report(logs[i], choices[i], game, *report);
    }
}

void fetch_tables(
    const WclConnection& connection, Game game, std::span<TopLog> logs, std::span<const Choice> choices) {
    std::vector<std::string> queries;
    for (std::size_t i = 0; i != choices.size(); ++i) {
        const auto& [player, code, fight, ofHealing, actor] = choices[i];
        // The skipped place keeps its number: if the second of three has no actor, the query has
        // d0 and d2, and both still lead to the right logs.
        if (!actor) continue;
        queries.push_back(fill(R"(
            d{place}: report(code: "{code}") {
              pdmg: table(fightIDs: [{fight}], dataType: {output}, sourceID: {actor})
              pcasts: table(fightIDs: [{fight}], dataType: Casts, sourceID: {actor})
              pbuffs: table(fightIDs: [{fight}], dataType: Buffs, sourceID: {actor})
            }
            )",
            i,
            plain_code(code),
            fight,
            output_of(ofHealing),
            *actor));
    }
    // GraphQL does not allow an empty selection, so there must be at least one report to ask for.
    if (queries.empty()) return;
    const auto json =
        wcl_graphql_details(connection, fill("query { reportData { {} } }", join(queries, "\n")));
    auto reports = report_answers::read_reports<report_answers::Tables>(json);
    for (std::size_t i = 0; i != choices.size(); ++i) {
        auto& tables = reports[fill("d{}", i)];
        if (!tables) continue;
        const auto damage = table_of(*tables, "pdmg");
        // The length comes from read_report, which is one reason why the reports are fetched
        // before the tables.
        logs[i].abilities = break_down_abilities(damage, table_of(*tables, "pcasts"), logs[i].seconds);
        logs[i].offTargetPct = off_target_percent(damage);
        for (const auto& aura : table_of(*tables, "pbuffs").auras)
            add_consumable(logs[i], game, {aura.guid.value_or(0), aura.name.value_or("")});
    }
}

}  // namespace

// Null if the position is out of range or the pull has no usable log. The pointer leads into logs,
// so it is only valid as long as that list is unchanged.
const TopLog* TopLogs::log_of(std::size_t pull) const {
    return pull < ofPull.size() && ofPull[pull] ? &logs[*ofPull[pull]] : nullptr;
}

std::vector<RankingPage> pages_with_best(const std::vector<BossPull>& pulls) {
    std::vector<RankingPage> pages;
    for (const auto& pull : pulls) {
        if (pull.list) pages.push_back({*pull.list});
    }
    return pages;
}

TopLogs fetch_top_logs(const WclConnection& connection, Game game, const std::vector<BossPull>& pulls,
    const RankingPages& pages) {
    TopLogs tops;
    for (const auto& [page, kills] : pages.kills) {
        // Only the front of the first page is the best of the ranking. The front of a later page
        // is merely the best of that page.
        if (page.page == 1 && !kills.empty())
            tops.best[page.list] = {kills.front().amount, kills.front().name};
    }
    std::vector<Choice> choices;
    for (const auto& pull : pulls) {
        // An entry is added even if no log is found, so that ofPull keeps the same positions as
        // pulls.
        auto& index = tops.ofPull.emplace_back();
        const auto choice = choose_log(pages, pull, pulls);
        if (!choice) continue;
        // If the choice is new, find returns the end, so the index equals the size, which is just
        // the position that the choice gets below. With one choice stored, a new one gets index 1.
        index = std::ranges::find(choices, *choice) - choices.begin();
        if (*index != choices.size()) continue;
        choices.push_back(*choice);
        tops.logs.push_back({choice->player});
    }
    // 32 logs are fetched in batches of 15, 15 and 2.
    for (std::size_t first = 0; first < choices.size(); first += logsPerQuery) {
        const auto count = std::min(logsPerQuery, choices.size() - first);
        // Spans, not copies: the fetches write their results directly into tops.logs and choices.
        const auto logs = std::span(tops.logs).subspan(first, count);
        const auto chosen = std::span(choices).subspan(first, count);
        fetch_reports(connection, game, logs, chosen);
        fetch_tables(connection, game, logs, chosen);
    }
    // If the player is not in the report, for example because it is private, nothing is known.
    for (auto& index : tops.ofPull) {
        if (index && !choices[*index].actor) index.reset();
    }
    return tops;
}

// The keys are positions in the gear list. A slot without an enchantment, or with the id 0, has no
// entry.
std::map<std::size_t, std::uint32_t> enchants_of(const std::vector<report_answers::Gear>& gear) {
    std::map<std::size_t, std::uint32_t> enchants;
    for (std::size_t slot = 0; slot != gear.size(); ++slot) {
        if (gear[slot].permanentEnchant.value_or(0) != 0) enchants[slot] = *gear[slot].permanentEnchant;
    }
    return enchants;
}

bool has_weapon_oil(const std::vector<report_answers::Gear>& gear) {
    constexpr std::size_t mainHand = 15, offHand = 16;
    // The check of the size comes first, because the gear list may be shorter than 17 entries or
    // empty.
    return std::ranges::any_of(std::initializer_list{mainHand, offHand},
        [&](std::size_t slot) { return slot < gear.size() && gear[slot].temporaryEnchant.value_or(0) != 0; });
}

}  // namespace tallowick
