#pragma once

#include <functional>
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

// Returns for how many seconds an answer is stored. If it is 0, the same query is sent again the next time.
using WclLifetime = std::function<std::uint64_t(const WclAnswer&)>;

inline constexpr std::uint64_t halfAnHour = 30 * 60;
std::uint64_t half_an_hour_if_complete(const WclAnswer& answer);

// Sends a query, unless its answer is stored. Signs in if necessary, and once more if the site refuses the
// token earlier than expected. The session learns how many points are spent. Throws a Failure if there are no
// data.
WclAnswer ask_wcl(const WclConnection& connection, const std::string& query,
    const JsonValue::Object& variables = {}, const WclLifetime& lifetime = {});

// Sends a query that costs this many ranking points, unless they are needed for more important ones. In this
// case, returns nothing if the answer is not stored.
std::optional<WclAnswer> ask_wcl_if_cheap(const WclConnection& connection, std::uint32_t rankingPoints,
    const std::string& query, const JsonValue::Object& variables, const WclLifetime& lifetime);

// Sends a query for additional details. Only throws if the site accepts no queries. Private parts are missing
// in the answer. After any other failure, the answer is "null".
std::string wcl_graphql_details(
    const WclConnection& connection, const std::string& query, const JsonValue::Object& variables = {});

// A sentence for the player: what is missing because of the ranking points, and when they return. `what` is
// in the plural.
std::string words_for_missing(std::string_view what, const WclSession& session);

}  // namespace tallowick
