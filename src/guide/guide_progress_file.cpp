#include "guide_progress_file.h"

#include "failure.h"

namespace tallowick {

GuidePersistedState& GuideProgressFile::open() {
    if (state_ && stamps_.unchanged()) return *state_;
    stamps_ = {};
    stamps_.add(path_);
    std::error_code error;
    const auto text = read_file(path_, error);
    if (!text && error != std::errc::no_such_file_or_directory)
        throw Failure("Failed reading guide progress: " + error.message());
    state_ = text ? try_read_json<GuidePersistedState>(*text) : GuidePersistedState{};
    damaged_ = !state_;
    return damaged_ ? state_.emplace() : *state_;
}

void GuideProgressFile::save() {
    const auto text = write_pretty_json(*state_);
    auto error = damaged_ ? keep_damaged_file(path_) : std::error_code();
    if (!error) error = replace_file(path_, text);
    if (error) throw Failure("Failed writing guide progress: " + error.message());
    damaged_ = false;
    stamps_ = {};
    stamps_.add(path_);
}

}  // namespace tallowick
