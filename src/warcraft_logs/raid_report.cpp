/*
 * Turns two answers of Warcraft Logs, a report and its rankings, into one `RaidReport`. The
 * rankings are first flattened into rows, one for each character, fight and metric, and the ranks,
 * healers, own characters, raiders and specializations are all taken from these rows. Rows and
 * players find each other by a key made from the name, with the realm if several characters share
 * that name, so the shared names must be known before anything else is read. `choose_player` and
 * `pulls_of` then work on the finished report, and the lifetime functions tell how long a raw
 * answer may be reused.
 */
#include "raid_report.h"

#include <algorithm>
#include <functional>

#include "clock.h"
#include "failure.h"
#include "fill.h"
#include "letters.h"
#include "report_answers.h"
#include "sort.h"
#include "wcl_api.h"
#include "wcl_names.h"

namespace tallowick {
namespace {

using report_answers::RankedFight;

// A pull below the first limit is a stub. One from the second limit on can prove that the report
// has real pulls. A pull of 12 seconds is neither: it stays, but does not cause others to be
// dropped.
constexpr double stubMilliseconds = 10000, pullMilliseconds = 15000;

// One character in the rankings of one fight.
struct RankedRow {
    std::uint32_t fightId;
    // From `character_key` and `told_name`, the same as in `RaidReport::rankings`.
    std::string key;
    bool isHealer;
    bool isByOwnOutput;  // healers by healing, others by damage
    report_answers::RankedCharacter character;
};

// Names that characters of several realms have. These are the report's players and the characters that the
// player of this computer has in the game.
std::set<std::string> shared_names(const report_answers::MasterData& masterData, Game game,
    const std::vector<WtfCharacter>& localCharacters) {
    std::map<std::string, std::string> realms;
    std::set<std::string> shared;
    for (const auto& actor : masterData.actors) {
        if (!actor.name || !actor.server) continue;
        // `emplace` keeps the first realm seen for a name, so a later player of that name from
        // another realm is noticed below.
        const auto known = realms.emplace(character_key(*actor.name), *actor.server).first;
        // A local character with this name counts as a second one only if its realm cannot be the
        // realm in the report.
        const bool isNamesake = std::ranges::any_of(localCharacters, [&](const WtfCharacter& own) {
            return own.hasFolder() && is_same_character(own.name, *actor.name) &&
                   !may_be_same_realm(game, own.realm, *actor.server);
        });
        if (isNamesake || known->second != *actor.server) shared.insert(known->first);
    }
    return shared;
}

// If two players have the same name, the realm is added, as in the game.
std::string told_name(
    const std::string& name, const std::string& realm, const std::set<std::string>& shared) {
    return shared.contains(character_key(name)) ? name + "-" + realm : name;
}

// Moves the characters out of the rankings. The fights stay there with their ids and partitions,
// which `partition_of` reads later.
void add_ranked_rows(std::vector<RankedRow>& rows, Perhaps<report_answers::List<RankedFight>>& rankings,
    bool areOfHealing, const std::set<std::string>& shared) {
    if (!rankings) return;
    for (auto& fight : rankings->data) {
        if (!fight.roles) continue;
        for (auto& [name, role] : *fight.roles) {
            if (!role) continue;
            const bool isHealer = name == "healers";
            for (auto& character : role->characters) {
                if (!character.name) continue;
                const auto& server = character.server.value_or(report_answers::Server());
                // The key needs the character's name and realm, so it is made before the character
                // is moved into the row.
                auto key = character_key(told_name(*character.name, server.name.value_or(""), shared));
                rows.push_back({fight.fightID.value_or(0),
                    std::move(key),
                    isHealer,
                    isHealer == areOfHealing,
                    std::move(character)});
            }
        }
    }
}

// What all fights together tell about each name.
std::map<std::string, WclReportPlayer> ranked_players(const std::vector<RankedRow>& rows) {
    // A character has rows for several fights and for both metrics. For each field the first known
    // value stays, and later rows only fill gaps. An id of 0 counts as unknown.
    std::map<std::string, WclReportPlayer> players;
    for (const auto& [fightId, key, isHealer, isByOwnOutput, character] : rows) {
        auto& player = players[key];
        if (!player.wclCharacterId && character.id.value_or(0) != 0) player.wclCharacterId = character.id;
        if (!player.spec) player.spec = character.spec;
        if (!player.server && character.server) player.server = character.server->name;
    }
    return players;
}

std::vector<WclLinkedCharacter> own_characters(
    const std::vector<RankedRow>& rows, Flavor flavor, const std::vector<WtfCharacter>& localCharacters) {
    const auto is_own = [&](const std::string& name, const std::string& server) {
        return std::ranges::any_of(localCharacters, [&](const WtfCharacter& local) {
            return is_same_character(local.name, name) &&
                   may_be_same_realm(wcl_game(flavor), local.realm, server);
        });
    };
    std::vector<WclLinkedCharacter> own;
    for (const auto& [fightId, key, isHealer, isByOwnOutput, character] : rows) {
        const auto id = character.id.value_or(0);
        // A link needs an id and a realm. The name is there, because `add_ranked_rows` skips
        // characters without one.
        if (id == 0 || !character.server || !character.server->name) continue;
        if (!is_own(*character.name, *character.server->name)) continue;
        // The same character comes back in each ranked fight and in both metrics, but is listed
        // once.
        if (std::ranges::find(own, id, &WclLinkedCharacter::id) != own.end()) continue;
        const auto& [server, region] = *character.server;
        own.push_back({.id = id,
            .name = *character.name,
            .serverName = *server,
            .serverSlug = wcl_slug(*server),
            .region = region.value_or("US"),
            .className = character.class_.value_or("Unknown"),
            .flavor = flavor});
    }
    return own;
}

// Pulls that were stopped after a few seconds are left out, unless there are no others or the player wants to
// see this one.
void drop_stubs(std::vector<BossPull>& pulls, std::optional<std::uint32_t> wanted) {
    // A pull without a list of players is not real by this rule, however long it was.
    const auto is_real = [](const BossPull& pull) {
        return pull.milliseconds() >= pullMilliseconds && pull.friendlyPlayers.size() >= 4;
    };
    // Without a real pull to show instead, even the shortest ones stay.
    if (pulls.size() < 2 || std::ranges::none_of(pulls, is_real)) return;
    // If no pull is wanted, `wanted` is empty and differs from every id, so nothing is exempt.
    std::erase_if(pulls, [&](const BossPull& pull) {
        return pull.id != wanted &&
               (pull.milliseconds() < stubMilliseconds || pull.friendlyPlayers.size() <= 2);
    });
}

// Only a difficulty with several sizes has a ranking for each.
bool has_ranked_size(const report_answers::Report& answer, const report_answers::Fight& fight) {
    // With the sizes 10 and 25, a fight keeps its size. With one size or none, the size is left
    // out of the ranking list.
    return answer.zone && std::ranges::any_of(answer.zone->difficulties, [&](const auto& difficulty) {
        return difficulty.id.value_or(0) == fight.difficulty.value_or(0) && difficulty.sizes.size() > 1;
    });
}

// Only kills are ranked. The wipes of a night belong to the same phase.
std::optional<std::uint32_t> partition_of(
    const report_answers::Report& answer, const report_answers::Rankings& rankings, std::uint32_t fight) {
    std::optional<std::uint32_t> partition;
    // With fewer than two partitions there is nothing to tell apart.
    if (!answer.zone || answer.zone->partitions.size() < 2) return partition;
    for (const auto* list : {&rankings.dps, &rankings.hps}) {
        if (!*list) continue;
        for (const auto& ranked : (*list)->data) {
            // The first partition found serves as a fallback, and only the fight itself can
            // replace it. If fight 3 is ranked in partition 1 and fight 7 in partition 2, fight 7
            // gets 2 and an unranked wipe gets 1.
            if (ranked.partition && (!partition || ranked.fightID == fight)) partition = ranked.partition;
        }
    }
    return partition;
}

// Classic raids also have an entry for the whole night. It contains all other fights.
std::vector<BossPull> boss_pulls(report_answers::Report& answer, const report_answers::Rankings& rankings,
    std::optional<std::uint32_t> wanted) {
    std::vector<BossPull> pulls;
    for (auto& fight : answer.fights) {
        // Fights without an encounter are not boss pulls. After this check the encounter's id can
        // be read directly.
        if (fight.encounterID.value_or(0) == 0 || fight.completeRaid.value_or(false)) continue;
        // The list of players is moved out of the answer, so from here on only the pull has it.
        pulls.push_back({.id = fight.id.value_or(0),
            .encounterId = *fight.encounterID,
            .difficulty = fight.difficulty,
            .size = has_ranked_size(answer, fight) ? fight.size : std::nullopt,
            .partition = partition_of(answer, rankings, fight.id.value_or(0)),
            .name = fight.name.value_or("Boss"),
            .kill = fight.kill.value_or(false),
            .bossPercentage = fight.bossPercentage,
            .start = fight.startTime.value_or(0),
            .end = fight.endTime.value_or(0),
            .friendlyPlayers = std::move(fight.friendlyPlayers)});
    }
    drop_stubs(pulls, wanted);
    return pulls;
}

// True once an hour has passed since the end. A missing end counts as 0, which is long ago.
bool ended_long_ago(std::optional<std::uint64_t> endTime) {
    constexpr std::uint64_t hourMs = 60 * 60 * 1000;
    // The hour is added to the end and not taken from the current time, so the unsigned numbers
    // cannot fall below 0. The clock gives seconds, the report milliseconds.
    return endTime.value_or(0) + hourMs < unix_time_secs() * 1000;
}

// In which kind of raid each character killed a boss. The hardest and largest one counts.
WclRaiders find_raiders(const std::vector<RankedRow>& rows, const std::vector<BossPull>& pulls) {
    WclRaiders raiders;
    for (const auto& row : rows) {
        // Rows of fights that are not among the pulls, such as dropped stubs, do not count.
        const auto pull = std::ranges::find(pulls, row.fightId, &BossPull::id);
        if (pull == pulls.end() || row.character.id.value_or(0) == 0) continue;
        auto& raider = raiders[*row.character.id];
        // Difficulty is compared first, then size: difficulty 4 with 10 players beats difficulty 3
        // with 25. An empty value is below any number. With equal pairs the later row wins.
        if (std::pair(raider.difficulty, raider.size) <= std::pair(pull->difficulty, pull->size))
            raider = {pull->difficulty, pull->size, row.isHealer};
    }
    return raiders;
}

// Each site has the reports of all games.
std::optional<Flavor> flavor_of(const report_answers::Report& answer) {
    // The expansion of the zone tells the game. Without a zone or a known expansion the result is
    // empty, and the caller's flavor is used.
    const auto expansion = answer.zone ? answer.zone->expansion : std::nullopt;
    return expansion && expansion->id ? flavor_of_wcl_expansion(*expansion->id) : std::nullopt;
}

std::vector<WclReportPlayer> list_players(const report_answers::MasterData& masterData,
    const std::set<std::uint32_t>& friendly, const std::vector<RankedRow>& rows,
    const std::set<std::string>& shared) {
    const auto ranked = ranked_players(rows);
    std::vector<WclReportPlayer> players;
    for (const auto& actor : masterData.actors) {
        const auto id = actor.id.value_or(0);
        const auto name = filled(actor.name).value_or("");
        const auto className = actor.subType.value_or("Unknown");
        const bool isPlayer = className != "NPC" && className != "Pet" && className != "Unknown";
        // An empty `friendly` means that the pulls do not tell who was there, so nobody is left
        // out for that reason.
        if (id == 0 || name.empty() || !isPlayer || (!friendly.empty() && !friendly.contains(id))) continue;
        const auto told = told_name(name, actor.server.value_or(""), shared);
        // The name must go through `told_name` with the same `shared` as the rows did, or a player
        // with a shared name would not find their ranking.
        const auto known = ranked.find(character_key(told));
        // Starts with what the rankings know, such as the character's id and specialization. A
        // player without a ranked kill starts empty. The id, name and class then come from the
        // report.
        auto player = known == ranked.end() ? WclReportPlayer() : known->second;
        player.id = id;
        player.name = told;
        player.className = className;
        // The realm from the report goes before the one from the rankings.
        if (actor.server) player.server = actor.server;
        players.push_back(std::move(player));
    }
    sort_by(players, [](const WclReportPlayer& player) { return folded(player.name); });
    return players;
}

}  // namespace

const std::string_view reportQuery = R"(
    query($code: String!) {
      reportData {
        report(code: $code) {
          title
          startTime
          endTime
          zone { id name expansion { id } difficulties { id sizes } partitions { id } }
          masterData {
            actors(type: "Player") { id name subType server }
            npcs: actors(type: "NPC") { id gameID name subType }
            abilities { gameID name type }
          }
          fights {
            id
            encounterID
            name
            difficulty
            size
            completeRaid
            kill
            startTime
            endTime
            bossPercentage
            fightPercentage
            friendlyPlayers
          }
        }
      }
    }
    )";

