#pragma once

#include <filesystem>
#include <set>

namespace tallowick {

// Network mounts whose server is away: they hold whoever touches them, for ever. Finding them takes a second
// at most, and no time where none is mounted.
class SilentDisks {
public:
    SilentDisks();

    bool exist() const { return !mounts_.empty(); }

    // Whether the path leads to one, by links, too.
    bool hold(const std::filesystem::path& path) const;

private:
    std::set<std::filesystem::path> mounts_;
};

}  // namespace tallowick
