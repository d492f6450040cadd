#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "download.h"

namespace tallowick {

// A release that can only be downloaded from CurseForge with a browser.
struct BrowserRelease {
    std::string addonName;
    std::string slug;
    std::string fileName;
    std::string page;
    std::vector<std::string> folders;  // all folders in its archive, if they are known
};

// Opens the release's page in the player's browser and waits up to 90 seconds for the archive in the
// downloads folder. The archive stays there. Returns its path, or throws a Failure.
std::filesystem::path download_in_browser(
    const BrowserRelease& release, const AddonProgressReporter& reporter);

// Finds a release's archive among the downloads that arrive from now on.
class DownloadsWatch {
public:
    DownloadsWatch(std::filesystem::path downloads, const BrowserRelease& release);

    // Checks the folder once. An archive counts if it can be opened and has not grown since the last check.
    std::optional<std::filesystem::path> look();

private:
    struct State {
        std::uintmax_t size;
        std::filesystem::file_time_type written;
        bool operator==(const State&) const = default;
    };
    using Archives = std::map<std::filesystem::path, State>;

    Archives archives() const;
    bool is_named_alike(const std::filesystem::path& archive) const;
    bool is_wanted(const std::filesystem::path& archive) const;

    std::filesystem::path downloads_;
    std::string fileKey_, slugKey_;
    std::vector<std::string> folders_;
    Archives before_, lastSeen_;
};

}  // namespace tallowick
