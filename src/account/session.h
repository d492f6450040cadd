#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "auth_session.h"
#include "http.h"
#include "record.h"
#include "store.h"

namespace tallowick {

// The page's data about the account. The session's token is never sent to the page.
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

// The Tallowick server's address without a slash at its end: the one in the player's settings, else the
// built-in one.
std::string server_base_url(const AppStore& store);
std::string server_base_url(const AppConfig& config);

// Throws a Failure as long as there is no server of ours at that address.
void require_server(const AppConfig& config);

// The session of the signed-in player. Empty if nobody is signed in, or only at another server. Before
// sending it, read the server's address from the same `config`, because the player may change it at any
// moment.
std::optional<TallowickAuthSession> current_session(const AppConfig& config);
std::optional<TallowickAuthSession> current_session(const AppStore& store);
std::optional<std::string> session_token(const AppStore& store);

HttpHeaders bearer(std::string_view token);

// The server's reason for refusing a request: its own "error" text, if it sent one.
std::optional<std::string> server_error_text(const HttpResponse& answer);
// The server's reason for refusing a request. If it sent none, the given text with the status.
std::string read_server_error(const HttpResponse& answer, std::string_view fallback);

// Notes that the server has refused a request with the session. The next caller that reads this note asks the
// server whether the session is still valid.
void note_refusal(const HttpResponse& answer);
bool take_refusal();

// Asks the server how signing in works. With `verify`, also asks whether the session is still valid. Never
// fails.
AccountAuthStatus fetch_auth_status(AppStore& store, HttpClient& http, bool verify);
AccountAuthStatus logout_tallowick_account(AppStore& store, HttpClient& http);

}  // namespace tallowick
