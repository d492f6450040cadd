#include "character_profile.h"

#include <algorithm>
#include <future>
#include <set>

#include "app_config.h"
#include "classes.h"
#include "clock.h"
#include "failure.h"
#include "fill.h"
#include "profile_answers.h"
#include "ranked_zones.h"
#include "remembered_logs.h"
#include "spec_benchmarks.h"
#include "wcl_names.h"
#include "wcl_status.h"

namespace tallowick {
namespace {

using profile_answers::Character;
using profile_answers::Zone;
using profile_answers::ZoneRankings;

std::string class_name(std::uint32_t id) {
    constexpr std::string_view names[] = {"Unknown",
        "DeathKnight",
        "Druid",
        "Hunter",
        "Mage",
        "Monk",
        "Paladin",
        "Priest",
        "Rogue",
        "Shaman",
        "Warlock",
        "Warrior",
        "DemonHunter",
        "Evoker"};
    return std::string(names[id < std::size(names) ? id : 0]);
}

WclCharacterProfile describe_character(const Character& character, const std::string& siteBase) {
    const auto server = character.server.value_or(profile_answers::Server{});
    const auto region = server.region.value_or(profile_answers::Region{});
    WclCharacterProfile profile;
    profile.id = character.id.value_or(0);
    profile.name = character.name.value_or("Unknown");
    profile.className = class_name(character.classID.value_or(0));
    profile.level = character.level.value_or(0);
    profile.rankingsHidden = character.hidden.value_or(false);
    profile.serverName = server.name.value_or("Unknown");
    profile.serverSlug = server.slug.value_or("unknown");
    profile.region = region.compactName.value_or(region.slug.value_or("US"));
    profile.webUrl = fill("{}/character/id/{}", siteBase, profile.id);
    profile.claimUrl = siteBase + "/profile";
    for (const auto& report : character.recentReports.value_or(profile_answers::Reports{}).data) {
        const auto zone = report.zone.value_or(Zone{});
        const auto code = report.code.value_or("");
        profile.recentReports.push_back({.code = code,
            .title = report.title.value_or("Raid Report"),
            .startTime = report.startTime.value_or(0),
            .endTime = report.endTime.value_or(0),
            .zoneId = zone.id.value_or(0),
            .zoneName = zone.name.value_or("Raid / Dungeon"),
            .webUrl = siteBase + "/reports/" + code});
    }
    return profile;
}

// The raids of the character's last reports, the newest first.
std::vector<Zone> raided_zones(const Character& character) {
    std::vector<Zone> zones;
    for (const auto& report : character.recentReports.value_or(profile_answers::Reports{}).data) {
        if (report.zone && report.zone->id.value_or(0) != 0 && is_raid_name(report.zone->name.value_or("")))
            zones.push_back(*report.zone);
    }
    return zones;
}

// The wanted zone if the site has it, or else the one in which the character raided last. If possible, one
// with rankings. Nothing if the site tells no zones.
std::optional<Zone> choose_zone(
    std::optional<std::uint32_t> wanted, const std::vector<Zone>& ranked, const std::vector<Zone>& raided) {
    const auto find = [](const std::vector<Zone>& zones, std::optional<std::uint32_t> id) {
        const auto found = std::ranges::find_if(zones, [&](const Zone& zone) { return zone.id == id; });
        return found == zones.end() ? std::nullopt : std::optional(*found);
    };
    if (const auto zone = find(ranked, wanted)) return zone;
    if (const auto zone = find(raided, wanted)) return zone;
    if (wanted && ranked.empty()) return Zone{.id = *wanted, .name = fill("Zone #{}", *wanted)};
    for (const auto& zone : raided) {
        if (const auto known = find(ranked, zone.id)) return known;
    }
    if (!raided.empty()) return raided.front();
    return ranked.empty() ? std::nullopt : std::optional(ranked.front());
}

WclBossRanking describe_boss(const profile_answers::Ranking& ranking) {
    const auto encounter = ranking.encounter.value_or(profile_answers::Named{});
    WclBossRanking boss;
    boss.encounterId = encounter.id.value_or(0);
    boss.encounterName = encounter.name.value_or("Boss");
    boss.rankPercent = ranking.rankPercent;
    boss.medianPercent = ranking.medianPercent;
    boss.bestDps = ranking.bestAmount.value_or(0);
    boss.totalKills = ranking.totalKills.value_or(0);
    if (ranking.fastestKill.value_or(0) != 0) boss.fastestKillMs = ranking.fastestKill;
    boss.spec = filled(ranking.bestSpec);
    if (!boss.spec) boss.spec = filled(ranking.spec);
    return boss;
}

// The next percentile that the character's damage has not reached yet.
void set_next_tier(WclBossRanking& boss) {
    const struct {
        double percent;
        const char* label;
        std::optional<double> target;
    } tiers[] = {{90, "90", boss.target90Dps}, {95, "95", boss.target95Dps}, {99, "99", boss.target99Dps}};
    for (const auto& tier : tiers) {
        if (boss.rankPercent.value_or(0) >= tier.percent) continue;
        if (!tier.target || *tier.target <= boss.bestDps) return;
        boss.nextTierLabel = tier.label;
        boss.dpsToNextTier = *tier.target - boss.bestDps;
        return;
    }
}

// What is asked for in a zone: the character's damage or healing in one kind of raid.
struct RankingsQuestion {
    bool ofHealing = false;
    RaidKind kind;
    // A phase of the game, or all of them. If missing, the site chooses one.
    std::optional<std::int64_t> partition = allPartitions;

