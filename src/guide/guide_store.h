#pragma once

#include <memory>
#include <mutex>

#include "companion_characters.h"
#include "guide_progress_file.h"
#include "leveling_packs.h"

namespace tallowick {

// The game client that the page shows. The guide also works without one.
using ChosenClient = std::optional<WowClient>;

// All that the leveling guide keeps. Its commands run one after another: each holds `lock` while it uses the
// rest.
class GuideStore {
public:
    // `reportedVersion` tells the version that the program calls its own; it is stamped into the companion.
    GuideStore(fs::path folder, std::string (*reportedVersion)());

    std::mutex lock;
    const fs::path folder;
    std::string (*const reportedVersion)();
    GuideProgressFile progress;
    LevelingPacks packs;
    CompanionCharacters companions;

    // Read when it is first asked for: the pack that was active last, or the official guide.
    std::shared_ptr<const ActiveGuide> active();
    void activate(ActiveGuide guide) { active_ = std::make_shared<const ActiveGuide>(std::move(guide)); }

    ActiveGuide load_guide(std::string_view packId) const;  // throws a Failure when there is no such pack

    // The last answer to the question for a client's state, and what it was made of. While that is the same,
    // the question costs nothing.
    struct Answer {
        std::string clientId;
        std::shared_ptr<const ActiveGuide> guide;
        CompanionCharacters::List characters;
        FileStamps files;
        std::string json;
    };
    std::optional<Answer> answer;

private:
    std::shared_ptr<const ActiveGuide> active_;
};

}  // namespace tallowick
