#include <cstdint>
#include <cstring>
#include <utility>

#include "launcher.h"
#include "system.h"
#include "text.h"

namespace tallowick {
namespace {

// Steam writes nested tables in a binary form. Each value is a byte for its type, its name with a zero byte
// at the end, and its content.
class SteamTable {
public:
    explicit SteamTable(std::string_view bytes) : rest_(bytes) {}

    // Reads the next value, at any depth, or the end of a table. Returns false at the end of the data or if
    // the data is damaged.
    bool next() {
        if (rest_.empty()) return false;
        kind = static_cast<Kind>(take(1).front());
        if (kind == end) return true;
        name = take_text();
        if (kind == text) value = take_text();
        if (kind == number) {
            const auto bytes = take(sizeof whole);
            std::memcpy(&whole, bytes.data(), bytes.size());
        }
        return kind == table || kind == text || kind == number;
    }
    bool is(std::string_view wanted) const { return kind != end && equal_ignoring_case(name, wanted); }

    enum Kind : char { table = 0, text = 1, number = 2, end = 8 } kind = end;
    std::string_view name, value;
    std::uint32_t whole = 0;

private:
    std::string_view take(std::size_t count) {
        const auto taken = rest_.substr(0, count);
        rest_.remove_prefix(taken.size());
        return taken;
    }
    std::string_view take_text() {
        const auto taken = take(rest_.find('\0'));
        take(1);
        return taken;
    }

    std::string_view rest_;
};

// The prefix that the player set in a program's launch options. It replaces the one that Steam would choose.
// A shell reads the options.
std::string chosen_folder(std::string_view launchOptions) {
    constexpr std::string_view variable = "STEAM_COMPAT_DATA_PATH=";
    const auto at = launchOptions.find(variable);
    if (at == launchOptions.npos) return {};
    std::string folder;
    char quote = 0;
    for (std::size_t i = at + variable.size(); i < launchOptions.size(); ++i) {
        const char letter = launchOptions[i];
        if (!quote && letter == ' ') break;
        if (letter == '\\' && quote != '\'' && i + 1 < launchOptions.size()) {
            folder += launchOptions[++i];
        } else if (letter == quote) {
            quote = 0;
        } else if (!quote && (letter == '"' || letter == '\'')) {
            quote = letter;
        } else {
            folder += letter;
        }
    }
    for (const auto* home : {"${HOME}", "$HOME"}) folder = replace_all(folder, home, "~");
    return folder;
}

// Where a folder is that Steam names. Inside a Flatpak, the home folder holds the Flatpak's own files.
fs::path seen_from_outside(const LauncherFolders& folders, const fs::path& named) {
    const auto own = folders.home / named.lexically_relative(home_folder());
    std::error_code error;
    return !folders.silent.hold(own) && fs::exists(own, error) ? own : named;
}

// The folders in which Steam installs games and makes their prefixes. They can be on several disks.
std::vector<fs::path> libraries_of(const LauncherFolders& folders, const fs::path& steam) {
    std::vector<fs::path> libraries = {steam};
    const auto list = read_file(steam / "steamapps/libraryfolders.vdf").value_or("");
    for (const auto line : split(list, '\n')) {  // "path"		"/run/media/mmcblk0p1"
        const auto parts = split(line, '"');
        if (parts.size() > 3 && parts[1] == "path") libraries.push_back(seen_from_outside(folders, parts[3]));
    }
    return libraries;
}

// Where the prefix of an added program can be.
std::vector<fs::path> places_of(const LauncherFolders& folders, const std::vector<fs::path>& libraries,
    const std::string& program, const fs::path& chosen) {
    if (!chosen.empty()) return {seen_from_outside(folders, chosen)};
    std::vector<fs::path> places;
    for (const auto& library : libraries) places.push_back(library / "steamapps/compatdata" / program);
    return places;
}

// The programs that a Steam user added to Steam, each once for every place where its prefix can be.
void add_programs(std::vector<LauncherEntry>& entries, const LauncherFolders& folders,
    const std::vector<fs::path>& libraries, std::string_view shortcuts) {
    SteamTable table(shortcuts);
    std::string number, program, options;
    while (table.next()) {
        if (table.is("appid")) {
            number = std::to_string(table.whole);
        } else if (table.is("exe")) {
            program = table.value;
        } else if (table.is("LaunchOptions")) {
            options = table.value;
        } else if (table.kind == SteamTable::end && !number.empty()) {
            const auto chosen = folder_named(chosen_folder(options));
            for (auto& prefix : places_of(folders, libraries, number, chosen))
                entries.push_back(
                    {.prefix = std::move(prefix), .command = program + " " + options, .key = number});
            number.clear();
            options.clear();
        }
    }
}

std::vector<LauncherEntry> entries(const LauncherFolders& folders) {
    std::vector<fs::path> places = {folders.data / "Steam",
        folders.home / ".local/share/Steam",
        folders.home / "snap/steam/common/.local/share/Steam"};
    // A Flatpak has this link, too, but seen from outside it leads to the files of the system's Steam.
    if (folders.home == home_folder()) places.push_back(folders.home / ".steam/steam");

    std::vector<LauncherEntry> entries;
    for (const auto& steam : places) {
        if (folders.silent.hold(steam)) continue;
        const auto libraries = libraries_of(folders, steam);
        for (const auto& user : folders.list(steam / "userdata")) {
            const auto shortcuts = read_file(user.path() / "config/shortcuts.vdf");
            add_programs(entries, folders, libraries, shortcuts.value_or(""));
        }
        for (const auto& library : libraries)
            add_prefixes_in(entries, folders, library / "steamapps/compatdata");
    }
    return entries;
}

std::vector<std::string> arguments(
    const LauncherFolders&, const LauncherEntry& entry, const WindowsProgram&) {
    constexpr std::uint64_t addedByThePlayer = 0x02000000;
    const std::uint64_t number = parse_whole<std::uint32_t>(entry.key).value_or(0);
    return {"steam://rungameid/" + std::to_string(number << 32 | addedByThePlayer)};
}

}  // namespace

const Launcher steam = {"Steam", "steam", "com.valvesoftware.Steam", {}, entries, arguments};

}  // namespace tallowick
