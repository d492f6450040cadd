#pragma once

#include <cstdint>
#include <ctime>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

#include "file_stamps.h"

namespace tallowick {

// The fingerprints of folders. They are only calculated again if a file has changed, because the list of
// add-ons is read every few minutes, also while the game is running.
class KnownFingerprints {
public:
    explicit KnownFingerprints(std::function<std::time_t()> now = [] { return std::time(nullptr); })
        : now_(std::move(now)) {}

    std::vector<std::uint32_t> of(const std::filesystem::path& folder);

private:
    struct Known {
        std::vector<std::uint32_t> numbers;
        FileStamps sources;
    };

    const std::function<std::time_t()> now_;
    std::mutex lock_;
    std::unordered_map<std::string, std::shared_ptr<const Known>> byFolder_;  // guarded by the lock
};

}  // namespace tallowick
