#pragma once

#include <set>

#include "files.h"
#include "games.h"
#include "guide_progress.h"
#include "leveling_pack.h"

// A newer guide has steps that the former one had not. Marks go by the steps' names, so the others keep
// theirs.
namespace tallowick {

struct KnownStep {
    std::string id;
    std::optional<bool> isNew;  // the guide before had no such step
    bool operator==(const KnownStep&) const = default;
};

constexpr auto describe(Type<KnownStep>) {
    return record(field<&KnownStep::id>, field<&KnownStep::isNew>(left_out));
}

using KnownSteps = std::vector<KnownStep>;

// The steps of a guide, with those marked as new that the former one had not. Without a former guide none is
// new.
KnownSteps list_steps(const std::vector<GuideStep>& steps, const KnownSteps& former);

// guide_steps.json: the steps that a game's characters know, by the guide that they follow.
class KnownStepsFile {
public:
    KnownStepsFile(const fs::path& folder, const std::string& packId, std::optional<Game> game);

    const KnownSteps& steps() const { return steps_; }
    void replace(KnownSteps steps);

private:
    using Content = std::map<std::string, KnownSteps>;

    fs::path path_;
    std::string guide_;
    KnownSteps steps_;
};

// Tells a guide from one that has other steps.
std::string edition_of(const std::vector<GuideStep>& steps);

// Marks new steps without a quest as done when they lie before the last step that the character has done:
// nobody goes back for them. Returns whether there were any.
bool pass_new_steps(GuideCharacterRecord& character, const ActiveGuide& guide);

}  // namespace tallowick
