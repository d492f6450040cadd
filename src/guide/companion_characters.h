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
    std::optional<std::uint64_t> settingsAt;  // when the player last chose them; older companions do not know
    StepStatuses progress;
    StepNotes stepNotes;
    std::set<std::string> keptOpen;
    std::optional<std::string> chosen;   // the step that the player chose to do now
    std::uint64_t updatedAt = 0;         // when the data of the guide's module changed
    std::uint64_t loadedFrom = 0;        // the time of the desktop's data that the game loaded last
    std::optional<std::string> packId;   // the leveling pack that was active then
    std::string edition;                 // the guide that the step names belong to
    std::optional<std::string> guid;     // older companions do not write it
    std::uint64_t since = 0;             // when it took over the name of a deleted character
    std::optional<MarkTimes> markTimes;  // older companions do not write them
    std::string likeness;                // of that pack, see known_steps.h
    // What the game keeps for packs that it has left. Only the guide's data are filled in.
    std::vector<CompanionGuideCharacter> inOtherPacks;
};

// The characters of this client's game in one of the companion's files.
std::vector<CompanionGuideCharacter> read_companion_characters(std::string savedVariables, Flavor flavor);

// The characters of all accounts of a client, the one seen last first.
class CompanionCharacters {
public:
    using List = std::shared_ptr<const std::vector<CompanionGuideCharacter>>;

    // Returns the same list as before if no file has changed: the files may have a hundred megabytes.
    List read_companion_guide_live(const WowClient& client);

private:
    std::string client_;
    FileStamps stamps_;
    MadeOfFiles<std::vector<CompanionGuideCharacter>> files_;
    bool isWriting_ = false;  // the game has not finished one of the files
    List characters_;
};

// What the game last said of a character; nullptr if it has said nothing.
const CompanionGuideCharacter* find_seen(
    const CompanionCharacters::List& seen, const GuideCharacterRecord& character);

}  // namespace tallowick
