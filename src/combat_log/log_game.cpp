#include "log_game.h"

#include <algorithm>
#include <vector>

#include "log_line.h"

namespace tallowick {
namespace {

constexpr std::uint64_t linesLookedAt = 100;
constexpr std::size_t fieldOfProject = 7;

// How logs and clients name their game.
struct Names {
    std::uint32_t project;
    std::vector<std::string_view> flavors;
};
const ByGame<Names> namesOf{
    .retail = Names{1, {"retail", "retail_ptr", "retail_beta"}},
    .mists = Names{19, {"classic"}},
    .anniversary = Names{5, {"classic_anniversary"}},
    .era = Names{2, {"classic_era"}},
    .forever = Names{18, {"forever"}},
};

template <class Test>
std::optional<Game> find_game(Test is_it) {
    const auto game = std::ranges::find_if(allGames, [&](Game game) { return is_it(namesOf[game]); });
    return game == allGames.end() ? std::nullopt : std::optional(*game);
}

}  // namespace

std::optional<Game> game_of_log(LogLines beginning, std::string_view flavor) {
    LogFields fields;
    for (std::string_view text; beginning.number() < linesLookedAt && beginning.next(text);) {
        const auto line = split_log_line(text);
        if (!line || !line->event.starts_with("COMBAT_LOG_VERSION,")) continue;
        split_log_fields(line->event, fields, fieldOfProject);
        const auto project = parse_int_field(fields.find(fieldOfProject));
        if (project != 0) return find_game([&](const Names& names) { return names.project == project; });
    }
    return find_game(
        [&](const Names& names) { return std::ranges::find(names.flavors, flavor) != names.flavors.end(); });
}

}  // namespace tallowick
