#include "files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>

#include "large_pages.h"
#include "text.h"

namespace tallowick {
namespace {

std::error_code last_error() { return {errno, std::generic_category()}; }

std::error_code write_whole(int file, std::string_view bytes) {
    while (!bytes.empty()) {
        const auto written = ::write(file, bytes.data(), bytes.size());
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) return last_error();
        bytes.remove_prefix(static_cast<std::size_t>(written));
    }
    return ::fsync(file) == 0 ? std::error_code() : last_error();
}

// Puts the file's bytes at the start of `room`, which grows where they do not fit, and gives their number.
std::size_t read_whole(const fs::path& path, std::string& room, std::error_code& error) {
    error.clear();
    const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return error = last_error(), 0;
    struct stat status {};
    ::fstat(file, &status);
    const auto expected =
        static_cast<std::size_t>(status.st_size) + 1;  // one more, to meet the end in one read
    if (room.size() < expected) {
        room.reserve(expected);
        prefer_large_pages(room.data(), expected);
        room.resize(expected);
    }
    std::size_t size = 0;
    for (;;) {
        const auto count = ::read(file, room.data() + size, room.size() - size);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) error = last_error();
        if (count <= 0) break;
        size += static_cast<std::size_t>(count);
        if (size == room.size()) room.resize(2 * size);
    }
    ::close(file);
    return size;
}

}  // namespace

std::optional<std::string> read_file(const fs::path& path, std::error_code& error) {
    std::string bytes;
    const auto size = read_whole(path, bytes, error);
    if (error) return std::nullopt;
    bytes.resize(size);
    return bytes;
}

std::optional<std::string> read_file(const fs::path& path) {
    std::error_code error;
    return read_file(path, error);
}

std::optional<std::string_view> read_file_into(std::string& room, const fs::path& path) {
    std::error_code error;
    const auto size = read_whole(path, room, error);
    if (error) return std::nullopt;
    return std::string_view(room).substr(0, size);
}

std::error_code replace_file(const fs::path& path, std::string_view bytes) {
    static std::atomic<unsigned> count = 0;  // writers of one file never share a temporary name
    fs::path beside = path;
    beside += "." + std::to_string(::getpid()) + "-" + std::to_string(++count) + ".tmp";
    const int file = ::open(beside.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0644);
    if (file < 0) return last_error();
    auto error = write_whole(file, bytes);
    if (::close(file) != 0 && !error) error = last_error();
    if (!error && ::rename(beside.c_str(), path.c_str()) != 0) error = last_error();
    if (error) ::unlink(beside.c_str());
    return error;
}

std::error_code keep_damaged_file(const fs::path& path) {
    fs::path kept = path;
    kept += ".bad";
    std::error_code error;
    fs::rename(path, kept, error);
    return error;
}

std::optional<fs::path> child_ignoring_case(const fs::path& folder, std::string_view name) {
    fs::path place = folder;
    for (const auto piece : split(name, '/')) {
        std::error_code error;
        fs::path child = place / piece;
        if (!fs::exists(fs::symlink_status(child, error))) {
            bool found = false;
            for (fs::directory_iterator entry(place, error), end; !error && entry != end;
                 entry.increment(error)) {
                if (!equal_ignoring_case(entry->path().filename().native(), piece)) continue;
                child = entry->path();
                found = true;
                break;
            }
            if (!found) return std::nullopt;
        }
        place = std::move(child);
    }
    return place;
}

bool has_extension(const fs::path& path, std::string_view extension) {
    return equal_ignoring_case(path.extension().native(), extension);
}

bool is_plain_name(std::string_view name) {
    return !name.empty() && name.front() != '.' && name.find_first_of("/\\:") == std::string_view::npos &&
           !contains(name, "..") && name.find('\0') == std::string_view::npos;
}

TemporaryFile::TemporaryFile(const fs::path& folder) {
    static std::atomic<unsigned> count = 0;
    path_ = folder / (".part-" + std::to_string(::getpid()) + "-" + std::to_string(++count));
}

TemporaryFile::~TemporaryFile() { ::unlink(path_.c_str()); }

TemporaryFolder::TemporaryFolder() {
    std::string name = (fs::temp_directory_path() / "tallowick-XXXXXX").native();
    if (::mkdtemp(name.data()) == nullptr) throw std::system_error(last_error(), name);
    path_ = name;
}

TemporaryFolder::~TemporaryFolder() {
    std::error_code ignored;
    fs::remove_all(path_, ignored);
}

}  // namespace tallowick
