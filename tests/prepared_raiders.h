#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <vector>

#include "files.h"
#include "table_by_game.h"
#include "text.h"

namespace tallowick {

// Good raiders of each game and role, from `tests/prepared_raiders.tsv`. The interface's tests read it, too.
struct PreparedRaider {
    Game game;
    std::string role, className, spec;
    // What they used, by the spells in their logs, and what another one like them chose.
    std::vector<std::uint32_t> spells, otherSpells;
    std::string kit;  // one thing of each kind, for those who bring nothing

    std::string name() const { return std::string(text_of(game)) + ' ' + role; }
};

inline std::vector<PreparedRaider> prepared_raiders() {
    const auto table = read_file("tests/prepared_raiders.tsv").value();
    const auto lines = lines_of(table);
    const auto columns = split(lines.front(), '\t');
    std::vector<PreparedRaider> raiders;
    for (std::size_t row = 1; row != lines.size(); ++row) {
        const TableLine line(columns, lines[row]);
        const auto text = [&](std::string_view column) { return std::string(line[column]); };
        const auto spells = [&](std::string_view column) {
            std::vector<std::uint32_t> spells;
            for (const auto id : split(line[column], ','))
                spells.push_back(parse_whole<std::uint32_t>(id).value());
            return spells;
        };
        const auto game = *std::ranges::find(allGames, text("game"), [](Game one) { return text_of(one); });
        raiders.push_back({game,
            text("role"),
            text("class"),
            text("spec"),
            spells("spells"),
            spells("otherSpells"),
            text("kit")});
    }
    return raiders;
}

}  // namespace tallowick
