#pragma once

#include <algorithm>
#include <array>
#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "games.h"

namespace tallowick {

// A line of a table in `data/game`. The table's first line names the columns.
class TableLine {
public:
    TableLine(const std::vector<std::string_view>& columns, std::string_view line);

    // Returns an empty text if the cell is empty. Throws std::out_of_range if the table does not have the
    // column.
    std::string_view operator[](std::string_view column) const;

    // Whether the column `games` contains the game's letter.
    bool holds_for(Game game) const;

private:
    const std::vector<std::string_view>& columns_;
    std::vector<std::string_view> cells_;
};

// `file` is the name of a file in `data/game`.
void read_table(std::string_view file, const std::function<void(const TableLine&)>& take);

// Facts about the games. Each row says for which games it holds, so nobody can read a row without naming a
// game. A client of an unknown kind has no rows.
template <class Row>
class TableByGame {
public:
    // `settle` can sort the rows of a game.
    TableByGame(
        std::string_view file, Row (*read)(const TableLine&), void (*settle)(std::vector<Row>&) = nullptr) {
        read_table(file, [&](const TableLine& line) {
            for (const auto game : allGames) {
                if (line.holds_for(game)) rows_[static_cast<std::size_t>(game)].push_back(read(line));
            }
        });
        if (settle != nullptr) std::ranges::for_each(rows_, settle);
    }

    std::span<const Row> of(std::optional<Game> game) const {
        if (!game) return {};
        return rows_[static_cast<std::size_t>(*game)];
    }

private:
    std::array<std::vector<Row>, allGames.size()> rows_;
};

}  // namespace tallowick
