#pragma once

#include <optional>

#include "failure.h"
#include "file_stamps.h"
#include "guide_progress.h"
#include "json_file.h"

namespace tallowick {

// guide_progress.json. What was read stays in memory until the file is another one.
class GuideProgressFile {
public:
    explicit GuideProgressFile(const fs::path& path) : path_(path), file_(path) {}

    // A missing file is a fresh start. Throws a Failure when it cannot be read.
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

    // The same for what is found out by looking: where the disk is full it holds in memory.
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
