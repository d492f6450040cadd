#include "updater.h"

#include "build_settings.h"
#include "failure.h"
#include "ota_ui.h"
#include "services.h"
#include "text.h"
#include "version.h"

namespace tallowick {
namespace {

struct GhRelease {
    std::string tag_name;
    std::string html_url;
    std::optional<std::string> body;
    std::vector<GhAsset> assets;
};

constexpr auto describe(Type<GhRelease>) {
    return record("GhRelease",
        field("tag_name", &GhRelease::tag_name),
        field("html_url", &GhRelease::html_url),
        field("body", &GhRelease::body),
        field("assets", &GhRelease::assets, or_default));
}

}  // namespace

std::optional<std::string> pick_installer_asset(const std::vector<GhAsset>& assets) {
    for (const std::string_view suffix : {"-setup.exe", ".msi", ".exe"}) {
        for (const auto& asset : assets) {
            if (lower(asset.name).ends_with(suffix)) return asset.browser_download_url;
        }
    }
    return std::nullopt;
}

std::optional<GithubAppUpdate> check_github_app_update(HttpClient& http) {
    return check_releases(http, releaseRepository);
}

std::optional<GithubAppUpdate> check_releases(HttpClient& http, std::string_view repository) {
    if (repository.empty()) return std::nullopt;
    const Failure unavailable("Could not check for app updates right now.");
    const auto current = active_ui_version();

    HttpRequest request;
    request.url =
        service_address(Service::github_api) + "/repos/" + std::string(repository) + "/releases/latest";
    request.headers = {{"User-Agent", "Tallowick/" + current}, {"Accept", "application/vnd.github+json"}};
    HttpResponse answer;
    try {
        answer = http.send(std::move(request));
    } catch (const HttpFailure&) {
        throw unavailable;
    }
    if (answer.status == 403 || answer.status == 429) {
        throw Failure("GitHub rate limit reached. Please wait a minute and try again.");
    }
    if (!answer.ok()) throw unavailable;

    GhRelease release;
    try {
        release = read_json<GhRelease>(answer.body);
    } catch (const JsonError&) {
        throw Failure("Received an unexpected update response from GitHub.");
    }
    const std::string latest(strip_version_mark(release.tag_name));
    if (!is_newer_version(current, latest)) return std::nullopt;
    const auto installer = pick_installer_asset(release.assets);
    if (!installer) return std::nullopt;
    return GithubAppUpdate{current, latest, release.html_url, installer, release.body.value_or("")};
}

std::string launch_uninstaller() {
    throw Failure("Tallowick has no uninstaller on this system. Delete its folder to remove it.");
}

}  // namespace tallowick
