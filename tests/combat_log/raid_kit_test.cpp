/*
 * Holds the raid kit against the coach and the consumables. A raider without any consumables must
 * get a single tip that ends with the kit, and the item ids in raid-kit.tsv must be known as
 * consumables in their game.
 */
#include "raid_kit.h"

#include <gmock/gmock.h>

#include "coach.h"
#include "consumables.h"
#include "prepared_raiders.h"
#include "table_by_game.h"
#include "text.h"

namespace tallowick {
namespace {

TEST(RaidKit, IsToldToWhoeverBringsNothing) {
    for (const auto& raider : prepared_raiders()) {
        PlayerSummary player{.name = "Anna",
            .className = raider.className,
            .specName = raider.spec,
            .role = "dps",
            .activePct = 100,
            .hasWeaponOil = false};
        // Any other role is left as "dps".
        if (raider.role == "tank" || raider.role == "healer") player.role = raider.role;
        const FightDetail fight{.summary = {.isBoss = true, .durationMs = 60'000},
            .players = {player},
            .deaths = {{}},
            .needsFullKit = true};
        const auto tips = build_coach_tips(fight, raider.game);
        // The player is active all the time, so the kit is all there is to tell. front() below
        // also needs a tip to exist.
        ASSERT_EQ(tips.size(), 1u) << raider.name();
        EXPECT_THAT(tips.front().detail, testing::EndsWith(" Bring: " + raider.kit + ".")) << raider.name();
    }
}

// Whoever brings something has to be known by it: what it is, and what it replaces.
TEST(RaidKit, HasOnlyKnownConsumables) {
    const TableByGame<std::string_view> kit(
        "raid-kit.tsv", [](const TableLine& line) { return line["itemId"]; });
    for (const auto game : allGames) {
        for (const auto itemId : kit.of(game)) {
            // An itemId that is no whole number makes value() throw, which fails the test as well.
            const auto* known = find_consumable_item(game, parse_whole<std::uint32_t>(itemId).value());
            EXPECT_NE(known, nullptr) << text_of(game) << ' ' << itemId;
        }
    }
}

}  // namespace
}  // namespace tallowick
