#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "store.h"
#include "wcl_api.h"

namespace tallowick {

// Whether Warcraft Logs can be used, and how many points are left for this hour.
struct WclAuthStatus {
    bool configured = false;
    std::string source = "none";  // of the credentials, else "settings" or "env"
    std::optional<std::string> clientIdPreview;
    bool verified = false;
    std::optional<std::uint32_t> limitPerHour;
    std::optional<double> pointsSpentThisHour;
    std::optional<std::uint32_t> pointsResetInSec;
    // How many of the points can be used for rankings. Nothing if there is no such limit.
    std::optional<std::uint32_t> rankingLimitPerHour;
    std::optional<double> rankingPointsSpentThisHour;
    std::optional<std::string> error;
    std::optional<bool> rejected;  // the credentials are wrong, so trying again does not help
};

constexpr auto describe(Type<WclAuthStatus>) {
    return record(field<&WclAuthStatus::configured>,
        field<&WclAuthStatus::source>,
        field<&WclAuthStatus::clientIdPreview>,
        field<&WclAuthStatus::verified>,
        field<&WclAuthStatus::limitPerHour>,
        field<&WclAuthStatus::pointsSpentThisHour>,
        field<&WclAuthStatus::pointsResetInSec>,
        field<&WclAuthStatus::rankingLimitPerHour>,
        field<&WclAuthStatus::rankingPointsSpentThisHour>,
        field<&WclAuthStatus::error>,
        field<&WclAuthStatus::rejected>(left_out));
}

// "a1b2…e5f6", or only dots if the key is so short that this would show most of it.
std::string mask_credential(std::string_view credential);

// Returns the status. Failures are a part of it and are not thrown. Only with `verify` is something sent.
WclAuthStatus get_wcl_auth_status(
    const AppStore& store, HttpClient& http, WclSession& session, Flavor flavor, bool verify);

// Stores or removes the credentials, then tests the ones that are in use now. Throws a Failure if they cannot
// be stored.
WclAuthStatus save_wcl_credentials(AppStore& store, HttpClient& http, WclSession& session,
    const std::optional<std::string>& clientId, const std::optional<std::string>& clientSecret,
    Flavor flavor);

// Signs in with the player's credentials, at the site that the flavor and the name of a site tell. Throws a
// Failure if there are none.
WclConnection sign_in_to_wcl(const AppStore& store, HttpClient& http, WclSession& session, Flavor flavor,
    const std::optional<std::string>& site);

}  // namespace tallowick
