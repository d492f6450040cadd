#pragma once

#include "files.h"
#include "guide_progress.h"

namespace tallowick {

// The first version of the program stored all statuses before each change that can be undone, and the marks
// in packs that are not active in a file of their own, which stays as it was. Turns both into today's form.
// `folder` is the one with guide_progress.json.
void take_over_older_progress(GuidePersistedState& state, const fs::path& folder);

}  // namespace tallowick
