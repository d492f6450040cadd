// How long a run of the sync takes over the recordings of four accounts, 100 MB with 70,000 things, on one
// processor.

#include "sync.h"

#include <sched.h>
#include <signal.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <thread>

#include "../../tests/loopback_server.h"
#include "files.h"

using namespace tallowick;

namespace {

constexpr int accounts = 4, rounds = 5;

// The session's processor time; the stand-in server's threads are those of another process.
double processor_seconds() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    const auto seconds = [](const timeval& time) { return time.tv_sec + time.tv_usec / 1e6; };
    return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

// Of memory that the process holds: now, and at the most since the last question.
std::pair<long, long> megabytes() {
    std::pair<long, long> held;
    const auto status = read_file("/proc/self/status").value_or("");
    const auto number = [&](std::string_view name) {
        return std::atol(&status[status.find(name) + name.size()]) / 1024;
    };
    held = {number("VmRSS:"), number("VmHWM:")};
    std::ofstream("/proc/self/clear_refs") << 5;
    return held;
}

void use_one_processor() {
    cpu_set_t one;
    CPU_ZERO(&one);
    CPU_SET(0, &one);
    sched_setaffinity(0, sizeof one, &one);
}

double time_run(const char* name, const AppStore& store, HttpClient& http, const WowClient& client) {
    const auto start = std::chrono::steady_clock::now();
    const auto busy = processor_seconds();
    const auto status = sync_codex(store, http, client);
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    const auto held = megabytes();
    std::printf(
        "%-32s %6.3f s, %6.3f s of the processor, %4ld MB at the most, %4ld MB after it, %llu items "
        "pending\n",
        name,
        time.count(),
        processor_seconds() - busy,
        held.second,
        held.first,
        static_cast<unsigned long long>(status.pendingItems));
    return time.count();
}

// Takes whatever comes, in a process of its own.
int start_server(int& id) {
    int pipe[2];
    if (::pipe(pipe) != 0) std::abort();
    id = ::fork();
    if (id == 0) {
        LoopbackServer server([](const std::string&) {
            return LoopbackServer::answer(
                200, R"({"itemsUpserted":1,"questsUpserted":1,"npcsUpserted":1,"dropSamplesAdded":0})");
        });
        const auto port = std::atoi(server.address().c_str() + sizeof "http://127.0.0.1:" - 1);
        if (::write(pipe[1], &port, sizeof port) != sizeof port) std::abort();
        ::pause();
    }
    int port = 0;
    if (::read(pipe[0], &port, sizeof port) != sizeof port) std::abort();
    return port;
}

}  // namespace

int main() {
    int serverProcess = 0;
    const int port = start_server(serverProcess);
    const TemporaryFolder folder;
    setenv("XDG_DATA_HOME", folder.path().c_str(), 1);
    WowClient client;
    client.id = client.path = folder.path() / "_anniversary_";
    client.addonsPath = folder.path() / "_anniversary_/Interface/AddOns";
    client.flavor = Flavor::classic_anniversary;
    std::uintmax_t size = 0;
    for (int account = 1; account <= accounts; ++account) {
        const auto saved = fs::path(client.path) / "WTF/Account" / std::to_string(account) / "SavedVariables";
        fs::create_directories(saved);
        const auto file = saved / "TallowickCompanion.lua";
        const auto play =
            "lua5.1 bench/codex/long_player.lua " + file.native() + " " + std::to_string(account);
        if (std::system(play.c_str()) != 0) return 1;
        size += fs::file_size(file);
    }
    std::printf("%.0f MB of saved variables\n", size / 1e6);

    use_one_processor();
    const auto app = folder.path() / "app";
    HttpClient http("Tallowick/0.1.0");
    for (int round = 0; round != rounds; ++round) {
        fs::remove_all(app);
        fs::create_directories(app);
        AppStore store(app);
        store.update_config(
            [&](AppConfig& config) { config.marketServerUrl = "http://127.0.0.1:" + std::to_string(port); });
        time_run("everything is new, signed out", store, http, client);
        time_run("nothing has changed", store, http, client);
        store.update_config([&](AppConfig& config) {
            config.authSession = {"token", {1, "sub", "Player#1234", 0}, 5};
        });
        time_run("sending all of it", store, http, client);
        time_run("nothing has changed", store, http, client);
        fs::remove(app / "codex_sync_ledger.json");
        time_run("everything is new, and sent", store, http, client);
    }
    ::kill(serverProcess, SIGTERM);
}
