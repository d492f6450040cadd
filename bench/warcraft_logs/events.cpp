// Measures reading the events of a long raid night and splitting them into pulls. One request brings this
// many events.
#include <benchmark/benchmark.h>

#include "pull_analysis.h"

namespace tallowick {
namespace {

constexpr int pulls = 40, eventsOfKind = 10'000, pullMilliseconds = 240'000;

std::string events(const std::string& type, int count) {
    std::string json = "{\"data\":[";
    for (int i = 0; i != count; ++i) {
        const auto time = static_cast<long long>(i) * pulls * pullMilliseconds / count;
        json += (i ? ",{" : "{") + ("\"timestamp\":" + std::to_string(time)) + ",\"type\":\"" + type +
                "\",\"sourceID\":7,\"targetID\":" + std::to_string(90 + i % 3) +
                ",\"abilityGameID\":" + std::to_string(11'660 + i % 20) +
                ",\"fight\":" + std::to_string(1 + i * pulls / count) +
                ",\"buffs\":\"17628.11474.18194.\",\"hitType\":" + std::to_string(i % 25 != 0) +
                ",\"amount\":912,\"resisted\":0,\"sourceResources\":{\"hitPoints\":" +
                "4120,\"maxHitPoints\":4800,\"x\":-10923,\"y\":1230,\"facing\":231},\"sourceMarker\":1}";
    }
    return json + "]}";
}

std::string answer() {
    return "{\"reportData\":{\"report\":{\"ci\":{\"data\":[]},\"deaths\":" + events("death", 3) +
           ",\"casts\":" + events("cast", eventsOfKind) + ",\"dmg\":" + events("damage", eventsOfKind) +
           ",\"buffs\":" + events("applybuff", eventsOfKind / 2) + "}}}";
}

PlayerEvents read(const std::string& json) {
    return PlayerEvents(*report_answers::read_reports<report_answers::PlayerEvents>(json)["report"]);
}

void ReadEvents(benchmark::State& state) {
    const auto json = answer();
    for (auto _ : state) benchmark::DoNotOptimize(read(json));
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * json.size()));
}

void AnalysePulls(benchmark::State& state) {
    const auto events = read(answer());
    const RaidReport report;
    for (auto _ : state) {
        for (int i = 0; i != pulls; ++i) {
            report_answers::Tables tables;
            const BossPull pull{
                .start = double(i) * pullMilliseconds, .end = double(i + 1) * pullMilliseconds};
            benchmark::DoNotOptimize(analyse_pull(report, {}, pull, events, tables, nullptr));
        }
    }
}

BENCHMARK(ReadEvents)->Unit(benchmark::kMillisecond);
BENCHMARK(AnalysePulls)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace tallowick

BENCHMARK_MAIN();
