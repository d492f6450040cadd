#include "known_fingerprints.h"

#include "fingerprint.h"

namespace tallowick {

std::vector<std::uint32_t> KnownFingerprints::of(const fs::path& folder) {
    std::shared_ptr<const Known> known;
    {
        const std::lock_guard guard(lock_);
        known = byFolder_[folder.native()];
    }
    if (known && known->sources.unchanged()) return known->numbers;

    const auto begin = now_();
    const auto fingerprint = compute_folder_fingerprint(folder);
    Known fresh{fingerprint.numbers};
    for (const auto& source : fingerprint.sources) fresh.sources.add(source);
    // If a file is changing at this moment, nobody knows whether its old or new content was read.
    if (fresh.sources.latest_change() + 1 >= begin) return fingerprint.numbers;
    const std::lock_guard guard(lock_);
    byFolder_[folder.native()] = std::make_shared<Known>(std::move(fresh));
    return fingerprint.numbers;
}

}  // namespace tallowick
