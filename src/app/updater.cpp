/*
 * Looks for a newer release on GitHub, and helps the player to remove the program by hand. The
 * check compares the running version with the release first and picks an installer only for a
 * newer one. It returns nothing if either step finds nothing, and throws a Failure if no release
 * was received.
 */
#include "updater.h"

#include "build_settings.h"
#include "failure.h"
#include "ota_ui.h"
#include "system.h"
#include "text.h"
#include "version.h"

namespace tallowick {

std::optional<std::string> pick_installer_asset(const std::vector<GhAsset>& assets) {
    // The endings form the outer loop, so their order decides and not that of the assets. If
    // app.exe is listed before app-setup.exe, the latter is still chosen.
    for (const std::string_view suffix : {"-setup.exe", ".msi", ".exe"}) {
        for (const auto& asset : assets) {
            if (lower(asset.name).ends_with(suffix)) return asset.browser_download_url;
        }
    }
    return std::nullopt;
}

std::optional<GithubAppUpdate> check_github_app_update(HttpClient& http) {
    if (releaseRepository.empty()) return std::nullopt;
    const auto current = active_ui_version();
    const ServiceWording sentences = {
        .unreachable = "Could not check for app updates right now.",
        .refused = "Could not check for app updates right now.",
        .invalid = "Received an unexpected update response from GitHub.",
    };
    const auto release = fetch_release(http, releaseRepository, "", sentences, "Tallowick/" + current);
    if (!release) throw Failure(sentences.refused);
    // A tag such as v1.4.0 is compared and shown as 1.4.0.
    const std::string latest(strip_version_mark(release->tag_name));
    if (!is_newer_version(current, latest)) return std::nullopt;
    const auto installer = pick_installer_asset(release->assets);
    if (!installer) return std::nullopt;
    return GithubAppUpdate{current, latest, release->html_url, installer, release->body.value_or("")};
}

std::string launch_uninstaller() {
    try {
        reveal_file(program_path());
    } catch (const std::runtime_error&) {
        throw Failure("To uninstall Tallowick, quit it and delete " + program_path().string());
    }
    return "Opened Tallowick's folder — quit Tallowick and delete it there to uninstall.";
}

}  // namespace tallowick
