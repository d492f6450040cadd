#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "auth_session.h"
#include "http.h"
#include "record.h"
#include "store.h"

namespace tallowick {

// What the page shows of the account. The session's token never leaves the core.
struct AccountAuthStatus {
    bool loggedIn = false;
    std::optional<TallowickAuthUser> user;
    std::string serverUrl;
    bool serverBnetConfigured = false;
    std::string loginUrl;
    std::string callbackUrl;
};

constexpr auto describe(Type<AccountAuthStatus>) {
    return record(field<&AccountAuthStatus::loggedIn>,
        field<&AccountAuthStatus::user>,
        field<&AccountAuthStatus::serverUrl>,
        field<&AccountAuthStatus::serverBnetConfigured>,
        field<&AccountAuthStatus::loginUrl>,
        field<&AccountAuthStatus::callbackUrl>);
}

// The Tallowick server's address without a slash at its end: the player's setting, else the built-in one.
std::string server_base_url(const AppStore& store);
std::string server_base_url(const AppConfig& config);

// The session of the signed-in player; nothing when signed out, or signed in at another server only.
// Whoever sends it reads the server's address from the same config: the player may change it at any moment.
std::optional<TallowickAuthSession> current_session(const AppConfig& config);
std::optional<TallowickAuthSession> current_session(const AppStore& store);
std::optional<std::string> session_token(const AppStore& store);

HttpHeaders bearer(std::string_view token);

// What the server says about a refusal: its own "error" text, if it sent one.
std::optional<std::string> server_error_text(const HttpResponse& answer);
// The same, else the given text with the status.
std::string read_server_error(const HttpResponse& answer, std::string_view fallback);

// Notes that the server has refused a request with the session. Whoever takes the note asks the server
// whether the session still holds.
void note_refusal(const HttpResponse& answer);
bool take_refusal();

// Asks the server how signing in works, and with `verify` whether the session still holds. Never fails.
AccountAuthStatus fetch_auth_status(AppStore& store, HttpClient& http, bool verify);
AccountAuthStatus logout_tallowick_account(AppStore& store, HttpClient& http);

}  // namespace tallowick
