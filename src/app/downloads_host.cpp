/*
 * Downloads the files that describe new versions, and the packages they name. Both functions build
 * their request with fresh_request and turn failures into messages through a ServiceWording.
 * fetch_published builds the address itself, while download_package gets one from outside and
 * checks it before anything is sent.
 */
#include "downloads_host.h"

#include "clock.h"
#include "failure.h"
#include "service_answer.h"
#include "services.h"
#include "url.h"

namespace tallowick {
namespace {

// The address contains the time, so that no cache can answer with an old file.
HttpRequest fresh_request(const std::string& address) {
    HttpRequest request;
    // An address that already has a query gets "&t=", because a second question mark would not
    // begin a new parameter.
    request.url =
        address + (address.find('?') == std::string::npos ? "?t=" : "&t=") + std::to_string(unix_time_secs());
    request.headers = {{"User-Agent", "Tallowick"}, {"Cache-Control", "no-cache"}};
    return request;
}

// A stand-in on this machine may be used without encryption.
bool is_safe_address(const std::string& address) {
    const auto url = parse_url(address);
    const bool ownStandIn = service_address(Service::downloads) != built_in_address(Service::downloads) &&
                            address.starts_with(service_address(Service::downloads) + "/");
    return url && (url->scheme == "https" || ownStandIn);
}

}  // namespace

std::optional<std::string> fetch_published(HttpClient& http, std::string_view name) {
    auto request =
        fresh_request(service_address(Service::downloads) + "/latest/download/" + std::string(name));
    request.headers.emplace_back("Accept", "application/json");
    // The player has to wait until all sources of updates have answered.
    request.silenceLimit = std::chrono::seconds(10);
    const ServiceWording wording = {
        .unreachable = "Could not check for app updates right now.",
        .refused = "Update server is temporarily unavailable.",
        .invalid = "Received an invalid update manifest.",
    };
    auto answer = take_answer(wording, [&] { return http.send(std::move(request)); });
    // This must come before the general check, which would report a file that is not published as
    // a failure of the server.
    if (answer.status == 404) return std::nullopt;
    if (!answer.ok()) throw Failure(wording.refused);
    return std::move(answer.body);
}

std::string download_package(
    HttpClient& http, const std::string& address, decltype(HttpRequest::progress) progress) {
    // An address that cannot be parsed is refused here too, with the same message as a broken
    // manifest.
    if (!is_safe_address(address)) throw Failure("Received an invalid update manifest.");
    auto request = fresh_request(address);
    request.progress = std::move(progress);
    const ServiceWording wording = {
        .unreachable = "Could not download the update package. Check your internet connection.",
        .refused = "Update download is temporarily unavailable.",
        .invalid = "Interrupted while downloading the update package.",
    };
    // A 404 has no special meaning here, unlike in fetch_published, because the package was
    // announced.
    return take_granted_answer(wording, [&] { return http.send(std::move(request)); }).body;
}

}  // namespace tallowick
