#pragma once

#include <string>

#include "service_answer.h"
#include "store.h"

namespace tallowick {

// Sends a request to a path of the server, with the session of a player who is signed in, and waits for the
// answer. Throws a Failure unless the server grants it.
HttpResponse ask_server(const AppStore& store, HttpClient& http, const ServiceWording& wording,
    const std::string& path, HttpRequest request = {});

// An identifier without the blanks around it, if it can be a piece of an address: "." and ".." would lead
// elsewhere. Else throws a Failure with the sentence.
std::string_view checked_id(std::string_view id, const std::string& refusal);

}  // namespace tallowick
