#include "table_by_game.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <map>

#include "game_facts.h"

namespace tallowick {

using testing::Contains;
using testing::IsEmpty;
using testing::Not;

TEST(TableByGame, HasOnlyWhatHoldsForTheGame) {
    const TableByGame<std::string_view> races(
        "races.tsv", [](const TableLine& line) { return line["race"]; });
    EXPECT_THAT(races.of(Game::burning_crusade), Contains("Draenei"));
    EXPECT_THAT(races.of(Game::era), Not(Contains("Draenei")));
    EXPECT_THAT(races.of(Game::forever), Contains("Skyborne"));
    EXPECT_THAT(races.of(std::nullopt), IsEmpty());
}

// A new game's row often begins as a copy of another one. If both had the same number in combat logs, logs of
// one game would be read as those of the other.
TEST(GameFacts, TellTheGamesApart) {
    std::map<std::string_view, Game> letters;
    std::map<std::uint32_t, Game> projects;
    for (const auto game : allGames) {
        const auto& facts = facts_of(game);
        EXPECT_EQ(letters.try_emplace(facts.letter, game).first->second, game) << text_of(game);
        EXPECT_EQ(projects.try_emplace(facts.logProject, game).first->second, game) << text_of(game);
    }
}

TEST(TableByGame, KnowsSomethingOfEachGame) {
    for (const auto& table : std::filesystem::directory_iterator("data/game")) {
        const auto file = table.path().filename().string();
        // Some games have no list of well-known crafts. For these, all crafts are used. Only in some games,
        // servers have names of their own at Warcraft Logs.
        if (file == "games.tsv" || file == "craft-profits.tsv" || file == "log-servers.tsv") continue;
        const TableByGame<int> rows(file, [](const TableLine&) { return 1; });
        for (const auto game : allGames) EXPECT_FALSE(rows.of(game).empty()) << file << ": " << text_of(game);
    }
}

// Some items got another name in a later game.
TEST(TableByGame, CallsAnItemAlikeInAllTables) {
    std::map<std::pair<Game, std::string_view>, std::string_view> names;
    for (const char* file : {"consumables.tsv", "market-items.tsv", "raid-kit.tsv"}) {
        const TableByGame<std::pair<std::string_view, std::string_view>> items(
            file, [](const TableLine& line) { return std::pair(line["itemId"], line["item"]); });
        for (const auto game : allGames) {
            for (const auto& [id, name] : items.of(game)) {
                if (!id.empty() && !name.empty())
                    EXPECT_EQ(names.try_emplace({game, id}, name).first->second, name) << file;
            }
        }
    }
}

}  // namespace tallowick
