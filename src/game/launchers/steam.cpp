#include <cstdint>
#include <cstring>
#include <utility>

#include "launcher.h"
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
fs::path chosen_folder(std::string_view launchOptions) {
    constexpr std::string_view variable = "STEAM_COMPAT_DATA_PATH=";
    const auto at = launchOptions.find(variable);
    if (at == launchOptions.npos) return {};
    auto value = launchOptions.substr(at + variable.size());
    const bool isQuoted = value.starts_with('"');
    if (isQuoted) value.remove_prefix(1);
    return value.substr(0, value.find(isQuoted ? '"' : ' '));
}

// The programs that a Steam user added to Steam.
void add_programs(std::vector<LauncherEntry>& entries, const fs::path& prefixes, std::string_view shortcuts) {
    SteamTable table(shortcuts);
    LauncherEntry entry;
    while (table.next()) {
        if (table.is("appid")) {
            entry.key = std::to_string(table.whole);
            entry.prefix = prefixes / entry.key;
        } else if (table.is("exe")) {
            entry.program = replace_all(table.value, "\"", "");
        } else if (table.is("LaunchOptions")) {
            if (auto folder = chosen_folder(table.value); !folder.empty()) entry.prefix = std::move(folder);
        } else if (table.kind == SteamTable::end && !entry.key.empty()) {
            entries.push_back(std::exchange(entry, {}));
        }
    }
}

std::vector<LauncherEntry> entries(const LauncherFolders& folders) {
    std::vector<LauncherEntry> entries;
    for (const auto& steam : {folders.home / ".steam/steam",
             folders.data / "Steam",
             folders.home / ".local/share/Steam",
             folders.home / "snap/steam/common/.local/share/Steam"}) {
        const auto prefixes = steam / "steamapps/compatdata";
        for (const auto& user : folders.list(steam / "userdata")) {
            const auto shortcuts = read_file(user.path() / "config/shortcuts.vdf");
            add_programs(entries, prefixes, shortcuts.value_or(""));
        }
        add_prefixes_in(entries, folders, prefixes);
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
