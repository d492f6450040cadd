#pragma once

#include <sys/stat.h>

#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

#include "files.h"

namespace tallowick {

// The sizes and times of files and folders before they were read. As long as these are the same, results that
// were made from the files are still right.
class FileStamps {
public:
    void add(fs::path path);
    bool unchanged() const;
    std::time_t latest_change() const;  // of the files that are there, in seconds since 1970
    bool operator==(const FileStamps&) const = default;

private:
    struct Stamp {
        ino_t file = 0;  // nothing is there
        off_t size = 0;
        std::time_t seconds = 0;
        long nanoseconds = 0;
        bool operator==(const Stamp&) const = default;
    };
    static Stamp stamp_of(const fs::path& path);

    std::vector<std::pair<fs::path, Stamp>> stamps_;
};

// Keeps the result that `make` made from each file until the file changes, since some have a hundred
// megabytes. If `make` returns nothing because the file is not finished yet, the earlier result stays.
template <class Made>
class MadeOfFiles {
public:
    Made get(const fs::path& file, const std::function<std::optional<Made>()>& make) {
        FileStamps stamps;
        stamps.add(file);
        const std::lock_guard guard(lock_);
        auto& [known, made] = known_[file];
        if (known != stamps) {
            auto now = make();
            if (!now) return made;
            made = std::move(*now);
            known = std::move(stamps);
        }
        return made;
    }

private:
    std::mutex lock_;
    std::map<fs::path, std::pair<FileStamps, Made>> known_;
};

}  // namespace tallowick
