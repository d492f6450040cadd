#pragma once

#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "files.h"
#include "linked_settings.h"

namespace tallowick {

// A folder in which settings wait for their turn. What lies in it at the end is thrown away.
class StagingFolder {
public:
    explicit StagingFolder(fs::path place);  // throws a Failure when it cannot be made
    ~StagingFolder() { remove_whole(path); }
    const fs::path path;

private:
    std::optional<OpenFile> held_;  // so that nobody else clears it away
};

// Restored settings wait until all of them are written, and then change places with the present ones: beside
// these, and inside each folder that the player has linked into them, or that is a disk of its own. All
// functions throw a Failure, and then the present settings are what they were.
class SettingsStaging {
public:
    SettingsStaging(fs::path settings, bool isLinked);

    bool is_on_one_disk() const { return links_.empty(); }

    // Where a file of the restored settings has to be written. Nothing for one that other names restore.
    std::optional<fs::path> place_of_file(const fs::path& name);
    // The same for a folder. A linked one for which there is no file stays as it is.
    std::optional<fs::path> place_of_folder(const fs::path& name) const;

    // Links stay, and so does what other programs keep at the top of a folder that they sync.
    void swap_in();

private:
    const LinkedFolder* link_around(const fs::path& name) const;
    void keep_links();
    void flush_disks() const;
    void swap(const fs::path& present, const fs::path& restored);

    const fs::path settings_;
    const std::string number_;
    const std::vector<LinkedFolder> links_;
    std::optional<StagingFolder> beside_;  // none for settings that are linked as a whole
    std::map<const LinkedFolder*, std::unique_ptr<StagingFolder>> inside_;
    std::vector<std::pair<fs::path, fs::path>> swapped_;  // present and restored
};

// Clears away what a killed process left of both, and puts those settings back that it had only moved aside.
void finish_interrupted_staging(const fs::path& settings);

}  // namespace tallowick
