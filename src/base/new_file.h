#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>

#include "files.h"

namespace tallowick {

// A file that could not be read, created or written. Its text is the system's reason alone.
class FileFailure : public std::runtime_error {
public:
    enum class Step { read, create, write };
    FileFailure(Step step, fs::path file, std::error_code reason)
        : std::runtime_error(reason.message()), step(step), file(std::move(file)), reason(reason) {}

    Step step;
    fs::path file;
    std::error_code reason;
};

// A name of its own beside a file's, for as long as this process has not finished it.
fs::path unfinished_name(fs::path file);

// Removes what other processes had not finished in a folder when they ended.
void remove_unfinished_files(const fs::path& folder);

// A new file that takes its name only when it is whole; without `keep` nothing is left of it.
class NewFile {
public:
    explicit NewFile(fs::path path);
    ~NewFile();
    NewFile(const NewFile&) = delete;
    NewFile& operator=(const NewFile&) = delete;

    void append(std::string_view bytes);
    void write_at(std::uint64_t offset, std::string_view bytes);
    std::uint64_t size() const { return size_; }
    void finish();  // everything is on the disk then: `keep` only gives it the name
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
