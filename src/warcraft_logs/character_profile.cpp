#include "character_profile.h"

#include <algorithm>
#include <future>
#include <ranges>
#include <set>

#include "app_config.h"
#include "classes.h"
#include "failure.h"
#include "fill.h"
#include "profile_answers.h"
#include "region.h"
#include "remembered_logs.h"
#include "sort.h"
#include "spec_benchmarks.h"
#include "wcl_links.h"
#include "wcl_names.h"
#include "wcl_status.h"

namespace tallowick {
namespace {

using profile_answers::Character;
using profile_answers::Data;
using profile_answers::Zone;

constexpr std::size_t expansionsShown = 2, zonesShown = 16;
constexpr std::uint32_t usualZone = 3003;

constexpr std::string_view characterFields =
    "{ id name classID level hidden server { name slug region { slug compactName } } "
    "recentReports(limit: 10) { data { code title startTime endTime zone { id name } } } }";

struct Lookup {
    WclCharacterLink character;
    std::optional<std::uint64_t> linkedId;  // the character's number in its stored link, if it has one
};

Lookup choose_lookup(const AppConfig& config, const WowClient& client, const WantedCharacter& wanted) {
    const auto& [characterId, text, realm, region, zoneId] = wanted;
    const auto link = parse_wcl_character_link(text.value_or(""));
    if (link) return {*link, link->id ? std::nullopt : characterId};

    const auto name = filled(text);
    if (!name && characterId) return {{.id = characterId}, std::nullopt};
    if (!name) throw Failure("Select a character or paste your Warcraft Logs character/report URL.");
    const auto slug = wcl_slug(realm.value_or(""));
    const auto* known = find_linked(
        config.wclLinkedCharacters, client.flavor, *name, realm.value_or(""), filled(region).value_or(""));
    return {{.region = ascii_lower(filled(region).value_or(region_of(config, client))),
                .server = slug.empty() ? "pvp" : slug,
                .name = *name},
        known && !characterId ? known->id : characterId};
}

std::optional<Character> ask_for_character(const WclConnection& connection, const WclCharacterLink& whom) {
    const auto ask = [&](std::string_view parameters, std::string_view by, const JsonValue::Object& values) {
        const auto question =
            fill("query({}) { characterData { character({}) {} } }", parameters, by, characterFields);
        const auto data = read_loosely<Data>(wcl_graphql_request(connection, question, values)).characterData;
        return data && data->character ? std::optional<Character>(*data->character) : std::nullopt;
    };
    if (whom.id) return ask("$id: Int!", "id: $id", {{"id", {*whom.id}}});
    return ask("$name: String!, $server: String!, $region: String!",
        "name: $name, serverSlug: $server, serverRegion: $region",
        {{"name", {whom.name}}, {"server", {whom.server}}, {"region", {whom.region}}});
}

std::string words_for_nobody(Flavor flavor) {
    if (flavor != Flavor::forever)
        return "Character not found on Warcraft Logs. Check character name, realm, and region—or paste a "
               "WCL report URL you appeared in.";
    const auto site = wcl_site_base(flavor);
    return fill(
        "WoW Forever characters must be linked once via a Raid Report URL or your WCL Character URL "
        "(e.g. {}/character/id/...). Paste any report you appeared in under 'Report Coach' and Tallowick "
        "will link your character automatically!",
        site.substr(site.find("//") + 2));
}

// Old links may have the wrong game. On that game's site, the number belongs to another character.
Character fetch_character(
    AppStore& store, const WclConnection& connection, const Lookup& lookup, Flavor flavor) {
    const auto& [character, linkedId] = lookup;
    if (linkedId) {
        const auto linked = ask_for_character(connection, {.id = linkedId});
        if (linked && is_same_character(linked->name.value_or(""), character.name)) return *linked;
        forget_character(store, *linkedId, flavor);
    }
    const auto found = ask_for_character(connection, character);
    if (!found) throw Failure(words_for_nobody(flavor));
    return *found;
}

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

// Zones that have rankings. The entry for a whole raid is not a zone.
std::vector<WclZone> rankable_zones(const std::vector<Zone>& zones) {
    std::vector<WclZone> rankable;
    for (const auto& zone : zones) {
        const std::string name(trim(zone.name.value_or("")));
        if (zone.id.value_or(0) != 0 && !zone.encounters.empty() && !contains(name, "Complete Raid"))
            rankable.push_back({*zone.id, name, zone.encounters.size()});
    }
    return rankable;
}

// Raids come before single bosses, the newest first. Some zones have the same name.
std::vector<WclZone> forever_zones(const WclConnection& connection) {
    const auto json = wcl_graphql_details(
        connection, "query { worldData { expansion(id: 3001) { zones { id name encounters { id } } } } }");
    const auto world = read_loosely<Data>(json).worldData;
    auto zones = rankable_zones(world && world->expansion ? world->expansion->zones : Entries<Zone>());
    std::erase_if(zones, [](const WclZone& zone) { return equal_ignoring_case(zone.name, "Dungeons"); });
    std::ranges::stable_sort(zones, {}, &WclZone::id);
    std::set<std::string> taken;
    for (auto& zone : zones) {
        if (!taken.insert(lower(zone.name)).second) zone.name = fill("{} (#{})", zone.name, zone.id);
    }
    sort_by(zones, [](const WclZone& zone) { return std::pair(zone.encounterCount < 2, ~zone.id); });
    return zones;
}

std::vector<WclZone> newest_zones(const WclConnection& connection) {
    const auto json = wcl_graphql_details(
        connection, "query { worldData { expansions { id zones { id name encounters { id } } } } }");
    const auto world = read_loosely<Data>(json).worldData;
    if (!world) return {};
    std::vector<WclZone> zones;
    for (const auto& expansion : world->expansions | std::views::take(expansionsShown)) {
        for (auto& zone : rankable_zones(expansion.zones)) {
            if (!contains(zone.name, "Dungeons")) zones.push_back(std::move(zone));
        }
    }
    if (zones.size() > zonesShown) zones.resize(zonesShown);
    return zones;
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
        const auto zone = report.zone.value_or(profile_answers::Named{});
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

// The zone in which the character raided last, if it has rankings.
std::uint32_t choose_zone(const WclCharacterProfile& profile) {
    std::uint32_t raided = 0;
    for (const auto& report : profile.recentReports) {
        if (report.zoneId == 0 || equal_ignoring_case(report.zoneName, "Dungeons")) continue;
        if (raided == 0) raided = report.zoneId;
        if (std::ranges::find(profile.availableZones, report.zoneId, &WclZone::id) !=
            profile.availableZones.end())
            return report.zoneId;
    }
    if (raided != 0) return raided;
    return profile.availableZones.empty() ? usualZone : profile.availableZones.front().id;
}

std::string zone_name(const WclCharacterProfile& profile) {
    for (const auto& zone : profile.availableZones) {
        if (zone.id == profile.zoneId) return zone.name;
    }
    for (const auto& report : profile.recentReports) {
        if (report.zoneId == profile.zoneId) return report.zoneName;
    }
    return fill("Zone #{}", profile.zoneId);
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

profile_answers::ZoneRankings fetch_zone_rankings(
    const WclCharacterProfile& profile, const WclConnection& connection, std::string_view metric) {
    const auto json = wcl_graphql_request(connection,
        fill("query($id: Int!, $zid: Int!) { characterData { character(id: $id) { "
             "zoneRankings(zoneID: $zid, metric: {}) } } }",
            metric),
        {{"id", {profile.id}}, {"zid", {std::uint64_t(profile.zoneId)}}});
    const auto data = read_loosely<Data>(json).characterData;
    const auto character = data ? data->character : std::nullopt;
    return character ? character->zoneRankings.value_or(profile_answers::ZoneRankings{})
                     : profile_answers::ZoneRankings{};
}

void add_rankings(WclCharacterProfile& profile, const WclConnection& connection, Game game) {
    auto zone = fetch_zone_rankings(profile, connection, "dps");
    profile.heals =
        !zone.allStars.empty() && is_healer(game, profile.className, zone.allStars.front().spec.value_or(""));
    if (profile.heals) zone = fetch_zone_rankings(profile, connection, "hps");
    profile.bestAvg = zone.bestPerformanceAverage;
    profile.medianAvg = zone.medianPerformanceAverage;
    if (!zone.allStars.empty()) {
        profile.allStarsRank = zone.allStars.front().rank;
        profile.allStarsPercent = zone.allStars.front().rankPercent;
    }
    const auto list_of = [&](const WclBossRanking& boss) {
        return RankingList{.className = profile.className,
            .specName = boss.spec.value_or(""),
            .ofHealing = profile.heals,
            .encounterId = boss.encounterId,
            .difficulty = zone.difficulty};
    };
    std::vector<WclBenchmarkRequest> requests;
    for (const auto& ranking : zone.rankings) {
        const auto& boss = profile.bosses.emplace_back(describe_boss(ranking));
        if (!boss.spec || boss.encounterId == 0 || profile.className == "Unknown") continue;
        requests.push_back({list_of(boss), ranking.allStars.value_or(profile_answers::AllStars{}).total});
    }
    const auto targets = fetch_wcl_benchmarks(connection, requests);
    for (auto& boss : profile.bosses) {
        const auto found = targets.find(list_of(boss));
        if (found == targets.end()) continue;
        boss.target90Dps = found->second.target90Dps;
        boss.target95Dps = found->second.target95Dps;
        boss.target99Dps = found->second.target99Dps;
        set_next_tier(boss);
    }
}

}  // namespace

WclCharacterProfile fetch_wcl_character_profile(AppStore& store, HttpClient& http, WclSession& session,
    const WowClient& client, const WantedCharacter& wanted) {
    const auto credentials = sign_in_to_wcl(store, http, session);
    const auto lookup = choose_lookup(store.read_config(), client, wanted);
    const auto& site = lookup.character.site;
    const auto flavor = wcl_flavor(client.flavor, site);
    const WclConnection connection{http, session, credentials, wcl_api_endpoint(client.flavor, site)};

    auto zones = std::async(std::launch::async,
        [&] { return flavor == Flavor::forever ? forever_zones(connection) : newest_zones(connection); });
    auto profile = describe_character(
        fetch_character(store, connection, lookup, flavor), wcl_site_base(client.flavor, site));
    profile.availableZones = zones.get();
    profile.zoneId = wanted.zoneId ? *wanted.zoneId : choose_zone(profile);
    profile.zoneName = zone_name(profile);
    add_rankings(profile, connection, wcl_game(flavor));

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
