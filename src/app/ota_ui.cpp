/*
 * Finds, installs and loads newer versions of the interface, which are kept in the folder
 * "current" under the data folder. An installation is downloaded, checked and unpacked into a
 * staging folder, and only then takes the place of "current". read_active_ui_bundle hands the
 * bundle to a page and leaves a mark in its folder. keep_ui_bundle removes the mark once the page
 * has drawn, and pardon_ui_bundle changes it if the page was closed first. A mark that is still
 * there at the next reading means that the bundle failed, and it is deleted.
 */
#include "ota_ui.h"

#include <unistd.h>

#include <mutex>

#include "archive.h"
#include "build_settings.h"
#include "digest.h"
#include "downloads_host.h"
#include "failure.h"
#include "files.h"
#include "minisign.h"
#include "system.h"
#include "version.h"

namespace tallowick {
namespace {

fs::path ota_ui_dir() {
    // Without a data folder, the path is relative to the working directory.
    const auto home = data_home();
    return (home.empty() ? fs::path(".") : home) / "Tallowick" / "ota-ui";
}

std::optional<OtaUiManifest> fetch_ui_manifest(HttpClient& http) {
    const auto text = fetch_published(http, "ui-manifest.json");
    if (!text) return std::nullopt;
    try {
        return read_json<OtaUiManifest>(*text);
    } catch (const JsonError&) {
        throw Failure("Received an invalid update manifest.");
    }
}

// Whether the downloaded interface works with this program and is newer than the one inside it. Without a
// key, nobody could tell who made it.
bool is_usable(const OtaUiManifest& manifest) {
    // After an update of the program to 1.5.0, a downloaded interface 1.4.0 is no longer newer, so
    // the built-in one is used again.
    return !releaseKey.empty() && manifest.backendApiVersion == backendApiVersion &&
           is_newer_version(programVersion, manifest.uiVersion);
}

std::optional<OtaUiManifest> installed_manifest() {
    const auto text = read_file(active_ui_bundle_dir() / "manifest.json");
    return text ? try_read_json<OtaUiManifest>(*text) : std::nullopt;
}

// This file exists from the moment when a page gets the bundle until the page has drawn it.
fs::path drawing_mark() { return active_ui_bundle_dir() / "drawing"; }
// The file's content if the player closed the page before it was drawn, and the content while the next page
// tries it.
constexpr std::string_view closedEarly = "closed early", lastTry = "last try";

void check(std::error_code error, const std::string& sentence) {
    if (error) throw Failure(sentence + ": " + error.message());
}

}  // namespace

fs::path active_ui_bundle_dir() { return ota_ui_dir() / "current"; }

std::string active_ui_version() {
    const auto manifest = installed_manifest();
    return manifest && is_usable(*manifest) ? manifest->uiVersion : std::string(programVersion);
}

std::optional<ActiveOtaUi> read_active_ui_bundle() {
    const auto manifest = installed_manifest();
    if (!manifest) return std::nullopt;
    const auto folder = active_ui_bundle_dir();
    const auto mark = read_file(drawing_mark());
    // An empty mark or "last try" means that a page got the bundle and neither drew it nor was
    // pardoned. "closed early" allows one more attempt.
    if (!is_usable(*manifest) || (mark && mark != closedEarly)) {
        remove_whole(folder);
        return std::nullopt;
    }
    const auto script = read_file(folder / "ui-bundle.js");
    // No mark is written in this case, because no page gets the bundle.
    if (!script || !is_utf8(*script)) return std::nullopt;
    const auto style = read_file(folder / "ui-bundle.css").value_or("");
    // The mark is written before the bundle is handed out, so it remains even if the page brings
    // the program down. It goes from none to empty, or from "closed early" to "last try".
    replace_file(drawing_mark(), mark ? lastTry : "");
    return ActiveOtaUi{manifest->uiVersion, *script, is_utf8(style) ? style : ""};
}

void keep_ui_bundle() { remove_whole(drawing_mark()); }

void pardon_ui_bundle() {
    // Only an empty mark is changed. "last try" stays, so closing early is pardoned once, and
    // without a mark none is created.
    if (read_file(drawing_mark()) == "") replace_file(drawing_mark(), closedEarly);
}

void remove_active_ui_bundle() {
    std::error_code error;
    fs::remove_all(active_ui_bundle_dir(), error);
    if (error) throw Failure("Failed to clear OTA UI: " + error.message());
}

std::optional<OtaUiUpdate> check_ota_ui_update(HttpClient& http) {
    if (releaseKey.empty()) return std::nullopt;
    const auto manifest = fetch_ui_manifest(http);
    if (!manifest || manifest->backendApiVersion != backendApiVersion) return std::nullopt;
    // The comparison is with the interface in use, not with the program, so an installed update is
    // not offered again.
    if (!is_newer_version(active_ui_version(), manifest->uiVersion)) return std::nullopt;
    return OtaUiUpdate{manifest->uiVersion, manifest->notes, manifest->backendApiVersion};
}

void check_ui_bundle(const OtaUiManifest& manifest, std::string_view archive, std::string_view releaseKey) {
    // The hash comes from the same manifest as the address, so it shows only that the download is
    // whole. Who made it is for the signature to show.
    const bool whole = equal_ignoring_case(trim(manifest.sha256), sha256_hex(archive));
    const auto name = "tallowick-ui-" + manifest.uiVersion;
    const bool ours = is_signed(archive, manifest.signature, releaseKey, name);
    if (!whole || !ours) throw Failure("Downloaded update failed integrity check. Please try again.");
}

void unpack_ui_bundle(std::string_view bytes, const fs::path& folder) {
    bool hasScript = false;
    try {
        const auto archive = Archive::of_bytes(bytes);
        for (const auto& entry : archive.entries()) {
            // Folders in the archive are ignored: "dist/ui-bundle.js" becomes "ui-bundle.js".
            // Without a slash, find_last_of gives npos, and adding 1 wraps to 0, which keeps the
            // whole name.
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
    // The style sheet may be missing, since read_active_ui_bundle then uses an empty one. Without
    // the script there is nothing to run.
    if (!hasScript) throw Failure("OTA UI bundle zip is missing ui-bundle.js");
}

std::string install_ota_ui_update(HttpClient& http) {
    const auto manifest = fetch_ui_manifest(http);
    if (!manifest) throw Failure("No OTA UI manifest published yet");
    if (manifest->backendApiVersion != backendApiVersion) {
        throw Failure("A full Tallowick app update is required for this version.");
    }
    const auto archive = download_package(http, manifest->bundleUrl);
    // This must stay before the first write, so that an archive that fails the check never reaches
    // the disk.
    check_ui_bundle(*manifest, archive, releaseKey);

    static std::mutex lock;  // all installations share the staging folder
    const std::lock_guard guard(lock);
    // The mutex covers only this process. The process id keeps other running copies of the program
    // out of this folder.
    const auto staging = ota_ui_dir() / ("staging-" + std::to_string(::getpid()));
    std::error_code error;
    fs::create_directories(ota_ui_dir(), error);
    check(error, "Failed to create ota-ui dir");
    // Leftovers of an interrupted attempt, such as an old style sheet, would otherwise become part
    // of the new bundle.
    fs::remove_all(staging, error);
    fs::create_directories(staging, error);
    check(error, "Failed to create staging dir");
    unpack_ui_bundle(archive, staging);
    check(replace_file(staging / "manifest.json", write_pretty_json(*manifest)),
        "Failed to write manifest.json");
    // The mark of the old bundle goes with its folder, so the new one starts without any.
    error = replace_folder(active_ui_bundle_dir(), staging);
    // The staging folder is removed first, because the check below throws.
    if (error) remove_whole(staging);
    check(error, "Failed to activate OTA UI bundle");
    return manifest->uiVersion;
}

}  // namespace tallowick
