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

// All data of the leveling guide. Commands run one after another: each holds `lock` while it uses the other
// members. The page asks for the guide's state every four seconds while the game runs, so everything that was
// read or answered is kept until the files change.
class GuideStore {
public:
    // `reportedVersion` is the program's version. It is written into the companion's files.
    GuideStore(fs::path folder, std::string (*reportedVersion)());

    std::mutex lock;
    const fs::path folder;
    std::string (*const reportedVersion)();
    GuideProgressFile progress;
    LevelingPacks packs;
    CompanionCharacters companions;

    // The active guide for the client's game: the pack that was active last, or the official guide. It is
    // adapted to the game when it is first needed. Without a client, it is as it was written.
    std::shared_ptr<const ActiveGuide> active(const ChosenClient& client);
    std::string active_pack();  // the id of the active pack

    // A guide as it was written. Throws a Failure when there is no such pack.
    ActiveGuide load_guide(std::string_view packId);
    // Makes this the active guide for all characters.
    void activate(ActiveGuide guide, const ChosenClient& client);
    // Forgets the active guide, so that it is read again when it is next needed.
    void reload() { guides_.clear(); }

    // The last state that the page got: its text and its number.
    std::string told;
    std::uint32_t toldNumber = 0;

    // What the last state was made from. While none of this changes, the page's next question is answered at
    // once.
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
    bool pass_new_steps_for_all(const ActiveGuide& guide, const ChosenClient& client);

    std::map<std::optional<Game>, Guide> guides_;
};

}  // namespace tallowick
