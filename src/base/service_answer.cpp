#include "service_answer.h"

namespace tallowick {

Failure worded(std::string_view sentence, std::string_view cause) {
    std::string text(sentence);
    if (const auto place = text.find("{}"); place != text.npos) text.replace(place, 2, cause);
    return Failure(text);
}

HttpResponse take_answer(const ServiceWording& wording, const std::function<HttpResponse()>& send) {
    try {
        return send();
    } catch (const HttpFailure& failure) {
        const bool noAddress = failure.cause == HttpFailure::Cause::address;
        throw worded(failure.answered ? wording.invalid
                     : noAddress      ? wording.unusable
                                      : wording.unreachable,
            failure.what());
    }
}

HttpResponse take_granted_answer(const ServiceWording& wording, const std::function<HttpResponse()>& send) {
    auto answer = take_answer(wording, send);
    if (!answer.ok()) throw worded(wording.refused, std::to_string(answer.status));
    return answer;
}

}  // namespace tallowick
