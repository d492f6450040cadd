#include "wcl_status.h"

#include "app_config.h"
#include "clock.h"
#include "failure.h"
#include "hidden_secret.h"
#include "loose_values.h"
#include "wcl_names.h"

namespace tallowick {

struct RateLimit {
    Perhaps<std::uint32_t> limitPerHour, pointsResetIn;
    Perhaps<double> pointsSpentThisHour;
};
constexpr auto describe(Type<RateLimit>) {
    return record(field<&RateLimit::limitPerHour>,
        field<&RateLimit::pointsResetIn>,
        field<&RateLimit::pointsSpentThisHour>);
}

struct RateLimitData {
    Perhaps<RateLimit> rateLimitData;
};
constexpr auto describe(Type<RateLimitData>) { return record(field<&RateLimitData::rateLimitData>); }

namespace {

WclAuthStatus fetch_wcl_rate_limit(HttpClient& http, WclSession& session,
    const std::optional<WclCredentials>& credentials, Flavor flavor, bool verify) {
    WclAuthStatus status;
    if (!credentials) return status;
    status.configured = true;
    status.source = credentials->source;
    status.clientIdPreview = mask_credential(credentials->clientId);
    if (!verify) return status;
    try {
        const WclConnection connection{http, session, *credentials, wcl_api_endpoint(flavor)};
        const auto data = wcl_graphql_request(
            connection, "query { rateLimitData { limitPerHour pointsSpentThisHour pointsResetIn } }");
        const auto limit = read_loosely<RateLimitData>(data).rateLimitData.value_or(RateLimit{});
        status.verified = true;
        status.limitPerHour = limit.limitPerHour;
        status.pointsSpentThisHour = limit.pointsSpentThisHour;
        status.pointsResetInSec = limit.pointsResetIn;
        if (limit.limitPerHour && limit.pointsResetIn)
            session.learn({*limit.limitPerHour, unix_time_secs() + *limit.pointsResetIn});
    } catch (const WclPointsSpent&) {
        status.verified = true;
        const auto now = unix_time_secs();
        if (const auto hour = session.hour(now)) {
            status.limitPerHour = hour->points;
            status.pointsSpentThisHour = hour->points;
            status.pointsResetInSec = static_cast<std::uint32_t>(hour->end - now);
        }
    } catch (const WclRejection& rejection) {
        status.error = rejection.what();
        status.rejected = true;
    } catch (const Failure& failure) {
        status.error = failure.what();
    }
    return status;
}

}  // namespace

std::string mask_credential(std::string_view credential) {
    constexpr std::size_t shown = 4;
    credential = trim(credential);
    if (credential.size() <= 2 * shown) return "••••••••";
    const auto inside_character = [&](std::size_t at) { return (credential[at] & 0xC0) == 0x80; };
    auto head = shown, tail = credential.size() - shown;
    while (inside_character(head)) --head;
    while (tail < credential.size() && inside_character(tail)) ++tail;
    return std::string(credential.substr(0, head)) + "…" + std::string(credential.substr(tail));
}

WclAuthStatus get_wcl_auth_status(
    const AppStore& store, HttpClient& http, WclSession& session, Flavor flavor, bool verify) {
    return fetch_wcl_rate_limit(http, session, store.resolve_wcl_credentials(), flavor, verify);
}

WclAuthStatus save_wcl_credentials(AppStore& store, HttpClient& http, WclSession& session,
    const std::optional<std::string>& clientId, const std::optional<std::string>& clientSecret,
    Flavor flavor) {
    store.update_config([&](AppConfig& config) {
        config.wclClientId = filled(clientId);
        config.wclClientSecret = read_hidden_secret(clientSecret, config.wclClientSecret);
    });
    session.clear();
    return get_wcl_auth_status(store, http, session, flavor, true);
}

WclCredentials sign_in_to_wcl(const AppStore& store, HttpClient& http, WclSession& session) {
    auto credentials = store.resolve_wcl_credentials();
    if (!credentials)
        throw Failure(
            "Connect your Warcraft Logs API client first (click (?) for the 30-second setup guide).");
    fetch_wcl_access_token(http, session.tokens, credentials->clientId, credentials->clientSecret);
    return *std::move(credentials);
}

}  // namespace tallowick
