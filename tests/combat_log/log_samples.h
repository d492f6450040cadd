/*
 * Builds combat logs in memory and runs the analysis on them, so that tests need no files. A test
 * joins lines made by at and swing, with the unit strings as their parties; analyze then reads the
 * text through opener_of and lines_of, and told joins the results into one string that can be
 * compared.
 */
#pragma once

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>
#include <vector>

#include "fights.h"
#include "json.h"
#include "log_lines.h"

// Small logs for tests.
namespace tallowick {

// The captures are initialised in order, so given has to stand before text: it needs the size
// before the text is moved away. A begin past the end is cut to the size, so reading gives 0
// bytes.
inline LogLines lines_of(std::string text, std::uint64_t begin = 0) {
    return LogLines(
        [given = std::min<std::uint64_t>(begin, text.size()), text = std::move(text)](
            char* to, std::size_t room) mutable {
            const auto size = std::min(room, text.size() - given);
            std::memcpy(to, text.data() + given, size);
            given += size;
            return size;
        },
        {0, begin},
        64);
}

inline OpenLog opener_of(const std::string& text) {
    // Holds only a reference, so the text must outlive the opener. Every call copies the text and
    // reads on its own.
    return [&text](std::uint64_t begin) { return lines_of(text, begin); };
}

inline CombatLogAnalysis analyze(
    const std::string& log, const LogOrigin& origin, const std::vector<std::uint64_t>& cuts = {}) {
    return analyze_combat_log(opener_of(log), cuts, origin);
}

// All results of an analysis.
inline std::string told(const CombatLogAnalysis& log) {
    return write_json(log.fights) + write_json(log.participants) + log.title + log.realm + log.zoneName +
           " " + std::to_string(log.startedAt) + " " + std::to_string(log.durationMs) + " " +
           std::to_string(log.bossKills) + " " + std::to_string(log.wipes);
}

// A line of the log, this number of milliseconds after 20:00 on April 21.
inline std::string at(int ms, const std::string& event) {
    // Fits times below one hour: 61'005 gives 20:01:01.005, but 3'600'000 would give minute 60.
    char header[40];
    std::snprintf(
        header, sizeof header, "4/21 20:%02d:%02d.%03d  ", ms / 60'000, ms / 1'000 % 60, ms % 1'000);
    return header + event + "\n";
}

// Units as events name them: GUID, name, flags, raid flags.
inline const std::string anna = "Player-1-0A,\"Anna-Emberfall\",0x511,0x0";
inline const std::string bert = "Player-1-0B,\"Bert-Emberfall\",0x512,0x0";
inline const std::string wolf = "Pet-0-1-0-0-165189-01,\"Wolf\",0x1111,0x0";
inline const std::string boar = "Creature-0-1-0-0-3100-01,\"Elder Boar\",0x10a48,0x0";
inline const std::string ragnaros = "Creature-0-1-409-0-11502-02,\"Ragnaros\",0x10a48,0x0";
inline const std::string nobody = "0000000000000000,nil,0x80000000,0x80000000";

inline std::string swing(int ms, const std::string& from, const std::string& to, int amount,
    const char* rest = "-1,1,0,0,0,nil,nil,nil") {
    return at(ms, "SWING_DAMAGE," + from + "," + to + "," + std::to_string(amount) + "," + rest);
}

}  // namespace tallowick
