#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <string>

#include "flavor.h"
#include "http.h"
#include "json.h"
#include "store.h"

// The API of Warcraft Logs: its sites, the sign-in of the player's own client, and questions in GraphQL.
namespace tallowick {

// Each version of the game has a site below this domain. Pasted links name it by its first word, such as
// "classic" or "fresh"; that word, where it is known, counts more than the flavor.
std::string wcl_domain();
std::string wcl_api_endpoint(Flavor flavor, const std::optional<std::string>& site = {});
std::string wcl_site_base(Flavor flavor, const std::optional<std::string>& site = {});

struct WclCachedToken {
    std::string clientId;
    std::string accessToken;
    std::uint64_t expiry = 0;  // in seconds since 1970
};

// The token of the last sign-in.
class WclTokenCache {
public:
    // Nothing when it belongs to another client or ends within two minutes.
    std::optional<std::string> find(std::string_view clientId, std::uint64_t now) const;
    void keep(WclCachedToken token);
    void forget(std::string_view accessToken);
    void clear();

private:
    mutable std::mutex lock_;
    std::optional<WclCachedToken> token_;
};

// Signs in where no token is left. Throws a Failure.
std::string fetch_wcl_access_token(
    HttpClient& http, WclTokenCache& tokens, std::string_view clientId, std::string_view clientSecret);

struct WclConnection {
    HttpClient& http;
    WclTokenCache& tokens;
    WclCredentials credentials;
    std::string endpoint;
};

// The JSON text of what was asked for. Signs in where that is needed, and once more where the site has
// withdrawn the token before its time. Throws a Failure.
std::string wcl_graphql_request(
    const WclConnection& connection, const std::string& query, const JsonValue::Object& variables = {});

// The same for what only adds detail: nothing fails, and what is private leaves the rest of the answer.
std::string wcl_graphql_details(
    const WclConnection& connection, const std::string& query, const JsonValue::Object& variables = {});

}  // namespace tallowick
