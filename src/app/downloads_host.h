#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "http.h"

namespace tallowick {

// The host from which new versions of the program and its interface are downloaded. Failures are thrown as
// messages for the player.

// Downloads a file that describes the newest version, such as "ui-manifest.json". Returns nothing if none is
// published.
std::optional<std::string> fetch_published(HttpClient& http, std::string_view name);

// Downloads the archive that such a file names. It contains code, so every address on the way must be
// encrypted.
std::string download_package(
    HttpClient& http, const std::string& address, decltype(HttpRequest::progress) progress = {});

}  // namespace tallowick
