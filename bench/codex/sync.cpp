// Measures a sync of four accounts' recordings (100 MB with 70,000 things) on one processor, and reading
// their characters' cooldowns. The fastest round counts. For comparison, prints the time for only reading the
// files and their digests.

#include "sync.h"

#include <sched.h>
#include <signal.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <functional>

#include "../../tests/loopback_server.h"
#include "app_config.h"
#include "cooldowns.h"
#include "digest.h"
#include "files.h"
#include "recordings.h"

using namespace tallowick;

namespace {

// Lets a Lua script write the recordings of four accounts and then syncs them in several
// situations against a server in a child process. Each round starts with an empty app folder and
// goes through the situations in a fixed order, because each one starts from what the one before
// has left in the store and its files. A Cost keeps the shortest time and the highest memory of
// all rounds. The table at the end also shows each time as a multiple of merely reading and
// hashing the files.
constexpr int accounts = 4, rounds = 7;

// The processor time of all threads of this process. The server runs in another process.
double processor_seconds() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    const auto seconds = [](const timeval& time) { return time.tv_sec + time.tv_usec / 1e6; };
    return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

// The most memory that the process has used since the last call.
long peak_megabytes() {
    // VmHWM is the largest resident size so far, in kilobytes. The 6 skips the label, and atol
    // skips the blanks after it.
    const auto status = read_file("/proc/self/status").value_or("");
    const long kilobytes = std::atol(&status[status.find("VmHWM:") + 6]);
    // Writing 5 sets the peak back to the present size, so the next call sees only what came after
    // this one.
    std::ofstream("/proc/self/clear_refs") << 5;
    return kilobytes / 1024;
}

struct Cost {
    const char* name;
    // Larger than any real time, so the first round replaces it.
    double seconds = 1e9;
    long megabytes = 0;

    void measure(const std::function<void()>& action) {
        // Called for its reset only; the peak from before the action must not count.
        peak_megabytes();
        const auto start = processor_seconds();
        action();
        seconds = std::min(seconds, processor_seconds() - start);
        megabytes = std::max(megabytes, peak_megabytes());
    }
};

// Binds the calling thread, and threads that it starts later inherit this. main calls it after the
// fork, so the server is not bound.
void use_one_processor() {
    cpu_set_t one;
    CPU_ZERO(&one);
    CPU_SET(0, &one);
    sched_setaffinity(0, sizeof one, &one);
}

// Starts a server in another process that accepts everything. Returns its address.
std::string start_server(int& id) {
    int pipe[2];
    char address[64] = {};
    if (::pipe(pipe) != 0) std::abort();
    id = ::fork();
    if (id == 0) {
        LoopbackServer server([](const std::string&) {
            return LoopbackServer::answer(
                200, R"({"itemsUpserted":1,"questsUpserted":1,"npcsUpserted":1,"dropSamplesAdded":0})");
        });
        // Leaves at least one of the zeros at the end, so the buffer stays a valid C string.
        server.address().copy(address, sizeof address - 1);
        if (::write(pipe[1], address, sizeof address) != sizeof address) std::abort();
        ::pause();
    }
    // Waits until the child has written, which it does only once its server has an address. Both
    // sides pass the whole buffer, so no length has to be sent.
    if (::read(pipe[0], address, sizeof address) != sizeof address) std::abort();
    return address;
}

WowClient play(const fs::path& folder) {
    WowClient client;
    client.id = client.path = folder;
    client.addonsPath = folder / "Interface/AddOns";
    client.flavor = Flavor::classic_anniversary;
    for (int account = 1; account <= accounts; ++account) {
        const auto number = std::to_string(account);
        const auto saved = folder / "WTF/Account" / number / "SavedVariables";
        fs::create_directories(saved);
        const auto file = saved / "TallowickCompanion.lua";
        // The script's path is relative, so the benchmark has to be started in the folder that
        // contains bench.
        if (std::system(("lua5.1 bench/codex/long_player.lua " + file.native() + " " + number).c_str()) != 0)
            std::abort();
    }
    return client;
}

}  // namespace

int main() {
    int serverProcess = 0;
    const auto address = start_server(serverProcess);
    const TemporaryFolder folder;
    setenv("XDG_DATA_HOME", folder.path().c_str(), 1);
    const auto client = play(folder.path() / "_anniversary_");

    Cost digests{"reading the files, two digests"}, all{"all is new, signed out"},
        nothing{"nothing has changed"}, sending{"sending what waits"}, first{"all is new and sent at once"},
        cooldowns{"cooldowns after the game wrote"}, again{"the same cooldowns again"};
    use_one_processor();
    const auto app = folder.path() / "app";
    HttpClient http("Tallowick/0.1.0");
    for (int round = 0; round != rounds; ++round) {
        fs::remove_all(app);
        fs::create_directories(app);
        AppStore store(app);
        store.update_config([&](AppConfig& config) { config.marketServerUrl = address; });
        const auto sync = [&] { sync_codex(store, http, client); };
        // Reads each file once and hashes it twice. This is the unit for the column of multiples.
        digests.measure([&] {
            for (const auto& found : find_companion_saved_variables(client)) {
                const auto bytes = read_file(found.file).value();
                for (int time = 0; time != 2; ++time) sha256_hex(bytes);
            }
        });
        all.measure(sync);
        // Runs straight after the first sync, with the same files and store, so there is nothing
        // new to find.
        nothing.measure(sync);
        // Signing in only now lets the sync that follows send what the signed-out ones have kept.
        store.update_config(
            [&](AppConfig& config) { config.authSession = {"token", {1, "sub", "Player#1234", 0}, 5}; });
        sending.measure(sync);
        // Without these two files the recordings count as new again, while the session in the
        // config stays. So this sync finds and sends everything in one go.
        for (const auto* file : {"codex_sync_ledger.json", "codex_local_spool.json"}) fs::remove(app / file);
        first.measure(sync);
        // Gives the files a new time without changing their content, as if the game had just
        // written them. The second reading below then finds the time unchanged.
        for (const auto& found : find_companion_saved_variables(client))
            fs::last_write_time(found.file, fs::file_time_type::clock::now());
        for (auto* cost : {&cooldowns, &again}) cost->measure([&] { recorded_cooldowns(client); });
    }
    for (const auto& cost : {digests, all, nothing, sending, first, cooldowns, again}) {
        std::printf("%-32s %5.2f s, %4.1f times, %4ld MB\n",
            cost.name,
            cost.seconds,
            cost.seconds / digests.seconds,
            cost.megabytes);
    }
    ::kill(serverProcess, SIGTERM);
}
