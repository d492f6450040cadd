/*
 * Reads, replaces, lists and removes files and folders through system calls and std::filesystem,
 * and mostly answers failure with an error code or an empty result. Both ways of reading a file
 * whole go through read_whole(). rename_for_good() and replace_folder() keep one order: they flush
 * the new content, rename it, then flush the parent folder, so that the new name is not on disk
 * before what it stands for. Removal goes through remove_whole(), which replace_folder() and
 * TemporaryFolder use too.
 */
#include "files.h"

#include <dirent.h>
#include <fcntl.h>
#include <mntent.h>
#include <pwd.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <memory>

#include "large_pages.h"
#include "new_file.h"
#include "text.h"

namespace tallowick {
namespace {

// Reads the file to the start of `room`, which grows if needed, and returns the number of bytes.
std::size_t read_whole(const fs::path& path, std::string& room, std::error_code& error,
    std::size_t most = std::string().max_size() - 1) {
    error.clear();
    const OpenFile file(path, O_RDONLY);
    if (file.number < 0) {
        error = last_error();
        return 0;
    }
    struct stat status{};
    ::fstat(file.number, &status);
    const auto refuse = [&] {
        error = std::make_error_code(std::errc::file_too_large);
        return std::size_t(0);
    };
    if (static_cast<std::size_t>(status.st_size) > most) return refuse();
    // One more byte, so that a single read also sees the end of the file.
    const auto expected = static_cast<std::size_t>(status.st_size) + 1;
    // The room never shrinks here, so behind the returned size it can still hold bytes of an
    // earlier file.
    if (room.size() < expected) {
        room.reserve(expected);
        prefer_large_pages(room.data(), expected);
        room.resize(expected);
    }
    std::size_t size = 0;
    for (;;) {
        const auto count = ::read(file.number, room.data() + size, room.size() - size);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) error = last_error();
        if (count <= 0) break;
        size += static_cast<std::size_t>(count);
        // A file of 100 bytes expects 101: one read brings 100, and the loop ends without a
        // second. A file that states 0 expects 1, so it is read until read() returns 0.
        if (size + 1 == expected) break;  // files in /proc tell no size and are read to their end
        if (size > most) return refuse();
        // The next read() needs free room; with none it would return 0, which looks like the end
        // of the file.
        if (size == room.size()) room.resize(2 * size);
    }
    return size;
}

std::optional<fs::path> find_ignoring_case(const fs::path& folder, std::string_view name) {
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        if (equal_ignoring_case(entry->path().filename().native(), name)) return entry->path();
    }
    return std::nullopt;
}

void sort_by_name(std::vector<fs::directory_entry>& entries) {
    std::ranges::sort(entries, {}, [](const fs::directory_entry& entry) -> const std::string& {
        return entry.path().native();
    });
}

}  // namespace

OpenFile::OpenFile(const fs::path& path, int flags) : number(::open(path.c_str(), flags | O_CLOEXEC, 0666)) {}

OpenFile::~OpenFile() {
    if (number >= 0) ::close(number);
}

bool hold(const OpenFile& folder) {
    return folder.number >= 0 && ::flock(folder.number, LOCK_EX | LOCK_NB) == 0;
}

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

std::optional<std::string_view> read_file_into(std::string& room, const fs::path& path, std::size_t most) {
    std::error_code error;
    const auto size = read_whole(path, room, error, most);
    if (error) return std::nullopt;
    return std::string_view(room).substr(0, size);
}

std::error_code replace_file(const fs::path& path, std::string_view bytes) {
    try {
        NewFile file(canonical_or_same(path));
        file.append(bytes);
        file.keep();
        return {};
    } catch (const FileFailure& failure) {
        return failure.reason;
    }
}

std::error_code flush(const fs::path& path) {
    // fsync() needs no file open for writing, and a folder can only be opened for reading.
    const OpenFile file(path, O_RDONLY);
    return file.number >= 0 && ::fsync(file.number) == 0 ? std::error_code() : last_error();
}

std::error_code flush_disk_of(const fs::path& folder) {
    const OpenFile file(folder, O_RDONLY);
    return file.number >= 0 && ::syncfs(file.number) == 0 ? std::error_code() : last_error();
}

std::error_code rename_for_good(const fs::path& file, const fs::path& target) {
    std::error_code error = flush(file);
    if (!error) fs::rename(file, target, error);
    // The result is dropped, since the file already has its new name.
    if (!error) flush(target.parent_path());
    return error;
}

