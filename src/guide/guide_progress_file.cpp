/*
 * Keeps the guide progress in memory until its file changes or a failed update drops it; saving
 * replaces the file's whole content with that state.
 */
#include "guide_progress_file.h"

#include "failure.h"
#include "older_progress.h"

namespace tallowick {

GuidePersistedState& GuideProgressFile::open() {
    if (state_ && stamps_.unchanged()) return *state_;
    stamps_ = {};
    // Stamped before reading, so a write in between counts as a change next time.
    stamps_.add(path_);
    std::error_code error;
    state_ = file_.read(error);
    if (error) throw Failure("Failed reading guide progress: " + error.message());
    take_over_older_progress(*state_, path_.parent_path());
    return *state_;
}

void GuideProgressFile::save() {
    if (const auto error = file_.change([&](GuidePersistedState& kept) { kept = *state_; }))
        throw Failure("Failed writing guide progress: " + error.message());
    stamps_ = {};
    stamps_.add(path_);
}

}  // namespace tallowick
