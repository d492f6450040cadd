#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "http.h"
#include "record.h"

// An interface that was downloaded runs in place of the one that the program carries, when it fits the
// program and is newer. It lies in one folder, put there whole.
namespace tallowick {

inline constexpr std::uint32_t backendApiVersion = 32;

struct OtaUiManifest {
    std::string uiVersion;
    std::uint32_t backendApiVersion = 0;
    std::string sha256;
    std::string bundleUrl;
    std::string notes;
    // minisign, of the bundle's archive. Its trusted comment is "tallowick-ui-" and the version, so that a
    // signed older one cannot pass for a newer.
    std::string signature;
};

constexpr auto describe(Type<OtaUiManifest>) {
    return record(field<&OtaUiManifest::uiVersion>,
        field<&OtaUiManifest::backendApiVersion>,
        field<&OtaUiManifest::sha256>,
        field<&OtaUiManifest::bundleUrl>,
        field<&OtaUiManifest::notes>(or_default),
        field<&OtaUiManifest::signature>(or_default | left_out));
}

struct OtaUiUpdate {
    std::string version;
    std::string notes;
    std::uint32_t backendApiVersion = 0;
};

constexpr auto describe(Type<OtaUiUpdate>) {
    return record(
        field<&OtaUiUpdate::version>, field<&OtaUiUpdate::notes>, field<&OtaUiUpdate::backendApiVersion>);
}

struct ActiveOtaUi {
    std::string version;
    std::string js;
    std::string css;
};

constexpr auto describe(Type<ActiveOtaUi>) {
    return record(field<&ActiveOtaUi::version>, field<&ActiveOtaUi::js>, field<&ActiveOtaUi::css>);
}

std::filesystem::path active_ui_bundle_dir();

std::string active_ui_version();  // the version that the program reports as its own
void remove_active_ui_bundle();

// The bundle for a page that begins. One that no longer fits is deleted, and so is one that a page was given
// before and that was neither kept nor pardoned since: it draws nothing, and the page is also what looks for
// updates.
std::optional<ActiveOtaUi> read_active_ui_bundle();
void keep_ui_bundle();  // the page has drawn
// The player has closed the window. If the bundle had not drawn yet, it gets one more try.
void pardon_ui_bundle();

std::optional<OtaUiUpdate> check_ota_ui_update(HttpClient& http);
std::string install_ota_ui_update(HttpClient& http);  // the version that was installed

// Checks the archive of a bundle against its manifest. With a release key the signature must hold too.
void check_ui_bundle(const OtaUiManifest& manifest, std::string_view archive, std::string_view releaseKey);

// Puts the bundle's files into an empty folder. Nothing else of the archive reaches the disk.
void unpack_ui_bundle(std::string_view archive, const std::filesystem::path& folder);

}  // namespace tallowick
