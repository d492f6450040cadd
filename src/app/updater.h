#pragma once

#include <optional>
#include <string>
#include <vector>

#include "github.h"
#include "http.h"
#include "record.h"

namespace tallowick {

struct GithubAppUpdate {
    std::string currentVersion;
    std::string latestVersion;
    std::string releaseUrl;
    std::optional<std::string> downloadUrl;
    std::string notes;
};

constexpr auto describe(Type<GithubAppUpdate>) {
    return record(field<&GithubAppUpdate::currentVersion>,
        field<&GithubAppUpdate::latestVersion>,
        field<&GithubAppUpdate::releaseUrl>,
        field<&GithubAppUpdate::downloadUrl>,
        field<&GithubAppUpdate::notes>);
}

// The address of the file that installs the program. It is recognised by its ending.
std::optional<std::string> pick_installer_asset(const std::vector<GhAsset>& assets);

// A newer release that the player can download manually.
std::optional<GithubAppUpdate> check_github_app_update(HttpClient& http);

// Opens the program's folder in the file manager, because this system has no uninstaller.
std::string launch_uninstaller();

}  // namespace tallowick
