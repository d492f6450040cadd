#include "server.h"

#include "session.h"

namespace tallowick {

HttpResponse ask_server(const AppStore& store, HttpClient& http, const ServerWording& wording,
    const std::string& path, HttpRequest request) {
    for (auto& header : bearer_if_signed_in(store)) request.headers.push_back(std::move(header));
    request.url = server_base_url(store) + path;
    HttpResponse answer;
    try {
        answer = http.send(std::move(request));
    } catch (const HttpFailure& failure) {
        const bool wrongAddress = failure.cause == HttpFailure::Cause::address;
        const auto beginning = failure.answered ? wording.unreadable
                               : wrongAddress   ? wording.unusableAddress
                                                : wording.unreachable;
        throw Failure(std::string(beginning) + failure.what());
    }
    if (answer.ok()) return answer;
    throw Failure(server_error_text(answer).value_or(
        std::string(wording.refused) + std::to_string(answer.status) + std::string(wording.refusedEnd)));
}

}  // namespace tallowick
