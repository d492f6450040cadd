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

// The reason why the last system call failed.
inline std::error_code last_error() { return {errno, std::generic_category()}; }

// A file as the system knows it, closed at the end. Below zero when it could not be opened.
struct OpenFile {
    OpenFile(const fs::path& path, int flags);
    ~OpenFile();
    OpenFile(const OpenFile&) = delete;
    OpenFile& operator=(const OpenFile&) = delete;
    const int number;
};

// Locks a file or folder until it is closed or the process ends. Returns false if another thread or process
// has locked it. Network disks only lock files that are open for writing.
bool hold(const OpenFile& folder);

// The whole file, or nothing when it cannot be read; `error` tells why.
std::optional<std::string> read_file(const fs::path& path, std::error_code& error);
std::optional<std::string> read_file(const fs::path& path);

// The same for reading many files one after the other: the bytes are in `room`, whose memory serves the next
// file again. Files of more than `most` bytes are not read.
std::optional<std::string_view> read_file_into(std::string& room, const fs::path& path, std::size_t most);

// Writes the whole file beside its place and renames it over the old one: a reader, or the next start after a
// crash, finds the old or the new content. If writing fails, the old file stays and the new one is removed.
// If the path is a link, the file to which it leads is replaced.
std::error_code replace_file(const fs::path& path, std::string_view bytes);

// Moves a folder to another place on the same disk, where it replaces the folder that may be there. If that
// fails, both stay as they are.
std::error_code replace_folder(const fs::path& target, const fs::path& replacement);

// Whether another disk or folder is mounted somewhere below this folder. Files there also belong to others.
bool holds_mount(const fs::path& folder);

// Removes a file, or a folder with all that can be removed of it. A symbolic link is removed itself; what it
// points to stays, and so does a folder in which another one is mounted.
void remove_whole(const fs::path& path);

// Before files are flushed, a power cut can empty new ones and take back new names. flush() is for one file,
// or for the names in one folder; flush_disk_of() for everything that was written to the disk on which the
// folder lies.
std::error_code flush(const fs::path& path);
std::error_code flush_disk_of(const fs::path& folder);

// Renames a finished file so that after a power cut, too, it has its new name and everything in it.
std::error_code rename_for_good(const fs::path& file, const fs::path& target);

// Gives a new file or folder the group and the rights of the one that it will replace, because several people
// may share a game. Their system decides which rights other new files get.
void take_rights(const fs::path& replaced, const fs::path& file);

// The end of a sentence about a file or folder that could not be changed: " — it belongs to the user root."
// if that is the reason, or else the given advice.
std::string owner_or(const fs::path& path, std::string_view advice);

// Whether something has this path: a file, a folder, or a symbolic link, wherever that leads.
bool is_there(const fs::path& path);

// When the file was last changed, in seconds since 1970. Returns nullopt if there is no such file.
std::optional<std::uint64_t> time_of_change(const fs::path& file);

// The time in nanoseconds, for the name of something that lies in a folder only while a change runs. A later
// number is greater, also as text.
std::string next_number();

// The entries of a folder, sorted by name. The list is empty if the folder cannot be read; `error` tells why.
std::vector<fs::directory_entry> entries_of(const fs::path& folder, std::error_code& error);
std::vector<fs::directory_entry> entries_of(const fs::path& folder);

// The same without files whose name is not wanted, which finds one among tens of thousands ten times as fast.
// Links stay in the list, and so does everything on disks whose lists do not tell files from folders.
using IsWanted = bool (*)(std::string_view fileName);
std::vector<fs::directory_entry> entries_of(const fs::path& folder, IsWanted is_wanted);

// The path without links, "." and "..", or the same path if the system cannot tell.
fs::path canonical_or_same(const fs::path& path);

// The child of this name, else the one that differs only in the case of ASCII letters, as the game would find
// it. A name may have several components, such as "a/b". Returns nullopt if there is no such child.
std::optional<fs::path> child_ignoring_case(const fs::path& folder, std::string_view name);

// Whether the path lies in the folder once all links are followed. Returns false if the path does not exist.
bool path_is_inside(const fs::path& path, const fs::path& folder);

// Whether the name ends in this extension, such as ".toc", in any letter case.
bool has_extension(const fs::path& path, std::string_view extension);

// Whether a text is one plain path component: not empty, no "/", "\", ":" or "..", no leading ".".
bool is_plain_name(std::string_view name);

// An unused name in a folder for a file that is made there. The file is removed at the end, unless it was
// moved away.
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
