/*
 * Fetches an add-on's archive over HTTP and hands it back opened. Both public functions go through
 * receive_archive and differ only in the `send` they pass: one uses the HttpClient directly, the
 * other adds a CurseForge key. receive_archive builds the request, sends it through
 * take_granted_answer and send_whole, and opens the result from memory or from a temporary file.
 * Meanwhile, DownloadSteps decides which percentages reach the reporter.
 */
#include "download.h"

#include <algorithm>

#include "service_answer.h"

namespace tallowick {
namespace {

using ArchiveRequest = std::function<HttpResponse(const HttpRequest& request)>;

// Add-ons that read quests aloud have several gigabytes.
constexpr std::uint64_t mostInMemory = 32 << 20, largestArchive = std::uint64_t(8) << 30;

HttpResponse send_whole(const HttpRequest& request, const ArchiveRequest& send) {
    try {
        return send(request);
    } catch (const HttpFailure& failure) {
        if (failure.cause == HttpFailure::Cause::length)
            throw Failure("This addon is larger than 8 GB, the most that can be installed.");
        if (failure.cause == HttpFailure::Cause::file)
            throw Failure("The addon could not be stored. Check the free space on your disk.");
        // Other causes go on unchanged to take_granted_answer, which was given the wordings.
        throw;
    }
}

Archive receive_archive(const fs::path& folder, const std::string& address,
    const AddonProgressReporter* reporter, const ArchiveRequest& send) {
    const TemporaryFile file(folder);
    HttpRequest request{.url = address,
        .headers = {{"User-Agent", "Tallowick/0.4.0"}},
        .saveTo = file.path(),
        .mostInMemory = mostInMemory,
        .largestBody = largestArchive};
    DownloadSteps steps;
    if (reporter != nullptr) {
        reporter->report("downloading", 0);
        // Refers to local variables, so the request must not be used after this call.
        request.progress = [&](std::uint64_t received, std::optional<std::uint64_t> length) {
            if (const auto percent = steps.next(received, length)) reporter->report("downloading", percent);
        };
    }
    const ServiceWording wording = {
        .unreachable = "Could not download the addon archive. Check your internet connection.",
        .refused = "The addon download link is temporarily unavailable. Please try again.",
        .invalid = "The download was interrupted before finishing. Please try again.",
    };
    auto answer = take_granted_answer(wording, [&] { return send_whole(request, send); });
    try {
        // An empty body means that the archive is read from the temporary file.
        return answer.body.empty() ? Archive::open(file.path()) : Archive::holding(std::move(answer.body));
    } catch (const std::runtime_error&) {
        throw DamagedDownload();
    }
}

}  // namespace

std::optional<std::uint8_t> DownloadSteps::next(std::uint64_t received, std::optional<std::uint64_t> length) {
    if (!length || *length == 0) return std::nullopt;
    // Multiplies first, because the division drops fractions: 30 of 200 bytes give 15. The limit
    // also holds if more bytes arrive than were announced.
    const auto shown = static_cast<std::uint8_t>(std::min<std::uint64_t>(received * 100 / *length, 99));
    // Counts from the last reported value: after 7, the next one is at least 12. A 0 is never
    // returned, so receive_archive reports it itself.
    if (shown < 99 && shown < last_ + 5) return std::nullopt;
    return last_ = shown;
}

Archive download_addon_archive(HttpClient& http, const fs::path& folder, const std::string& address,
    const AddonProgressReporter* reporter) {
    return receive_archive(
        folder, address, reporter, [&](const HttpRequest& request) { return http.send(request); });
}

Archive download_curseforge_archive(const CurseForgeAccess& access, const fs::path& folder,
    const std::string& address, const AddonProgressReporter* reporter) {
    return receive_archive(folder, address, reporter, [&](const HttpRequest& request) {
        auto response = send_curseforge_request(
            access, [&](const std::string& key) { return with_curseforge_key(request, key); });
        // The key is only blamed if isKeyGood denies it too. Otherwise the 401 is returned like
        // any other response.
        if (response.status == 401 && !access.isKeyGood()) throw Failure(curseforgeKeyRefused);
        return response;
    });
}

}  // namespace tallowick