    static constexpr std::int64_t allPartitions = -1;
};

constexpr std::uint32_t pointsForRankings = 5;

std::uint32_t kills_in(const ZoneRankings& zone) {
    std::uint32_t kills = 0;
    for (const auto& ranking : zone.rankings) kills += ranking.totalKills.value_or(0);
    return kills;
}

// Returns nothing if there are not enough ranking points. Details are given up earlier than the rest.
std::optional<ZoneRankings> fetch_rankings(const WclCharacterProfile& profile,
    const WclConnection& connection, const RankingsQuestion& question, bool isDetail = false) {
    const auto& [ofHealing, kind, partition] = question;
    auto field = fill("zoneRankings(zoneID: $zid, metric: {}", ofHealing ? "hps" : "dps");
    if (partition) field += fill(", partition: {}", *partition);
    if (kind.difficulty) field += fill(", difficulty: {}", *kind.difficulty);
    if (kind.size) field += fill(", size: {}", *kind.size);
    const auto query =
        fill("query($id: Int!, $zid: Int!) { characterData { character(id: $id) { {}) } } }", field);
    const JsonValue::Object values{{"id", {profile.id}}, {"zid", {std::uint64_t(profile.zoneId)}}};
    const auto answer =
        isDetail ? ask_wcl_if_cheap(connection, pointsForRankings, query, values, half_an_hour_if_complete)
                 : std::optional(ask_wcl(connection, query, values, half_an_hour_if_complete));
    if (!answer || answer->lacksRankings) return std::nullopt;
    const auto character =
        profile_answers::read_characters<profile_answers::RankedCharacter>(answer->data)["character"];
    auto rankings = character ? character->zoneRankings : std::nullopt;
    if (rankings) return *std::move(rankings);
    return answer->error.empty() ? ZoneRankings() : ZoneRankings{.error = answer->error};
}

struct ShownRankings {
    RankingsQuestion question;
    ZoneRankings answer;
    bool mayHaveHarder = false;  // nobody asked for kills in harder kinds of raids
};

// Whether most of these kills were as a healer. The service only names the specialization of the best kill.
bool shows_healer(const ZoneRankings& zone, Game game, std::string_view className) {
    std::uint32_t healed = 0;
    for (const auto& ranking : zone.rankings) {
        if (is_healer(game, className, ranking.spec.value_or(""))) healed += ranking.totalKills.value_or(0);
    }
    return 2 * healed > kills_in(zone);
}

// Shows damage dealers by damage and healers by healing, in the same kind of raid. Returns nothing if there
// are not enough ranking points.
std::optional<ShownRankings> by_own_output(
    const WclCharacterProfile& profile, const WclConnection& connection, ShownRankings shown) {
    const auto game = wcl_game(connection.flavor, connection.site);
    const bool heals =
        can_heal(game, profile.className) && shows_healer(shown.answer, game, profile.className);
    if (heals == shown.question.ofHealing) return shown;
    const RankingsQuestion question{heals, shown.question.kind};
    const auto answer = fetch_rankings(profile, connection, question);
    if (!answer) return std::nullopt;
    return kills_in(*answer) == 0 ? shown : ShownRankings{question, *answer, shown.mayHaveHarder};
}

// Each question costs many points, so the most difficult kind of raid comes first, until one has kills. If
// few points are left, it is the kind in which the character was seen in a report. Without any kills, the
// first kind that the service ranks is shown. Returns nothing if there are not enough ranking points.
std::optional<ShownRankings> choose_rankings(
    const WclCharacterProfile& profile, const WclConnection& connection, const std::vector<RaidKind>& kinds) {
    const auto met = connection.session.met(profile.zoneId, profile.id);
    const auto is_of_report = [&](const RaidKind& kind) {
        return met && kind.difficulty == met->difficulty && kind.size == met->size;
    };
    auto order = kinds;
    if (!connection.session.can_spare(0, unix_time_secs()))
        std::ranges::stable_partition(order, is_of_report);
    const bool canHeal = can_heal(wcl_game(connection.flavor, connection.site), profile.className);
    const bool healsFirst = canHeal && (!met || met->heals);

    std::optional<ShownRankings> shown;
    for (const bool ofHealing : {healsFirst, !healsFirst}) {
        if (ofHealing && !canHeal) break;
        for (const auto& kind : order) {
            const RankingsQuestion question{ofHealing, kind};
            const auto answer = fetch_rankings(profile, connection, question);
            if (!answer) return std::nullopt;
            if (kills_in(*answer) != 0) {
                const bool mayHaveHarder = &kind == &order.front() && kind.name != kinds.front().name;
                return by_own_output(profile, connection, {question, *answer, mayHaveHarder});
            }
            if (!shown || (shown->answer.error && !answer->error)) shown = {question, *answer};
            if (answer->error == "Unsupported zone specified.") return shown;
        }
    }
    return shown;
}

std::uint32_t boss_of(const profile_answers::Ranking& ranking) {
    return ranking.encounter.value_or(profile_answers::Named{}).id.value_or(0);
}

// A character's best kill of a boss, and the phase in which it was.
struct BestKill {
    profile_answers::Ranking ranking;
    std::optional<std::uint32_t> partition = {};
};

// Players of different phases have different gear, so each phase has ranks of its own. The number of kills,
// the fastest one and the median are those of all phases. The phase that the site shows by itself comes
// first, then the newest, until all kills are found. Returns nothing if there are not enough ranking points.
std::optional<std::vector<BestKill>> fetch_best_kills(const WclCharacterProfile& profile,
    const WclConnection& connection, const ShownRankings& shown, const Zone& zone) {
    std::vector<BestKill> kills;
    for (const auto& ranking : shown.answer.rankings) kills.push_back({ranking});
    if (zone.partitions.size() < 2) return kills;

    std::vector<std::optional<std::int64_t>> partitions{std::nullopt};
    for (const auto& partition : zone.partitions) partitions.push_back(partition.id.value_or(0));
    std::ranges::sort(partitions.begin() + 1, partitions.end(), std::greater());
    std::set<std::optional<std::uint32_t>> known;
    std::int64_t missing = kills_in(shown.answer);
    for (const auto& partition : partitions) {
        if (missing <= 0) break;
        if (partition && known.contains(std::uint32_t(*partition))) continue;
        const auto answer = fetch_rankings(
            profile, connection, {shown.question.ofHealing, shown.question.kind, partition}, true);
        if (!answer) return std::nullopt;
        known.insert(answer->partition);
        missing -= kills_in(*answer);
        for (const auto& ranking : answer->rankings) {
            const auto kill = std::ranges::find(
                kills, boss_of(ranking), [](const BestKill& known) { return boss_of(known.ranking); });
            if (kill == kills.end() || ranking.totalKills.value_or(0) == 0) continue;
            const auto percent = ranking.rankPercent.value_or(0);
            if (kill->partition && percent < kill->ranking.rankPercent.value_or(0)) continue;
            auto best = ranking;
            best.totalKills = kill->ranking.totalKills;
            best.fastestKill = kill->ranking.fastestKill;
            best.medianPercent = kill->ranking.medianPercent;
            *kill = {best, answer->partition};
        }
    }
    return kills;
}

// Returns false if there are not enough ranking points.
bool add_rankings(WclCharacterProfile& profile, const WclConnection& connection, const Zone& shown) {
    const auto chosen = choose_rankings(profile, connection, kinds_of(shown));
    if (!chosen) {
        profile.refusal = words_for_missing("rankings", connection.session);
        return false;
    }
    const auto& [question, zone, mayHaveHarder] = *chosen;
    const auto& kind = question.kind;
    profile.heals = question.ofHealing;
    if (zone.error)
        profile.refusal = "Warcraft Logs refuses to show the rankings of this raid: " + *zone.error;
    if (kills_in(zone) != 0) profile.difficulty = filled(kind.name);
    profile.bestAvg = zone.bestPerformanceAverage;
    profile.medianAvg = zone.medianPerformanceAverage;
    if (!zone.allStars.empty()) {
        profile.allStarsRank = zone.allStars.front().rank;
        profile.allStarsPercent = zone.allStars.front().rankPercent;
    }
    const std::string harder = mayHaveHarder ? "kills in harder raids and " : "";
    const auto kills = fetch_best_kills(profile, connection, *chosen, shown);
    if (!kills) {
        for (const auto& ranking : zone.rankings) profile.bosses.push_back(describe_boss(ranking));
        profile.gaps = words_for_missing(harder + "ranks by phase and cutoffs", connection.session);
        return true;
    }
    std::vector<WclBenchmarkRequest> requests;
    for (const auto& [ranking, partition] : *kills) {
        const auto& boss = profile.bosses.emplace_back(describe_boss(ranking));
        requests.push_back({{.className = profile.className,
                                .specName = boss.spec.value_or(""),
                                .ofHealing = profile.heals,
                                .encounterId = boss.encounterId,
                                .difficulty = kind.difficulty,
                                .size = kind.size,
                                .partition = partition},
            ranking.allStars.value_or(profile_answers::AllStars{}).total});
    }
    const auto pages = fetch_ranking_pages(connection, pages_with_targets(connection, requests));
    const auto targets = find_targets(connection, requests, pages);
    if (mayHaveHarder || !pages.isComplete)
        profile.gaps = words_for_missing(harder + "some cutoffs", connection.session);
    for (std::size_t i = 0; i != requests.size(); ++i) {
        const auto found = targets.find(requests[i].list);
        if (found == targets.end()) continue;
        auto& boss = profile.bosses[i];
        boss.target90Dps = found->second.target90Dps;
        boss.target95Dps = found->second.target95Dps;
        boss.target99Dps = found->second.target99Dps;
        set_next_tier(boss);
    }
    return true;
}

}  // namespace

WclCharacterProfile fetch_wcl_character_profile(AppStore& store, HttpClient& http, WclSession& session,
    const WowClient& client, const WantedCharacter& wanted) {
    const auto lookup = choose_lookup(store.read_config(), client, wanted);
    const auto& site = lookup.character.site;
    const auto connection = sign_in_to_wcl(store, http, session, client.flavor, site);
    const auto flavor = wcl_flavor(client.flavor, site);

    auto ranked =
        std::async(std::launch::async, [&] { return fetch_ranked_zones(connection, wcl_game(flavor)); });
    const auto character = fetch_character(store, connection, lookup);
    auto profile = describe_character(character, wcl_site_base(client.flavor, site));
    const auto zones = ranked.get(), raided = raided_zones(character);
    for (const auto& zone : zones)
        profile.availableZones.push_back({*zone.id, *zone.name, zone.encounters.size()});

    if (const auto zone = choose_zone(wanted.zoneId, zones, raided)) {
        profile.zoneId = *zone->id;
        profile.zoneName = zone->name.value_or("Raid");
        const bool isTold = profile.rankingsHidden || add_rankings(profile, connection, *zone);
        // It may be an older raid, which is only listed for those who were there.
        if (std::ranges::find(profile.availableZones, profile.zoneId, &WclZone::id) ==
            profile.availableZones.end())
            profile.availableZones.push_back({profile.zoneId, profile.zoneName, profile.bosses.size()});
        // Without points, the site does not tell either where the character raids.
        if (!isTold && !wanted.zoneId && !character.recentReports) {
            profile.zoneId = 0;
            profile.zoneName.clear();
        }
    } else {
        profile.refusal = "Warcraft Logs does not tell at the moment which raids it ranks. Try again later.";
    }

    const WclLinkedCharacter linked{.id = profile.id,
        .name = profile.name,
        .serverName = profile.serverName,
        .serverSlug = profile.serverSlug,
        .region = profile.region,
        .className = profile.className,
        .flavor = flavor};
    remember_logs(store, {linked});
    return profile;
}

}  // namespace tallowick
