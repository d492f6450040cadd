#pragma once

#include <optional>

#include "file_stamps.h"
#include "guide_progress.h"

namespace tallowick {

// guide_progress.json. What was read stays in memory until the file is another one.
class GuideProgressFile {
public:
    explicit GuideProgressFile(fs::path path) : path_(std::move(path)) {}

    // A missing file is a fresh start, and so is one that does not parse. Throws a Failure when it cannot be
    // read.
    const GuidePersistedState& read() { return open(); }

    // Saves what `change` did when it gives true. After a Failure nothing has changed.
    template <class Change>
    bool update(Change change) {
        try {
            const bool changed = change(open());
            if (changed) save();
            return changed;
        } catch (...) {
            state_.reset();
            throw;
        }
    }

    const fs::path& path() const { return path_; }

private:
    GuidePersistedState& open();
    void save();

    fs::path path_;
    FileStamps stamps_;
    std::optional<GuidePersistedState> state_;
    bool damaged_ = false;  // the file did not parse, and is kept beside the next one
};

}  // namespace tallowick
