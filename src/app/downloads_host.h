#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "http.h"

namespace tallowick {

// The host that publishes new versions of the program and of its interface. What fails here is told in
// sentences.

// A file of the latest versions, such as "ui-manifest.json". Nothing when none is published.
std::optional<std::string> fetch_published(HttpClient& http, std::string_view name);

// The archive that such a file names. It holds code, so its address must be encrypted all the way.
std::string download_package(
    HttpClient& http, const std::string& address, decltype(HttpRequest::progress) progress = {});

}  // namespace tallowick
