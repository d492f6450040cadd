#include "table_by_game.h"

#include <gmock/gmock.h>

namespace tallowick {

using testing::Contains;
using testing::IsEmpty;
using testing::Not;

TEST(TableByGame, HasOnlyWhatHoldsForTheGame) {
    const TableByGame<std::string_view> races(
        "races.tsv", [](const TableLine& line) { return line["race"]; });
    EXPECT_THAT(races.of(Game::anniversary), Contains("Draenei"));
    EXPECT_THAT(races.of(Game::era), Not(Contains("Draenei")));
    EXPECT_THAT(races.of(Game::forever), Contains("Skyborne"));
    EXPECT_THAT(races.of(std::nullopt), IsEmpty());
}

}  // namespace tallowick
