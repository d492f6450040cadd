#pragma once

#include <map>
#include <memory>
#include <mutex>

#include "companion_characters.h"
#include "guide_progress_file.h"
#include "leveling_packs.h"
#include "official_guide.h"

namespace tallowick {

// The game client that the page shows. The guide also works without one.
using ChosenClient = std::optional<WowClient>;

ActiveGuide make_active(OfficialGuide guide);

// All that the leveling guide keeps. Its commands run one after another: each holds `lock` while it uses the
// rest. The page asks for the guide's state every four seconds, beside a running game: so what was read and
// answered is kept as long as the files look the same.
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

    // The guide that the characters of the client's game follow: the pack that was active last, or the
    // official guide. Each game has one of its own, made when it is first asked for. Without a client it is
    // as it was written.
    std::shared_ptr<const ActiveGuide> active(const ChosenClient& client);
    std::string active_pack();  // its id

    // A guide as it was written. Throws a Failure when there is no such pack.
    ActiveGuide load_guide(std::string_view packId) const;
    // Lets all characters follow such a guide from now on.
    void activate(ActiveGuide guide, const ChosenClient& client);
    // Reads the active guide again when it is next asked for.
    void reload() { guides_.clear(); }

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
    using Guide = std::shared_ptr<const ActiveGuide>;

    ActiveGuide load_active();
    Guide enter(ActiveGuide guide, const ChosenClient& client);
    bool pass_new_steps_for_all(const ActiveGuide& guide, std::optional<Game> game);

    std::map<std::optional<Game>, Guide> guides_;
};

}  // namespace tallowick
