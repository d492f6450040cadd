/*
 * Turns the `.toc` files of add-on folders into TocInfo records. For each folder,
 * scan_addon_folders calls read_addon_folder, which picks one file for the flavor with choose_toc,
 * parses it, and then reads the others only while the version or an identifier is missing. Parsing
 * first collects raw directive values as views into the text, then cleans and copies them into the
 * record. The folder's name takes part throughout: it selects the file, stands in for a missing
 * title and is checked against the file names.
 */
#include "toc.h"

#include <algorithm>
#include <array>

#include "files.h"
#include "letters.h"
#include "sort.h"
#include "text.h"
#include "workers.h"

namespace tallowick {
namespace {

// The `.toc` directives that this program uses, each with its place in the list of values.
enum Key {
    title,
    version,
    author,
    notes,
    interface,
    wowiId,
    partOf,
    curseProjectId,
    group,
    dependencies,
    requiredDeps,
    projectFolders,
    keyCount
};
// Must keep the order of Key, because the position of a match in this list becomes the index into
// Values.
constexpr std::array<std::string_view, keyCount> keys = {"title",
    "version",
    "author",
    "notes",
    "interface",
    "x-wowi-id",
    "x-part-of",
    "x-curse-project-id",
    "group",
    "dependencies",
    "requireddeps",
    "x-tukui-projectfolders"};

// The game accepts every word that begins like this: "Dependencies", "Dependency", "Deps".
bool names_dependencies(std::string_view name) { return equal_ignoring_case(name.substr(0, 3), "dep"); }

using Values = std::array<std::optional<std::string_view>, keyCount>;

// If a directive appears twice, the first one counts.
Values read_directives(std::string_view text) {
    // The values are views into the caller's text, which must outlive them.
    Values values;
    for (auto line : split(text, '\n')) {
        line = trim(line);
        if (!line.starts_with("##")) continue;
        // Only the first colon after the "##" separates name and value, so "## Title: Foo: Bar"
        // gives "Foo: Bar".
        const auto colon = line.find(':', 2);
        if (colon == std::string_view::npos) continue;
        const auto name = trim(line.substr(2, colon - 2));
        const auto key = std::find_if(keys.begin(), keys.end(), [&](std::string_view known) {
            return equal_ignoring_case(name, known) ||
                   (known == keys[dependencies] && names_dependencies(name));
        });
        if (key == keys.end()) continue;
        auto& value = values[key - keys.begin()];
        // A directive with nothing after its colon is stored as an empty value and still blocks
        // later ones of the same name.
        if (!value) value = trim(line.substr(colon + 1));
    }
    return values;
}

// Treats an empty directive like a missing one, so that has_gaps sees a gap and another file can
// fill it.
std::optional<std::string> unless_empty(const std::optional<std::string_view>& value) {
    if (!value || value->empty()) return std::nullopt;
    return std::string(*value);
}

std::vector<std::string> names_of(const std::optional<std::string_view>& list) {
    std::vector<std::string> names;
    for (const auto name : split(list.value_or(""), ',')) {
        if (!trim(name).empty()) names.emplace_back(trim(name));
    }
    return names;
}

// A texture is written "|T…|t", with no "|" inside.
std::string without_textures(std::string_view text) {
    std::string cleaned;
    for (std::size_t at = 0; at < text.size();) {
        // In "|Tab|tX" the next bar is at 4 and starts "|t", so reading goes on at 6 and only "X"
        // is kept. Without a closing bar, end is npos; the limit to the text's size below then
        // yields an empty piece, and the characters are copied unchanged.
        const auto end = text.substr(at, 2) == "|T" ? text.find('|', at + 2) : std::string_view::npos;
        if (text.substr(std::min(end, text.size()), 2) == "|t") {
            at = end + 2;
        } else {
            cleaned += text[at++];
        }
    }
    return cleaned;
}

// A colour begins with "|cAARRGGBB" and ends with "|r".
std::string without_colours(std::string_view text) {
    constexpr std::string_view digits = "0123456789abcdefABCDEF";
    std::string cleaned;
    for (std::size_t at = 0; at < text.size();) {
        // Ten characters are "|c" and eight hex digits. "|cffff0000Hi|r" becomes "Hi"; a code cut
        // short by the end of the text is kept as ordinary text.
        const auto code = text.substr(at, 10);
        if (code.starts_with("|r")) {
            at += 2;
        } else if (code.size() == 10 && code.starts_with("|c") &&
                   code.find_first_not_of(digits, 2) == std::string_view::npos) {
            at += 10;
        } else {
            cleaned += text[at++];
        }
    }
    return cleaned;
}

template <class Value>
void fill(Value& value, const Value& other) {
    // A default value, meaning an empty string or an empty optional, counts as missing. A value
    // that is already set is never replaced.
    if (value == Value{}) value = other;
}

// Checks the same fields that fill_gaps fills. If one is added to only one of the two functions,
// the search through the other files stops too early or runs on for nothing.
bool has_gaps(const TocInfo& info) {
    return info.version.empty() || !info.wowiId || !info.partOf || !info.curseProjectId;
}

void fill_gaps(TocInfo& info, const TocInfo& other) {
    fill(info.version, other.version);
    fill(info.wowiId, other.wowiId);
    fill(info.partOf, other.partOf);
    fill(info.curseProjectId, other.curseProjectId);
}

using Entry = fs::directory_entry;

std::vector<std::string> names_in(const fs::path& folder, bool (*wanted)(const Entry& entry)) {
    std::vector<std::string> names;
    for (const auto& entry : entries_of(folder)) {
        if (wanted(entry)) names.push_back(entry.path().filename());
    }
    return names;
}

// Skips hidden folders, those with the "Blizzard_" prefix and names that are not UTF-8. An entry
// whose type cannot be read counts as no folder instead of throwing.
bool is_addon_folder(const Entry& entry) {
    const std::string name = entry.path().filename();
    std::error_code unreadable;
    return !name.starts_with('.') && !name.starts_with("Blizzard_") && is_utf8(name) &&
           entry.is_directory(unreadable);
}

bool is_toc_file(const Entry& entry) {
    std::error_code unreadable;
    return has_extension(entry.path(), ".toc") && entry.is_regular_file(unreadable);
}

// Removes the ending for a flavor: "MyAddon_TBC" becomes "MyAddon".
std::string_view without_flavor(std::string_view name) {
    for (const auto& folder : flavor_folders()) {
        const auto& traits = traits_of(folder.flavor);
        for (const auto* suffixes : {&traits.tocSuffixes, &traits.olderTocSuffixes}) {
            for (const auto suffix : *suffixes) {
                // For "MyAddon_TBC" and the suffix "_TBC", 11 - 4 leaves the first 7 characters.
                // The minimum keeps the subtraction from wrapping when the suffix is longer than
                // the name, and a name that consists only of a suffix is not shortened to nothing.
                const auto rest = name.substr(0, name.size() - std::min(name.size(), suffix.size()));
                if (!rest.empty() && equal_ignoring_case(name.substr(rest.size()), suffix)) return rest;
            }
        }
    }
    return name;
}

}  // namespace

// The rest after the folder's name has to begin with a separator: for the folder "MyAddon",
// "MyAddon_Vanilla.toc" fits but "MyAddonExtra.toc" does not. Letter case is ignored.
bool is_toc_of(std::string_view folder, std::string_view file) {
    const auto rest = file.substr(std::min(folder.size(), file.size()));
    return equal_ignoring_case(file.substr(0, folder.size()), folder) && rest.find_first_of(".-_") == 0;
}

// The list must not be empty, since its smallest element is dereferenced; read_addon_folder
// returns before this call when there are no files.
std::optional<std::string> right_name(const std::string& folder, const std::vector<std::string>& tocFiles) {
    const auto isFound = [&](const std::string& file) { return is_toc_of(folder, file); };
    if (std::ranges::any_of(tocFiles, isFound)) return std::nullopt;
    // The shortest file name is the one least likely to carry a flavor ending. With the folder
    // "MyAddon-main" and the files "MyAddon.toc" and "MyAddon_Vanilla.toc", the result is
    // "MyAddon".
    const std::string file = fs::path(*std::ranges::min_element(tocFiles, {}, &std::string::size)).stem();
    // A folder's own name can end like that: "Atlas-Classic".
    return std::string(folder.starts_with(file) ? file : without_flavor(file));
}

std::string clean_toc_text(std::string_view text) {
    // Trimming comes last because removing a code can expose spaces at either end.
    return std::string(trim(without_colours(without_textures(text))));
}

TocInfo parse_toc(std::string_view bytes, std::string_view folder) {
    const std::string text = to_utf8(bytes);
    // A byte order mark takes three bytes in UTF-8. Left in place, it would keep the first line
    // from starting with "##".
    const auto values = read_directives(std::string_view(text).substr(text.starts_with("\uFEFF") ? 3 : 0));
    TocInfo info;
    info.folder = folder;
    info.title = clean_toc_text(values[title].value_or(folder));
    // A title made only of codes is empty after cleaning, so the folder's name is needed here as
    // well as for a missing directive.
    if (info.title.empty()) info.title = folder;
    info.version = values[version].value_or("");
    info.author = clean_toc_text(values[author].value_or(""));
    info.notes = clean_toc_text(values[notes].value_or(""));
    info.interface = values[interface];
    info.wowiId = unless_empty(values[wowiId]);
    info.partOf = unless_empty(values[partOf]);
    info.curseProjectId = parse_whole<std::uint32_t>(values[curseProjectId].value_or(""));
    info.group = unless_empty(values[group]);
    // The second directive is used only when the first is absent; an empty first one gives an
    // empty list.
    info.needs = names_of(values[dependencies] ? values[dependencies] : values[requiredDeps]);
    info.projectFolders = names_of(values[projectFolders]);
    return info;
}

// Tries the flavor's own suffixes, then the older ones, then the plain name, and at last takes the
// first file, so the list must not be empty. The order of the suffixes outranks the order of the
// files.
std::string choose_toc(const std::vector<std::string>& tocFiles, std::string_view folder, Flavor flavor) {
    const auto first_of = [&](const std::vector<std::string_view>& suffixes) -> const std::string* {
        for (const auto suffix : suffixes) {
            const auto name = std::string(folder) + std::string(suffix) + ".toc";
            for (const auto& file : tocFiles) {
                if (equal_ignoring_case(file, name)) return &file;
            }
        }
        return nullptr;
    };
    const auto& traits = traits_of(flavor);
    if (const auto* own = first_of(traits.tocSuffixes)) return *own;
    // The older suffixes count only if the folder also has a file with a Classic ending.
    if (first_of({"_Classic", "-Classic"}) != nullptr) {
        if (const auto* older = first_of(traits.olderTocSuffixes)) return *older;
    }
    const auto* plain = first_of({""});
    return plain != nullptr ? *plain : tocFiles.front();
}

std::optional<TocInfo> read_addon_folder(const fs::path& folder, Flavor flavor) {
    const std::string name = folder.filename();
    const auto files = names_in(folder, is_toc_file);
    if (files.empty()) return std::nullopt;
    const auto chosen = choose_toc(files, name, flavor);
    // One buffer serves all reads in turn. That works because TocInfo owns its strings, so nothing
    // parsed earlier depends on the buffer's contents.
    std::string room;
    const auto bytes = read_file_into(room, folder / chosen, largestToc);
    if (!bytes) return std::nullopt;

    auto info = parse_toc(*bytes, name);
    info.rightName = right_name(name, files);
    // The first file that supplies a missing value wins, and reading ends once there are no gaps.
    // Unlike the chosen file, another one that cannot be read is merely skipped.
    for (const auto& file : files) {
        if (!has_gaps(info)) break;
        if (file == chosen) continue;
        const auto other = read_file_into(room, folder / file, largestToc);
        if (other) fill_gaps(info, parse_toc(*other, name));
    }
    return info;
}

std::vector<TocInfo> scan_addon_folders(const fs::path& addonsFolder, Flavor flavor) {
    const auto names = names_in(addonsFolder, is_addon_folder);
    // Sized in advance so that each parallel job writes only to its own slot, with no lock and no
    // reallocation. Folders without a result stay empty and are dropped below.
    std::vector<std::optional<TocInfo>> found(names.size());
    in_parallel(
        names.size(), [&](std::size_t i) { found[i] = read_addon_folder(addonsFolder / names[i], flavor); });

    std::vector<TocInfo> addons;
    for (auto& info : found) {
        if (info) addons.push_back(std::move(*info));
    }
    // If a player copied a folder, the copy has a longer name and often the same title.
    sort_by(addons, [](const TocInfo& info) { return std::pair(folded(info.title), info.folder.size()); });
    return addons;
}

}  // namespace tallowick
