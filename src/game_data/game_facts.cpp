/*
 * Reads games.tsv on the first call of facts_of and keeps its rows in a map for the rest of the
 * run; later calls only look up the game's text there.
 */
#include "game_facts.h"

#include <map>
#include <string>

#include "table_by_game.h"
#include "text.h"

namespace tallowick {
namespace {

std::map<std::string_view, GameFacts> read_facts() {
    std::map<std::string_view, GameFacts> games;
    // Nothing in this callback may use holds_for: it calls facts_of, whose static map is still
    // being built at this point.
    read_table("games.tsv", [&](const TableLine& line) {
        const auto number = [&](std::string_view column) {
            return parse_whole<std::uint32_t>(line[column]).value();
        };
        games[line["game"]] = {.name = line["name"],
            .letter = line["letter"],
            .expansion = number("expansion"),
            .logProject = number("logProject"),
            .lastLevel = number("lastLevel"),
            .questLog = number("questLog"),
            .logsExpansion = number("logsExpansion")};
    });
    return games;
}

}  // namespace

const GameFacts& facts_of(Game game) {
    static const auto games = read_facts();
    const auto found = games.find(text_of(game));
    if (found == games.end())
        throw std::out_of_range("games.tsv has no row for " + std::string(text_of(game)));
    return found->second;
}

}  // namespace tallowick
