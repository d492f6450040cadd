/*
 * Turns the outcome of a request into either the response or a thrown Failure worded for the
 * player. take_granted_answer calls take_answer, which runs `send`. Both pick a sentence from the
 * caller's ServiceWording and let worded put the cause into it.
 */
#include "service_answer.h"

#include <utility>

namespace tallowick {

std::string status_text(int status) {
    constexpr std::pair<int, std::string_view> phrases[] = {
        {200, "OK"},
        {301, "Moved Permanently"},
        {302, "Found"},
        {400, "Bad Request"},
        {401, "Unauthorized"},
        {403, "Forbidden"},
        {404, "Not Found"},
        {405, "Method Not Allowed"},
        {408, "Request Timeout"},
        {413, "Payload Too Large"},
        {422, "Unprocessable Entity"},
        {429, "Too Many Requests"},
        {500, "Internal Server Error"},
        {502, "Bad Gateway"},
        {503, "Service Unavailable"},
        {504, "Gateway Timeout"},
    };
    // Stays for a status outside the table: 418 gives "418 <unknown status code>".
    std::string_view phrase = "<unknown status code>";
    for (const auto& [known, text] : phrases) {
        if (known == status) phrase = text;
    }
    return std::to_string(status) + ' ' + std::string(phrase);
}

Failure worded(std::string_view sentence, std::string_view cause, Failure::Kind kind) {
    std::string text(sentence);
    // Only the first "{}" is replaced. A sentence without one stays as it is, and the cause is
    // left out.
    if (const auto begin = text.find("{}"); begin != text.npos) text.replace(begin, 2, cause);
    return Failure(text, kind);
}

HttpResponse take_answer(const ServiceWording& wording, const std::function<HttpResponse()>& send) {
    try {
        return send();
    } catch (const HttpFailure& failure) {
        const bool noAddress = failure.cause == HttpFailure::Cause::address;
        // `answered` comes first in choosing the sentence, but the kind depends on the address
        // alone, so an answer that broke off can count as offline too.
        throw worded(failure.answered ? wording.invalid
                     : noAddress      ? wording.unusable
                                      : wording.unreachable,
            failure.what(),
            noAddress ? Failure::Kind::other : Failure::Kind::offline);
    }
}

HttpResponse take_granted_answer(const ServiceWording& wording, const std::function<HttpResponse()>& send) {
    auto answer = take_answer(wording, send);
    // The sentence gets the bare number, such as "404", and the Failure the default kind `other`.
    if (!answer.ok()) throw worded(wording.refused, std::to_string(answer.status));
    return answer;
}

}  // namespace tallowick
