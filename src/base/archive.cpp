/*
 * Reads zip archives from a file or from memory and unpacks their entries. Opening one finds the
 * end record, follows it to the ZIP64 record if there is one, and turns the directory into a list
 * of entries whose offsets count from the start of the bytes. Reading an entry goes back to its
 * local header, then sends the content in pieces through a size and checksum check to a callback,
 * on which the string and file variants are built. The reading functions leave the archive
 * unchanged and use a buffer per thread, so threads can share one archive.
 */
#include "archive.h"

#include <fcntl.h>
#include <libdeflate.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

#include "deflate.h"
#include "text.h"

namespace tallowick {
namespace {

using Step = FileFailure::Step;

// Stands for a value too large for 32 bits, which is in the ZIP64 fields.
constexpr std::uint32_t inWideField = 0xffffffff;
// These are the fixed parts only. Name, extra fields and comment follow them with lengths of their
// own.
constexpr std::size_t localHeaderSize = 30, entryHeaderSize = 46, endSize = 22;
constexpr std::uint16_t stored = 0, deflateMethod = 8;
constexpr std::uint16_t timeField = 0x5455;  // seconds since 1970, where older fields have the local clock
constexpr std::uint16_t flagEncrypted = 1, flagUtf8 = 0x800;

// Numbers in archives are little-endian. Reads beyond the end throw, so that callers need no checks.
class Fields {
public:
    explicit Fields(std::string_view bytes) : bytes_(bytes) {}

