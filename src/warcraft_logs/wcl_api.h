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

// The API of Warcraft Logs: its sites, the sign-in of the player's own client, and questions in GraphQL.
namespace tallowick {

// Each version of the game has a site below this domain. Pasted links name it by its first word, such as
// "classic" or "fresh"; that word, where it is known, counts more than the flavor.
std::string wcl_domain();
std::string wcl_api_endpoint(Flavor flavor, const std::optional<std::string>& site = {});
std::string wcl_site_base(Flavor flavor, const std::optional<std::string>& site = {});

// The game whose raids and characters the site knows. Each site numbers its own.
Flavor wcl_flavor(Flavor flavor, const std::optional<std::string>& site = {});
Game wcl_game(Flavor flavor, const std::optional<std::string>& site = {});

// The hour's points are spent: until they return, the site refuses everything.
struct WclPointsSpent : Failure {
    using Failure::Failure;
};

// The site does not take the player's credentials. Other failures may pass.
struct WclRejection : Failure {
    using Failure::Failure;
};

// Signs in where no token is left. Throws a Failure.
std::string fetch_wcl_access_token(
    HttpClient& http, WclTokenCache& tokens, std::string_view clientId, std::string_view clientSecret);

struct WclConnection {
    HttpClient& http;
    WclSession& session;
    WclCredentials credentials;
    std::string endpoint;
};

// The JSON text of what was asked for. Signs in where that is needed, and once more where the site has
// withdrawn the token before its time. Throws a Failure.
std::string wcl_graphql_request(
    const WclConnection& connection, const std::string& query, const JsonValue::Object& variables = {});

// The same for answers that are alike for all players of a report. They are kept for a while, so that the
// analysis of another player need not ask again. `lasts` tells whether an answer may be kept.
std::string wcl_lasting_answer(
    const WclConnection& connection, const std::string& query, const JsonValue::Object& variables = {},
    bool (*lasts)(std::string_view json) = [](std::string_view) { return true; });

// The same for what only adds detail. Throws only if the points are spent. Parts that are private are missing
// in the answer, and after any other failure it is "null".
std::string wcl_graphql_details(
    const WclConnection& connection, const std::string& query, const JsonValue::Object& variables = {});

}  // namespace tallowick
