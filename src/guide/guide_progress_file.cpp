#include "guide_progress_file.h"

#include <algorithm>

#include "failure.h"
#include "step_progress.h"

namespace tallowick {

GuidePersistedState& GuideProgressFile::open() {
    if (state_ && stamps_.unchanged()) return *state_;
    stamps_ = {};
    stamps_.add(path_);
    std::error_code error;
    state_ = file_.read(error);
    if (error) throw Failure("Failed reading guide progress: " + error.message());
    std::ranges::for_each(state_->characters, shrink_history);
    olderMarks_.take_over(*state_);
    return *state_;
}

void GuideProgressFile::save() {
    auto written = *state_;
    olderMarks_.add_to(written);
    if (const auto error = file_.change([&](GuidePersistedState& kept) { kept = std::move(written); }))
        throw Failure("Failed writing guide progress: " + error.message());
    stamps_ = {};
    stamps_.add(path_);
}

}  // namespace tallowick
