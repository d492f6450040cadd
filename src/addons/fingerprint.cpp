#include "fingerprint.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "files.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::uint32_t multiplier = 0x5BD1E995;

constexpr auto keptBytes = [] {
    std::array<bool, 256> kept{};
    for (int c = 0; c != 256; ++c) kept[c] = c != '\t' && c != '\n' && c != '\r' && c != ' ';
    return kept;
}();

std::uint32_t murmur(std::string_view bytes) {
    std::uint32_t hash = 1 ^ static_cast<std::uint32_t>(bytes.size());
    for (; bytes.size() >= 4; bytes.remove_prefix(4)) {
        std::uint32_t block;
        std::memcpy(&block, bytes.data(), 4);
        block *= multiplier;
        block ^= block >> 24;
        hash = (hash * multiplier) ^ (block * multiplier);
    }
    if (!bytes.empty()) {
        std::uint32_t rest = 0;
        std::memcpy(&rest, bytes.data(), bytes.size());
        hash = (hash ^ rest) * multiplier;
    }
    hash = (hash ^ (hash >> 13)) * multiplier;
    return hash ^ (hash >> 15);
}

std::size_t skip_spaces(std::string_view text, std::size_t at) {
    return std::min(text.find_first_not_of(" \t\n\v\f\r", at), text.size());
}

// Where the attributes of an Include or Script tag at `at` begin.
std::optional<std::size_t> attributes_of_tag(std::string_view xml, std::size_t at) {
    for (const std::string_view name : {"Include", "Script"}) {
        const auto end = at + 1 + name.size();
        if (equal_ignoring_case(xml.substr(at + 1, name.size()), name) && skip_spaces(xml, end) > end)
            return end + 1;
    }
    return std::nullopt;
}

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

std::vector<std::string_view> listed_files(std::string_view toc) {
    std::vector<std::string_view> files;
    for (auto line : split(toc, '\n')) {
        line = trim(line);
        if (!line.empty() && line.front() != '#') files.push_back(line);
    }
    return files;
}

std::vector<std::string_view> references_in(const fs::path& file, std::string_view bytes) {
    if (has_extension(file, ".toc")) return listed_files(bytes);
    if (has_extension(file, ".xml")) return referenced_files(bytes);
    return {};
}

// Finds the files that add-ons name. What lies outside the add-ons folder is missing to them, as it is to the
// game, or one line could lead to any file of the machine.
class AddonFiles {
public:
    explicit AddonFiles(const fs::path& addons) : addons_((addons / "").lexically_normal()) {}

    std::optional<fs::path> find(const fs::path& folder, std::string_view reference) {
        std::string name = to_utf8(reference);
        std::replace(name.begin(), name.end(), '\\', '/');
        name.erase(0, name.find_first_not_of('/'));  // "/x.lua" lies in the add-on's folder too
        auto path = (folder / name).lexically_normal();
        if (!path.native().starts_with(addons_.native())) return std::nullopt;
        std::error_code error;
        if (fs::is_regular_file(path, error)) return path;
        auto found = find_ignoring_case(path.native().substr(addons_.native().size()));
        return found && fs::is_regular_file(*found, error) ? found : std::nullopt;
    }

private:
    using Names = std::unordered_multimap<std::string, std::string>;  // as they are spelled, by lower case

    std::optional<fs::path> find_ignoring_case(std::string_view path) {
        fs::path place = addons_;
        for (const auto piece : split(path, '/')) {
            const auto& names = names_in(place);
            const std::string* found = nullptr;
            for (auto [name, end] = names.equal_range(ascii_lower(piece)); name != end; ++name) {
                if (found == nullptr || name->second == piece) found = &name->second;
            }
            if (found == nullptr) return std::nullopt;
            place /= *found;
        }
        return place;
    }

    // Each folder is listed once, however many files are missing in it.
    const Names& names_in(const fs::path& folder) {
        const auto [listed, isNew] = listed_.try_emplace(folder.native());
        if (!isNew) return listed->second;
        for (const auto& entry : entries_of(folder)) {
            const std::string name = entry.path().filename();
            listed->second.emplace(ascii_lower(name), name);
        }
        return listed->second;
    }

    fs::path addons_;  // with a slash at its end
    std::unordered_map<std::string, Names> listed_;
};

std::vector<fs::path> first_files(const fs::path& folder) {
    std::vector<fs::path> files;
    for (const auto& entry : entries_of(folder)) {
        const auto name = entry.path().filename();
        std::error_code unreadable;
        if (!has_extension(name, ".toc") && !equal_ignoring_case(name.native(), "bindings.xml")) continue;
        if (entry.is_regular_file(unreadable)) files.push_back(entry.path());
    }
    return files;
}

}  // namespace

std::uint32_t curseforge_file_hash(std::string_view bytes) {
    thread_local std::string room;
    if (room.size() < bytes.size()) room.resize(bytes.size());
    char* end = room.data();
    for (const char c : bytes) {
        *end = c;  // without a branch: white space comes too often to be guessed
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
        // Of several `file` attributes the last one counts.
        const auto close = std::min(xml.find('>', *attributes), xml.size());
        std::optional<std::string_view> file;
        for (auto place = close; !file && place-- > *attributes;) file = file_attribute(xml, place);
        if (file) files.push_back(*file);
        at = xml.find('<', file ? file->end() - xml.begin() : close);
    }
    return files;
}

std::optional<std::uint32_t> compute_folder_fingerprint(const fs::path& folder) {
    std::size_t readable = 256 << 20;  // no add-on loads as much
    AddonFiles files(folder.parent_path());
    thread_local std::string room;
    std::vector<fs::path> waiting = first_files(folder);
    std::unordered_set<std::string> visited;
    std::vector<std::uint32_t> hashes;
    while (!waiting.empty()) {
        const fs::path file = std::move(waiting.back());
        waiting.pop_back();
        if (!visited.insert(ascii_lower(file.native())).second) continue;
        const auto bytes = read_file_into(room, file, readable);
        if (!bytes) continue;
        readable -= bytes->size();
        hashes.push_back(curseforge_file_hash(*bytes));
        for (const auto reference : references_in(file, *bytes)) {
            if (auto found = files.find(file.parent_path(), reference)) waiting.push_back(std::move(*found));
        }
    }
    if (hashes.empty()) return std::nullopt;

    std::sort(hashes.begin(), hashes.end());
    std::string digits;
    for (const auto hash : hashes) digits += std::to_string(hash);
    return curseforge_file_hash(digits);
}

}  // namespace tallowick
