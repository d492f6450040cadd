#include "report_analysis.h"

#include <algorithm>
#include <chrono>
#include <future>
#include <tuple>

#include "classes.h"
#include "clock.h"
#include "coaching.h"
#include "failure.h"
#include "fill.h"
#include "raid_report.h"
#include "remembered_logs.h"
#include "report_questions.h"
#include "spec_benchmarks.h"
#include "top_logs.h"
#include "wcl_links.h"
#include "wcl_status.h"

namespace tallowick {
namespace {

// The site has a single zone for all dungeons. The boss tells which dungeon it was.
std::string fetch_zone_name(const WclConnection& connection, const RaidReport& report) {
    if (!equal_ignoring_case(report.zoneName, "Dungeons")) return report.zoneName;
    const auto json = wcl_graphql_details(connection,
        "query($e: Int!) { worldData { encounter(id: $e) { zone { name } } } }",
        {{"e", {std::uint64_t(report.pulls.front().encounterId)}}});
    const auto data = try_read_json<JsonValue>(json);
    const JsonValue* found = data ? &*data : nullptr;
    for (const char* key : {"worldData", "encounter", "zone", "name"})
        found = found ? found->find(key) : nullptr;
    return found && found->text() ? *found->text() : report.zoneName;
}

std::vector<WclBenchmarkRequest> benchmarks_for(
    const RaidReport& report, const WclReportPlayer& player, const std::vector<BossPull>& pulls) {
    std::vector<WclBenchmarkRequest> requests;
    for (const auto& pull : pulls) {
        if (pull.list) requests.push_back({*pull.list, report.ranking_of(pull, player.name).totalParses});
    }
    // Only kills have ranks. If several pulls need the same ranking, the first request is used. So kills must
    // come before wipes.
    std::ranges::stable_partition(
        requests, [](const WclBenchmarkRequest& request) { return request.rankedCount.has_value(); });
    return requests;
}

void add_targets(
    WclFightAnalysis& fight, const RankingList& list, const TopLogs& tops, const WclTargets& targets) {
    if (const auto best = tops.best.find(list); best != tops.best.end()) {
        fight.top1Dps = best->second.dps;
        fight.top1Player = best->second.player;
    }
    const auto found = targets.find(list);
    if (found == targets.end()) return;
    fight.target90Dps = found->second.target90Dps;
    fight.target95Dps = found->second.target95Dps;
    fight.target99Dps = found->second.target99Dps;
    if (fight.target90Dps) fight.dpsTo90 = std::max(*fight.target90Dps - fight.dps, 0.0);
}

void sum_up(WclReportAnalysis& analysis) {
    double sum = 0;
    std::size_t parses = 0;
    for (const auto& pull : analysis.pulls) {
        ++(pull.kill ? analysis.killsCount : analysis.wipesCount);
        analysis.totalMisses += pull.missCount;
        analysis.totalDeaths += pull.died;
        if (!pull.kill || !pull.parsePercent) continue;
        analysis.bestKillParse = std::max(analysis.bestKillParse.value_or(0), *pull.parsePercent);
        sum += *pull.parsePercent;
        ++parses;
    }
    if (parses != 0) analysis.avgKillParse = sum / double(parses);
}

// All queries that can be sent once the player is known.
struct Details {
    PlayerEvents events;
    report_answers::Tables tables;
    TopLogs tops;
    WclTargets targets;
    bool hasAllRankings = true;
    std::string zoneName;
};

// The best kills come first, because the targets are worth less if there are not enough points for both.
RankingPages fetch_rankings(const WclConnection& connection, const std::vector<BossPull>& pulls,
    const std::vector<WclBenchmarkRequest>& benchmarks) {
    auto pages = pages_with_best(pulls);
    const auto further = pages_with_targets(connection, benchmarks);
    pages.insert(pages.end(), further.begin(), further.end());
    return fetch_ranking_pages(connection, pages);
}

// No query needs the answer of another, so all are sent at the same time. Only the player's own data are
// necessary. If another query fails, the analysis has fewer details.
Details fetch_details(const Subject& subject, const std::vector<BossPull>& pulls) {
    const auto& [connection, code, report, player, game, lacksParts] = subject;
    const auto together = std::launch::async;
    const auto benchmarks = benchmarks_for(report, player, pulls);
    auto rankings = std::async(together, [&] {
        const auto pages = fetch_rankings(connection, pulls, benchmarks);
        return std::tuple(fetch_top_logs(connection, game, pulls, pages),
            find_targets(connection, benchmarks, pages),
            pages.isComplete);
    });
    auto zoneName = std::async(together, fetch_zone_name, std::cref(connection), std::cref(report));
    auto tables = std::async(together, fetch_tables, std::cref(subject), std::cref(pulls));
    Details details{fetch_events(subject, pulls)};
    details.tables = tables.get();
    details.zoneName = zoneName.get();
    std::tie(details.tops, details.targets, details.hasAllRankings) = rankings.get();
    return details;
}

// `gap` tells why the rankings of the report are missing, if they are.
WclReportAnalysis build_wcl_report_analysis(
    const Subject& subject, const std::string& siteBase, const std::optional<std::string>& gap) {
    const auto& [connection, code, report, player, game, lacksParts] = subject;
    auto pulls = pulls_of(player, report);
    if (std::ranges::none_of(pulls, &BossPull::isRanked) && can_heal(game, player.className)) {
        const bool heals = is_healing(subject, *std::ranges::max_element(pulls, {}, &BossPull::seconds));
        for (auto& pull : pulls) pull.heals = heals;
    }
    auto details = fetch_details(subject, pulls);

    WclReportAnalysis analysis;
    analysis.code = code;
    analysis.title = report.title;
    analysis.zoneName = details.zoneName;
    analysis.startTime = report.startTime;
    analysis.webUrl = fill("{}/reports/{}", siteBase, code);
    analysis.players = report.players;
    analysis.selectedPlayer = player;

    std::vector<AnalysedPull> analysed;
    for (std::size_t i = 0; i != pulls.size(); ++i) {
        analysed.push_back(
            analyse_pull(report, player, pulls[i], details.events, details.tables, details.tops.log_of(i)));
        auto& fight = analysed.back().fight;
        if (pulls[i].list) add_targets(fight, *pulls[i].list, details.tops, details.targets);
        fight.fightWebUrl = fill("{}?type={}&fight={}&source={}",
            analysis.webUrl,
            fight.heals ? "healing" : "damage-done",
            fight.fightId,
            player.id);
    }
    analysis.gaps = gap;
    if (!gap && !details.hasAllRankings)
        analysis.gaps = words_for_missing("some cutoffs and comparisons", connection.session);
    if (!analysis.gaps && lacksParts)
        analysis.gaps = "Warcraft Logs left out a part of this report. Analyze it again in some minutes.";
    auto coaching = coach({player, game}, details.events, analysed);
    analysis.missingEnchants = std::move(coaching.missingEnchants);
    analysis.compared = coaching.compared;
    analysis.findings = std::move(coaching.findings);
    for (auto& finding : analysis.findings) {
        if (analysis.gaps && finding.category == "Comparison") finding.action = *analysis.gaps;
    }
    for (auto& pull : analysed) analysis.pulls.push_back(std::move(pull.fight));
    sum_up(analysis);
    return analysis;
}

// Nothing if the player did not take part in this fight, or if it was not against a boss.
std::optional<std::uint32_t> find_fight(
    const std::vector<WclFightAnalysis>& pulls, std::optional<std::uint32_t> wanted) {
    if (wanted == lastWclFight) return pulls.back().fightId;
    const auto found = std::ranges::find(pulls, wanted, &WclFightAnalysis::fightId);
    return found == pulls.end() ? std::nullopt : wanted;
}

// The rankings of a report, or why they are missing.
struct Parses {
    std::string rankings;
    std::optional<std::string> gap;
};

// The site may need a minute to rank a long night for the first time, and many points. So nobody waits for
// it, the answer is stored when it comes, and after a late failure the site is not asked again for some
// minutes.
Parses fetch_parses(const WclConnection& connection, const std::string& code) {
    constexpr std::chrono::seconds patience(10);
    constexpr std::uint64_t pauseSecs = 5 * 60;
    const auto failed = "no rankings of " + code;
    auto& session = connection.session;
    if (!session.answer_to(failed, unix_time_secs())) {
        const auto answer = session.ask_once("rankings of " + code, [=] {
            const auto started = std::chrono::steady_clock::now();
            try {
                return ask_wcl(
                    connection, std::string(rankingsQuery), {{"code", {code}}}, lifetime_of_rankings);
            } catch (const Failure&) {
                if (std::chrono::steady_clock::now() - started > patience)
                    connection.session.keep(failed, "", unix_time_secs(), pauseSecs);
                throw;
            }
        });
        if (answer.wait_for(patience) != std::future_status::ready)
            return {"", "Warcraft Logs still works on the parses of this report. Look again in a minute."};
        try {
            const auto& [rankings, error, lacksRankings] = answer.get();
            return {
                rankings, lacksRankings ? std::optional(words_for_missing("parses", session)) : std::nullopt};
        } catch (const Failure&) {
        }
    }
    return {
        "", "Warcraft Logs cannot tell the parses of this report at the moment. Look again in some minutes."};
}

}  // namespace

WclReportAnalysis analyze_wcl_report(AppStore& store, HttpClient& http, WclSession& session,
    const WowClient& client, const std::string& reportInput, const std::optional<std::string>& playerName) {
    const auto input = parse_wcl_report_input(reportInput);
    const auto first = sign_in_to_wcl(store, http, session, client.flavor, input.site);

    auto parses = std::async(std::launch::async, fetch_parses, std::cref(first), input.code);
    auto answer = std::async(std::launch::async, [&] {
        return ask_wcl(first, std::string(reportQuery), {{"code", {input.code}}}, lifetime_of_report);
    });
    const auto characters = discover_wtf_characters(store, client);
    const auto flavor = wcl_flavor(client.flavor, input.site);
    const auto given = answer.get();
    const auto [rankings, gap] = parses.get();
    const auto report = read_raid_report(given, rankings, flavor, characters, input.fight);
    session.meet(report.zoneId, report.raiders);
    // A code alone does not tell the game, which may be another one than the client's.
    const WclConnection connection{
        http, session, first.credentials, report.flavor, report.flavor == flavor ? input.site : std::nullopt};
    fetch_wcl_access_token(connection);  // once, before many queries are sent at the same time
    std::atomic<bool> lacksParts = false;
    const Subject subject{connection,
        input.code,
        report,
        choose_player(report.players, playerName.value_or(""), characters),
        wcl_game(report.flavor),
        lacksParts};
    auto analysis =
        build_wcl_report_analysis(subject, wcl_site_base(connection.flavor, connection.site), gap);
    analysis.linkedFightId = find_fight(analysis.pulls, input.fight);

    remember_logs(store,
        report.ownCharacters,
        WclSavedReport{analysis.code,
            analysis.title,
            analysis.zoneName,
            analysis.startTime,
            analysis.webUrl,
            analysis.selectedPlayer.name});
    return analysis;
}

}  // namespace tallowick
