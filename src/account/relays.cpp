#include "relays.h"

#include <chrono>

#include "app_config.h"
#include "failure.h"
#include "server.h"
#include "session.h"
#include "url.h"

namespace tallowick {
namespace {

using namespace std::chrono_literals;

const ServiceWording server{"Failed reaching Tallowick Cloud: {}",
    "Tallowick Cloud returned HTTP {}",
    "Invalid answer from Tallowick Cloud: {}"};

// The page is empty until the server answers, so the time limit is short.
constexpr auto longestSilence = 15s;

JsonValue relay(const AppStore& store, HttpClient& http, const std::string& path, HttpRequest request = {}) {
    if (!path.starts_with('/')) throw Failure("The server path must begin with a slash (/).");
    if (request.method == "GET") request.silenceLimit = longestSilence;
    const auto answer = ask_server(store, http, server, path, std::move(request));
    return read_answer<JsonValue>(server, answer, JsonReader::Source::loose);
}

struct HandoffResp {
    std::string code;
};

constexpr auto describe(Type<HandoffResp>) { return record(field<&HandoffResp::code>); }

struct CodexComment {
    std::string body;
    std::string flavor;
    std::int64_t id = 0;
    std::string kind;
};

constexpr auto describe(Type<CodexComment>) {
    return record(field<&CodexComment::body>,
        field<&CodexComment::flavor>,
        field<&CodexComment::id>,
        field<&CodexComment::kind>);
}

}  // namespace

JsonValue logs_fetch_json(const AppStore& store, HttpClient& http, const std::string& relPathAndQuery) {
    return relay(store, http, relPathAndQuery);
}

JsonValue codex_fetch_json(const AppStore& store, HttpClient& http, const std::string& relPathAndQuery) {
    return relay(store, http, relPathAndQuery);
}

JsonValue codex_post_comment(const AppStore& store, HttpClient& http, const std::string& flavor,
    const std::string& kind, std::int64_t id, const std::string& body) {
    if (!session_token(store)) throw Failure("Sign in with Battle.net to post Codex comments.");
    return relay(store,
        http,
        "/api/v1/db/comments",
        {.method = "POST",
            .headers = {{"Content-Type", "application/json"}},
            .body = write_json(CodexComment{body, flavor, id, kind})});
}

JsonValue codex_delete_comment(const AppStore& store, HttpClient& http, std::int64_t commentId) {
    if (!session_token(store)) throw Failure("Authentication required.");
    return relay(store, http, "/api/v1/db/comments/" + std::to_string(commentId), {.method = "DELETE"});
}

JsonValue server_api_request(const AppStore& store, HttpClient& http, const std::string& method,
    const std::string& relPathAndQuery, const std::optional<JsonValue>& body) {
    HttpRequest request;
    for (const std::string_view known : {"POST", "PUT", "DELETE"}) {
        if (equal_ignoring_case(trim(method), known)) request.method = known;
    }
    if (body) {
        request.headers = {{"Content-Type", "application/json"}};
        request.body = write_json(*body);
    }
    return relay(store, http, relPathAndQuery, std::move(request));
}

std::string get_authenticated_web_url(
    const AppStore& store, HttpClient& http, const std::optional<std::string>& relPath) {
    const auto config = store.read_config();
    const auto server = server_base_url(config);
    const std::string path(trim(relPath.value_or("/")));
    const std::string page = server + (path.starts_with('/') ? path : "/");
    const auto session = current_session(config);
    if (!session) return page;
    try {
        const auto answer = http.send({.method = "POST",
            .url = server + "/api/v1/auth/web-handoff",
            .headers = bearer(session->token),
            .timeLimit = 4s});
        if (!answer.ok()) return page;
        const auto code = read_json<HandoffResp>(answer.body).code;
        return page + (contains(page, "?") ? "&" : "?") + "auth_code=" + percent_encode(code);
    } catch (const std::exception&) {
        return page;
    }
}

}  // namespace tallowick
