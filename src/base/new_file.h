#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>

#include "files.h"

namespace tallowick {

// Thrown if a file could not be read, created or written. The text is only the system's reason.
class FileFailure : public std::runtime_error {
public:
    enum class Step { read, create, write };
    FileFailure(Step step, fs::path file, std::error_code reason)
        : std::runtime_error(reason.message()), step(step), file(std::move(file)), reason(reason) {}

    Step step;
    fs::path file;
    std::error_code reason;
};

// The temporary name of a file beside its final place, until this process has finished writing it.
fs::path unfinished_name(fs::path file);

// Removes the unfinished files that other processes left in a folder when they ended.
void remove_unfinished_files(const fs::path& folder);

// A new file that gets its name only when it is complete. If `keep` is never called, it is removed.
class NewFile {
public:
    explicit NewFile(fs::path path);
    ~NewFile();
    NewFile(const NewFile&) = delete;
    NewFile& operator=(const NewFile&) = delete;

    void append(std::string_view bytes);
    void write_at(std::uint64_t offset, std::string_view bytes);
    std::uint64_t size() const { return size_; }
    void finish();  // writes everything to the disk; afterwards `keep` only renames the file
    void keep();

private:
    void write(std::uint64_t offset, std::string_view bytes);
    void write_waiting();
    [[noreturn]] void fail(FileFailure::Step step) const;

    fs::path path_, beside_;
    int file_;
    std::string waiting_;     // the end of the file, not yet written
    std::uint64_t size_ = 0;  // with what waits
};

// Copies a file; the target takes its name only when it is whole. Throws FileFailure.
void copy_whole_file(const fs::path& source, const fs::path& target);

}  // namespace tallowick
