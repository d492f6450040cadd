#include "download.h"

#include <algorithm>

#include "service_answer.h"

namespace tallowick {
namespace {

template <class Send>
std::string receive_archive(
    const std::string& address, const AddonProgressReporter* reporter, const Send& send) {
    HttpRequest request{.url = address,
        .headers = {{"User-Agent", "Tallowick/0.4.0"}},
        .largestBody = 512 << 20};  // voice packs have hundreds of megabytes
    DownloadSteps steps;
    if (reporter != nullptr) {
        reporter->report("downloading", 0);
        request.progress = [&](std::uint64_t received, std::optional<std::uint64_t> length) {
            if (const auto percent = steps.next(received, length)) reporter->report("downloading", percent);
        };
    }
    const ServiceWording wording = {
        .unreachable = "Could not download the addon archive. Check your internet connection.",
        .refused = "The addon download link is temporarily unavailable. Please try again.",
        .invalid = "The download was interrupted before finishing. Please try again.",
    };
    return take_granted_answer(wording, [&] { return send(request); }).body;
}

}  // namespace

std::optional<std::uint8_t> DownloadSteps::next(std::uint64_t received, std::optional<std::uint64_t> length) {
    if (!length || *length == 0) return std::nullopt;
    const auto shown = static_cast<std::uint8_t>(std::min<std::uint64_t>(received * 100 / *length, 99));
    if (shown < 99 && shown < last_ + 5) return std::nullopt;
    return last_ = shown;
}

std::string download_addon_archive(
    HttpClient& http, const std::string& address, const AddonProgressReporter* reporter) {
    return receive_archive(address, reporter, [&](const HttpRequest& request) { return http.send(request); });
}

std::string download_curseforge_archive(
    const CurseForgeAccess& access, const std::string& address, const AddonProgressReporter* reporter) {
    return receive_archive(address, reporter, [&](const HttpRequest& request) {
        auto response = send_curseforge_request(
            access, [&](const std::string& key) { return with_curseforge_key(request, key); });
        if (response.status == 401 && !access.isKeyGood()) throw Failure(curseforgeKeyRefused);
        return response;
    });
}

}  // namespace tallowick