bool holds_mount(const fs::path& folder) {
    // Only the parent's links are followed, so a folder that is itself a link keeps its own name.
    // The slash at the end makes "/a/b/" match a mount at "/a/b/c", but not one at "/a/bc" or at
    // "/a/b" itself.
    const auto below = (canonical_or_same(folder.parent_path()) / folder.filename()).native() + "/";
    const std::unique_ptr<FILE, int (*)(FILE*)> list(::setmntent("/proc/self/mounts", "r"), ::endmntent);
    mntent mount;
    char room[1 << 13];
    while (list && ::getmntent_r(list.get(), &mount, room, sizeof room) != nullptr)
        if (std::string_view(mount.mnt_dir).starts_with(below)) return true;
    return false;
}

void remove_whole(const fs::path& path) {
    if (holds_mount(path)) return;
    std::error_code locked, ignored;
    fs::remove_all(path, locked);
    // A link that could not be removed ends here: permissions() follows links and would change the
    // folder behind it.
    if (!locked || fs::is_symlink(path, ignored)) return;
    // Some players make folders of their settings read-only. Nothing in them could be removed.
    const auto unlock = [&](const fs::path& folder) {
        fs::permissions(folder, fs::perms::owner_all, fs::perm_options::add, ignored);
    };
    unlock(path);
    // The iterator gives a folder before it enters it, so each is unlocked in time to be read.
    // symlink_status() leaves out links to folders, whose targets may lie elsewhere.
    for (fs::recursive_directory_iterator entry(path, locked), end; !locked && entry != end;
        entry.increment(locked))
        if (entry->symlink_status(ignored).type() == fs::file_type::directory) unlock(entry->path());
    fs::remove_all(path, ignored);
}

std::error_code replace_folder(const fs::path& target, const fs::path& replacement) {
    std::error_code error = flush_disk_of(replacement), ignored;
    if (error) return error;
    // If the disk can exchange two names, there is a folder at every moment.
    if (::renameat2(AT_FDCWD, replacement.c_str(), AT_FDCWD, target.c_str(), RENAME_EXCHANGE) == 0) {
        flush(target.parent_path());
        // After the exchange the old folder has the replacement's path.
        remove_whole(replacement);
        return {};
    }
    // rename() cannot put a folder over one that has content, so the old one first goes aside:
    // "new" makes "new-old" beside it. Between the two renames the target is missing.
    const auto aside = fs::path(replacement) += "-old";
    // This may fail because there was no old folder, which does no harm. If one with content
    // cannot move, the next rename fails on it and gives the error to return.
    fs::rename(target, aside, ignored);
    fs::rename(replacement, target, error);
    if (error) {
        fs::rename(aside, target, ignored);
        return error;
    }
    flush(target.parent_path());
    remove_whole(aside);
    return {};
}

void take_rights(const fs::path& replaced, const fs::path& file) {
    struct stat before{};
    if (::stat(replaced.c_str(), &before) != 0) return;
    // Giving a file to another user needs special rights, but its owner may pass it to a group of
    // his own. Both come before chmod(), because chown() can clear the set-user and set-group
    // bits.
    const bool isOwner = ::chown(file.c_str(), before.st_uid, before.st_gid) == 0;
    const bool isOfGroup = isOwner || ::chown(file.c_str(), -1, before.st_gid) == 0;
    // Some players share a folder by lists of names instead of a group.
    for (const auto* list : {"system.posix_acl_access", "system.posix_acl_default"}) {
        char names[1 << 12];
        const auto size = ::getxattr(replaced.c_str(), list, names, sizeof names);
        if (size > 0) ::setxattr(file.c_str(), list, names, size, 0);
    }
    // If it belonged to another player, he goes on as one of the group.
    mode_t rights = before.st_mode & 07777;
    // 0644 has 0600 for the owner; shifted by three bits that is 0060, and the rights become 0664.
    if (!isOwner && isOfGroup) rights |= (rights & S_IRWXU) >> 3;
    ::chmod(file.c_str(), rights);
}

std::string owner_or(const fs::path& path, std::string_view advice) {
    for (const auto& place : {path, path.parent_path()}) {
        struct stat status{};
        const bool isForeign = ::stat(place.c_str(), &status) == 0 && status.st_uid != ::geteuid() &&
                               ::eaccess(place.c_str(), W_OK) != 0;
        if (!isForeign) continue;
        passwd user, *found = nullptr;
        char room[1 << 12];
        ::getpwuid_r(status.st_uid, &user, room, sizeof room, &found);
        // If no account has this number, the number itself is shown.
        return " — it belongs to the user " + (found ? user.pw_name : std::to_string(status.st_uid)) + ".";
    }
    return std::string(advice);
}

