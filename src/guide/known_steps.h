#pragma once

#include <set>

#include "files.h"
#include "games.h"
#include "guide_progress.h"
#include "leveling_pack.h"

// Finds the steps that are new in a newer guide. Marks are stored by step id, so all other steps keep theirs.
namespace tallowick {

struct KnownStep {
    std::string id;
    std::optional<bool> isNew;  // the guide did not have this step before
    bool operator==(const KnownStep&) const = default;
};

constexpr auto describe(Type<KnownStep>) {
    return record(field<&KnownStep::id>, field<&KnownStep::isNew>(left_out));
}

using KnownSteps = std::vector<KnownStep>;

// The steps of a guide, with the new ones marked as such. If the earlier guide is not known, no step counts
// as new.
KnownSteps list_steps(const std::vector<GuideStep>& steps, const KnownSteps& former);

// guide_steps.json: the steps that were already there, for each game and guide.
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

// A key for a guide, which changes if its steps do.
std::string edition_of(const std::vector<GuideStep>& steps);

// A text by which a leveling pack is recognised on another computer, also in another version. Ids do
// not suffice: all packs that were made from the template have the same ones.
std::string likeness_of(const std::vector<GuideStep>& steps);
// Whether two such texts can come from the same pack. An empty one fits all, since the first companion wrote
// none.
bool are_alike(std::string_view one, std::string_view other);

}  // namespace tallowick
