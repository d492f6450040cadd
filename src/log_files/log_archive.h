#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "deflate.h"
#include "log_folder.h"
#include "workers.h"

namespace tallowick {

// A log's size and time before it was read. The game may go on writing at any moment. Throws a Failure if
// there is no log.
class ReadLog {
public:
    explicit ReadLog(const std::string& log);

    std::uint64_t size;

    // Deletes the log if it is in the client's folder, nothing was added to it since, and no program has it
    // open for writing.
    bool remove_if_complete(const WowClient& client) const;

private:
    fs::path log_;
    std::uint64_t number_;
};

// Reserves a new name for an archive with an empty file, until the archive replaces that file.
class ArchivePlace {
public:
    ArchivePlace(const WowClient& client, const fs::path& log, const std::string& reportCode = "");
    ~ArchivePlace();
    ArchivePlace(const ArchivePlace&) = delete;
    ArchivePlace& operator=(const ArchivePlace&) = delete;

    fs::path path;
    std::uint64_t time;  // the time in the file's name

private:
    std::optional<OpenFile> held_;
};

// Writes the log as gzip, or only a part of it with this heading. A log that is already packed is copied.
// Throws FileFailure.
void pack_log(const fs::path& log, const fs::path& target, std::size_t threads = worker_threads(),
    ByteRange range = {}, std::string_view heading = {});

ArchivedLogFile archive_local_combat_log(
    const WowClient& client, const std::string& logPath, std::optional<bool> rotateOriginal);

}  // namespace tallowick
