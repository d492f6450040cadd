#pragma once

#include <string>

#include "service_answer.h"
#include "store.h"

namespace tallowick {

// Sends a request to a path of the server, with the session of a player who is signed in, and waits for the
// answer. Throws a Failure unless the server grants it.
HttpResponse ask_server(const AppStore& store, HttpClient& http, const ServiceWording& wording,
    const std::string& path, HttpRequest request = {});

}  // namespace tallowick
