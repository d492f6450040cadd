/*
 * Lists what lies below a folder and writes such a list as a ZIP archive. The list comes from a
 * recursive walk; for writing, its sources go to deflate_files, which hands back packed pieces.
 * One Writer takes them: begin at a file's first piece, add for each piece, finish once at the
 * end. Headers and data go to the target as they come, while the directory grows in memory until
 * finish appends it.
 */
#include <sys/stat.h>

#include <algorithm>

#include "archive.h"
#include "deflate.h"
#include "silent_disks.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::uint32_t inWideField = 0xffffffff;
constexpr std::uint32_t midnight1980 = 0x00210000;  // the earliest time the format knows: none is kept

// Little-endian numbers in a row, as all records of the format are.
template <class... Numbers>
std::string fields(Numbers... numbers) {
    // The bytes are copied as they lie in memory, and the type of each argument sets its width.
    // That is why callers cast their constants to U16, U32 or U64.
    std::string text;
    (text.append(reinterpret_cast<const char*>(&numbers), sizeof numbers), ...);
    return text;
}

using U16 = std::uint16_t;
using U32 = std::uint32_t;
using U64 = std::uint64_t;

// Numbers too big for 32 bits become the mark that sends a reader to the wide field: 5 GiB gives
// 0xffffffff.
U32 narrow(U64 value) { return static_cast<U32>(std::min<U64>(value, inWideField)); }

// Writes the records of the format around the pieces of the files.
class Writer {
public:
    explicit Writer(const fs::path& target) : file_(target) {}

    void begin(const ArchiveItem& item, bool wide) {
        // The offset must be taken before add appends the header. Assigning a whole new entry also
        // resets the checksum and sizes that add sums up.
        entry_ = {.name = item.name,
            .headerOffset = file_.size(),
            .method = U16(item.name.ends_with('/') ? 0 : 8),
            .modified = item.modified};
        wide_ = wide;
    }

    // The header with the sizes precedes the data. For a file of several pieces it is written again at the
    // end.
    void add(const DeflatedPiece& piece) {
        // The sums come before the header is written, so a file of one piece gets its final header
        // at once.
        entry_.crc = joined_crc(entry_.crc, piece.crc, piece.size);
        entry_.size += piece.size;
        entry_.packedSize += piece.data.size();
        if (piece.first)
            file_.append(local_header() + piece.data);
        else
            file_.append(piece.data);
        // The new header fits exactly over the first one, because its length depends only on the
        // name and wide_, which stay the same between the pieces.
        if (piece.last && !piece.first) file_.write_at(entry_.headerOffset, local_header());
        if (piece.last) list_entry();
    }

    void finish() {
        const U64 offset = file_.size(), size = directory_.size();
        file_.append(directory_);
        if (offset >= inWideField || count_ >= 0xffff) {
            const U64 wideEnd = file_.size();
            // The 44 counts the bytes that follow it in this record: 2 + 2 + 4 + 4 and four times
            // 8.
            file_.append(fields(
                U32(0x06064b50), U64(44), U16(45), U16(45), U32(0), U32(0), count_, count_, size, offset));
            file_.append(fields(U32(0x07064b50), U32(0), wideEnd, U32(1)));
        }
        const auto count = static_cast<U16>(std::min<U64>(count_, 0xffff));
        file_.append(
            fields(U32(0x06054b50), U16(0), U16(0), count, count, narrow(size), narrow(offset), U16(0)));
        file_.keep();
    }

private:
    // What both headers of an entry share, up to the checksum.
    std::string common_fields() const {
        const bool ascii = std::none_of(entry_.name.begin(), entry_.name.end(), [](char c) { return c < 0; });
        return fields(U16(wide_ ? 45 : 20), U16(ascii ? 0 : 0x800), entry_.method, midnight1980, entry_.crc);
    }

    std::string local_header() const {
        // A wide header has the mark in both short fields and the true sizes in an extra block of
        // 16 bytes. The unpacked size comes first there, but second among the short fields.
        const auto wideFields = wide_ ? fields(U16(1), U16(16), entry_.size, entry_.packedSize) : "";
        const auto size = wide_ ? inWideField : narrow(entry_.size);
        const auto packed = wide_ ? inWideField : narrow(entry_.packedSize);
        return fields(U32(0x04034b50)) + common_fields() +
               fields(packed, size, U16(entry_.name.size()), U16(wideFields.size())) + entry_.name +
               wideFields;
    }

