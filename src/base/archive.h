#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "new_file.h"

namespace tallowick {

// The bytes are no zip archive, or an entry is damaged or packed in a way that nothing here unpacks.
class DamagedArchive : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

struct ArchiveEntry {
    std::string name;  // UTF-8, as the archive spells it: may hold "\", "..", or anything else
    std::uint64_t size = 0;
    std::uint64_t packedSize = 0;
    std::uint64_t headerOffset = 0;
    std::uint32_t crc = 0;
    std::uint16_t method = 0;
    std::uint32_t modified = 0;  // in seconds since 1970; 0 where the archive does not say it so
    bool encrypted = false;

    bool is_folder() const { return name.ends_with('/') || name.ends_with('\\'); }
};

// The names of an entry's path, one after the other, "." and ".." resolved. Returns nullopt if the path leads
// out of the archive (on every system it is also read as a path of Windows), or lies deeper than the game
// could open: a small archive of endless folders would fill disk and memory.
std::optional<std::vector<std::string>> safe_path(const ArchiveEntry& entry);

// Reads a zip archive. The list of entries is read once; the functions may then be called from many threads
// at the same time, each reads on its own.
class Archive {
public:
    // All throw DamagedArchive; open also throws FileFailure. The file may be removed afterwards.
    static Archive open(const fs::path& file);
    static Archive of_bytes(std::string_view bytes);  // which must outlive the archive
    static Archive holding(std::string bytes);

    ~Archive();
    Archive(Archive&& other) noexcept;
    Archive& operator=(Archive&&) = delete;

    // In the archive's own order.
    const std::vector<ArchiveEntry>& entries() const { return entries_; }

    // Whether the disk of a folder has room for everything in the archive.
    bool fits_into(const fs::path& folder) const;

    // The content of an entry, checked against its checksum. This function and the next two throw
    // DamagedArchive.
    std::string read(const ArchiveEntry& entry) const;
    void read(const ArchiveEntry& entry, const std::function<void(std::string_view piece)>& take) const;
    // Writes the content into the target, which is created or emptied first. Also throws FileFailure.
    void extract(const ArchiveEntry& entry, const fs::path& target) const;

private:
    Archive() = default;
    void read_directory();
    std::string_view read_at(std::uint64_t offset, std::size_t count, std::string& room) const;

    int file_ = -1;
    std::unique_ptr<const std::string> held_;
    std::string_view bytes_;
    std::uint64_t size_ = 0;
    std::vector<ArchiveEntry> entries_;
};

// What goes into a new archive under which name. A name that ends in "/" is a folder and has no source.
struct ArchiveItem {
    std::string name;
    fs::path source;
    std::uint32_t modified = 0;  // kept with it, where it is not 0
};

// Everything below a folder, each folder before its contents and by name, so that equal folders give equal
// lists. Links are followed, except into a folder that contains the link. Devices, sockets and whatever lies
// on a disk that does not answer are left out. `prefix` goes before each name. Throws FileFailure when a
// folder cannot be listed.
std::vector<ArchiveItem> items_below(const fs::path& folder, const std::string& prefix = "");

// Compresses on all processors. Equal items with equal contents give equal archives: no rights are kept, and
// only the times that the items name. The target appears whole or not at all. Throws FileFailure.
void write_archive(const fs::path& target, const std::vector<ArchiveItem>& items, int level = 6);

}  // namespace tallowick
