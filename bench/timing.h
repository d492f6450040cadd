#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <string>

// Functions for all measurements. The fastest round counts, because other programs can only make a round
// slower.
namespace tallowick {

inline double best_of_rounds(int rounds, const std::function<double()>& measure) {
    double best = measure();
    for (int round = 1; round < rounds; ++round) best = std::min(best, measure());
    return best;
}

// In seconds, without the time for preparing each round.
inline double best_of(
    int rounds, const std::function<void()>& work, const std::function<void()>& prepare = [] {}) {
    return best_of_rounds(rounds, [&] {
        prepare();
        const auto start = std::chrono::steady_clock::now();
        work();
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    });
}

inline void run(const std::string& command) {
    if (std::system(command.c_str()) != 0) std::exit(1);
}

// How long Lua takes to load the file, by its own clock.
inline double time_lua(int rounds, const std::filesystem::path& file) {
    const auto command = "lua5.1 -e \"local t = os.clock() assert(loadfile('" + file.native() +
                         "'))() print(os.clock() - t)\"";
    return best_of_rounds(rounds, [&] {
        double seconds = 0;
        FILE* answer = ::popen(command.c_str(), "r");
        if (std::fscanf(answer, "%lf", &seconds) != 1) std::puts("Lua cannot load it");
        ::pclose(answer);
        return seconds;
    });
}

}  // namespace tallowick
