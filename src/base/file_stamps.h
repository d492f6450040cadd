#pragma once

#include <sys/stat.h>

#include <vector>

#include "files.h"

namespace tallowick {

// What files and folders looked like before they were read. While they still do, what was made of them holds.
class FileStamps {
public:
    void add(fs::path path);
    bool unchanged() const;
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

}  // namespace tallowick
