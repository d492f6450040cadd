#include "session.h"

#include <atomic>
#include <chrono>
#include <tuple>

#include "app_config.h"
#include "failure.h"
#include "services.h"
#include "text.h"
#include "url.h"

namespace tallowick {
namespace {

using namespace std::chrono_literals;

std::atomic<bool> sessionWasRefused = false;

// Whether both addresses mean the same server, even if they are written differently.
bool is_same_address(std::string_view one, std::string_view other) {
    const auto parts = [](std::string_view text) {
        const auto url = parse_url(text).value_or(Url{.path = std::string(text)});
        const auto path = url.path.substr(0, url.path.find_last_not_of('/') + 1);
        return std::tuple(url.scheme, url.host, url.port, path);
    };
    return parts(one) == parts(other);
}

struct RemoteAuthConfig {
    bool bnetConfigured = false;
    std::string loginUrl;
    std::string callbackUrl;
};

constexpr auto describe(Type<RemoteAuthConfig>) {
    return record(field<&RemoteAuthConfig::bnetConfigured>(mayBeNull),
        field<&RemoteAuthConfig::loginUrl>(mayBeNull),
        field<&RemoteAuthConfig::callbackUrl>(mayBeNull));
}

// Reads the answer's record. Returns nothing if it is missing or damaged.
template <class Body>
std::optional<Body> usable_answer(const std::optional<HttpResponse>& answer) {
    return answer && answer->ok() ? try_read_json<Body>(answer->body) : std::nullopt;
}

std::optional<HttpResponse> wait_for(std::future<HttpResponse> answer) {
    try {
        return answer.get();
    } catch (const HttpFailure&) {
        return std::nullopt;
    }
}

// Changes the session only if it is still the one about which the server was asked. The player may have
// signed in again in the meantime.
void update_session(AppStore& store, const std::string& token,
    const std::function<void(std::optional<TallowickAuthSession>&)>& change) {
    store.update_config([&](AppConfig& config) {
        if (config.authSession && trim(config.authSession->token) == token) change(config.authSession);
    });
}

void keep_verified(AppStore& store, const std::string& token, const std::optional<HttpResponse>& answer) {
    const bool refused = answer && answer->status == 401;
    const auto user = usable_answer<TallowickAuthUser>(answer);
    if (!refused && !user) return;
    try {
        update_session(store, token, [&](std::optional<TallowickAuthSession>& session) {
            if (refused)
                session.reset();
            else
                session->user = *user;
        });
    } catch (const std::exception&) {  // the next check tries again
    }
}

}  // namespace

std::string server_base_url(const AppStore& store) { return server_base_url(store.read_config()); }

std::string server_base_url(const AppConfig& config) {
    auto address = config.marketServerUrl.value_or("");
    address = trim(address);
    // Every settings file contains the built-in address. If tests replace the built-in address, it must be
    // replaced in these files, too.
    if (address.empty() || address == built_in_address(Service::server))
        address = service_address(Service::server);
    while (address.ends_with('/')) address.pop_back();
    return address;
}

void require_server(const AppConfig& config) {
    if (is_placeholder(server_base_url(config))) throw Failure("There is no Tallowick Cloud yet.");
}

std::optional<TallowickAuthSession> current_session(const AppStore& store) {
    return current_session(store.read_config());
}

std::optional<TallowickAuthSession> current_session(const AppConfig& config) {
    auto session = config.authSession;
    if (!session || trim(session->token).empty()) return std::nullopt;
    if (!session->server.empty() && !is_same_address(session->server, server_base_url(config)))
        return std::nullopt;
    session->token = trim(session->token);
    return session;
}

std::optional<std::string> session_token(const AppStore& store) {
    const auto session = current_session(store);
    return session ? std::optional(session->token) : std::nullopt;
}

HttpHeaders bearer(std::string_view token) { return {{"Authorization", "Bearer " + std::string(token)}}; }

void note_refusal(const HttpResponse& answer) {
    if (answer.status == 401) sessionWasRefused = true;
}
bool take_refusal() { return sessionWasRefused.exchange(false); }

std::optional<std::string> server_error_text(const HttpResponse& answer) {
    const auto body = try_read_json<JsonValue>(answer.body).value_or(JsonValue{});
    const auto* error = body.find("error");
    return error != nullptr && error->text() != nullptr ? std::optional(*error->text()) : std::nullopt;
}

std::string read_server_error(const HttpResponse& answer, std::string_view fallback) {
    return server_error_text(answer).value_or(
        std::string(fallback) + " (HTTP " + std::to_string(answer.status) + ")");
}

AccountAuthStatus fetch_auth_status(AppStore& store, HttpClient& http, bool verify) {
    const auto config = store.read_config();
    AccountAuthStatus status;
    status.serverUrl = server_base_url(config);
    status.loginUrl = status.serverUrl + "/auth/login";
    status.callbackUrl = status.serverUrl + "/api/v1/auth/bnet/callback";

    if (is_placeholder(status.serverUrl)) return status;

    const auto session = verify ? current_session(config) : std::nullopt;
    auto configAnswer = http.start({.url = status.serverUrl + "/api/v1/auth/config", .timeLimit = 6s});
    if (session) {
        const auto headers = bearer(session->token);
        const auto answer = wait_for(
            http.start({.url = status.serverUrl + "/api/v1/auth/me", .headers = headers, .timeLimit = 6s}));
        keep_verified(store, session->token, answer);
    }
    if (const auto remote = usable_answer<RemoteAuthConfig>(wait_for(std::move(configAnswer)))) {
        status.serverBnetConfigured = remote->bnetConfigured;
        if (!remote->loginUrl.empty()) status.loginUrl = remote->loginUrl;
        if (!remote->callbackUrl.empty()) status.callbackUrl = remote->callbackUrl;
    }
    if (const auto current = current_session(store)) status.user = current->user;
    status.loggedIn = status.user.has_value();
    return status;
}

AccountAuthStatus logout_tallowick_account(AppStore& store, HttpClient& http) {
    const auto config = store.read_config();
    if (const auto session = current_session(config)) {
        // The player is signed out here, whatever the server answers.
        wait_for(http.start({.method = "POST",
            .url = server_base_url(config) + "/api/v1/auth/logout",
            .headers = bearer(session->token),
            .timeLimit = 5s}));
        update_session(
            store, session->token, [](std::optional<TallowickAuthSession>& session) { session.reset(); });
    }
    return fetch_auth_status(store, http, false);
}

}  // namespace tallowick
