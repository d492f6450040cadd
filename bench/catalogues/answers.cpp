// Measures reading and searching the catalogues' answers. They have the size that a player with many add-ons
// gets.
#include <benchmark/benchmark.h>

#include "curseforge_records.h"
#include "wowinterface.h"

namespace tallowick {
namespace {

// Builds long JSON answers in memory and times how fast they are parsed and searched. The answers
// are made before the timed loops, so only the reading or the search counts. Reading the
// WowInterface list includes preparing it for the search, while the search benchmarks get a list
// from catalogue() that has been read and prepared once. The CurseForge answer is read into two
// different types, which the registrations at the end choose. Nothing here is random, so each run
// works on the same text.
std::string wowinterface_answer() {
    constexpr const char* words[] = {
        "Bar", "Bags", "Raid", "Quest", "Frame", "Map", "Chat", "Aura", "Loot", "Timer"};
    std::string json = "[";
    for (int i = 0; i != 10'000; ++i) {
        const auto number = std::to_string(i);
        const std::string title =
            std::string(words[i % 10]) + words[i / 10 % 10] + " " + words[i / 100 % 10] + number;
        json += (i ? ",{" : "{") + ("\"id\":" + number) + ",\"categoryId\":" + std::to_string(17 + i % 11) +
                ",\"version\":\"1." + number +
                "\",\"lastUpdate\":" + std::to_string(1'400'000'000'000 + i * 30'000'000LL) +
                ",\"title\":\"" + title + "\",\"author\":\"Author" + std::to_string(i % 3000) +
                "\",\"fileInfoUri\":\"https://www.wowinterface.com/downloads/info" + number +
                ".html\",\"downloads\":" + std::to_string(i * 7919 % 1'000'000) +
                ",\"downloadsMonthly\":3,\"favorites\":9,\"gameVersions\":[\"11.2.0\",\"1.15.7\",\"5.5.0\"],"
                "\"checksum\":\"0123456789abcdef0123456789abcdef\",\"addons\":[{\"path\":\"" +
                title +
                "\",\"addOnVersion\":\"1\",\"gameVersion\":\"110200\",\"library\":false,"
                "\"requiredDependencies\":null,"
                "\"optionalDependencies\":[\"Ace3\",\"LibStub\"]}],\"library\":false}";
    }
    return json + "]";
}

// One file with 20 modules. Only the id differs between files, so the text is as repetitive as it
// is long.
std::string file_json(int id) {
    std::string json =
        "{\"id\":" + std::to_string(id) +
        ",\"gameId\":1,\"modId\":7,\"isAvailable\":true,\"displayName\":\"Add-on 11.2.3\",\"fileName\":"
        "\"Addon-11.2.3.zip\",\"releaseType\":1,\"fileStatus\":4,\"hashes\":[{\"value\":"
        "\"0123456789abcdef0123456789abcdef01234567\",\"algo\":1}],\"fileDate\":\"2025-09-01T10:00:00Z\","
        "\"fileLength\":123456,\"downloadUrl\":\"https://example.net/files/1/2/Addon-11.2.3.zip\","
        "\"gameVersions\":[\"11.2.0\",\"5.5.0\"],\"dependencies\":[],\"modules\":[";
    for (int i = 0; i != 20; ++i) {
        // The fingerprints start at 3,000,000,000, which is more than a signed 32-bit number can
        // hold, so the records need a wider or unsigned type.
        json += (i ? ",{" : "{") + ("\"name\":\"Addon_Module" + std::to_string(i)) +
                "\",\"fingerprint\":" + std::to_string(3'000'000'000U + i) + "}";
    }
    return json + "]}";
}

// 400 projects with 25 files each, which makes 10,000 files and 200,000 modules.
std::string curseforge_answer() {
    std::string json = "{\"data\":[";
    for (int i = 0; i != 400; ++i) {
        const auto number = std::to_string(i);
        // The inner parentheses make a std::string first. Without them, two plain character
        // pointers would be added, which does not compile.
        json += (i ? ",{" : "{") + ("\"id\":" + number) + ",\"gameId\":1,\"name\":\"Add-on " + number +
                "\",\"slug\":\"addon-" + number +
                "\",\"links\":{\"websiteUrl\":\"https://www.curseforge.com/wow/addons/addon-" + number +
                "\"},\"summary\":\"Shows what a player wants to know, " + number +
                " times.\",\"downloadCount\":1.5e7,"
                "\"categories\":[{\"id\":1014,\"name\":\"Boss "
                "Encounters\"}],\"authors\":[{\"id\":1,\"name\":\"Someone\"}],"
                "\"logo\":{\"thumbnailUrl\":\"https://example.net/"
                "logo.png\"},\"screenshots\":[],\"latestFiles\":[";
        // Project 3 gets the files 300 to 324. The step of 100 is larger than the 25 files, so no
        // id appears in two projects.
        for (int file = 0; file != 25; ++file) json += (file ? "," : "") + file_json(i * 100 + file);
        json += "],\"latestFilesIndexes\":[";
        // Uses the same ids as the loop above, so each index entry points to a file that is in
        // latestFiles.
        for (int file = 0; file != 25; ++file) {
            json += (file ? ",{" : "{") +
                    ("\"gameVersion\":\"11.2.0\",\"fileId\":" + std::to_string(i * 100 + file)) +
                    ",\"filename\":\"Addon-11.2.3.zip\",\"releaseType\":1,\"gameVersionTypeId\":517,"
                    "\"modLoader\":null}";
        }
        json += "],\"dateModified\":\"2025-09-01T10:00:00Z\",\"allowModDistribution\":true}";
    }
    return json + "]}";
}

std::vector<WowiEntry> catalogue() {
    auto entries = read_json<std::vector<WowiEntry>>(wowinterface_answer());
    // The same step as in the reading benchmark, so that the searches run on entries in the state
    // that it produces.
    prepare_wowinterface_search(entries);
    return entries;
}

void ReadWowInterfaceCatalogue(benchmark::State& state) {
    const auto answer = wowinterface_answer();
    for (auto _ : state) {
        auto entries = read_json<std::vector<WowiEntry>>(answer);
        prepare_wowinterface_search(entries);
        // Makes the compiler treat the entries as used. It could otherwise drop work whose result
        // nobody reads.
        benchmark::DoNotOptimize(entries);
    }
    // All rounds together have read the answer this many times, from which the library reports
    // bytes per second.
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * answer.size()));
}

void SearchWowInterfaceCatalogue(benchmark::State& state, const char* query) {
    // Read once for each run, outside the loop, so the time is that of the search alone.
    const auto entries = catalogue();
    for (auto _ : state) {
        benchmark::DoNotOptimize(
            search_wowinterface_catalog(entries, {.query = query, .flavor = Flavor::retail}));
    }
}

// Once into records, and for comparison once into a tree of everything that was sent.
template <class Answer>
void ReadCurseForgeMods(benchmark::State& state) {
    const auto answer = curseforge_answer();
    for (auto _ : state) benchmark::DoNotOptimize(read_json<Answer>(answer));
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * answer.size()));
}

BENCHMARK(ReadWowInterfaceCatalogue)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SearchWowInterfaceCatalogue, everything, "")->Unit(benchmark::kMillisecond);
// Titles join three words by the digits of their number: 92 gives "RaidTimer Bar92". Apart from
// upper and lower case, 540 of the 10,000 titles contain both words.
BENCHMARK_CAPTURE(SearchWowInterfaceCatalogue, two_words, "raid timer")->Unit(benchmark::kMillisecond);
// No title contains either word, so this is the time for looking without a result.
BENCHMARK_CAPTURE(SearchWowInterfaceCatalogue, noMatch, "zzz yyy")->Unit(benchmark::kMillisecond);
BENCHMARK_TEMPLATE(ReadCurseForgeMods, ApiResponse<std::vector<CfMod>>)->Unit(benchmark::kMillisecond);
BENCHMARK_TEMPLATE(ReadCurseForgeMods, JsonValue)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace tallowick

// Defines main, so it has to stand outside the namespaces.
BENCHMARK_MAIN();
