#include "server.h"

#include "session.h"
#include "text.h"

namespace tallowick {

HttpResponse ask_server(const AppStore& store, HttpClient& http, const ServiceWording& wording,
    const std::string& path, HttpRequest request) {
    for (auto& header : bearer_if_signed_in(store)) request.headers.push_back(std::move(header));
    request.url = server_base_url(store) + path;
    auto answer = take_answer(wording, [&] { return http.send(std::move(request)); });
    if (answer.ok()) return answer;
    if (const auto told = server_error_text(answer)) throw Failure(*told);
    throw worded(wording.refused, std::to_string(answer.status));
}

std::string_view checked_id(std::string_view id, const std::string& refusal) {
    id = trim(id);
    if (id.empty() || id == "." || id == "..") throw Failure(refusal);
    return id;
}

}  // namespace tallowick
