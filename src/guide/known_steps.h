#pragma once

#include "guide_dataset.h"
#include "guide_progress.h"

// A newer guide has steps that the former one had not. Marks go by the steps' names, so the others keep
// theirs.
namespace tallowick {

struct KnownStep {
    std::string id;
    bool operator==(const KnownStep&) const = default;
};

constexpr auto describe(Type<KnownStep>) { return record(field<&KnownStep::id>); }

using KnownSteps = std::vector<KnownStep>;

KnownSteps list_steps(const std::vector<GuideStep>& steps);

// Tells a guide from one that has other steps.
std::string edition_of(const std::vector<GuideStep>& steps);

// Marks the new steps without a quest that lie before the last one that the character has done: nobody goes
// back for them. Gives whether there are any.
bool pass_new_steps(GuideCharacterRecord& character, const GuideDataset& guide, const KnownSteps& former);

}  // namespace tallowick