// By itself, the site ranks everybody by damage, also healers.
const std::string_view rankingsQuery = R"(
    query($code: String!) {
      reportData {
        report(code: $code) { endTime dps: rankings(playerMetric: dps) hps: rankings(playerMetric: hps) }
      }
    }
    )";

// An id that the report does not name is still shown, as "Ability #123".
std::string RaidReport::ability_name(std::uint32_t id) const {
    const auto found = abilityNames.find(id);
    return found == abilityNames.end() ? fill("Ability #{}", id) : found->second;
}

// `player` must be the name as in `RaidReport::players`, with the realm if the name is shared.
// Without a ranking, as for a wipe, the result is empty.
FightRanking RaidReport::ranking_of(const BossPull& pull, const std::string& player) const {
    const auto found = rankings.find({pull.id, character_key(player)});
    return found == rankings.end() ? FightRanking() : found->second;
}

// While a raid is going on, its report changes every minute.
std::uint64_t lifetime_of_report(const WclAnswer& answer) {
    // An answer with an error or without a report is not kept, and neither is one whose raid may
    // still go on.
    const auto report = report_answers::read_reports<report_answers::Report>(answer.data)["report"];
    return report && answer.error.empty() && ended_long_ago(report->endTime) ? halfAnHour : 0;
}

