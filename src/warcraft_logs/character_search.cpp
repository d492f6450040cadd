/*
 * Turns what the player typed or selected into one character of the service. choose_lookup only
 * decides, without asking the service, whether a link, a remembered number or a name with a realm
 * leads to the character. fetch_character then tries the remembered number, and falls back on the
 * link's number or a search by name. A search by name yields little more than a number, so the
 * full character is fetched by number in each case. A remembered number that turns out not to fit
 * is removed from the store on the way.
 */
#include "character_search.h"

#include <set>

#include "app_config.h"
#include "failure.h"
#include "fill.h"
#include "region.h"
#include "remembered_logs.h"
#include "wcl_names.h"

namespace tallowick {
namespace {

using profile_answers::Character;

// The zones of the reports matter beyond the list of reports: the profile picks a raid from them
// if the player wants none, and needs their partitions to ask for the ranks of each phase.
constexpr std::string_view characterFields =
    "{ id name classID level hidden server { name slug region { slug compactName } } "
    "recentReports(limit: 10) { data { code title startTime endTime "
    "zone { id name difficulties { id name sizes } partitions { id } } } } }";

struct Found {
    std::vector<Character> characters;  // each once
    std::string error;                  // if the service refused a part of the query
};

// Several fields of one query can lead to the same character, for example by two spellings of its
// name. If c0 and c1 both have the number 7, only the first is kept, so that fetch_character does
// not take them for two characters. Fields without an answer are skipped.
std::vector<Character> read_found(std::string_view json) {
    std::vector<Character> found;
    std::set<std::uint64_t> numbers;
    for (const auto& [name, character] : profile_answers::read_characters<Character>(json)) {
        if (character && numbers.insert(character->id.value_or(0)).second) found.push_back(*character);
    }
    return found;
}

Found ask(const WclConnection& connection, const std::string& parameters,
    const std::vector<std::string>& fields, const JsonValue::Object& values) {
    const auto answer = ask_wcl(connection,
        fill("query({}) { characterData { {} } }", parameters, join(fields, " ")),
        values,
        [](const WclAnswer& answer) {
            // An answer that names nobody or lacks the rankings gets 0 here, and any other gets
            // half an hour.
            return answer.lacksRankings || read_found(answer.data).empty() ? 0 : halfAnHour;
        });
    return {read_found(answer.data), answer.error};
}

std::vector<Character> ask_by_number(const WclConnection& connection, std::uint64_t id) {
    const auto [characters, error] =
        ask(connection, "$id: Int!", {fill("character(id: $id) {}", characterFields)}, {{"id", {id}}});
    // An error beside a character that was found is ignored. Without an error, the empty list goes
    // back to the caller, who decides what a missing character means.
    if (characters.empty() && !error.empty()) throw Failure(error);
    return characters;
}

// Characters of WoW Forever have two names. The site's pages write a blank between them, and the game a
// hyphen.
std::vector<std::string> spellings_of(const std::string& name, Game game) {
    if (game != Game::forever) return {name};
    // "Ana-Bel" is asked for as "Ana Bel" and as "Ana-Bel". A name with neither sign gives the
    // same spelling twice, which does no harm because read_found drops the repetition.
    return {replace_all(name, "-", " "), replace_all(name, " ", "-")};
}

// Only asks who it is, because the character's reports cost ranking points. If the realm can be several
// servers, most do not exist. Perhaps that is an error, but it tells the player nothing.
Found ask_by_name(const WclConnection& connection, const WclCharacterLink& whom) {
    const auto game = wcl_game(connection.flavor, connection.site);
    std::string parameters = "$region: String!";
    std::vector<std::string> fields;
    JsonValue::Object values{{"region", {whom.region}}};
    for (const auto& server : wcl_servers(game, whom.server)) {
        for (const auto& name : spellings_of(whom.name, game)) {
            // Numbers each pair of server and spelling, so two servers with two spellings give c0
            // to c3. GraphQL needs these aliases to ask for the same field several times with
            // different arguments. Names and servers travel as variables and not in the text of
            // the query.
            const auto number = fields.size();
            parameters += fill(", $name{number}: String!, $server{number}: String!", number);
            values[fill("name{}", number)] = {name};
            values[fill("server{}", number)] = {server};
            fields.push_back(
                fill("c{number}: character(name: $name{number}, serverSlug: $server{number}, "
                     "serverRegion: $region) { id server { name } }",
                    number));
        }
    }
    // Without a server there is no field to ask for, and GraphQL allows no empty selection, so
    // nothing is sent and nobody is found.
    auto found = fields.empty() ? Found() : ask(connection, parameters, fields, values);
    if (fields.size() > 1) found.error.clear();
    return found;
}

// The game writes players of other realms as "Isolde-TwistingNether". In WoW Forever, the hyphen is between
// their two names.
std::pair<std::string, std::string> split_realm(
    Game game, const std::string& name, const std::string& realm) {
    // Only the first hyphen divides, so "Isolde-Azjol-Nerub" gives "Isolde" and "Azjol-Nerub". A
    // realm in the name takes precedence over the one entered separately.
    const auto hyphen = name.find('-');
    if (game == Game::forever || hyphen == name.npos) return {name, realm};
    return {std::string(trim(name.substr(0, hyphen))), name.substr(hyphen + 1)};
}

std::string words_for_nobody(Game game, std::string_view region) {
    // The codes are compared in lower case, which choose_lookup provides for names that were
    // typed.
    if (game == Game::retail && (region == "kr" || region == "tw"))
        return "Character not found on Warcraft Logs. It has English names for the realms of Korea and "
               "Taiwan, so paste the link to the character's page there.";
    if (game == Game::forever)
        return "Character not found on Warcraft Logs. Check both names, the realm (PvE, PvP, RP or RPPvP), "
               "and region—or paste a WCL report URL you appeared in.";
    return "Character not found on Warcraft Logs. Check character name, realm, and region—or paste a "
           "WCL report URL you appeared in.";
}

// Needs the server's name, which is why ask_by_name requests it along with the number.
std::string words_for_several(const std::vector<Character>& found) {
    std::vector<std::string> servers;
    for (const auto& character : found)
        servers.push_back(character.server.value_or(profile_answers::Server{}).name.value_or("Unknown"));
    return fill(
        "Several realms have a character of this name: {}. Enter the realm, too.", join(servers, ", "));
}

}  // namespace

CharacterLookup choose_lookup(
    const AppConfig& config, const WowClient& client, const WantedCharacter& wanted) {
    const auto& [characterId, text, realm, region, zoneId] = wanted;
    const auto link = parse_wcl_character_link(text.value_or(""));
    // A link with its own number needs no other. One without a number keeps the selected
    // character's number as a shortcut, which fetch_character checks against the link's name.
    if (link) return {*link, link->id ? std::nullopt : characterId};

    const auto typed = filled(text);
    // The number goes into the character itself and not into linkedId, because there is no name to
    // check it against.
    if (!typed && characterId) return {{.id = characterId}, std::nullopt};
    if (!typed) throw Failure("Select a character or paste your Warcraft Logs character/report URL.");
    const auto [name, server] = split_realm(wcl_game(client.flavor), *typed, realm.value_or(""));
    const auto* known =
        find_linked(config.wclLinkedCharacters, client.flavor, name, server, filled(region).value_or(""));
    // A number that the caller selected comes before one found among the remembered characters.
    // The default region is used only for the question to the service; find_linked gets the region
    // as entered, or an empty one.
    return {{.region = ascii_lower(filled(region).value_or(region_of(config, client))),
                .server = server,
                .name = name},
        known && !characterId ? known->id : characterId};
}

// Old links may have the wrong game. On that game's site, the number belongs to another character.
Character fetch_character(AppStore& store, const WclConnection& connection, const CharacterLookup& lookup) {
    const auto& [character, linkedId] = lookup;
    if (linkedId) {
        const auto linked = ask_by_number(connection, *linkedId);
        if (!linked.empty() && is_same_character(linked.front().name.value_or(""), character.name))
            return linked.front();
        // Reached if the number leads to nobody or to another name. If ask_by_number throws, the
        // character stays remembered, so an error of the service does not erase it.
        forget_character(store, *linkedId, wcl_flavor(connection.flavor, connection.site));
    }
    const auto named = character.id ? Found() : ask_by_name(connection, character);
    // Characters on different servers are never chosen between here; the player has to name the
    // realm.
    if (named.characters.size() > 1) throw Failure(words_for_several(named.characters));
    const auto id = named.characters.empty() ? character.id : named.characters.front().id;
    const auto found = id ? ask_by_number(connection, *id) : std::vector<Character>();
    if (found.empty())
        throw Failure(words_for_nobody(wcl_game(connection.flavor, connection.site), character.region) +
                      (named.error.empty() ? "" : " (" + named.error + ")"));
    return found.front();
}

}  // namespace tallowick
