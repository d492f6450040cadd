#pragma once

#include <string>
#include <string_view>

#include "failure.h"
#include "http.h"
#include "record.h"
#include "store.h"

namespace tallowick {

// The words in which one kind of exchange with the Tallowick server tells of its failures; each is followed
// by the cause or the status.
struct ServerWording {
    std::string_view unreachable;  // no answer
    std::string_view refused;      // a status that is no success, where the server gives no text of its own
    std::string_view unreadable;   // an answer that breaks off or is not what was expected
    std::string_view refusedEnd = "";
    std::string_view unusableAddress = unreachable;
};

// Sends a request to a path of the server, with the session of a player who is signed in, and waits for the
// answer. Throws a Failure unless the server grants it.
HttpResponse ask_server(const AppStore& store, HttpClient& http, const ServerWording& wording,
    const std::string& path, HttpRequest request = {});

template <class Body>
Body read_server_answer(const HttpResponse& answer, const ServerWording& wording) {
    try {
        return read_json<Body>(answer.body);
    } catch (const JsonError& error) {
        throw Failure(std::string(wording.unreadable) + error.what());
    }
}

}  // namespace tallowick
