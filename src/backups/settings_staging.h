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

// A folder in which settings wait until they are used. What is left in it at the end is deleted.
class StagingFolder {
public:
    explicit StagingFolder(fs::path place);  // throws a Failure if the folder cannot be made
    ~StagingFolder() { remove_whole(path); }
    const fs::path path;

private:
    std::optional<OpenFile> held_;  // locked, so that no other process deletes the folder
};

// Restored settings are first written completely and then exchanged with the present ones. They are written
// beside the present settings, and also inside each linked folder and each folder that is a disk of its own.
// All functions throw a Failure, after which the present settings are unchanged.
class SettingsStaging {
public:
    SettingsStaging(fs::path settings, bool isLinked);

    bool is_on_one_disk() const { return links_.empty(); }

    // The path at which a restored file must be written. Nothing if the file is restored through another
    // name.
    std::optional<fs::path> place_of_file(const fs::path& name);
    // The path at which a restored folder must be written. A linked folder without any restored files does
    // not change.
    std::optional<fs::path> place_of_folder(const fs::path& name) const;

    // Links are not replaced. In a synced folder, the files of other programs at its top stay as well.
    void swap_in();

private:
    const LinkedFolder* link_around(const fs::path& name) const;
    void keep_links();
    void keep_rights() const;
    void flush_disks() const;
    void swap(const fs::path& present, const fs::path& restored);

    const fs::path settings_;
    const std::string number_;
    const std::vector<LinkedFolder> links_;
    std::optional<StagingFolder> beside_;  // empty if the whole settings folder is a link
    std::map<const LinkedFolder*, std::unique_ptr<StagingFolder>> inside_;
    std::vector<std::pair<fs::path, fs::path>> swapped_;  // the present and the restored folder
};

// Cleans up both kinds of folders after a process that was killed, and puts settings back that it had only
// moved away.
void finish_interrupted_staging(const fs::path& settings);

}  // namespace tallowick
