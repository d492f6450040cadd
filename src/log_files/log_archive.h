#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "deflate.h"
#include "log_folder.h"
#include "workers.h"

namespace tallowick {

// A log as it was before it was read: the game may go on writing to it at any time. Throws a Failure when
// there is none.
class ReadLog {
public:
    explicit ReadLog(const std::string& log);

    std::uint64_t size;

    // Deletes the log if it lies in the client's folder, nothing was added to it, and nobody is about to.
    bool remove_if_complete(const WowClient& client) const;

private:
    fs::path log_;
    std::uint64_t number_;
};

// A name among the archives that nothing else has. An empty file holds it until an archive is put there.
class ArchivePlace {
public:
    ArchivePlace(const WowClient& client, const fs::path& log, const std::string& reportCode = "");
    ~ArchivePlace();
    ArchivePlace(const ArchivePlace&) = delete;
    ArchivePlace& operator=(const ArchivePlace&) = delete;

    fs::path path;
    std::uint64_t time;  // the one in the name

private:
    std::optional<OpenFile> held_;
};

// The log as gzip, or only a part of it; one that is packed already is copied. Throws FileFailure.
void pack_log(const fs::path& log, const fs::path& target, std::size_t threads = worker_threads(),
    ByteRange range = {});

ArchivedLogFile archive_local_combat_log(
    const WowClient& client, const std::string& logPath, std::optional<bool> rotateOriginal);

}  // namespace tallowick
