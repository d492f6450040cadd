// Measures the combat-log engine, and for comparison a loop that only reads the same file, which is in memory
// already.
//
//     bench-combat_log [megabytes] [file that keeps the log for the next time]

#include <sys/resource.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <fstream>
#include <functional>
#include <limits>
#include <string>
#include <vector>

#include "combat_log.h"
#include "deflate.h"
#include "files.h"
#include "raid_night.h"

using namespace tallowick;

namespace {

constexpr int rounds = 7;

struct Task {
    const char* name;
    std::function<void()> work;
    // The times of the fastest rounds, because other programs can only make a round slower. The second number
    // leaves out the time in which other programs ran.
    double seconds = std::numeric_limits<double>::infinity();
    double thread_seconds = std::numeric_limits<double>::infinity();
};

double clock_seconds(clockid_t clock) {
    timespec time{};
    clock_gettime(clock, &time);
    return time.tv_sec + time.tv_nsec / 1e9;
}

// The tasks take turns, so that a busy moment of the computer does not slow down only one of them.
void measure(std::vector<Task>& tasks) {
    for (int round = 0; round != rounds; ++round) {
        for (auto& task : tasks) {
            const double start = clock_seconds(CLOCK_MONOTONIC);
            const double thread_start = clock_seconds(CLOCK_THREAD_CPUTIME_ID);
            task.work();
            task.seconds = std::min(task.seconds, clock_seconds(CLOCK_MONOTONIC) - start);
            task.thread_seconds =
                std::min(task.thread_seconds, clock_seconds(CLOCK_THREAD_CPUTIME_ID) - thread_start);
        }
    }
}

// Packing a log for the archive and the server, compared with the programs that a player would otherwise use.
void compare_packing(const std::string& path) {
    const auto time = [](const std::function<void()>& work) {
        const double start = clock_seconds(CLOCK_MONOTONIC);
        work();
        return clock_seconds(CLOCK_MONOTONIC) - start;
    };
    const std::string ours = path + ".ours.gz", theirs = path + ".theirs.gz";
    const double own = time([&] { gzip_file(path, ours, 6); });
    const double other = time([&] { std::system(("gzip -6 -c '" + path + "' >'" + theirs + "'").c_str()); });
    const double size = double(fs::file_size(ours)) / double(fs::file_size(theirs));
    std::printf("packed in %.2f s, by gzip -6 in %.2f s: %.1f times as fast, %.3f of the size\n",
        own,
        other,
        other / own,
        size);
    fs::remove(ours);
    fs::remove(theirs);
}

void search_line_ends(const std::string& path) {
    std::vector<char> buffer(256 * 1024);
    std::ifstream file(path, std::ios::binary);
    while (const auto size = file.rdbuf()->sgetn(buffer.data(), buffer.size())) {
        const char* end = buffer.data() + size;
        for (const void* at = buffer.data(); at != nullptr;) {
            const auto* next = static_cast<const char*>(at) + 1;
            at = std::memchr(next, '\n', end - next);
        }
    }
}

void read_lines(const std::string& path) {
    std::error_code error;
    auto lines = open_log_near(path, error, {}, 1);
    for (std::string_view line; lines.next(line);) continue;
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

    const auto analyze = [](const std::string& path) { return preview_combat_log(Game::era, path, {}); };
    const auto last_page = [&](const char* type, const char* actor, const char* q) {
        const EventQuery query{.eventType = type, .actor = actor, .text = q, .offset = 1'000'000'000};
        return [=] { query_local_combat_log_events(path, query); };
    };
    analyze(path);
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    const std::string packed_path = path + ".gz";
    if (!fs::exists(packed_path)) gzip_file(path, packed_path, 6);

    std::vector<Task> tasks = {
        {"read the lines", [&] { read_lines(path); }},
        {"read and memchr alone", [&] { search_line_ends(path); }},
        {"preview, as JSON", [&] { write_json(analyze(path)); }},
        {"the same of a gzip log", [&] { write_json(analyze(packed_path)); }},
        {"preview without its JSON", [&] { analyze(path); }},
        {"first page of events", [&] { query_local_combat_log_events(path, {}); }},
        {"last page of all", last_page("all", "", "")},
        {"last page of damage", last_page("damage", "", "")},
        {"last page of a player", last_page("all", "thaldor", "")},
        {"last page of a text", last_page("all", "", "shadow bolt")},
    };
    measure(tasks);
    std::printf("%-26s %9s %11s\n", "", "time", "own thread");
    for (const auto& [name, work, seconds, thread_seconds] : tasks) {
        std::printf("%-26s %7.3f s %5.1f x %7.3f s %5.1f x\n",
            name,
            seconds,
            seconds / tasks[0].seconds,
            thread_seconds,
            thread_seconds / tasks[0].thread_seconds);
    }
    std::printf("%-26s %7ld MB\n", "memory after one preview", usage.ru_maxrss / 1'024);
    compare_packing(path);
}
