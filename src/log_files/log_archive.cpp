/*
 * Packs a combat log into the archive folder and, if wanted, deletes the original. The order
 * protects the log: its size and identity are noted first, then a name is reserved, the archive is
 * written and inspected, and only after that may the original go. A failure on the way throws and
 * leaves the log where it is. The reserved name disappears again if nothing was written to it.
 */
#include "log_archive.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "clock.h"
#include "failure.h"
#include "log_file.h"
#include "system.h"

namespace tallowick {
namespace {

std::string explain(const FileFailure& failure, const fs::path& log) {
    // A packed log is tested for first, because it is copied, whatever step failed.
    const auto* what = is_packed_log(log) ? "Failed copying compressed log into archive: "
                       : failure.step == FileFailure::Step::create ? "Failed creating archive file: "
                                                                   : "Failed compressing combat log: ";
    return what + std::string(failure.what());
}

ArchivedLogFile describe_archive(const fs::path& archive, std::uint64_t time) {
    std::error_code error;
    const auto size = fs::file_size(archive, error);
    if (error) throw Failure("Failed inspecting created archive: " + error.message());
    const auto name = to_utf8(archive.filename().native());
    return {to_utf8(archive.native()),
        name,
        size,
        time,
        first_line_of_log(archive),
        report_code_from_archive_name(name)};
}

// An empty file reserves the name of an archive that is still being written. Some processes ended before it
// was complete.
void remove_abandoned_names(const fs::path& folder) {
    for (const auto& entry : entries_of(folder)) {
        std::error_code error;
        // If the size cannot be read, file_size() returns the largest value, so the entry does not
        // count as empty.
        const bool isEmpty = is_packed_log(entry.path()) && entry.file_size(error) == 0;
        if (!isEmpty) continue;
        const OpenFile file(entry.path(), O_RDWR);
        // ArchivePlace takes the same hold on its file. The name is removed only if the hold is
        // obtained here.
        if (hold(file)) fs::remove(entry.path(), error);
    }
}

}  // namespace

ReadLog::ReadLog(const std::string& log) : log_(log) {
    struct stat status{};
    if (::stat(log.c_str(), &status) != 0 || !S_ISREG(status.st_mode))
        throw Failure("Combat log file not found: " + log);
    // The inode number shows later whether the same name has come to stand for another file.
    number_ = status.st_ino;
    size = static_cast<std::uint64_t>(status.st_size);
}

// The game may keep the log open for hours. So it is first checked whether any program can still write to it,
// and the size is read last.
bool ReadLog::remove_if_complete(const WowClient& client) const {
    if (!path_is_inside(log_, logs_folder(client)) || is_open_for_writing(log_)) return false;
    struct stat status{};
    const bool unchanged = ::stat(log_.c_str(), &status) == 0 && status.st_ino == number_ &&
                           static_cast<std::uint64_t>(status.st_size) == size;
    return unchanged && ::unlink(log_.c_str()) == 0;
}

ArchivePlace::ArchivePlace(const WowClient& client, const fs::path& log, const std::string& reportCode)
    : time(unix_time_secs()) {
    const auto folder = archive_folder(client);
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) throw Failure("Failed creating TallowickArchive directory: " + error.message());
    remove_unfinished_files(folder);
    remove_abandoned_names(folder);

    const auto stem = log_file_stem(log) + "-",
               ending = (reportCode.empty() ? "" : "-" + reportCode) + ".txt.gz";
    // O_EXCL lets the creation fail if the name exists, so no archive is overwritten. If
    // "WoWCombatLog-1000.txt.gz" is taken, 1001 is tried next, and `time` keeps matching the name.
    // Errors other than a taken name would not go away with a new number, so they throw.
    for (;; ++time) {
        path = folder / (stem + std::to_string(time) + ending);
        held_.emplace(path, O_WRONLY | O_CREAT | O_EXCL);
        if (held_->number >= 0) break;
        if (errno != EEXIST) throw Failure("Failed creating archive file: " + last_error().message());
    }
    hold(*held_);
}

ArchivePlace::~ArchivePlace() {
    std::error_code ignored;
    // A finished archive has a size and stays. An empty file is what remains of a failed attempt.
    // If the file is missing, file_size() does not return 0, and nothing happens.
    if (fs::file_size(path, ignored) == 0) fs::remove(path, ignored);
}

void pack_log(const fs::path& log, const fs::path& target, std::size_t threads, ByteRange range,
    std::string_view heading) {
    constexpr int level = 6;
    // For a packed log the range and the heading have no effect: the whole file is copied.
    if (is_packed_log(log))
        copy_whole_file(log, target);
    else
        gzip_file(log, target, level, threads, range, heading);
}

ArchivedLogFile archive_local_combat_log(
    const WowClient& client, const std::string& logPath, std::optional<bool> rotateOriginal) {
    // This must come before packing. If the game adds lines meanwhile, the size no longer matches
    // and the log is kept.
    const ReadLog log(logPath);
    if (log.size == 0) throw Failure("Combat log file is empty (0 bytes).");
    // A log from the archive folder is described but not packed again or deleted. Its time is the
    // present one, not that in its name.
    if (path_is_inside(logPath, archive_folder(client))) return describe_archive(logPath, unix_time_secs());

    const ArchivePlace place(client, logPath);
    try {
        pack_log(logPath, place.path);
    } catch (const FileFailure& failure) {
        throw Failure(explain(failure, logPath));
    }
    auto archived = describe_archive(place.path, place.time);
    // Without a choice the original is deleted. If it has to stay, the archive still counts as a
    // success, so the result is ignored.
    if (rotateOriginal.value_or(true)) log.remove_if_complete(client);
    return archived;
}

}  // namespace tallowick
