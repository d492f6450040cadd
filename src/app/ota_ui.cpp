#include "ota_ui.h"

#include "build_settings.h"
#include "clock.h"
#include "failure.h"
#include "files.h"
#include "services.h"
#include "system.h"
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

}  // namespace tallowick
