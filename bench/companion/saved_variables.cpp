// Measures how long reading the companion's saved variables takes, and for comparison how long Lua takes to
// load the same file.

#include <chrono>
#include <cstdio>
#include <fstream>
#include <string>

#include "files.h"
#include "lua.h"
#include "text.h"
#include "timing.h"

using namespace tallowick;

namespace {

constexpr int rounds = 7;

// Lua 5.1 loads a file with at most 2^18 different texts and numbers; an item here has four of its own.
constexpr int most_for_lua = 65'000;
// An item takes about 430 bytes with a six-digit id, which makes about 103 MB.
constexpr int hundred_megabytes = 240'000;

// An item as the game writes it; "#" stands for its id.
constexpr std::string_view item = R"(["#"] = {
["id"] = #,
["name"] = "Blade of the Bear #",
["quality"] = 2,
["ilvl"] = 60,
["rlvl"] = 55,
["type"] = "Weapon",
["subType"] = "One-Handed Swords",
["equipLoc"] = "INVTYPE_WEAPON",
["icon"] = "135313",
["sell"] = 2841,
["cls"] = 2,
["sub"] = 7,
["ts"] = 1767230000,
["lines"] = {
"Binds when picked up",
"One-Hand   Sword",
"# - 168 Damage   Speed 2.50",
"+9 Strength",
"Durability 105 / 105",
},
},
)";

// The characters come after all items, so a reader that wants only them still has to get past the
// whole codex. There is exactly one character, which time_reader() checks.
std::string write_store(int items) {
    std::string text = "\nTallowickCompanionDB = {\n[\"codex\"] = {\n[\"items\"] = {\n";
    for (int id = 1; id <= items; ++id) text += replace_all(item, "#", std::to_string(id));
    return text + "},\n},\n[\"characters\"] = {\n[\"Everlook - Thrall\"] = {\n},\n},\n}\n";
}

double time_reader(const fs::path& file, std::span<const std::string_view> members) {
    // Reading the file from disk is part of the time. The check comes after the clock has stopped,
    // and so does freeing the result.
    return best_of_rounds(rounds, [&] {
        const auto start = std::chrono::steady_clock::now();
        const auto read = parse_lua_global_table(read_file(file).value(), "TallowickCompanionDB", members);
        const auto end = std::chrono::steady_clock::now();
        if ((*read)->table("characters").size() != 1) std::puts("read wrongly");
        return std::chrono::duration<double>(end - start).count();
    });
}

double resident_megabytes() {
    std::size_t all = 0, resident = 0;
    // The second number is the resident memory in pages, taken here as 4,096 bytes each. The file
    // exists only on Linux.
    std::ifstream("/proc/self/statm") >> all >> resident;
    return resident * 4096 / 1e6;
}

void report(const char* name, double seconds, double megabytes) {
    std::printf("  %-28s %7.3f s %6.0f MB/s\n", name, seconds, megabytes / seconds);
}

}  // namespace

int main() {
    const TemporaryFolder folder;
    const auto file = folder.path() / "TallowickCompanion.lua";
    for (const int items : {most_for_lua, hundred_megabytes}) {
        replace_file(file, write_store(items));
        const double megabytes = fs::file_size(file) / 1e6;
        std::printf("%d items, %.0f MB\n", items, megabytes);
        {
            // The result has to be alive when the memory is read again. The block then frees it
            // before the timed rounds.
            const double before = resident_megabytes();
            const auto read = parse_lua_global_table(read_file(file).value(), "TallowickCompanionDB");
            std::printf("  memory: %.1f times the file\n", (resident_megabytes() - before) / megabytes);
        }
        const std::string_view characters[] = {"characters"};
        report("everything", time_reader(file, {}), megabytes);
        report("characters alone", time_reader(file, characters), megabytes);
        if (items == most_for_lua) report("lua5.1", time_lua(rounds, file), megabytes);
    }
}
