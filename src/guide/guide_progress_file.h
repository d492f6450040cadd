#pragma once

#include <optional>

#include "failure.h"
#include "file_stamps.h"
#include "guide_progress.h"
#include "json_file.h"

namespace tallowick {

// Reads and writes guide_progress.json. The content stays in memory until the file changes.
class GuideProgressFile {
public:
    explicit GuideProgressFile(const fs::path& folder)
        : path_(folder / "guide_progress.json"), file_(path_) {}

    // If the file is missing, the state is empty. Throws a Failure if the file cannot be read.
    const GuidePersistedState& read() { return open(); }

    // Calls `change` and saves if it returns true. If that fails, it throws a Failure and nothing has
    // changed.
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

    // Makes a change that the player did not ask for, such as news from the game. If the disk is full, it is
    // only kept in memory.
    template <class Change>
    bool note(Change change) {
        const bool changed = change(open());
        try {
            if (changed) save();
            return changed;
        } catch (const Failure&) {
            return false;
        }
    }

    const fs::path& path() const { return path_; }

private:
    GuidePersistedState& open();
    void save();

    fs::path path_;
    JsonFile<GuidePersistedState> file_;
    FileStamps stamps_;
    std::optional<GuidePersistedState> state_;
};

}  // namespace tallowick
