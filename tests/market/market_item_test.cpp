/*
 * Checks the arithmetic of single items: how observations merge, what averages, change and signal
 * follow from them, and how the server's items join the player's own. Most tests build an
 * observation, turn it into an item with compute_market_item and compare fields or the JSON. The
 * last tests cover the packed list of days and the spelling of realm keys and rulesets.
 */
#include "market_item.h"

#include <gmock/gmock.h>

#include "realm_key.h"

namespace tallowick {
namespace {

// Days count up from 1 in the order of the prices. A current price of 0 stands for none, and the
// newest day's price takes its place.
ItemObservation observed(std::uint64_t current, std::vector<std::uint64_t> prices) {
    ItemObservation item{current, {}, {}};
    std::uint32_t day = 0;
    for (const auto price : prices) item.add_day({++day, price, price, price});
    return item;
}

// 100, 200 and 400 average 233, and (400 - 233) / 233 is 71.7 %. The percentage starts from the
// rounded average; the exact one would give 71.4.
TEST(MarketItem, TellsWhatIsCheapAndWhatIsDear) {
    struct {
        ItemObservation seen;
        std::string item;
    } cases[] = {
        {observed(5000, {}),
            R"({"id":1,"c":5000,"a7":5000,"a30":5000,"mn":5000,"mx":5000,"pct":0.0,"sig":"fair","h":[],"hl":[]})"},
        {observed(0, {100, 200, 400}),
            R"({"id":1,"c":400,"a7":233,"a30":233,"mn":100,"mx":400,"pct":71.7,"sig":"sell","h":[[1,100],[2,200],[3,400]],"hl":[[1,100,100],[2,200,200],[3,400,400]]})"},
    };
    for (const auto& [seen, item] : cases) EXPECT_EQ(write_json(compute_market_item(1, seen)), item);

    // The limits belong to the signals: -10 % is a buy and +15 % a sell. The signal is decided
    // before the change is rounded, so 9001 shows -10.0 but is fair at -9.99 %.
    const auto judge = [](std::uint64_t price) {
        const auto item = compute_market_item(1, observed(price, {10000}));
        return item.signal + " " + std::to_string(item.change).substr(0, 5);
    };
    EXPECT_EQ(judge(9000), "buy -10.0");
    EXPECT_EQ(judge(9001), "fair -10.0");
    EXPECT_EQ(judge(11499), "fair 15.00");
    EXPECT_EQ(judge(11500), "sell 15.00");
}

TEST(MarketItem, OneAbsurdAuctionMakesNothingCheap) {
    std::vector<std::uint64_t> prices(30, 900'000);
    // Day 26 lies within the last week and the last month, yet it moves neither average. Only the
    // highest price still shows it.
    prices[25] = 99'990'000;
    const auto item = compute_market_item(1, observed(890'000, prices));
    EXPECT_EQ(item.signal, "fair");
    EXPECT_EQ(item.change, -1.1);
    EXPECT_EQ(item.monthMean, 900'000u);
    EXPECT_EQ(item.weekMean, 900'000u);
    EXPECT_EQ(item.highest, 99'990'000u);
    // Five times as much still counts.
    EXPECT_EQ(compute_market_item(1, observed(0, {100, 100, 500})).monthMean, 233u);
    // One copper above five times the usual 100 drops the day: the average is 100, not 701 / 3 =
    // 233.
    EXPECT_EQ(compute_market_item(1, observed(0, {100, 100, 501})).monthMean, 100u);
}

TEST(MarketItem, LooksAtTheNewestDaysOnly) {
    std::vector<std::uint64_t> prices(90, 100);
    std::fill(prices.begin(), prices.begin() + 60, 7);
    // This makes 120 days: 1 to 30 at 1, 31 to 90 at 7, and 91 to 120 at 100. The average takes
    // the last 30 and the ranges the last 90, which begin with day 31.
    prices.insert(prices.begin(), 30, 1);
    const auto item = compute_market_item(1, observed(0, prices));
    EXPECT_EQ(item.days.size(), 30u);
    EXPECT_EQ(item.ranges.size(), 90u);
    EXPECT_EQ(item.monthMean, 100u);
    EXPECT_EQ(item.ranges.list().front().day, 31u);

    // Day 1 is too far from day 700 to count. Averaged in, it would make 30,000 look like a
    // bargain.
    auto afterPause = observed(0, {100'000});
    afterPause.add_day({700, 30'000, 30'000, 30'000});
    EXPECT_EQ(compute_market_item(1, afterPause).signal, "fair");
}

TEST(MarketItem, ANewerSourceHoldsWhileLowsAndHighsWiden) {
    RealmItems items;
    merge_market_observation(items, 1, {100, {}, {{5, 120, 120, 120}}});
    // The second source replaces both prices, while the range of day 5 becomes the lower low and
    // the higher high: 100 to 130.
    merge_market_observation(items, 1, {90, {}, {{5, 110, 100, 130}}});
    const auto& item = items.at(1);
    EXPECT_EQ(item.current, 90u);
    ASSERT_EQ(item.days.size(), 1u);
    EXPECT_EQ(write_json(compute_market_item(1, items.at(1)).ranges), "[[5,100,130]]");
    EXPECT_EQ(item.days[0].price, 110u);
}

// One account counted the pieces three weeks ago, the other only looked up the price.
TEST(MarketItem, TheNumberOfPiecesIsNeverOlderThanThePrice) {
    const auto quantity_with_price_of = [](std::uint32_t day) {
        RealmItems items;
        merge_market_observation(items, 1, {100, 500, {{5, 100, 100, 100}}});
        merge_market_observation(items, 1, {90, {}, {{day, 90, 90, 90}}});
        return items.at(1).quantity;
    };
    EXPECT_EQ(quantity_with_price_of(5), 500u);
    EXPECT_EQ(quantity_with_price_of(26), std::nullopt);
}

TEST(MarketItem, OfTwoPricesOfOneTimeTheOneOfTheLaterReadingHolds) {
    RealmItems items;
    // The later reading is merged first, so a rule that lets the last call win would end with 300.
    for (const std::uint64_t reading : {7, 3}) {
        ItemObservation item{reading * 100, {}, {{5, 1, 1, 1}}};
        item.seen = 50;
        item.reading = reading;
        merge_market_observation(items, 1, item);
    }
    EXPECT_EQ(items.at(1).current, 700u);
}

TEST(MarketItem, OfTwoPricesTheOneThatWasSeenLaterHolds) {
    const auto item = [](std::uint32_t id, std::uint32_t price, std::optional<std::uint64_t> seen) {
        // The price doubles as quantity and as day number, so the prices 10 and 20 lie on
        // different days and the number of days shows whether both lists were joined.
        return compute_market_item(id, {price, price, {{price, price, price, price}}, seen});
    };
    const MarketItems community = {item(1, 10, 50), item(2, 10, 50), item(3, 10, 50), item(4, 10, 50)};
    const MarketItems own = {
        item(1, 20, 51), item(2, 20, 49), item(3, 20, 50), item(4, 20, {}), item(5, 20, {})};
    // Items 1 to 3 show that the later time wins and that a tie goes to the player's own price.
    std::string prices;
    for (const auto& merged : merge_local_remote_items(community, own)) {
        prices += std::to_string(merged.price) + "x" + std::to_string(*merged.quantity) + "/" +
                  std::to_string(merged.days.size()) + " ";
    }
    // What does not tell its time is the oldest, and its days are guesses.
    EXPECT_EQ(prices, "20x20/2 10x10/2 20x20/2 10x10/1 20x20/1 ");
    EXPECT_EQ(newest_time(own), 51u);
}

// The server also has the player's own scan, but not the averages of his add-on.
TEST(MarketItem, IsAsCheapAfterItsUploadAsBefore) {
    ItemObservation scanned = observed(50, {50});
    const MarketItems community = {compute_market_item(1, scanned)};
    scanned.means = {95, 94};
    const MarketItems own = {compute_market_item(1, scanned)};
    EXPECT_EQ(write_json(merge_local_remote_items(community, own)), write_json(own));
    EXPECT_EQ(write_json(merge_local_remote_items({}, own)), write_json(own));
}

TEST(PackedDays, KeepWhateverStandsThere) {
    constexpr std::uint64_t most = ~std::uint64_t(0);
    // Days may run backwards and a low may exceed its high; packing must give back even these, up
    // to the largest values of both types.
    const std::vector<DayRange> days = {
        {2500, 0, most}, {2501, most, 0}, {3, 1ULL << 63, 127}, {0xFFFFFFFF, 128, 64}};
    const PackedDays<DayRange> packed(days);
    EXPECT_EQ(packed.list(), days);
    EXPECT_EQ(packed.size(), days.size());
    EXPECT_EQ(packed.back(), days.back());
    EXPECT_TRUE(PackedDays<DayRange>().list().empty());
}

TEST(RealmKey, IsTheSameHoweverTheFactionIsWritten) {
    struct {
        std::string_view key, faction, result;
    } cases[] = {
        {"  Stormrage ", "", "Stormrage"},
        {"stormrage HORDE", "", "stormrage-Horde"},
        {" Horde", "", "Horde"},
        {"Stormrage", "  ", "Stormrage"},
        {"Stormrage", "ally", "Stormrage-ally"},
        {"Area 52", "horde", "Area 52-Horde"},
        {"Area 52 Horde", "horde", "Area-52-Horde"},
        {"Stormrage-Horde", "Horde", "Stormrage-Horde"},
    };
    // A blank inside the name stays when the faction comes apart, but "Area 52 Horde" in one piece
    // becomes "Area-52-Horde". An unknown faction is appended as it is.
    for (const auto& [key, faction, result] : cases)
        EXPECT_EQ(normalize_realm_key(key, faction), result) << key;
}

TEST(RealmKey, NamesTheRulesetsOfWowForever) {
    const auto ruleset = [](std::string_view realm) {
        return realm_ruleset_and_key(Flavor::forever, realm).ruleset;
    };
    EXPECT_EQ(realm_ruleset_and_key(Flavor::retail, "PvP Horde").ruleset, "default");
    EXPECT_EQ(ruleset("PvP Horde"), "pvp");
    EXPECT_EQ(ruleset("Hardcore-Horde"), "hardcore");
    EXPECT_EQ(ruleset("Normal"), "pve");
    EXPECT_EQ(ruleset("RP-PvP"), "roleplay-pvp");
    EXPECT_EQ(ruleset("RP PvP"), "rp-pvp");
    EXPECT_EQ(ruleset("My Realm!"), "my-realm");
    // Nothing of this name is left once its signs are removed, so the ruleset falls back to "pvp".
    EXPECT_EQ(ruleset("!!"), "pvp");
}

}  // namespace
}  // namespace tallowick