// Rankings cost many points, so they may be a few minutes old. If a log is sent long after the raid, the site
// still needs some minutes to rank the kills.
std::uint64_t lifetime_of_rankings(const WclAnswer& answer) {
    constexpr std::uint64_t minute = 60;
    const auto rankings = report_answers::read_reports<report_answers::Rankings>(answer.data)["report"];
    if (!rankings || !answer.error.empty()) return 0;
    // No damage rankings yet: they may appear soon, so ask again after a minute.
    if (!rankings->dps || rankings->dps->data.empty()) return minute;
    // After that, new kills can still come in until the report has been over for an hour.
    return ended_long_ago(rankings->endTime) ? halfAnHour : 5 * minute;
}

// The steps depend on each other: shared names, then rows, then pulls, then the raiders and
// players that need these pulls.
RaidReport read_raid_report(const WclAnswer& given, std::string_view rankingsJson, Flavor flavor,
    const std::vector<WtfCharacter>& localCharacters, std::optional<std::uint32_t> wantedPull) {
    auto answer = report_answers::read_reports<report_answers::Report>(given.data)["report"];
    // An error matters only if there is no report. An answer that has both is still read.
    if (!answer && !given.error.empty()) throw Failure(given.error);
    if (!answer)
        throw Failure(
            "Report not found on Warcraft Logs (check the report code or whether it is marked private).");
    // Without rankings the report still works, but has no ranks, healers or own characters.
    auto rankings = report_answers::read_reports<report_answers::Rankings>(rankingsJson)["report"].value_or(
        report_answers::Rankings());
    const auto masterData = answer->masterData.value_or(report_answers::MasterData());

    RaidReport report;
    report.flavor = flavor_of(*answer).value_or(flavor);
    const auto shared = shared_names(masterData, wcl_game(report.flavor), localCharacters);
    std::vector<RankedRow> rows;
    add_ranked_rows(rows, rankings.dps, false, shared);
    add_ranked_rows(rows, rankings.hps, true, shared);
    report.title = answer->title.value_or("Raid Report");
    report.zoneName = answer->zone.value_or(report_answers::Zone()).name.value_or("Raid");
    report.startTime = answer->startTime.value_or(0);
    report.isOver = ended_long_ago(answer->endTime);
    for (const auto& [id, name] : masterData.abilities) {
        if (id && name) report.abilityNames[*id] = *name;
    }
    for (const auto& [fightId, key, isHealer, isByOwnOutput, character] : rows) {
        if (isByOwnOutput) {
            // A healer's healing and a damage dealer's damage give the rank, and replace whatever
            // is there.
            report.rankings[{fightId, key}] = {character.rankPercent, character.spec, character.totalParses};
        } else {
            // The other metric gives only the specialization, and `insert` leaves an existing
            // entry alone. A healer's row in the damage list first makes an entry without a rank,
            // which the row in the healing list then replaces. So a healer is never shown with a
            // rank by damage.
            report.rankings.insert({{fightId, key}, {.spec = character.spec}});
        }
        // `pulls_of` looks up class and specialization here to choose between healing and damage.
        if (isHealer) report.healers.emplace(character.class_.value_or(""), character.spec.value_or(""));
    }
    report.ownCharacters = own_characters(rows, report.flavor, localCharacters);
    report.pulls = boss_pulls(*answer, rankings, wantedPull);
    report.zoneId = answer->zone.value_or(report_answers::Zone()).id.value_or(0);
    report.raiders = find_raiders(rows, report.pulls);
    if (report.pulls.empty())
        throw Failure("This report doesn't contain any boss pulls (only trash or short stub fights).");
    // Only pulls that are left count, so somebody who was there just for trash or a dropped stub
    // is not listed as a player.
    for (const auto& pull : report.pulls)
        report.friendlyIds.insert(pull.friendlyPlayers.begin(), pull.friendlyPlayers.end());
    report.players = list_players(masterData, report.friendlyIds, rows, shared);
    if (report.players.empty())
        throw Failure("No friendly players were found in the boss pulls of this report.");
    return report;
}

