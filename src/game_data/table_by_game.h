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

// A line of a table in `data/game`, whose first line names the columns.
class TableLine {
public:
    TableLine(const std::vector<std::string_view>& columns, std::string_view line);

    // Empty where nothing is known. Throws std::out_of_range for a column that the table does not have.
    std::string_view operator[](std::string_view column) const;

    // By the letters in the column `games`.
    bool holds_for(Game game) const;

private:
    const std::vector<std::string_view>& columns_;
    std::vector<std::string_view> cells_;
};

// `file` is a name in `data/game`.
void read_table(std::string_view file, const std::function<void(const TableLine&)>& take);

// What is known about the games. Each row says for which of them it holds, and nobody reads one without
// saying which game he means. There are none for a client of an unknown kind.
template <class Row>
class TableByGame {
public:
    // `settle` may put the rows of a game in order.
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
