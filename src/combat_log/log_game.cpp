#include "log_game.h"

#include <algorithm>

#include "game_facts.h"
#include "log_line.h"

namespace tallowick {
namespace {

constexpr std::uint64_t linesLookedAt = 100;
constexpr std::size_t fieldOfProject = 7;

}  // namespace

std::optional<Game> game_of_log(LogLines beginning, std::optional<Game> clientsGame) {
    LogFields fields;
    for (std::string_view text; beginning.number() < linesLookedAt && beginning.next(text);) {
        const auto line = split_log_line(text);
        if (!line || !line->event.starts_with("COMBAT_LOG_VERSION,")) continue;
        split_log_fields(line->event, fields, fieldOfProject);
        const auto project = parse_int_field(fields.find(fieldOfProject));
        if (project == 0) continue;
        const auto game =
            std::ranges::find(allGames, project, [](Game game) { return facts_of(game).logProject; });
        return game == allGames.end() ? std::nullopt : std::optional(*game);
    }
    return clientsGame;
}

}  // namespace tallowick
