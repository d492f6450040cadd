#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "archive.h"
#include "curseforge.h"
#include "events.h"
#include "failure.h"

namespace tallowick {

// The progress of an installation.
struct AddonProgress {
    std::string key;
    std::string stage;  // "downloading", "browser_download", "extracting" or "done"
    std::optional<std::uint8_t> percent;
};

constexpr auto describe(Type<AddonProgress>) {
    return record(field<&AddonProgress::key>, field<&AddonProgress::stage>, field<&AddonProgress::percent>);
}

constexpr Event<AddonProgress> addonProgress{"addon-progress"};

// Reports the progress of one installation to the page, under the key that the page has given.
class AddonProgressReporter {
public:
    AddonProgressReporter(const Events& events, std::string key) : events_(events), key_(std::move(key)) {}

    void report(std::string_view stage, std::optional<std::uint8_t> percent = std::nullopt) const {
        events_.emit(addonProgress, {key_, std::string(stage), percent});
    }

private:
    const Events& events_;
    std::string key_;
};

// Decides which percentages are reported: every fifth, and everything from 99 on. A complete download is 99,
// because the installation goes on after it.
class DownloadSteps {
public:
    std::optional<std::uint8_t> next(std::uint64_t received, std::optional<std::uint64_t> length);

private:
    std::uint8_t last_ = 0;
};

// Downloads an add-on's archive. A large one is written into the folder, not kept in memory, and is deleted
// when the archive is closed. Throws DamagedDownload if the download is not an archive, else a Failure.
// `reporter` may be null.
Archive download_addon_archive(HttpClient& http, const fs::path& folder, const std::string& address,
    const AddonProgressReporter* reporter = nullptr);

struct DamagedDownload : Failure {
    DamagedDownload() : Failure("Downloaded file was not a valid .zip archive. Please try again.") {}
};

// Downloads an add-on's archive from CurseForge, whose file servers also need the key.
Archive download_curseforge_archive(const CurseForgeAccess& access, const fs::path& folder,
    const std::string& address, const AddonProgressReporter* reporter = nullptr);

}  // namespace tallowick
