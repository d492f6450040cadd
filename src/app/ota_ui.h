#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "http.h"
#include "record.h"

// A downloaded interface is used in place of the program's own one if it is newer and works with the program.
// All of its files are in one folder, which is always replaced as a whole. A program without a release key
// uses no downloaded interface.
namespace tallowick {

// A downloaded interface only runs on a program of its own level. Raise the level by one if the page uses
// something that the last release does not have, or if a command now answers differently. One raise between
// two releases is enough for all such changes.
inline constexpr std::uint32_t backendApiVersion = 34;

struct OtaUiManifest {
    std::string uiVersion;
    std::uint32_t backendApiVersion = 0;
    std::string sha256;
    std::string bundleUrl;
    std::string notes;
    // The minisign signature of the bundle's archive. The signed comment is "tallowick-ui-" and the version,
    // so that nobody can offer an old interface as a newer one.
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

std::string active_ui_version();  // the program's own version
void remove_active_ui_bundle();

// The downloaded interface for a new page. It is deleted if it no longer works with the program. It is also
// deleted if an earlier page got it and never drew anything: the page is needed for finding updates, so a
// broken one must not stay.
std::optional<ActiveOtaUi> read_active_ui_bundle();
void keep_ui_bundle();  // the page has drawn
// The player has closed the window. If the interface had not drawn anything yet, it gets one more try.
void pardon_ui_bundle();

std::optional<OtaUiUpdate> check_ota_ui_update(HttpClient& http);
std::string install_ota_ui_update(HttpClient& http);  // the version that was installed

// Compares the archive of an interface with its manifest, and checks its signature.
void check_ui_bundle(const OtaUiManifest& manifest, std::string_view archive, std::string_view releaseKey);

// Writes the interface's files into an empty folder. Nothing else from the archive is written to the disk.
void unpack_ui_bundle(std::string_view archive, const std::filesystem::path& folder);

}  // namespace tallowick
