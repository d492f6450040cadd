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

}  // namespace tallowick
