#pragma once

#include <optional>
#include <string>

#include "http.h"
#include "json.h"
#include "store.h"

// The page reads and writes much of the server's data itself. These commands send its requests to the server,
// together with the session, and return the server's JSON without changes.
namespace tallowick {

JsonValue logs_fetch_json(const AppStore& store, HttpClient& http, const std::string& relPathAndQuery);
JsonValue codex_fetch_json(const AppStore& store, HttpClient& http, const std::string& relPathAndQuery);
// Comments on the codex's entries. Only for players who are signed in.
JsonValue codex_post_comment(const AppStore& store, HttpClient& http, const std::string& flavor,
    const std::string& kind, std::int64_t id, const std::string& body);
JsonValue codex_delete_comment(const AppStore& store, HttpClient& http, std::int64_t commentId);

JsonValue server_api_request(const AppStore& store, HttpClient& http, const std::string& method,
    const std::string& relPathAndQuery, const std::optional<JsonValue>& body);

// The address of a page on the web site. If possible, it contains a code that signs the player in there.
std::string get_authenticated_web_url(
    const AppStore& store, HttpClient& http, const std::optional<std::string>& relPath);

}  // namespace tallowick
