#pragma once

#include <optional>
#include <string>

#include "failure.h"
#include "flavor.h"
#include "games.h"
#include "http.h"
#include "json.h"
#include "store.h"
#include "wcl_session.h"

// The API of Warcraft Logs: its sites, the sign-in with the player's own API client, and GraphQL queries.
namespace tallowick {

// Each version of the game has its own site below this domain. Links that players paste contain the site's
// name, such as "classic" or "fresh". If that name is known, it is used, else the one for the flavor.
std::string wcl_domain();
std::string wcl_api_endpoint(Flavor flavor, const std::optional<std::string>& site = {});
std::string wcl_site_base(Flavor flavor, const std::optional<std::string>& site = {});

// The game to which a site belongs. Each site has its own numbers for raids and characters.
Flavor wcl_flavor(Flavor flavor, const std::optional<std::string>& site = {});
Game wcl_game(Flavor flavor, const std::optional<std::string>& site = {});

// The flavor of the game to which the site's expansion with this number belongs, if it is one that players
// have now.
std::optional<Flavor> flavor_of_wcl_expansion(std::uint32_t expansion);

// Thrown when the site accepts no queries at the moment. It also refuses players who have points left.
struct WclBusy : Failure {
    using Failure::Failure;
};

// Thrown when this hour's points are used up. Until the next hour, the site refuses every query.
struct WclPointsSpent : WclBusy {
    using WclBusy::WclBusy;
};

// Thrown when the site refuses the player's credentials. Other failures may only be temporary.
struct WclRejection : Failure {
    using Failure::Failure;
};

// Queries go to the site that the flavor and the name of a site tell, as above.
struct WclConnection {
    HttpClient& http;
    WclSession& session;
    WclCredentials credentials;
    Flavor flavor;
    std::optional<std::string> site = {};
};

// Signs in at the connection's site if there is no valid token. Throws a Failure.
std::string fetch_wcl_access_token(const WclConnection& connection);

// A GraphQL answer has data, which is JSON text, or errors. If it has both, a part of the data is missing.
struct WclAnswer {
    std::string error;
    std::optional<std::string> data;
};

// Sends a query. Signs in if necessary, and once more if the site refuses the token earlier than expected.
// The session learns how many points are spent. Throws a Failure if there is no answer.
WclAnswer fetch_wcl_answer(
    const WclConnection& connection, const std::string& query, const JsonValue::Object& variables = {});

// Sends a query and returns the answer's data. Also throws a Failure if the answer has an error.
std::string wcl_graphql_request(
    const WclConnection& connection, const std::string& query, const JsonValue::Object& variables = {});

// Sends a query whose answer does not depend on the player. The answer is stored for a while, so that the
// analysis of another player does not need the same query. `lasts` returns whether it may be stored.
std::string wcl_lasting_answer(
    const WclConnection& connection, const std::string& query, const JsonValue::Object& variables = {},
    bool (*lasts)(std::string_view json) = [](std::string_view) { return true; });

// Sends a query for additional details. Only throws if the site accepts no queries. Private parts are missing
// in the answer. After any other failure, the answer is "null".
std::string wcl_graphql_details(
    const WclConnection& connection, const std::string& query, const JsonValue::Object& variables = {});

}  // namespace tallowick
