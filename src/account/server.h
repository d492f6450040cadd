#pragma once

#include <string>

#include "service_answer.h"
#include "store.h"

namespace tallowick {

// Sends a request to a path of the server, with the signed-in player's session, and waits for the answer.
// Throws a Failure if the server refuses it.
HttpResponse ask_server(const AppStore& store, HttpClient& http, const ServiceWording& wording,
    const std::string& path, HttpRequest request = {});

// Returns an identifier without the blanks around it, if it can safely be a part of an address: "." and ".."
// would lead to another page. Otherwise throws a Failure with this sentence.
std::string_view checked_id(std::string_view id, const std::string& refusal);

}  // namespace tallowick
