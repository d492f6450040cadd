#include "file_stamps.h"

#include <algorithm>

namespace tallowick {

FileStamps::Stamp FileStamps::stamp_of(const fs::path& path) {
    struct stat status{};
    if (::stat(path.c_str(), &status) != 0) return {};
    // The time of the last change (ctime). Programs can set the time of the last writing (mtime), but not
    // this one.
    return {status.st_ino, status.st_size, status.st_ctim.tv_sec, status.st_ctim.tv_nsec};
}

void FileStamps::add(fs::path path) {
    const auto stamp = stamp_of(path);
    stamps_.emplace_back(std::move(path), stamp);
}

bool FileStamps::unchanged() const {
    return std::ranges::all_of(stamps_, [](const auto& it) { return stamp_of(it.first) == it.second; });
}

std::time_t FileStamps::latest_change() const {
    std::time_t latest = 0;
    for (const auto& [path, stamp] : stamps_) latest = std::max(latest, stamp.seconds);
    return latest;
}

}  // namespace tallowick
