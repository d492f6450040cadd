#include "server.h"

#include "app_config.h"
#include "session.h"
#include "text.h"

namespace tallowick {
namespace {

// Whether the server will not take this request, however often it is sent. It may take others.
bool is_refused_for_good(int status) {
    constexpr int signedOut = 401, tooSlow = 408, tooMany = 429;
    return status / 100 == 4 && status != signedOut && status != tooSlow && status != tooMany;
}

}  // namespace

HttpResponse ask_server(const AppStore& store, HttpClient& http, const ServiceWording& wording,
    const std::string& path, HttpRequest request) {
    const auto config = store.read_config();
    require_server(config);
    const auto session = current_session(config);
    if (session) request.headers.push_back(bearer(session->token).front());
    request.url = server_base_url(config) + path;
    auto answer = take_answer(wording, [&] { return http.send(std::move(request)); });
    if (session) note_refusal(answer);
    if (answer.ok()) return answer;
    const auto kind = answer.status == 404                 ? Failure::Kind::missing
                      : is_refused_for_good(answer.status) ? Failure::Kind::refused
                                                           : Failure::Kind::other;
    if (const auto told = server_error_text(answer)) throw Failure(*told, kind);
    throw worded(wording.refused, std::to_string(answer.status), kind);
}

std::string_view checked_id(std::string_view id, const std::string& refusal) {
    id = trim(id);
    if (id.empty() || id == "." || id == "..") throw Failure(refusal);
    return id;
}

}  // namespace tallowick
