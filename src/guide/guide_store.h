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
    // Takes the characters' progress along where the guide was another one before.
    void activate(ActiveGuide guide);

    ActiveGuide load_guide(std::string_view packId) const;  // throws a Failure when there is no such pack

    // The state that was told last: its text, and its number, which tells it from the one before.
    std::string told;
    std::uint32_t toldNumber = 0;

    // What it was made of. While that is the same, the question for it costs nothing.
    struct Sources {
        std::string clientId;
        std::shared_ptr<const ActiveGuide> guide;
        CompanionCharacters::List characters;
        FileStamps files;
    };
    std::optional<Sources> sources;

private:
    void carry_progress_over();

    std::shared_ptr<const ActiveGuide> active_;
};

}  // namespace tallowick
