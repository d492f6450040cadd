/*
 * Finds the version lines among the first lines of a log and reads the game from them, or builds a
 * version line for a later part. Both functions search with next_version. It takes the reader by
 * reference, so a second call goes on after the line that was found last.
 */
#include "log_game.h"

#include <algorithm>

#include "game_facts.h"
#include "log_line.h"

namespace tallowick {
namespace {

constexpr std::uint64_t linesLookedAt = 100;
constexpr std::size_t fieldOfProject = 7;

bool is_version(const LogLine& line) { return line.event.starts_with("COMBAT_LOG_VERSION,"); }

// The next line with the game's version near the beginning of a log. The game writes one when the logging
// starts.
std::optional<LogLine> next_version(LogLines& beginning) {
    for (std::string_view text; beginning.number() < linesLookedAt && beginning.next(text);) {
        const auto line = split_log_line(text);
        if (line && is_version(*line)) return line;
    }
    return std::nullopt;
}

}  // namespace

std::optional<Game> game_of_log(LogLines beginning, std::optional<Game> clientsGame) {
    LogFields fields;
    while (const auto line = next_version(beginning)) {
        split_log_fields(line->event, fields, fieldOfProject);
        const auto project = parse_int_field(fields.find(fieldOfProject));
        // Zero counts as no usable number, so the next version line is tried. A number that no
        // game has ends the search with nullopt instead of falling back on clientsGame.
        if (project == 0) continue;
        const auto game =
            std::ranges::find(allGames, project, [](Game game) { return facts_of(game).logProject; });
        return game == allGames.end() ? std::nullopt : std::optional(*game);
    }
    return clientsGame;
}

std::string heading_of_part(LogLines beginning, LogLines part) {
    const auto version = next_version(beginning);
    std::string_view text;
    const auto first = part.next(text) ? split_log_line(text) : std::nullopt;
    if (!version || !first || is_version(*first)) return "";
    // Copied before next_version reads on in the part, because first only refers to text that the
    // reader handed out.
    const std::string time(first->header);
    if (next_version(part)) return "";
    return time + "  " + std::string(version->event) + "\r\n";
}

}  // namespace tallowick