    void list_entry() {
        std::string values;
        // Only values that don't fit get a wide field, in this order. This does not depend on
        // wide_: a file of 5 GiB, packed to 1 GiB at offset 0, gets 8 bytes for its size alone.
        for (const U64 value : {entry_.size, entry_.packedSize, entry_.headerOffset})
            if (value >= inWideField) values += fields(value);
        auto extra = values.empty() ? "" : fields(U16(1), U16(values.size())) + values;
        if (entry_.modified != 0) extra += fields(U16(0x5455), U16(5), std::uint8_t(1), entry_.modified);
        // The upper 16 bits hold the Unix mode: folders can be entered by everyone, files are
        // writable for their owner only.
        const U32 rights = entry_.is_folder() ? 040755u << 16 | 0x10 : 0100644u << 16;
        constexpr U16 madeOnUnix = 3 << 8 | 45;
        directory_ += fields(U32(0x02014b50), madeOnUnix) + common_fields() +
                      fields(narrow(entry_.packedSize),
                          narrow(entry_.size),
                          U16(entry_.name.size()),
                          U16(extra.size()),
                          U16(0),
                          U16(0),
                          U16(0),
                          rights,
                          narrow(entry_.headerOffset)) +
                      entry_.name + extra;
        ++count_;
    }

    NewFile file_;
    ArchiveEntry entry_;
    bool wide_ = false;
    std::string directory_;
    U64 count_ = 0;
};

// Device and inode number together recognise a folder again, whichever path or symbolic link led
// to it.
struct Identity {
    dev_t device;
    ino_t number;
    bool operator==(const Identity&) const = default;
};

void add_items(const fs::path& folder, const std::string& prefix, const SilentDisks& silent,
    std::vector<Identity>& above, std::vector<ArchiveItem>& items) {
    struct stat status{};
    std::error_code error;
    if (::stat(folder.c_str(), &status) != 0) error = last_error();
    const Identity identity{status.st_dev, status.st_ino};
    // A folder that is its own ancestor, reached through a link, would make the recursion endless.
    // Its name is already in the list, so it stays there as an empty folder.
    if (std::count(above.begin(), above.end(), identity) > 0) return;

    std::vector<fs::path> children;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        children.push_back(entry->path());
    if (error) throw FileFailure(FileFailure::Step::read, folder, error);
    // The file system gives entries in no particular order; sorting makes the order of the archive
    // repeatable.
    std::sort(children.begin(), children.end());

    above.push_back(identity);
    for (const auto& child : children) {
        if (silent.hold(child)) continue;
        const auto name = prefix + replace_all(to_utf8(child.filename().native()), "\\", "/");
        const auto kind = fs::status(child, error).type();
        const bool leadsNowhere = error == std::errc::too_many_symbolic_link_levels;
        // A link that runs in a circle is skipped, as neither kind below matches it. Other entries
        // whose kind can't be read end the walk.
        if (kind == fs::file_type::none && !leadsNowhere)
            throw FileFailure(FileFailure::Step::read, child, error);
        if (kind == fs::file_type::directory) {
            items.push_back({name + "/", {}});
            add_items(child, name + "/", silent, above, items);
        } else if (kind == fs::file_type::regular) {
            items.push_back({name, child});
        }
    }
    // Only the folders on the current path remain in the list, so a folder that two neighbouring
    // links lead to is listed under both.
    above.pop_back();
}

}  // namespace

std::vector<ArchiveItem> items_below(const fs::path& folder, const std::string& prefix) {
    std::vector<ArchiveItem> items;
    std::vector<Identity> above;
    add_items(folder, prefix, SilentDisks(), above, items);
    return items;
}

void write_archive(const fs::path& target, const std::vector<ArchiveItem>& items, int level) {
    Writer writer(target);
    std::vector<fs::path> sources;
    for (const auto& item : items) sources.push_back(item.source);
    deflate_files(sources, level, [&](const DeflatedPiece& piece) {
        // The header's form must be chosen before the packed size is known, and packing can make
        // data larger. The limit therefore lies almost 16 MiB below the mark.
        if (piece.first) writer.begin(items[piece.file], piece.fileSize >= 0xff000000);
        writer.add(piece);
    });
    writer.finish();
}

}  // namespace tallowick
