#pragma once

#include <memory>
#include <vector>

#include "clients.h"
#include "file_stamps.h"
#include "guide_progress.h"

namespace tallowick {

// A character as the companion saved it: what the game says of it, and what the player did in the companion's
// guide.
struct CompanionGuideCharacter {
    GuideCompanionLive live;
    std::optional<GuideRouteSettings> settings;
    StepStatuses progress;
    StepNotes stepNotes;
    std::set<std::string> keptOpen;
    std::optional<std::string> chosen;  // the step that the player has jumped to
    std::uint64_t updatedAt = 0;        // of the guide's part
    std::uint64_t loadedFrom = 0;       // how new the desktop's record was that the game has last taken over
    std::optional<std::string> packId;  // the leveling pack that it was made in
    std::string edition;                // of the guide that the steps' names are from
    std::optional<std::string> guid;    // older companions do not tell it
    std::uint64_t since = 0;            // when it took the name of a deleted character
};

std::vector<CompanionGuideCharacter> read_companion_characters(std::string savedVariables);

// The characters of all accounts of a client, the last seen first.
class CompanionCharacters {
public:
    using List = std::shared_ptr<const std::vector<CompanionGuideCharacter>>;

    // The same list as before while no file has changed: they may have a hundred megabytes.
    List read_companion_guide_live(const WowClient& client);

private:
    std::string client_;
    FileStamps stamps_;
    List characters_;
};

}  // namespace tallowick
