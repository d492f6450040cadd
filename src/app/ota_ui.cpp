#include "ota_ui.h"

#include <unistd.h>

#include <mutex>

#include "archive.h"
#include "build_settings.h"
#include "clock.h"
#include "digest.h"
#include "failure.h"
#include "files.h"
#include "minisign.h"
#include "services.h"
#include "system.h"
#include "url.h"
#include "version.h"

namespace tallowick {
namespace {

const Failure unreachable("Could not check for app updates right now.");

// The time in the address keeps caches on the way from answering with an old file.
std::string with_time(const std::string& address) {
    return address + (address.find('?') == std::string::npos ? "?t=" : "&t=") +
           std::to_string(unix_time_secs());
}

HttpRequest fresh_request(const std::string& address) {
    HttpRequest request;
    request.url = with_time(address);
    request.headers = {{"User-Agent", "Tallowick"}, {"Cache-Control", "no-cache"}};
    return request;
}

// Nothing when none is published.
std::optional<OtaUiManifest> fetch_ui_manifest(HttpClient& http) {
    auto request = fresh_request(service_address(Service::downloads) + "/latest/download/ui-manifest.json");
    request.headers.emplace_back("Accept", "application/json");
    HttpResponse answer;
    try {
        answer = http.send(std::move(request));
    } catch (const HttpFailure& failure) {
        if (!failure.answered) throw unreachable;
        throw Failure("Received an invalid update manifest.");
    }
    if (answer.status == 404) return std::nullopt;
    if (!answer.ok()) throw Failure("Update server is temporarily unavailable.");
    try {
        return read_json<OtaUiManifest>(answer.body);
    } catch (const JsonError&) {
        throw Failure("Received an invalid update manifest.");
    }
}

// Whether the bundle runs with this program and is newer than the interface inside it.
bool is_usable(const OtaUiManifest& manifest) {
    return manifest.backendApiVersion == backendApiVersion &&
           is_newer_version(programVersion, manifest.uiVersion);
}

std::optional<OtaUiManifest> installed_manifest() {
    const auto text = read_file(active_ui_bundle_dir() / "manifest.json");
    if (!text) return std::nullopt;
    try {
        return read_json<OtaUiManifest>(*text);
    } catch (const JsonError&) {
        return std::nullopt;
    }
}

// Scripts run with every right of the page, so they arrive encrypted; a stand-in on this machine need not be.
bool is_safe_address(const std::string& address) {
    const auto url = parse_url(address);
    const bool ownStandIn = service_address(Service::downloads) != built_in_address(Service::downloads) &&
                            address.starts_with(service_address(Service::downloads) + "/");
    return url && (url->scheme == "https" || ownStandIn);
}

std::string download_bundle(HttpClient& http, const OtaUiManifest& manifest) {
    if (!is_safe_address(manifest.bundleUrl)) throw Failure("Received an invalid update manifest.");
    HttpResponse answer;
    try {
        answer = http.send(fresh_request(manifest.bundleUrl));
    } catch (const HttpFailure& failure) {
        throw Failure(failure.answered
                          ? "Interrupted while downloading the update package."
                          : "Could not download the update package. Check your internet connection.");
    }
    if (!answer.ok()) throw Failure("Update download is temporarily unavailable.");
    return std::move(answer.body);
}

void check(std::error_code error, const std::string& sentence) {
    if (error) throw Failure(sentence + ": " + error.message());
}

// Two renames: the old bundle is gone only when the new one stands in its place.
void activate(const fs::path& staging) {
    const auto current = active_ui_bundle_dir(), aside = fs::path(staging) += "-old";
    std::error_code error, ignored;
    fs::rename(current, aside, error);
    const bool hadOne = !error;
    fs::rename(staging, current, error);
    if (error && hadOne) fs::rename(aside, current, ignored);
    if (error) fs::remove_all(staging, ignored);
    check(error, "Failed to activate OTA UI bundle");
    fs::remove_all(aside, ignored);
}

}  // namespace

fs::path ota_ui_dir() {
    const auto home = data_home();
    return (home.empty() ? fs::path(".") : home) / "Tallowick" / "ota-ui";
}

fs::path active_ui_bundle_dir() { return ota_ui_dir() / "current"; }

std::string active_ui_version() {
    const auto manifest = installed_manifest();
    return manifest && is_usable(*manifest) ? manifest->uiVersion : std::string(programVersion);
}

std::optional<ActiveOtaUi> read_active_ui_bundle() {
    const auto manifest = installed_manifest();
    if (!manifest) return std::nullopt;
    const auto folder = active_ui_bundle_dir();
    if (!is_usable(*manifest)) {
        std::error_code ignored;
        fs::remove_all(folder, ignored);
        return std::nullopt;
    }
    const auto script = read_file(folder / "ui-bundle.js");
    if (!script || !is_utf8(*script)) return std::nullopt;
    const auto style = read_file(folder / "ui-bundle.css").value_or("");
    return ActiveOtaUi{manifest->uiVersion, *script, is_utf8(style) ? style : ""};
}

void remove_active_ui_bundle() {
    std::error_code error;
    fs::remove_all(active_ui_bundle_dir(), error);
    if (error) throw Failure("Failed to clear OTA UI: " + error.message());
}

std::optional<OtaUiUpdate> check_ota_ui_update(HttpClient& http) {
    const auto manifest = fetch_ui_manifest(http);
    if (!manifest || manifest->backendApiVersion != backendApiVersion) return std::nullopt;
    if (!is_newer_version(active_ui_version(), manifest->uiVersion)) return std::nullopt;
    return OtaUiUpdate{manifest->uiVersion, manifest->notes, manifest->backendApiVersion};
}

void check_ui_bundle(const OtaUiManifest& manifest, std::string_view archive, std::string_view releaseKey) {
    const bool whole = equal_ignoring_case(trim(manifest.sha256), sha256_hex(archive));
    const bool ours = releaseKey.empty() || is_signed(archive, manifest.signature, releaseKey);
    if (!whole || !ours) throw Failure("Downloaded update failed integrity check. Please try again.");
}

void unpack_ui_bundle(std::string_view bytes, const fs::path& folder) {
    bool hasScript = false;
    try {
        const auto archive = Archive::of_bytes(bytes);
        for (const auto& entry : archive.entries()) {
            const auto name = entry.name.substr(entry.name.find_last_of("/\\") + 1);
            if (name != "ui-bundle.js" && name != "ui-bundle.css") continue;
            try {
                check(replace_file(folder / name, archive.read(entry)), "Failed to write " + name);
            } catch (const DamagedArchive& damaged) {
                throw Failure("Failed to extract " + name + ": " + damaged.what());
            }
            hasScript = hasScript || name == "ui-bundle.js";
        }
    } catch (const DamagedArchive& damaged) {
        throw Failure("Invalid OTA UI zip: " + std::string(damaged.what()));
    }
    if (!hasScript) throw Failure("OTA UI bundle zip is missing ui-bundle.js");
}

std::string install_ota_ui_update(HttpClient& http) {
    const auto manifest = fetch_ui_manifest(http);
    if (!manifest) throw Failure("No OTA UI manifest published yet");
    if (manifest->backendApiVersion != backendApiVersion) {
        throw Failure("A full Tallowick app update is required for this version.");
    }
    const auto archive = download_bundle(http, *manifest);
    check_ui_bundle(*manifest, archive, releaseKey);

    static std::mutex lock;  // installs share the staging folder
    const std::lock_guard guard(lock);
    const auto staging = ota_ui_dir() / ("staging-" + std::to_string(::getpid()));
    std::error_code error;
    fs::create_directories(ota_ui_dir(), error);
    check(error, "Failed to create ota-ui dir");
    fs::remove_all(staging, error);
    fs::create_directories(staging, error);
    check(error, "Failed to create staging dir");
    unpack_ui_bundle(archive, staging);
    check(replace_file(staging / "manifest.json", write_pretty_json(*manifest)),
        "Failed to write manifest.json");
    activate(staging);
    return manifest->uiVersion;
}

}  // namespace tallowick