    // Copies the bytes as they lie, which needs a little-endian processor but no alignment.
    template <class Number>
    Number take() {
        Number value;
        const auto bytes = take_bytes(sizeof value);
        std::memcpy(&value, bytes.data(), sizeof value);
        return value;
    }
    // The result is a view into the same bytes, not a copy, so it lasts only as long as they do.
    std::string_view take_bytes(std::size_t count) {
        if (count > bytes_.size()) throw DamagedArchive("The archive is damaged");
        const auto bytes = bytes_.substr(0, count);
        bytes_.remove_prefix(count);
        return bytes;
    }
    std::size_t left() const { return bytes_.size(); }

private:
    std::string_view bytes_;
};

// Names without the UTF-8 mark come from old programs, which wrote the letters of the first PC.
std::string decoded_name(std::string_view bytes, bool marked) {
    if (marked || is_utf8(bytes)) return to_utf8(bytes);
    static constexpr std::u16string_view letters =
        u"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀"
        u"αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00a0";
    // Keeps the index below in range: byte 0x81 takes letters[1], "ü", and byte 0xff takes the
    // last one, letters[127].
    static_assert(letters.size() == 128);
    std::string name;
    for (const unsigned char byte : bytes) append_utf8(name, byte < 128 ? byte : letters[byte - 128]);
    return name;
}

struct Directory {
    std::uint64_t offset, size, count;
    std::uint64_t end;  // where the record that names the others begins
};

// The record at the very end, which only a comment may follow.
Directory find_directory(std::string_view tail, std::uint64_t tailOffset) {
    // Searches backwards, because the signature may also occur by chance in earlier data or in the
    // comment. A match counts only if the record fits and its comment length does not exceed the
    // bytes that follow.
    for (auto at = tail.rfind("PK\x05\x06"); at != tail.npos;
        at = at == 0 ? tail.npos : tail.rfind("PK\x05\x06", at - 1)) {
        if (tail.size() - at < endSize) continue;
        // Skips the signature, two disk numbers and the count for this disk: 4 + 2 + 2 + 2 bytes.
        Fields fields(tail.substr(at + 10));
        const std::uint64_t count = fields.take<std::uint16_t>();
        const std::uint64_t size = fields.take<std::uint32_t>();
        const std::uint64_t offset = fields.take<std::uint32_t>();
        if (fields.take<std::uint16_t>() <= fields.left()) return {offset, size, count, tailOffset + at};
    }
    throw DamagedArchive("The file is no zip archive");
}

// Takes the cursor by value, so that looking ahead does not move the caller's position. The length
// is tested first, so that too few bytes give false and do not throw.
bool begins_entry(Fields fields) {
    return fields.left() >= entryHeaderSize && fields.take<std::uint32_t>() == 0x02014b50;
}

// Reads one directory record and leaves the cursor at the next. The fixed fields must add up to 46
// bytes, the skipped ones included, or every later field is read from the wrong place.
ArchiveEntry read_entry(Fields& fields) {
    if (!begins_entry(fields)) throw DamagedArchive("The archive is damaged");
    fields.take_bytes(4);
    fields.take_bytes(4);
    const auto flags = fields.take<std::uint16_t>();
    ArchiveEntry entry;
    entry.encrypted = flags & flagEncrypted;
    entry.method = fields.take<std::uint16_t>();
    fields.take_bytes(4);
    entry.crc = fields.take<std::uint32_t>();
    entry.packedSize = fields.take<std::uint32_t>();
    entry.size = fields.take<std::uint32_t>();
    const auto nameSize = fields.take<std::uint16_t>();
    const auto extraSize = fields.take<std::uint16_t>();
    const auto commentSize = fields.take<std::uint16_t>();
    fields.take_bytes(8);
    entry.headerOffset = fields.take<std::uint32_t>();
    entry.name = decoded_name(fields.take_bytes(nameSize), flags & flagUtf8);

    Fields extra(fields.take_bytes(extraSize));
    while (extra.left() >= 4) {
        const auto kind = extra.take<std::uint16_t>();
        const std::size_t size = extra.take<std::uint16_t>();
        // A field that claims more than is left is cut short, so odd extra data alone does not
        // make the entry unreadable.
        Fields wide(extra.take_bytes(std::min(size, extra.left())));
        // The first byte holds flags, and bit 0 says that the modification time follows. Both
        // together need 5 bytes.
        if (kind == timeField && wide.left() >= 5 && wide.take<std::uint8_t>() & 1)
            entry.modified = wide.take<std::uint32_t>();
        if (kind != 1) continue;
        // The ZIP64 field holds only the values that did not fit, in this fixed order. If only the
        // packed size is 0xffffffff, the first 8 bytes belong to it and not to the size.
        for (auto* value : {&entry.size, &entry.packedSize, &entry.headerOffset})
            if (*value == inWideField) *value = wide.take<std::uint64_t>();
    }
    fields.take_bytes(commentSize);
    return entry;
}

// Refuses archives whose entries share their data: a few kilobytes could become gigabytes.
bool overlap(const std::vector<ArchiveEntry>& entries) {
    std::vector<std::pair<std::uint64_t, std::uint64_t>> extents;
    for (const auto& entry : entries) extents.emplace_back(entry.headerOffset, entry.packedSize);
    // Once sorted by offset, comparing neighbours is enough to find an overlap between any two.
    std::sort(extents.begin(), extents.end());
    const auto reaches = [](const auto& one, const auto& next) {
        // With 100 packed bytes at offset 0, a next entry at 129 overlaps and one at 130 does not.
        // Subtracting, after the test against the header size, avoids the overflow that adding a
        // huge packed size could cause.
        const auto distance = next.first - one.first;
        return distance < localHeaderSize || distance - localHeaderSize < one.second;
    };
    return std::adjacent_find(extents.begin(), extents.end(), reaches) != extents.end();
}

}  // namespace

std::optional<std::vector<std::string>> safe_path(const ArchiveEntry& entry) {
    std::string name = entry.name;
    std::replace(name.begin(), name.end(), '\\', '/');
    const bool drive = name.size() > 1 && name[1] == ':';
    constexpr std::size_t longestName = 1024, mostFolders = 48;
    if (name.find('\0') != name.npos || name.starts_with('/') || drive || name.size() > longestName)
        return std::nullopt;
    std::vector<std::string> path;
    // Resolves the path as it goes: "a/../b" gives "b", while "a/../../b" finds nothing left to
    // remove and is refused. A path such as "./" gives an empty list, which is not the same as
    // nullopt.
    for (const auto piece : split(name, '/')) {
        if (piece.empty() || piece == ".") continue;
        if (piece != "..") {
            path.emplace_back(piece);
        } else if (path.empty()) {
            return std::nullopt;
        } else {
            path.pop_back();
        }
    }
    // Counts what remains after resolving, the file's own name included.
    if (path.size() > mostFolders) return std::nullopt;
    return path;
}

Archive Archive::open(const fs::path& file) {
    Archive archive;
    archive.file_ = ::open(file.c_str(), O_RDONLY | O_CLOEXEC);
    struct stat status{};
    // If this or the directory throws, the destructor of the local archive closes the file.
    if (archive.file_ < 0 || ::fstat(archive.file_, &status) != 0)
        throw FileFailure(Step::read, file, last_error());
    archive.size_ = static_cast<std::uint64_t>(status.st_size);
    archive.read_directory();
    return archive;
}

Archive Archive::of_bytes(std::string_view bytes) {
    Archive archive;
    archive.bytes_ = bytes;
    archive.size_ = bytes.size();
    archive.read_directory();
    return archive;
}

Archive Archive::holding(std::string bytes) {
    // The string lives on the heap because the archive keeps a view of it. Moving the archive
    // moves only the pointer, whereas the characters of a short string held directly would change
    // their address.
    auto held = std::make_unique<const std::string>(std::move(bytes));
    auto archive = of_bytes(*held);
    archive.held_ = std::move(held);
    return archive;
}

// The source gets -1, so that only one of the two closes the file.
Archive::Archive(Archive&& other) noexcept
    : file_(std::exchange(other.file_, -1)),
      held_(std::move(other.held_)),
      bytes_(other.bytes_),
      size_(other.size_),
      entries_(std::move(other.entries_)) {}

Archive::~Archive() {
    if (file_ >= 0) ::close(file_);
}

// Returns fewer than `count` bytes only at the end of the archive.
std::string_view Archive::read_at(std::uint64_t offset, std::size_t count, std::string& room) const {
    // For a file, the result is a view into `room` and ends with the next use of it. For bytes in
    // memory it points at them directly and `room` stays untouched.
    if (offset > size_) throw DamagedArchive("The archive is damaged");
    count = static_cast<std::size_t>(std::min<std::uint64_t>(count, size_ - offset));
    if (file_ < 0) return bytes_.substr(offset, count);
    if (room.size() < count) room.resize(count);
    for (std::size_t done = 0; done < count;) {
        // pread takes its own offset and moves no shared file position, so threads can use one
        // descriptor. It may return less than asked, hence the loop.
        const auto got = ::pread(file_, room.data() + done, count - done, static_cast<off_t>(offset + done));
        if (got <= 0) throw DamagedArchive("The archive cannot be read");
        done += static_cast<std::size_t>(got);
    }
    return std::string_view(room).substr(0, count);
}

void Archive::read_directory() {
    // The comment's length has 16 bits, so the end record begins at most 22 + 65,535 bytes before
    // the end.
    constexpr std::uint64_t longestTail = endSize + 0xffff;
    std::string room;
    const auto tailOffset = size_ - std::min(size_, longestTail);
    auto directory = find_directory(read_at(tailOffset, longestTail, room), tailOffset);

    constexpr std::size_t wideEndSize = 56, locatorSize = 20;
    // The ZIP64 locator stands directly before the end record. This test also keeps the
    // subtraction below from wrapping.
    if (directory.end >= locatorSize + wideEndSize) {
        Fields locator(read_at(directory.end - locatorSize, locatorSize, room));
        if (locator.take<std::uint32_t>() == 0x07064b50) {
            locator.take_bytes(4);
            const auto wideEnd = locator.take<std::uint64_t>();
            // Overwrites the bytes behind `locator`, so everything needed from it must be taken
            // before.
            Fields fields(read_at(wideEnd, wideEndSize, room));
            if (fields.take<std::uint32_t>() != 0x06064b50) throw DamagedArchive("The archive is damaged");
            fields.take_bytes(28);
            directory.count = fields.take<std::uint64_t>();
            directory.size = fields.take<std::uint64_t>();
            directory.offset = fields.take<std::uint64_t>();
            // The directory now ends where the ZIP64 record begins, and the start computed below
            // depends on that.
            directory.end = wideEnd;
        }
    }

    // Other bytes may precede the archive, such as the program that unpacks it. The offsets in the archive do
    // not count them.
    if (directory.size > directory.end || directory.offset > directory.end - directory.size)
        throw DamagedArchive("The archive is damaged");
    // If the directory ends at 1700, is 200 long and claims offset 1000, then 500 bytes precede
    // the archive.
    const auto start = directory.end - directory.size - directory.offset;
    Fields fields(read_at(start + directory.offset, directory.size, room));
    // Must come before reserve, so that a false count cannot demand huge memory: 460 bytes hold at
    // most 10 entries.
    if (directory.count > directory.size / entryHeaderSize) throw DamagedArchive("The archive is damaged");
    entries_.reserve(directory.count);
    // Some programs write the count modulo 65,536, so what follows the last one counts, too.
    while (entries_.size() < directory.count || begins_entry(fields)) {
        entries_.push_back(read_entry(fields));
        // From here on offsets count from the start of the file or bytes, as read_at expects.
        entries_.back().headerOffset += start;
    }
    if (overlap(entries_)) throw DamagedArchive("The archive is damaged");
}

bool Archive::fits_into(const fs::path& folder) const {
    constexpr std::uint64_t block = 4096;  // even the smallest file takes so much of the disk
    std::error_code unknown;
    const auto space = fs::space(folder, unknown);
    if (unknown || space.capacity == 0) return true;  // some network disks do not tell their free space
    auto left = space.available;
    for (const auto& entry : entries_) {
        if (entry.size > left) return false;
        // A file of 4097 bytes takes 8192. Rounding may exceed what is left, so the minimum stops
        // at 0 instead of wrapping, and the next entry that is not empty is refused.
        left -= std::min(left, (entry.size + block - 1) / block * block);
    }
    return true;
}

void Archive::read(const ArchiveEntry& entry, const std::function<void(std::string_view)>& take) const {
    if (entry.encrypted) throw DamagedArchive("The archive is encrypted");
    if (entry.method != stored && entry.method != deflateMethod)
        throw DamagedArchive("The archive is packed in an unknown way");

    // Header and content are read in one go: most files are small.
    constexpr std::size_t mostAtOnce = 1 << 18, mostFields = 512;
    // Each thread keeps its buffer between calls. The callback must not read another entry from a
    // file on the same thread while it still uses its piece, as both would share this buffer.
    thread_local std::string room;
    const auto headerRoom = mostFields + entry.name.size();
    auto ahead = read_at(entry.headerOffset,
        static_cast<std::size_t>(std::min<std::uint64_t>(entry.packedSize + headerRoom, mostAtOnce)),
        room);
    Fields header(ahead);
    if (header.take<std::uint32_t>() != 0x04034b50) throw DamagedArchive("The archive is damaged");
    header.take_bytes(2);
    const auto flags = header.take<std::uint16_t>();
    // Skips method, time, checksum and sizes. The values from the directory are used instead,
    // since a local header may leave checksum and sizes at zero.
    header.take_bytes(18);
    const std::size_t nameSize = header.take<std::uint16_t>();
    const std::size_t headerSize = localHeaderSize + nameSize + header.take<std::uint16_t>();
    // The archive has each name twice. Names have no checksum, so damage is only noticed by comparing the
    // two.
    const auto name = header.take_bytes(nameSize);
    if (name != entry.name && decoded_name(name, flags & flagUtf8) != entry.name)
        throw DamagedArchive("The archive is damaged");
    // Extra fields can make the header longer than what was read. Then nothing is left here, and
    // the first call of `more` reads from the offset behind the header.
    ahead.remove_prefix(std::min(ahead.size(), headerSize));

    std::uint64_t offset = entry.headerOffset + headerSize, left = entry.packedSize;
    // Gives the next packed bytes, first the rest of what was read with the header. Cuts off what
    // belongs to the following entry, and returns an empty piece once the entry or the archive
    // ends.
    const auto more = [&]() -> std::string_view {
        if (ahead.empty()) ahead = read_at(offset, mostAtOnce, room);
        const auto piece = ahead.substr(0, left);
        ahead = {};
        offset += piece.size();
        left -= piece.size();
        return piece;
    };

    std::uint32_t crc = 0;
    std::uint64_t size = 0;
    const auto check = [&](std::string_view piece) {
        size += piece.size();
        // Tested before the piece is passed on, so the callback never gets more bytes than the
        // directory promises.
        if (size > entry.size) throw DamagedArchive("The archive is damaged");
        crc = libdeflate_crc32(crc, piece.data(), piece.size());
        take(piece);
    };
    bool whole = true;
    if (entry.method == deflateMethod)
        whole = inflate_stream(more, check);
    else
        for (auto piece = more(); !piece.empty(); piece = more()) check(piece);
    // The checksum is known only at the end, so the callback may already have received bytes of an
    // entry that then fails.
    if (!whole || size != entry.size || crc != entry.crc) throw DamagedArchive("The archive is damaged");
}

std::string Archive::read(const ArchiveEntry& entry) const {
    std::string content;
    read(entry, [&](std::string_view piece) { content.append(piece); });
    return content;
}

// The target is written while the entry is being checked, so a failure can leave an incomplete
// file, which is not removed here.
void Archive::extract(const ArchiveEntry& entry, const fs::path& target) const {
    const OpenFile file(target, O_WRONLY | O_CREAT | O_TRUNC);
    if (file.number < 0) throw FileFailure(Step::create, target, last_error());
    read(entry, [&](std::string_view piece) {
        // write may accept only a part, so the rest is offered again.
        while (!piece.empty()) {
            const auto count = ::write(file.number, piece.data(), piece.size());
            if (count < 0) throw FileFailure(Step::write, target, last_error());
            piece.remove_prefix(static_cast<std::size_t>(count));
        }
    });
}

}  // namespace tallowick
