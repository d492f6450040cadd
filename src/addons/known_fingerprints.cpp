#include "known_fingerprints.h"

#include <sys/stat.h>

#include <algorithm>

#include "fingerprint.h"

namespace tallowick {
namespace {

namespace fs = std::filesystem;

// Differs whenever a file's content, or the list of a folder, does: no program can set the time of the last
// change.
struct State {
    std::int64_t size = 0, seconds = 0, nanoseconds = 0;  // all zero for what is gone
    bool operator==(const State&) const = default;
};

State state_of(const fs::path& path) {
    struct stat status {};
    if (::stat(path.c_str(), &status) != 0) return {};
    return {status.st_size, status.st_ctim.tv_sec, status.st_ctim.tv_nsec};
}

}  // namespace

struct KnownFingerprints::Known {
    std::vector<std::uint32_t> numbers;
    std::vector<std::pair<fs::path, State>> sources;

    bool holds() const {
        return std::all_of(sources.begin(), sources.end(), [](const auto& source) {
            return state_of(source.first) == source.second;
        });
    }
};

std::vector<std::uint32_t> KnownFingerprints::of(const fs::path& folder) {
    std::shared_ptr<const Known> known;
    {
        const std::lock_guard guard(lock_);
        known = byFolder_[folder.native()];
    }
    if (known && known->holds()) return known->numbers;

    const auto begin = now_();
    const auto fingerprint = compute_folder_fingerprint(folder);
    Known fresh{fingerprint.numbers};
    for (const auto& source : fingerprint.sources) {
        fresh.sources.emplace_back(source, state_of(source));
        // What changes at this very time may have been read before or after.
        if (fresh.sources.back().second.seconds + 1 >= begin) return fresh.numbers;
    }
    const std::lock_guard guard(lock_);
    byFolder_[folder.native()] = std::make_shared<Known>(std::move(fresh));
    return fingerprint.numbers;
}

}  // namespace tallowick
