/*
 * Calculates the numbers by which CurseForge recognises an add-on folder. LoadedFiles starts with
 * the folder's `.toc` files and Bindings.xml, hashes each file that it can read and follows the
 * references in it, which AddonFiles turns into real paths. References that the catalogue may
 * ignore are put aside as doubtful. compute_folder_fingerprint therefore reads in two passes,
 * first the certain files and then the doubtful ones, and takes a number after each. The hashes
 * add up over both passes, so their order matters.
 */
#include "fingerprint.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "files.h"
#include "text.h"
#include "toc.h"

namespace tallowick {
namespace {

constexpr std::uint32_t multiplier = 0x5BD1E995;

// Vertical tabs and form feeds are kept and hashed, although skip_spaces treats them as white
// space.
constexpr auto keptBytes = [] {
    std::array<bool, 256> kept{};
    for (int c = 0; c != 256; ++c) kept[c] = c != '\t' && c != '\n' && c != '\r' && c != ' ';
    return kept;
}();

std::uint32_t murmur(std::string_view bytes) {
    std::uint32_t hash = 1 ^ static_cast<std::uint32_t>(bytes.size());
    for (; bytes.size() >= 4; bytes.remove_prefix(4)) {
        std::uint32_t block;
        // Copied because the bytes need not be aligned for a 32-bit read. The block has the byte
        // order of the machine.
        std::memcpy(&block, bytes.data(), 4);
        block *= multiplier;
        block ^= block >> 24;
        hash = (hash * multiplier) ^ (block * multiplier);
    }
    if (!bytes.empty()) {
        std::uint32_t rest = 0;
        // The last one to three bytes fill the first bytes of `rest`, and the others stay 0.
        std::memcpy(&rest, bytes.data(), bytes.size());
        hash = (hash ^ rest) * multiplier;
    }
    hash = (hash ^ (hash >> 13)) * multiplier;
    return hash ^ (hash >> 15);
}

// Gives the size of the text if only white space follows, so callers can pass the result to
// substr.
std::size_t skip_spaces(std::string_view text, std::size_t at) {
    return std::min(text.find_first_not_of(" \t\n\v\f\r", at), text.size());
}

// The position of the attributes, if an Include or Script tag begins at `at`.
std::optional<std::size_t> attributes_of_tag(std::string_view xml, std::size_t at) {
    for (const std::string_view name : {"Include", "Script"}) {
        const auto end = at + 1 + name.size();
        // At least one white space must follow the name. So "<Script file=" counts, but "<Scripts"
        // and "<Script>" do not.
        if (equal_ignoring_case(xml.substr(at + 1, name.size()), name) && skip_spaces(xml, end) > end)
            return end + 1;
    }
    return std::nullopt;
}

// Reads the value if `file`, an equals sign and a quoted text begin at `at`. White space may
// surround the equals sign. An empty value or a missing closing quote gives nothing.
std::optional<std::string_view> file_attribute(std::string_view xml, std::size_t at) {
    if (!equal_ignoring_case(xml.substr(at, 4), "file")) return std::nullopt;
    at = skip_spaces(xml, at + 4);
    if (xml.substr(at, 1) != "=") return std::nullopt;
    at = skip_spaces(xml, at + 1);
    if (at == xml.size() || (xml[at] != '"' && xml[at] != '\'')) return std::nullopt;
    const auto end = xml.find_first_of("\"'", at + 1);
    if (end == std::string_view::npos || end == at + 1) return std::nullopt;
    return xml.substr(at + 1, end - at - 1);
}

struct Reference {
    std::string_view file;
    // CurseForge's own description says that comments, and paths that lead upwards, are ignored.
    bool isCertain;
};

bool leads_upwards(std::string_view file) { return contains(file, ".."); }

std::vector<Reference> references_of_toc(std::string_view toc) {
    std::vector<Reference> references;
    for (auto line : split(toc, '\n')) {
        line = trim(line);
        if (!line.empty() && line.front() != '#') references.push_back({line, !leads_upwards(line)});
    }
    return references;
}

std::vector<Reference> references_of_xml(std::string_view xml) {
    std::vector<Reference> references;
    std::size_t comment = 0, end = 0;  // the first comment that ends after the reference
    for (const auto file : referenced_files(xml)) {
        const std::size_t begin = file.data() - xml.data();
        // The references come in the order of the text, so one pass over the comments is enough.
        // In `<!-- <Script file="a.lua"/> -->` the file begins at 19, the comment at 0 and its end
        // at 28, so the file is doubtful. Without a further comment both positions become npos,
        // which ends the loop and makes the file certain. A comment that is never closed makes
        // everything after it doubtful.
        while (end < begin) {
            comment = xml.find("<!--", end);
            end = xml.find("-->", comment);
        }
        references.push_back({file, comment >= begin && !leads_upwards(file)});
    }
    return references;
}

std::vector<Reference> references_in(const fs::path& file, std::string_view bytes) {
    if (has_extension(file, ".toc")) return references_of_toc(bytes);
    if (has_extension(file, ".xml")) return references_of_xml(bytes);
    return {};
}

// Finds the files that add-ons name. Files outside the add-ons folder count as missing, as they do in the
// game. Otherwise a line could lead to any file of the machine.
class AddonFiles {
public:
    // The slash at the end matters for the prefix test in `find`: without it, a neighbour such as
    // AddOnsOld would pass for a part of AddOns.
    explicit AddonFiles(const fs::path& addons) : addons_((addons / "").lexically_normal()) {}

