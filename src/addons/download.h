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

// How far an installation is.
struct AddonProgress {
    std::string key;
    std::string stage;  // "downloading", "browser_download", "extracting" or "done"
    std::optional<std::uint8_t> percent;
};

constexpr auto describe(Type<AddonProgress>) {
    return record(field<&AddonProgress::key>, field<&AddonProgress::stage>, field<&AddonProgress::percent>);
}

constexpr Event<AddonProgress> addonProgress{"addon-progress"};

// Tells the page about one installation, under the key by which it knows it.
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

// Which percentages of a download are worth an event: steps of five, and everything from 99 on. Whole is 99,
// since the installation is not done with it.
class DownloadSteps {
public:
    std::optional<std::uint8_t> next(std::uint64_t received, std::optional<std::uint64_t> length);

private:
    std::uint8_t last_ = 0;
};

// Brings an add-on's archive. A large one lies in the folder until the archive is closed, not in memory.
// Throws DamagedDownload when what came is no archive, else a Failure. Without a reporter no progress is
// told.
Archive download_addon_archive(HttpClient& http, const fs::path& folder, const std::string& address,
    const AddonProgressReporter* reporter = nullptr);

struct DamagedDownload : Failure {
    DamagedDownload() : Failure("Downloaded file was not a valid .zip archive. Please try again.") {}
};

// The same from an address that CurseForge gave: its file servers want the key too.
Archive download_curseforge_archive(const CurseForgeAccess& access, const fs::path& folder,
    const std::string& address, const AddonProgressReporter* reporter = nullptr);

}  // namespace tallowick
