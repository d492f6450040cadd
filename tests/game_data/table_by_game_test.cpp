#include "table_by_game.h"

#include <gmock/gmock.h>

#include <map>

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

// Some items were renamed from one game to the next.
TEST(TableByGame, CallsAnItemAlikeInAllTables) {
    std::map<std::pair<Game, std::string_view>, std::string_view> names;
    for (const char* file : {"consumables.tsv", "market-items.tsv", "raid-kit.tsv", "raid-shopping.tsv"}) {
        const TableByGame<std::pair<std::string_view, std::string_view>> items(
            file, [](const TableLine& line) { return std::pair(line["itemId"], line["item"]); });
        for (const auto game : allGames) {
            for (const auto& [id, name] : items.of(game)) {
                if (!id.empty()) EXPECT_EQ(names.try_emplace({game, id}, name).first->second, name) << file;
            }
        }
    }
}

}  // namespace tallowick