    std::optional<fs::path> find(const fs::path& folder, std::string_view reference) {
        std::string name = to_utf8(reference);
        std::replace(name.begin(), name.end(), '\\', '/');
        // With a slash in front, the `/` operator below would drop the folder and take the name as
        // an absolute path.
        name.erase(0, name.find_first_not_of('/'));  // "/x.lua" also means a file in the add-on's folder
        // Resolves ".." before the prefix test. From the folder AddOns/A, "../B/x.lua" stays
        // inside and is accepted, but "../../x.lua" is not.
        auto path = (folder / name).lexically_normal();
        if (!path.native().starts_with(addons_.native())) return std::nullopt;
        std::error_code error;
        if (fs::is_regular_file(path, error)) return path;
        // The exact spelling is tried first, so folders are only listed for names that differ in
        // case or do not exist.
        auto found = find_ignoring_case(path.native().substr(addons_.native().size()));
        return found && fs::is_regular_file(*found, error) ? found : std::nullopt;
    }

    // The folders that were searched for files.
    std::vector<fs::path> listed() const {
        std::vector<fs::path> folders;
        for (const auto& [folder, names] : listed_) folders.push_back(folder);
        return folders;
    }

private:
    // The real names, by their form in lower case.
    using Names = std::unordered_map<std::string, std::string>;

    // Corrects the path piece by piece, because each folder on the way may be spelled differently
    // too. A piece that exists as written is taken before one that only matches in lower case.
    std::optional<fs::path> find_ignoring_case(std::string_view path) {
        fs::path folder = addons_;
        for (const auto piece : split(path, '/')) {
            fs::path child = folder / piece;
            std::error_code error;
            if (!fs::exists(child, error)) {
                const auto& names = names_in(folder);
                const auto found = names.find(ascii_lower(piece));
                if (found == names.end()) return std::nullopt;
                child = folder / found->second;
            }
            folder = std::move(child);
        }
        return folder;
    }

    // Each folder is only read once, even if many files are missing in it.
    const Names& names_in(const fs::path& folder) {
        const auto [listed, isNew] = listed_.try_emplace(folder.native());
        if (!isNew) return listed->second;
        for (const auto& entry : entries_of(folder)) {
            const std::string name = entry.path().filename();
            // If two names differ only in case, the first one listed is kept.
            listed->second.emplace(ascii_lower(name), name);
        }
        return listed->second;
    }

    fs::path addons_;  // ends with a slash
    std::unordered_map<std::string, Names> listed_;
};

// Collects the hashes of files and of everything that they load.
class LoadedFiles {
public:
    explicit LoadedFiles(const fs::path& folder) : files_(folder.parent_path()) {
        for (const auto& entry : entries_of(folder)) {
            const std::string name = entry.path().filename();
            const bool isToc = has_extension(name, ".toc");
            std::error_code unreadable;
            if (!isToc && !equal_ignoring_case(name, "bindings.xml")) continue;
            if (!entry.is_regular_file(unreadable)) continue;
            // A `.toc` file that does not belong to the folder's name is doubtful, but
            // Bindings.xml is always certain.
            const bool isCertain = !isToc || is_toc_of(folder.filename().native(), name);
            (isCertain ? certain_ : doubtful_).push_back(entry.path());
        }
    }

    void read_certain() { read(certain_); }
    void read_doubtful() { read(doubtful_); }

