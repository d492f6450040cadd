#pragma once

#include <cerrno>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>
#include <vector>

namespace tallowick {

namespace fs = std::filesystem;

// Why the system call that just failed did so.
inline std::error_code last_error() { return {errno, std::generic_category()}; }

// A file as the system knows it, closed at the end. Below zero when it could not be opened.
struct OpenFile {
    OpenFile(const fs::path& path, int flags);
    ~OpenFile();
    OpenFile(const OpenFile&) = delete;
    OpenFile& operator=(const OpenFile&) = delete;
    const int number;
};

// Takes a file or folder until it is closed again or the process ends. False while another thread or process
// has it. A file must be open for writing, or disks of the network refuse.
bool hold(const OpenFile& folder);

// The whole file, or nothing when it cannot be read; `error` tells why.
std::optional<std::string> read_file(const fs::path& path, std::error_code& error);
std::optional<std::string> read_file(const fs::path& path);

// For many files in turn: the bytes lie in `room`, which only grows and serves the next file again. A file of
// more than `most` bytes is not read.
std::optional<std::string_view> read_file_into(std::string& room, const fs::path& path, std::size_t most);

// Writes the whole file beside its place and renames it over the old one: a reader, or the next start after a
// crash, finds the old or the new content. On failure the old file stays and nothing is left behind. A link
// stays one: the file that it leads to is replaced.
std::error_code replace_file(const fs::path& path, std::string_view bytes);

// Puts one folder in the place of another, or of none, on the same disk. On failure both stay as they are.
std::error_code replace_folder(const fs::path& target, const fs::path& replacement);

// Whether another disk or folder is mounted somewhere below this one: what lies there belongs to others, too.
bool holds_mount(const fs::path& folder);

// Removes a file, or a folder with all that can be removed of it. A symbolic link is removed itself; what it
// points to stays, and so does a folder in which another one is mounted.
void remove_whole(const fs::path& path);

// Until they are flushed, a power cut empties new files and takes renamed ones back. The first is for one
// file, or for the names in one folder; the second for all that was written to the disk on which the folder
// lies.
std::error_code flush(const fs::path& path);
std::error_code flush_disk_of(const fs::path& folder);

// Renames a finished file so that after a power cut, too, it has its new name and everything in it.
std::error_code rename_for_good(const fs::path& file, const fs::path& target);

// Whether something has this path: a file, a folder, or a symbolic link, wherever that leads.
bool is_there(const fs::path& path);

// When the file was last changed, in seconds since 1970. Returns nullopt if there is no such file.
std::optional<std::uint64_t> time_of_change(const fs::path& file);

// The time in nanoseconds, for the name of something that lies in a folder only while a change runs. A later
// number is greater, also as text.
std::string next_number();

// What lies in a folder, by name. Nothing when it cannot be listed; `error` tells why.
std::vector<fs::directory_entry> entries_of(const fs::path& folder, std::error_code& error);
std::vector<fs::directory_entry> entries_of(const fs::path& folder);

// The same without the files whose name is not wanted, so that one of tens of thousands is found ten times as
// fast. Some disks do not tell files from folders in their lists, and links may lead to either: those stay.
using IsWanted = bool (*)(std::string_view fileName);
std::vector<fs::directory_entry> entries_of(const fs::path& folder, IsWanted is_wanted);

// Without links and detours, or as it is when that cannot be told.
fs::path canonical_or_same(const fs::path& path);

// The child of this name, else the one that differs only in the case of ASCII letters, as the game would find
// it. A name with several components is followed one by one. Nothing when there is none.
std::optional<fs::path> child_ignoring_case(const fs::path& folder, std::string_view name);

// Whether the path leads into the folder, with every link followed. False for what is not there.
bool path_is_inside(const fs::path& path, const fs::path& folder);

// Whether the name ends in this extension, such as ".toc", in any letter case.
bool has_extension(const fs::path& path, std::string_view extension);

// Whether a text is one plain path component: not empty, no "/", "\", ":" or "..", no leading ".".
bool is_plain_name(std::string_view name);

// A name of its own in a folder for a file that is made there, removed at the end unless it was moved away.
class TemporaryFile {
public:
    explicit TemporaryFile(const fs::path& folder);
    ~TemporaryFile();
    TemporaryFile(const TemporaryFile&) = delete;
    TemporaryFile& operator=(const TemporaryFile&) = delete;
    const fs::path& path() const { return path_; }

private:
    fs::path path_;
};

// A folder of its own below the system's temporary one, removed with everything in it at the end.
class TemporaryFolder {
public:
    TemporaryFolder();
    ~TemporaryFolder();
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;
    const fs::path& path() const { return path_; }

private:
    fs::path path_;
};

}  // namespace tallowick
