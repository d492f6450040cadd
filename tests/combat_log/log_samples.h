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

inline LogLines lines_of(std::string text) {
    return LogLines(
        [text = std::move(text), given = std::size_t{0}](char* to, std::size_t room) mutable {
            const auto size = std::min(room, text.size() - given);
            std::memcpy(to, text.data() + given, size);
            given += size;
            return size;
        },
        {},
        64);
}

// A log in parts that end at these places.
inline OpenPart parts_of(std::string text, std::vector<std::size_t> cuts) {
    cuts.insert(cuts.begin(), 0);
    return [=](std::size_t part) {
        const auto end = part + 1 == cuts.size() ? text.size() : cuts[part + 1];
        return lines_of(text.substr(cuts[part], end - cuts[part]));
    };
}

inline CombatLogAnalysis analyze(const std::string& log, const LogOrigin& origin) {
    return analyze_combat_log(parts_of(log, {}), 1, origin);
}

// Everything that an analysis tells.
inline std::string told(const CombatLogAnalysis& log) {
    return write_json(log.fights) + write_json(log.participants) + log.title + log.realm + log.zoneName +
           " " + std::to_string(log.startedAt) + " " + std::to_string(log.durationMs) + " " +
           std::to_string(log.bossKills) + " " + std::to_string(log.wipes);
}

// A line of April 21, 20:00, so many milliseconds later.
inline std::string at(int ms, const std::string& event) {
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