bool is_there(const fs::path& path) {
    std::error_code error;
    return fs::exists(fs::symlink_status(path, error));
}

std::optional<std::uint64_t> time_of_change(const fs::path& file) {
    std::error_code error;
    const auto time = std::chrono::file_clock::to_sys(fs::last_write_time(file, error)).time_since_epoch();
    if (error) return std::nullopt;
    return std::max<std::int64_t>(std::chrono::floor<std::chrono::seconds>(time).count(), 0);
}

std::string next_number() {
    const auto time = std::chrono::system_clock::now().time_since_epoch();
    // Present counts have 19 digits, and the signed 64-bit range ends before a twentieth, so their
    // order as text is that of the numbers.
    return std::to_string(std::chrono::duration_cast<std::chrono::nanoseconds>(time).count());
}

std::vector<fs::directory_entry> entries_of(const fs::path& folder, std::error_code& error) {
    std::vector<fs::directory_entry> entries;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        entries.push_back(*entry);
    }
    if (error) entries.clear();
    sort_by_name(entries);
    return entries;
}

std::vector<fs::directory_entry> entries_of(const fs::path& folder) {
    std::error_code error;
    return entries_of(folder, error);
}

std::vector<fs::directory_entry> entries_of(const fs::path& folder, IsWanted is_wanted) {
    std::vector<fs::directory_entry> entries;
    const std::unique_ptr<DIR, int (*)(DIR*)> list(::opendir(folder.c_str()), ::closedir);
    while (const auto* entry = list ? ::readdir(list.get()) : nullptr) {
        const std::string_view name = entry->d_name;
        std::error_code ignored;
        // Only what the folder's list itself calls a regular file is put to is_wanted(). Unlike
        // directory_iterator, readdir() also gives "." and "..".
        const bool isLeftOut = name == "." || name == ".." || (entry->d_type == DT_REG && !is_wanted(name));
        if (!isLeftOut) entries.emplace_back(folder / name, ignored);
    }
    sort_by_name(entries);
    return entries;
}

fs::path canonical_or_same(const fs::path& path) {
    std::error_code error;
    auto canonical = fs::canonical(path, error);
    return error ? path : canonical;
}

std::optional<fs::path> child_ignoring_case(const fs::path& folder, std::string_view name) {
    std::optional found = folder;
    for (const auto piece : split(name, '/')) {
        auto child = *found / piece;
        // Each piece is sought in the folder found so far, the exact name first: for "A/b", "A" is
        // taken if it is there, even when only "a" holds a "b".
        found = is_there(child) ? std::move(child) : find_ignoring_case(*found, piece);
        if (!found) return std::nullopt;
    }
    return found;
}

bool has_extension(const fs::path& path, std::string_view extension) {
    return equal_ignoring_case(path.extension().native(), extension);
}

bool is_plain_name(std::string_view name) {
    // A zero byte would end the name early in system calls. Two dots are refused anywhere, so
    // "a..b" is not plain either.
    return !name.empty() && name.front() != '.' && name.find_first_of("/\\:") == std::string_view::npos &&
           !contains(name, "..") && name.find('\0') == std::string_view::npos;
}

bool path_is_inside(const fs::path& path, const fs::path& folder) {
    std::error_code error;
    const auto outer = fs::canonical(folder, error);
    if (error) return false;
    const auto inner = fs::canonical(path, error);
    if (error) return false;
    // Whole components are compared, so "/a/bc" is not inside "/a/b". The folder counts as inside
    // itself.
    return std::mismatch(outer.begin(), outer.end(), inner.begin(), inner.end()).first == outer.end();
}

TemporaryFile::TemporaryFile(const fs::path& folder) : path_(unfinished_name(folder / ".part")) {}

// After a move nothing has this name any more, and unlink() fails without effect.
TemporaryFile::~TemporaryFile() { ::unlink(path_.c_str()); }

TemporaryFolder::TemporaryFolder() {
    std::string name = (fs::temp_directory_path() / "tallowick-XXXXXX").native();
    // mkdtemp() writes the letters it chose over the six X, so path_ can take the name only
    // afterwards.
    if (::mkdtemp(name.data()) == nullptr) throw std::system_error(last_error(), name);
    path_ = name;
}

TemporaryFolder::~TemporaryFolder() { remove_whole(path_); }

}  // namespace tallowick
