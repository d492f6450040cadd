#pragma once

#include "guide_progress.h"
#include "json_file.h"

namespace tallowick {

// Older programs keep what characters have marked in leveling packs that are not active in pack_progress.json
// and in four maps of each character. They drop `packs`, which they do not know. Players may go back to such
// a program, so both forms are written.
class OlderPackMarks {
public:
    // `folder` is the one with guide_progress.json.
    explicit OlderPackMarks(const fs::path& folder)
        : file_(folder / "leveling_packs" / "pack_progress.json") {}

    // If an older program has written the state, turns its form into the present one.
    void take_over(GuidePersistedState& state);
    // Adds the older form to a state that is about to be saved.
    void add_to(GuidePersistedState& state);

private:
    using Progress = std::map<std::string, std::map<std::string, StepStatuses>>;  // by character and pack

    JsonFile<Progress> file_;
    Progress written_;
};

}  // namespace tallowick
