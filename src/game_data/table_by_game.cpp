/*
 * Finds a table by name among the embedded files, takes its first line as the column names and
 * hands each further line that is not empty to the caller, who reads cells by column name.
 */
#include "table_by_game.h"

#include <algorithm>
#include <ranges>
#include <stdexcept>
#include <string>

#include "game_facts.h"
#include "tables_of_games.h"
#include "text.h"

namespace tallowick {

TableLine::TableLine(const std::vector<std::string_view>& columns, std::string_view line)
    : columns_(columns), cells_(split(line, '\t')) {
    // A row with 3 cells under 5 columns gets 2 empty ones, so each column's place is a valid
    // index.
    cells_.resize(columns.size());
}

std::string_view TableLine::operator[](std::string_view column) const {
    const auto place = std::ranges::find(columns_, column) - columns_.begin();
    if (place == std::ssize(columns_)) throw std::out_of_range("no column " + std::string(column));
    return cells_[place];
}

bool TableLine::holds_for(Game game) const { return contains((*this)["games"], facts_of(game).letter); }

void read_table(std::string_view file, const std::function<void(const TableLine&)>& take) {
    const auto isMeant = [&](const EmbeddedFile& table) { return table.path.substr(1) == file; };
    const auto lines = lines_of(std::ranges::find_if(tables_of_games(), isMeant)->bytes);
    const auto columns = split(lines.front(), '\t');
    for (const auto line : lines | std::views::drop(1)) {
        // The line refers to the local `columns`, so `take` must not keep it.
        if (!line.empty()) take({columns, line});
    }
}

}  // namespace tallowick
