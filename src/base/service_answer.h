#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "failure.h"
#include "http.h"
#include "record.h"

namespace tallowick {

// What a player is told when a service fails, a sentence for each way. "{}" is the place of the cause or the
// status.
struct ServiceWording {
    std::string unreachable;             // no answer arrived
    std::string refused;                 // the status is no success
    std::string invalid;                 // the answer broke off, or says something else than expected
    std::string unusable = unreachable;  // there is no such address
};

// "404 Not Found"
std::string status_text(int status);

// The sentence with the cause in its place.
Failure worded(std::string_view sentence, std::string_view cause, Failure::Kind kind = Failure::Kind::other);

// The answer that `send` brings, if one arrives. Else throws the Failure.
HttpResponse take_answer(const ServiceWording& wording, const std::function<HttpResponse()>& send);

// The same, if the service also grants the request.
HttpResponse take_granted_answer(const ServiceWording& wording, const std::function<HttpResponse()>& send);

template <class Data>
Data read_answer(const ServiceWording& wording, const HttpResponse& answer,
    JsonReader::Source source = JsonReader::Source::text) {
    try {
        JsonReader reader(answer.body, nullptr, source);
        Data data{};
        read_value(reader, data);
        reader.finish();
        return data;
    } catch (const JsonError& error) {
        throw worded(wording.invalid, error.what());
    }
}

template <class Data, std::invocable Send>
Data read_answer(const ServiceWording& wording, Send send) {
    return read_answer<Data>(wording, take_granted_answer(wording, send));
}

}  // namespace tallowick
