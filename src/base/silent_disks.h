#pragma once

#include <filesystem>
#include <set>

namespace tallowick {

// Network disks whose server does not answer. Whoever opens a file there waits for ever. Finding them takes a
// second at most, and no time if no network disk is mounted.
class SilentDisks {
public:
    SilentDisks();

    bool exist() const { return !mounts_.empty(); }
    const std::set<std::filesystem::path>& mounts() const { return mounts_; }

    // Returns when one of them has answered, which may be never.
    void wait_for_one() const;

    // Whether the path lies on such a disk, also through links.
    bool hold(const std::filesystem::path& path) const;

private:
    std::set<std::filesystem::path> mounts_;
};

}  // namespace tallowick