    std::optional<std::uint32_t> number() const {
        // Without any file there is no number, rather than the hash of an empty text.
        if (hashes_.empty()) return std::nullopt;
        auto sorted = hashes_;
        // Makes the number independent of the order of reading. The hashes 30 and 4 become the
        // text "430", with nothing between them.
        std::sort(sorted.begin(), sorted.end());
        std::string digits;
        for (const auto hash : sorted) digits += std::to_string(hash);
        return curseforge_file_hash(digits);
    }

    std::vector<fs::path> sources() {
        auto sources = files_.listed();
        sources.insert(sources.end(), read_.begin(), read_.end());
        return sources;
    }

private:
    // Empties the list, which grows while it is read. A file that cannot be read adds no hash and
    // does not stop the others.
    void read(std::vector<fs::path>& waiting) {
        thread_local std::string room;
        while (!waiting.empty()) {
            // Taken out of the list first, because the push_back below may move its elements.
            const fs::path file = std::move(waiting.back());
            waiting.pop_back();
            // Files that load each other would otherwise never end, and a file named twice would
            // count twice. A path is only marked when its turn comes, so a file that was first
            // named doubtfully can still be read as certain.
            if (!visited_.insert(ascii_lower(file.native())).second) continue;
            const auto bytes = read_file_into(room, file, readable_);
            if (!bytes) continue;
            // Both passes use up the same allowance.
            readable_ -= bytes->size();
            read_.push_back(file);
            hashes_.push_back(curseforge_file_hash(*bytes));
            // The references point into `bytes`, so they are turned into paths before `room` is
            // used for the next file.
            for (const auto& [reference, isCertain] : references_in(file, *bytes)) {
                auto found = files_.find(file.parent_path(), reference);
                // In the second pass `waiting` is `doubtful_` itself, so whatever a doubtful file
                // loads is read there too.
                if (found) (isCertain ? waiting : doubtful_).push_back(std::move(*found));
            }
        }
    }

    AddonFiles files_;
    std::vector<fs::path> certain_, doubtful_;  // files that were not read yet
    std::unordered_set<std::string> visited_;
    std::vector<fs::path> read_;
    std::vector<std::uint32_t> hashes_;
    std::size_t readable_ = 256 << 20;  // in bytes; no real add-on loads so much
};

}  // namespace

std::uint32_t curseforge_file_hash(std::string_view bytes) {
    thread_local std::string room;
    // The buffer only grows, so later calls on the same thread seldom allocate.
    if (room.size() < bytes.size()) room.resize(bytes.size());
    char* end = room.data();
    for (const char c : bytes) {
        // There is no `if` here: white space is too frequent and irregular for the processor to predict it.
        *end = c;
        // Adds 0 or 1. For "a b", the blank is written after the "a" and then overwritten by the
        // "b", which leaves "ab".
        end += keptBytes[static_cast<unsigned char>(c)];
    }
    return murmur({room.data(), end});
}

std::vector<std::string_view> referenced_files(std::string_view xml) {
    std::vector<std::string_view> files;
    for (auto at = xml.find('<'); at != std::string_view::npos;) {
        const auto attributes = attributes_of_tag(xml, at);
        if (!attributes) {
            at = xml.find('<', at + 1);
            continue;
        }
        // If a tag has several `file` attributes, the last one is used.
        const auto close = std::min(xml.find('>', *attributes), xml.size());
        std::optional<std::string_view> file;
        // Goes backwards from the end of the tag, so the first hit is the last attribute.
        for (auto index = close; !file && index-- > *attributes;) file = file_attribute(xml, index);
        if (file) files.push_back(*file);
        // A value may contain ">", as in file="a>b.lua". The search therefore goes on after the
        // value, not after that sign.
        at = xml.find('<', file ? file->end() - xml.begin() : close);
    }
    return files;
}

FolderFingerprint compute_folder_fingerprint(const fs::path& folder) {
    LoadedFiles files(folder);
    files.read_certain();
    // Must be taken before the doubtful files are read, because their hashes join the same list.
    const auto described = files.number();
    files.read_doubtful();
    const auto all = files.number();

    FolderFingerprint fingerprint{.sources = files.sources()};
    fingerprint.sources.push_back(folder);
    if (all) fingerprint.numbers.push_back(*all);
    // Both are equal if no doubtful file was read, and then one number is enough.
    if (described && described != all) fingerprint.numbers.push_back(*described);
    return fingerprint;
}

}  // namespace tallowick
