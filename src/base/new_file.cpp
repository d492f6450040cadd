/*
 * Writes a file under a temporary name beside its target and renames it when it is complete, so
 * readers of the target do not meet half a file. Content goes in through append() and write_at();
 * keep() must come last, and without it the destructor deletes the temporary file. A lock held
 * while writing lets remove_unfinished_files() tell leftovers from files still in work.
 */
#include "new_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>

#include "text.h"

namespace tallowick {

fs::path unfinished_name(fs::path file) {
    // With process 412, "a.db" becomes "a.db.412-1.tmp". The process number separates programs,
    // the counter separates files and threads within one.
    static std::atomic<unsigned> count = 0;
    return file += "." + std::to_string(::getpid()) + "-" + std::to_string(++count) + ".tmp";
}

void remove_unfinished_files(const fs::path& folder) {
    const auto ours = "." + std::to_string(::getpid()) + "-";
    std::error_code error, ignored;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        // For "a.db.412-1.tmp" the stem is "a.db.412-1" and its extension ".412-1", the part that
        // names the writer.
        const auto writer = entry->path().stem().extension().native();
        const bool unfinished = entry->path().extension() == ".tmp" && contains(writer, "-") &&
                                writer.find_first_not_of(".-0123456789") == writer.npos;
        // Files of this process are left alone, since another thread may be writing them.
        if (!unfinished || writer.starts_with(ours)) continue;
        const OpenFile file(entry->path(), O_RDWR);
        if (hold(file)) fs::remove(entry->path(), ignored);
    }
}

NewFile::NewFile(fs::path path) : path_(std::move(path)), beside_(unfinished_name(path_)) {
    // The lock tells other processes that this file is still being written. Before it is locked, they may
    // remove it.
    for (int attempt = 0; attempt != 3; ++attempt) {
        if (attempt != 0) ::close(file_);
        file_ = ::open(beside_.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
        if (file_ < 0) fail(FileFailure::Step::create);
        struct stat status{};
        // No links left means that another process removed the file between open and flock, so it
        // is created again. If flock or fstat fails, the file is used without this check.
        if (::flock(file_, LOCK_EX) != 0 || ::fstat(file_, &status) != 0 || status.st_nlink != 0) return;
    }
}

NewFile::~NewFile() {
    // After keep() there is nothing to clean up. If keep() throws at the rename, file_ is still
    // open and the temporary file goes away here.
    if (file_ < 0) return;
    ::close(file_);
    ::unlink(beside_.c_str());
}

// Small pieces are collected and written together, since a system call for each would take longer than the
// data.
void NewFile::append(std::string_view bytes) {
    constexpr std::size_t worthWriting = 1 << 18;
    if (waiting_.size() + bytes.size() < worthWriting) {
        waiting_.append(bytes);
    } else {
        // The waiting bytes come first in the file. With 200000 waiting and 100000 new ones, the
        // first go to offset 0 and the new ones to 200000.
        write_waiting();
        write(size_, bytes);
    }
    size_ += bytes.size();
}

void NewFile::write_at(std::uint64_t offset, std::string_view bytes) {
    // Waiting bytes written later would overwrite this change if it falls into their range. size_
    // stays as it is, so append() goes on where it was.
    write_waiting();
    write(offset, bytes);
}

void NewFile::write_waiting() {
    // size_ counts the waiting bytes too, so they begin that much before it.
    write(size_ - waiting_.size(), waiting_);
    waiting_.clear();
}

void NewFile::write(std::uint64_t offset, std::string_view bytes) {
    // pwrite may take only part of the bytes; the rest follows at the moved offset.
    while (!bytes.empty()) {
        const auto count = ::pwrite(file_, bytes.data(), bytes.size(), static_cast<off_t>(offset));
        if (count < 0) fail(FileFailure::Step::write);
        offset += static_cast<std::uint64_t>(count);
        bytes.remove_prefix(static_cast<std::size_t>(count));
    }
}

// The file still has its temporary name afterwards; only keep() changes that.
void NewFile::finish() {
    write_waiting();
    if (::fsync(file_) != 0) fail(FileFailure::Step::write);
}

void NewFile::keep() {
    write_waiting();
    // This comes before the rename, while path_ still names the old file.
    take_rights(path_, beside_);
    if (const auto error = rename_for_good(beside_, path_))
        throw FileFailure(FileFailure::Step::write, path_, error);
    ::close(file_);
    file_ = -1;
}

void NewFile::fail(FileFailure::Step step) const { throw FileFailure(step, path_, last_error()); }

void copy_whole_file(const fs::path& source, const fs::path& target) {
    const OpenFile file(source, O_RDONLY);
    if (file.number < 0) throw FileFailure(FileFailure::Step::read, source, last_error());
    NewFile copy(target);
    std::string piece(1 << 20, '\0');
    ssize_t count;
    while ((count = ::read(file.number, piece.data(), piece.size())) > 0)
        copy.append({piece.data(), static_cast<std::size_t>(count)});
    // Thrown before keep(), so an existing target stays as it was and the partial copy is deleted.
    if (count < 0) throw FileFailure(FileFailure::Step::read, source, last_error());
    copy.keep();
}

}  // namespace tallowick
