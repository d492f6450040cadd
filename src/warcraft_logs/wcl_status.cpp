/*
 * Reports whether the player's Warcraft Logs credentials work and how many points remain, and
 * opens connections with them. The status is filled step by step: without credentials it keeps its
 * defaults, without verification it stops at source and preview, and otherwise a tiny query
 * decides the rest. The points come from the hour that the session knows, not from the query's
 * result. Saving credentials ends with the same check.
 */
#include "wcl_status.h"

#include "app_config.h"
#include "clock.h"
#include "failure.h"
#include "hidden_secret.h"
#include "wcl_names.h"

namespace tallowick {

namespace {

void tell_points(WclAuthStatus& status, const WclSession& session) {
    const auto now = unix_time_secs();
    const auto hour = session.hour(now);
    if (!hour) return;
    status.limitPerHour = hour->points;
    status.pointsSpentThisHour = hour->spent;
    // The session returns only an hour that ends after now, so the difference is at least 1 and
    // cannot wrap.
    status.pointsResetInSec = static_cast<std::uint32_t>(hour->end - now);
    status.rankingLimitPerHour = hour->rankingPoints;
    if (hour->rankingPoints) status.rankingPointsSpentThisHour = hour->spentOnRankings;
}

WclAuthStatus fetch_wcl_rate_limit(HttpClient& http, WclSession& session,
    const std::optional<WclCredentials>& credentials, Flavor flavor, bool verify) {
    WclAuthStatus status;
    if (!credentials) return status;
    status.configured = true;
    status.source = credentials->source;
    status.clientIdPreview = mask_credential(credentials->clientId);
    if (!verify) return status;
    try {
        ask_wcl({http, session, *credentials, flavor}, "query { }");  // only for the points
        status.verified = true;
        tell_points(status, session);
    } catch (const WclPointsSpent&) {
        status.verified = true;
        tell_points(status, session);
        // Running out of points still proves that the credentials were accepted. The whole limit
        // is shown as spent, whatever the last known count was; without a known hour both stay
        // empty.
        status.pointsSpentThisHour = status.limitPerHour;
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
    // Bytes of the form 10xxxxxx continue a UTF-8 character. The head shrinks and the tail starts
    // later until neither cuts one: if a two-byte character fills bytes 3 and 4, the head ends at
    // 3 instead of 4.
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
    // The token cache compares the client ID but not the secret, so a token from the old secret
    // could still be found. If storing throws, the session stays as it was.
    session.clear();
    return get_wcl_auth_status(store, http, session, flavor, true);
}

WclConnection sign_in_to_wcl(const AppStore& store, HttpClient& http, WclSession& session, Flavor flavor,
    const std::optional<std::string>& site) {
    auto credentials = store.resolve_wcl_credentials();
    if (!credentials)
        throw Failure(
            "Connect your Warcraft Logs API client first (click (?) for the 30-second setup guide).");
    WclConnection connection{http, session, *std::move(credentials), flavor, site};
    // Whatever this throws reaches the caller before there is a connection to use.
    fetch_wcl_access_token(connection);
    return connection;
}

}  // namespace tallowick
