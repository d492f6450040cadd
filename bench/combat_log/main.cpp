// How long the combat log engine takes, against a bare pass of the same reader over the same warm file.
//
//     bench-combat_log [megabytes] [file to keep the log in]

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>

#include "combat_log.h"
#include "files.h"
#include "raid_night.h"

using namespace tallowick;

namespace {

constexpr int rounds = 5;

// The fastest of some rounds: whatever else the computer does can only add to it.
double seconds(const std::function<void()>& work) {
    double best = 1e9;
    for (int round = 0; round != rounds; ++round) {
        const auto start = std::chrono::steady_clock::now();
        work();
        best =
            std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    return best;
}

void read_bare(const std::string& path) {
    std::error_code error;
    LogLines lines(open_log(path, error));
    for (std::string_view line; lines.next_raw(line);) continue;
}

}  // namespace

int main(int count, char** values) {
    const std::uint64_t megabytes = count > 1 ? std::stoull(values[1]) : 500;
    TemporaryFolder folder;
    const std::string path = count > 2 ? values[2] : folder.path() / "WoWCombatLog.txt";
    if (!fs::exists(path)) {
        std::ofstream file(path, std::ios::binary);
        write_raid_night(7, megabytes << 20, [&](std::string_view text) { file << text; });
    }

    const double bare = seconds([&] { read_bare(path); });
    const auto report = [&](const char* name, const std::function<void()>& work) {
        const double took = seconds(work);
        std::printf("%-28s %7.3f s %6.1f x\n", name, took, took / bare);
    };
    const auto far_page = [&](const char* type, const char* actor, const char* q) {
        return [=] { query_local_combat_log_events(path, {}, {}, type, actor, q, 1'000'000'000, {}); };
    };
    std::printf("%-28s %7.3f s\n", "read and find the lines", bare);
    report("preview, as JSON", [&] { write_json(preview_combat_log("classic_era", path, {})); });
    report("preview, without its JSON", [&] { preview_combat_log("classic_era", path, {}); });
    report("first page", [&] { query_local_combat_log_events(path, {}, {}, {}, {}, {}, {}, {}); });
    report("last page of everything", far_page("all", "", ""));
    report("last page of damage", far_page("damage", "", ""));
    report("last page of a player", far_page("all", "thaldor", ""));
    report("last page of a text", far_page("all", "", "shadow bolt"));
}