// The rules are tried in order, and the first one that fits any player decides. `players` must not
// be empty; `read_raid_report` throws before it returns such a list.
WclReportPlayer choose_player(const std::vector<WclReportPlayer>& players, std::string_view wanted,
    const std::vector<WtfCharacter>& localCharacters) {
    const auto name = character_key(wanted);
    const auto is_called = [](const WtfCharacter& own, std::string_view told) {
        // The name in a report has the realm only if it is shared, so both forms are tried.
        return is_same_character(own.name, told) || is_same_character(own.name + "-" + own.realm, told);
    };
    std::vector<std::function<bool(const WclReportPlayer&)>> rules = {
        [&](const auto& player) { return character_key(player.name) == name; }};
    // The first round adds own characters that have the wanted name, the second all own
    // characters. So any own character in the report goes before a part of a name.
    for (const bool isWanted : {true, false}) {
        for (const auto& own : localCharacters) {
            if (!isWanted || is_called(own, wanted))
                rules.push_back([&](const auto& player) { return is_called(own, player.name); });
        }
    }
    // Every name contains the empty text, so without a wanted name this rule must not apply.
    rules.push_back(
        [&](const auto& player) { return !name.empty() && contains(character_key(player.name), name); });
    // Somebody with a known specialization has been ranked, so there is more to show than for the
    // others.
    rules.push_back([](const auto& player) { return player.spec.has_value(); });
    for (const auto& rule : rules) {
        const auto found = std::ranges::find_if(players, rule);
        if (found != players.end()) return *found;
    }
    return players.front();
}

std::vector<BossPull> pulls_of(const WclReportPlayer& player, const RaidReport& report) {
    std::vector<BossPull> own;
    std::ranges::copy_if(report.pulls, std::back_inserter(own), [&](const BossPull& pull) {
        return pull.friendlyPlayers.empty() ||
               std::ranges::find(pull.friendlyPlayers, player.id) != pull.friendlyPlayers.end();
    });
    // If the player is in none of the pulls, all are shown.
    if (own.empty()) own = report.pulls;
    if (player.className == "Unknown") return own;
    for (auto& pull : own) {
        // The specialization in this very fight goes first, as players change it between pulls.
        // Wipes have no ranking and use the one known from the whole report.
        const auto ranked = report.ranking_of(pull, player.name).spec;
        const auto& spec = ranked ? ranked : player.spec;
        if (!spec) continue;
        const bool isHealer = report.healers.contains({player.className, *spec});
        // From here on the pull counts as ranked, and `isHealing` follows the list instead of
        // `heals`.
        pull.list = {
            player.className, *spec, isHealer, pull.encounterId, pull.difficulty, pull.size, pull.partition};
    }
    return own;
}

}  // namespace tallowick
