/*
 * Checks how the saved files of the auction add-ons become prices by realm and item, and how the
 * market made from them is kept on disk. The reader tests hand short Lua tables or CBOR to one
 * reader and compare the text of show(), so that a realm, item or day too many fails like a
 * missing one. The fixture's tests build a game folder with chosen file times and mostly load it
 * through a new MarketCaches, which knows just what lies on disk. The last test covers the writer
 * that passes a future from call to call.
 */
#include <gmock/gmock.h>

#include <chrono>
#include <sstream>

#include "auction_files.h"
#include "auctionator.h"
#include "auctioneer.h"
#include "market_cache.h"
#include "time_zone.h"
#include "write_file.h"
#include "write_later.h"

namespace tallowick {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// "id: current xquantity day=price(low-high) …" for each item, by id.
std::string show(const RealmItems& items) {
    std::ostringstream text;
    // The copy into a std::map sorts by id, so the text does not depend on the order in which
    // RealmItems hands out its items.
    for (const auto& [id, item] : std::map<std::uint32_t, ItemObservation>(items.begin(), items.end())) {
        text << id << ": " << item.current;
        if (item.quantity) text << " x" << *item.quantity;
        if (item.isMixed) text << " mixed";
        if (item.within) text << " from " << item.within->from;
        for (const auto& day : item.days)
            text << ' ' << day.day << '=' << day.price << '(' << day.low << '-' << day.high << ')';
        text << '\n';
    }
    return text.str();
}

std::string show(const RealmMap& realms) {
    std::string text;
    // A realm is named even when it has no items, so a reader that creates an empty one changes
    // the text.
    for (const auto& [realm, items] : realms) text += realm + "\n" + show(items);
    return text;
}

std::string read_auctionator(const std::string& table) {
    RealmMap realms;
    read_auctionator_file("\nAUCTIONATOR_PRICE_DATABASE = {\n" + table + "\n}\n", realms);
    return show(realms);
}

TEST(Auctionator, ReadsRealmsFromCborAndFromTables) {
    // The expected time is a midnight of the machine's zone, so the zone is fixed. The pieces of
    // the blob must stay separate literals: a hex escape takes all hex digits that follow it, and
    // the D of the next piece is one.
    const TimeZone utc("UTC0");
    // The record of one item as version 8 of the add-on's database has it.
    const std::string blob =
        "\xA2"
        "D2589\xA4"
        "Am\x18}Ah\xA1"
        "D2509\x18\x82"
        "Al\x80"
        "Aa\xA1"
        "D2509\x18(Gversion\x02";
    // Day 2509 begins at 1577836800 + 2509 * 86400 = 1794614400. Low and high are both 130,
    // because "l" is empty and "h" gives the only price of that day.
    const std::string item = "2589: 125 x40 from 1794614400 2509=130(130-130)\n";
    EXPECT_EQ(read_auctionator("[\"__dbversion\"] = 8,\n[\"PvP Horde\"] = \"" + blob + "\","),
        "PvP-Horde\n" + item);
    EXPECT_EQ(read_auctionator(R"(["Firemaw Alliance"] = {["2589"] = {
            ["m"] = 125, ["h"] = {["2509"] = 130}, ["l"] = {}, ["a"] = {["2509"] = 40}}, ["version"] = 2})"),
        "Firemaw-Alliance\n" + item);
}

// An item's own entry decides its price and quantity, and a variant only marks it as mixed: 500 x3
// stands against the variant's 400, whichever comes first. With variants alone, the cheapest gives
// the price and the pieces of one day add up: 650, and 2 + 5 = 7.
TEST(Auctionator, KeepsWhatIsKnownOfAnItemApartFromItsVariants) {
    const TimeZone utc("UTC0");
    // Among variants the newest day comes before the lowest price. In the fourth case 90 was seen
    // on day 11 and wins over 10 and 5 from days 9 and 8. The 500 pieces of day 9 are older than
    // that price and are dropped, as in the seventh case.
    struct {
        // The sixth case has no "m", so the current price is 0. Day 10 takes its low, 150, as its
        // price, and day 11 uses its low as high too. Day 12 has pieces but no price, so the time
        // stays that of day 11: 1577836800 + 11 * 86400 = 1578787200. In the last case "H12a" is
        // no day, and item 2 vanishes for want of a price.
        std::string items, result;
    } cases[] = {
        {R"(["12345"]={m=500,a={[9]=3}}, ["g:12345:450"]={m=400})", "12345: 500 x3 mixed\n"},
        {R"(["g:12345:450"]={m=400}, ["12345"]={m=500,a={[9]=3}})", "12345: 500 x3 mixed\n"},
        {R"(["g:1:450"]={m=700,a={[9]=2}}, ["g:1:460"]={m=650,a={[9]=5}})", "1: 650 x7 mixed\n"},
        {R"(["g:1:450"]={m=10,h={[9]=10},a={[9]=500}}, ["g:1:460"]={m=90,h={[11]=90}}, ["g:1:470"]={m=5,h={[8]=5}})",
            "1: 90 mixed from 1578787200 8=5(5-5) 9=10(10-10) 11=90(90-90)\n"},
        {R"(["p:123"]={m=5}, ["0"]={m=5}, ["__v"]={m=5}, ["Black LOTUS"]={m=7})", "13468: 7\n"},
        {R"(["1"]={h={[10]=200}, l={[11]=170,[10]=150}, a={[9]=4,[12]=6,[11]=8}})",
            "1: 0 x6 from 1578787200 10=150(150-200) 11=170(170-170)\n"},
        {R"(["1"]={m=90,h={[9]=95,[11]=90},a={[9]=500}})",
            "1: 90 from 1578787200 9=95(95-95) 11=90(90-90)\n"},
        {R"(["1"]={H12a=5, H12=90, L12=80, m=4}, ["2"]={a={[9]=4}})", "1: 4 from 1578873600 12=80(80-90)\n"},
    };
    for (const auto& [items, result] : cases) {
        EXPECT_EQ(read_auctionator("R={" + items + "}"), "R\n" + result) << items;
    }
}

// One byte string of CBOR, as the add-on writes all its texts.
std::string cbor_text(const std::string& text) { return static_cast<char>(0x40 | text.size()) + text; }

TEST(Auctionator, ReadsLongRealmsInPiecesWithoutLosingAnItem) {
    constexpr int count = 60'000;
    // Prices run from 24 to 223. CBOR puts values below 24 into the head byte and those up to 255
    // into one byte after 0x18, so this range lets the blob use a single form. Item 1 costs 24 + 7
    // = 31.
    const auto price = [](int item) { return 24 + item * 7 % 200; };
    // The four bytes after 0xBA are the size of the map, and 0xEA60 is 60,000, so they must change
    // together with count. The length 4 is needed because the zero bytes would end a C string.
    std::string table = "R = {", blob = "\xBA" + std::string("\x00\x00\xEA\x60", 4);
    for (int item = 1; item <= count; ++item) {
        const auto id = std::to_string(item), copper = std::to_string(price(item));
        const char byte = static_cast<char>(price(item));
        table += "[\"" + id + "\"] = {\r\n[\"m\"] = " + copper +
                 ",\r\n[\"h\"] = {\r\n[\"2509\"] = " + copper + ",\r\n},\r\n},\r\n";
        blob += cbor_text(id) + "\xA2" + cbor_text("m") + '\x18' + byte + cbor_text("h") + "\xA1" +
                cbor_text("2509") + '\x18' + byte;
    }
    ScannedItems items;
    decode_auctionator_cbor(blob, items);
    RealmMap realms;
    // The small realm behind the long one shows that the reader finds its place again after the
    // last piece.
    read_auctionator_file(
        "AUCTIONATOR_PRICE_DATABASE = {" + table + "}, Last = {[\"7\"] = {m = 5}}}", realms);
    ASSERT_EQ(items.size(), count);
    ASSERT_EQ(realms.at("R").size(), count);
    EXPECT_EQ(realms.at("Last").at(7).current, 5u);
    for (int item = 1; item <= count; ++item) {
        for (const auto* seen : {&items.at(item).observation, &realms.at("R").at(item)}) {
            ASSERT_EQ(seen->current, price(item));
            ASSERT_EQ(seen->days.size(), 1u);
        }
    }
}

// In Korea its day begins at 15:00 the day before.
TEST(Auctionator, CountsDaysFromTheMidnightOfThePlayersMachine) {
    // POSIX counts offsets westward, so "KST-9" is nine hours ahead of UTC. Day 100 then begins at
    // 1577836800 + 100 * 86400 - 9 * 3600 = 1586444400.
    const TimeZone there("KST-9");
    EXPECT_EQ(read_auctionator(R"(R={["1"]={m=5, h={["100"]=5}}})"),
        "R\n1: 5 from " + std::to_string(marketEpoch + 100 * secondsPerDay - 9 * 3600) + " 100=5(5-5)\n");
}

// In "0@1200;12;95;3" the third number, 95, is the price, although 1200 / 12 is 100. Where it is
// absent, as in "1000;4", the quotient 250 counts. "1000;0;300" gives 300 without a quantity, and
// "1000" alone gives no item.
TEST(Auctioneer, ReadsEveryFormThatItsModulesHaveWritten) {
    // The saved key has no blank in "PyrewoodVillage"; the name of the realm's folder brings it
    // back.
    const std::vector<std::string> folders = {"Pyrewood Village"};
    constexpr auto written = marketEpoch + 100 * secondsPerDay + 7;
    const auto read = [&](auto module, const std::string& text) {
        RealmMap realms;
        module(AuctioneerFile{text, written, folders}, realms);
        // Realms that a reader created without finding an item are dropped, because show() would
        // name them.
        std::erase_if(realms, [](const auto& realm) { return realm.second.empty(); });
        return show(realms);
    };
    struct {
        // Averages stand in only where there is no daily price, rounded and without a day: 96.5
        // becomes 97. The deviation reader takes the last number, 30 of "10;20;30". The last form
        // counts hours: 498529 * 3600 = 1794704400 is the newest and gives 90 and 7 pieces, while
        // the hour before only raises the day's high to 100.
        void (*module)(const AuctioneerFile&, RealmMap&);
        std::string text, result;
    } cases[] = {
        {read_auc_stat_simple_file,
            R"(AucAdvancedStatSimpleData = {["Version"]=3, ["RealmData"]={["PyrewoodVillage_Alliance"]={
                ["dailypush"]=1586534400, ["daily"]={["2589"]="0@1200;12;95;3"},
                ["means"]={["2589"]="0@5;120;96.5;95;94;90;12", ["4306"]="0@5;120;96.5;95;94;90;12"}}}})",
            "Pyrewood Village-Alliance\n2589: 95 x12 from 1586476800 100=95(95-95)\n4306: 97\n"},
        {read_auc_stat_simple_file,
            R"(AucAdvancedStatSimpleData = {RealmData={Firemaw={Horde={
                daily={["1:0:0"]="1000;4", ["2"]="1000;0;300", ["3"]="1000", created=5}, means={["1"]="5;240", ["12360"]="0:4;148;903357.7;901000"}}}}})",
            "Firemaw-Horde\n1: 250 x4 100=250(250-250)\n2: 300 100=300(300-300)\n12360: 903358\n"},
        {read_auc_stat_stddev_file,
            R"(AucAdvancedStatStdDevData = {["RealmData"]={["Firemaw_Alliance"]={[2589]="0:100;2000/20;110"}}})",
            "Firemaw-Alliance\n2589: 110\n"},
        {read_auc_stat_stddev_file,
            R"(AucAdvancedStatStdDevData = {RealmData={Firemaw={means={["2589:0"]="10;20;30", ["0:0"]="1", abc="1"}}}})",
            "Firemaw\n2589: 30\n"},
        {read_stats_over_time_file,
            R"(AuctioneerStatsOverTimeData = {["6931-Horde"]={
                [498529]={price={["2589"]=90}, count={["2589"]=7}},
                [498528]={price={["2589"]=100}, count={["2589"]=20}}}})",
            "6931-Horde\n2589: 90 x7 from 1794704400 2510=90(90-100)\n"},
    };
    for (const auto& [module, text, result] : cases) EXPECT_EQ(read(module, text), result) << text;
}

// One group of a summary is read: the first before a comma, or with "@" the one under 0, even
// where it stands second. What is no finite number is skipped, and 1e999 is too large for a
// double.
TEST(Auctioneer, SplitsSummariesIntoNumbers) {
    EXPECT_THAT(parse_price_list("0:1;2;3,1:4;5;6"), ElementsAre(1, 2, 3));
    EXPECT_THAT(parse_price_list("5:1;2,6:3;4"), ElementsAre(1, 2));
    EXPECT_THAT(parse_price_list("7;8;x;9;inf;1e999;.5"), ElementsAre(7, 8, 9, .5));
    EXPECT_THAT(parse_price_list("3@9_0@4;5"), ElementsAre(4, 5));
    EXPECT_THAT(parse_price_list(""), IsEmpty());
}

class MarketFilesTest : public testing::Test {
protected:
    MarketFilesTest() {
        client.id = client.path = folder.path() / "game";
        client.addonsPath = folder.path() / "game/Interface/AddOns";
    }

    fs::path save(const std::string& name, const std::string& text, int minute) {
        const auto path = folder.path() / "game/WTF/Account" / name;
        // The text is written first, because writing sets the file's time to now.
        write_file(path, text);
        const std::chrono::sys_seconds day = std::chrono::sys_days(std::chrono::year(2026) / 1 / 2);
        fs::last_write_time(path, std::chrono::file_clock::from_sys(day + std::chrono::minutes(minute)));
        return path;
    }

    TemporaryFolder folder;
    WowClient client;
};

constexpr auto oneItem = "AUCTIONATOR_PRICE_DATABASE = {A={[\"1\"]={m=5,h={[1]=7}}}}";

TEST_F(MarketFilesTest, FindsTheFilesOfAllAccountsAndCharacters) {
    const auto newer = save("ONE/Realm/Someone/SavedVariables/AUCTIONATOR.LUA", std::string(32, ' '), 2);
    const auto older = save("TWO/SavedVariables/Auc-Stat-Simple.lua", std::string(32, ' '), 1);
    save("TWO/SavedVariables/Auctionator.lua", std::string(31, ' '), 1);
    save("TWO/SavedVariables/Auctionator.lua.bak", std::string(32, ' '), 1);
    // A realm counts through its characters' folders. Neither ".git" nor "Unknown" is one, so
    // "realm" and "Other" add nothing to the list.
    save("TWO/realm/.git/x", "", 1);
    save("TWO/Other/Unknown/x", "", 1);

    std::vector<fs::path> found;
    for (const auto& source : find_auction_addon_files(client)) found.push_back(source.path);
    EXPECT_THAT(found, ElementsAre(older, newer));
    EXPECT_THAT(list_wtf_realm_characters(client), ElementsAre("Realm"));
}

TEST_F(MarketFilesTest, KeepsTheMarketUntilTheFilesChange) {
    const auto caches = folder.path() / "data";
    const auto load = [&](const std::optional<std::string>& digest = {}) {
        return MarketCaches(caches).load_market_cache(client, digest);
    };
    EXPECT_EQ(load(), nullptr);
    // An item with pieces but no price makes no market, and then not even the folder of the caches
    // is created.
    save("ONE/SavedVariables/Auctionator.lua", "AUCTIONATOR_PRICE_DATABASE = {A={[\"1\"]={a={[1]=7}}}}", 1);
    EXPECT_EQ(load(), nullptr);
    EXPECT_FALSE(fs::exists(caches));

    const auto file = save("ONE/SavedVariables/Auctionator.lua", oneItem, 1);
    const auto market = load();
    ASSERT_TRUE(market);
    EXPECT_THAT(market->realms, ElementsAre("A"));
    EXPECT_EQ(market->source_sha256, hash_market_sources(find_auction_addon_files(client)));

    // The file has other content but the same size and time. Only a comparison of its digest finds that.
    auto other = std::string(oneItem);
    other[other.find("m=5") + 2] = '6';
    save("ONE/SavedVariables/Auctionator.lua", other, 1);
    EXPECT_EQ(load()->by_realm.at("A")[0].price, 5u);
    EXPECT_EQ(load(hash_market_sources(find_auction_addon_files(client)))->by_realm.at("A")[0].price, 6u);
    save("ONE/SavedVariables/Auctionator.lua", oneItem, 2);
    EXPECT_EQ(load()->by_realm.at("A")[0].price, 5u);
}

// Auctioneer only tells the day of the present prices. Its averages show whether these are low.
TEST_F(MarketFilesTest, AveragesTellWhetherAPriceIsLowButHaveNoDay) {
    save("ONE/SavedVariables/Auc-Stat-Simple.lua",
        R"(AucAdvancedStatSimpleData = {["RealmData"]={["Firemaw_Horde"]={["dailypush"]=1767355200,
            ["daily"]={["2589"]="0@960;12;80;3"},
            ["means"]={["2589"]="0@5;120;90;95;100;70;12", ["4306"]="0@5;120;90;95;100;70;12"}}}})",
        1);
    // The 80 lies 20 % below the average of 100 and is a buy. Item 4306 has averages only: 90
    // becomes its price and both its means, so nothing can make it look cheap.
    const auto market = MarketCaches(folder.path()).load_market_cache(client);
    std::string shown;
    for (const auto& item : market->by_realm.at("Firemaw-Horde")) {
        shown += std::to_string(item.price) + " " + std::to_string(item.weekMean) + "/" +
                 std::to_string(item.monthMean) + " " + item.signal + " " + write_json(item.days) + " ";
    }
    EXPECT_EQ(shown, "80 95/100 buy [[2192,80]] 90 90/90 fair [] ");
}

// The older version may have given prices days on which nobody saw them.
TEST_F(MarketFilesTest, ReadsTheFilesAgainAfterAnUpdateThatReadsThemOtherwise) {
    save("ONE/SavedVariables/Auctionator.lua", oneItem, 1);
    const TemporaryFolder caches;
    const auto today = "\"rules\":" + std::to_string(marketRules);
    // Loads once to write the cache, then sets the stored price to 9 and puts the given text in
    // the place of the rules. If the second load answers 9 it used the cache, if 5 it read the
    // add-on's file.
    const auto price_if_stored_with = [&](const std::string& rules) {
        MarketCaches(caches.path()).load_market_cache(client);
        for (const auto& file : entries_of(caches.path())) {
            if (file.path().native().ends_with("-times.json")) continue;
            auto text = replace_all(read_file(file).value(), "\"c\":5", "\"c\":9");
            write_file(file, replace_all(text, today, rules));
        }
        return MarketCaches(caches.path()).load_market_cache(client)->by_realm.at("A")[0].price;
    };
    EXPECT_EQ(price_if_stored_with(today), 9u);
    // The call before has left 9 in the cache, so this 5 can only come from the add-on's file.
    EXPECT_EQ(price_if_stored_with("\"older\":1"), 5u);
}

TEST_F(MarketFilesTest, ReadsItsOwnFileAsTheRecordIsWritten) {
    MarketCacheFile market{"p", "", 3, 4, {"B: [1]", "A"}, {}};
    for (std::uint32_t id = 1; id != 20'000; ++id) {
        market.by_realm["A"].push_back(compute_market_item(id,
            {id,
                id % 2 ? std::optional(id) : std::nullopt,
                {{id % 9 + 1, id, id, id * 2}, {id % 9 + 2, 8, 7, 9}}}));
    }
    market.by_realm["B: [1]"] = {compute_market_item(7, {5, {}, {}})};
    const auto text = write_json(market);
    const auto read = read_market_cache_file(text);
    ASSERT_TRUE(read);
    EXPECT_TRUE(write_json(*read) == text);
    for (const std::size_t size : {0ul, 40ul, text.size() / 2, text.size() - 1}) {
        EXPECT_FALSE(read_market_cache_file(std::string_view(text).substr(0, size))) << size;
    }
    const auto head = text.substr(0, text.find("\"A\":["));
    for (const std::string_view damage : {"", "x", "\"A\":[", "\"A\":[{\"id\":1", "\"A\":[{}"}) {
        EXPECT_FALSE(read_market_cache_file(head + std::string(damage) + "]}}")) << damage;
    }
}

// A market is written every few minutes for as long as the program runs.
TEST(WriteLater, KeepsNothingAndWritesTheLatest) {
    const TemporaryFolder folder;
    const auto file = folder.path() / "market.json";
    std::shared_ptr<const MarketCacheFile> market;
    std::weak_ptr<const MarketCacheFile> first;
    std::future<void> writing;
    for (std::uint64_t time = 1; time != 4; ++time) {
        market = std::make_shared<const MarketCacheFile>(MarketCacheFile{.mtime = time});
        if (time == 1) first = market;
        // Each call takes over the future of the write before, so that waiting for the last one is
        // enough.
        writing = write_later(file, market, std::move(writing));
    }
    writing.wait();
    EXPECT_TRUE(first.expired());
    EXPECT_EQ(market.use_count(), 1);
    EXPECT_THAT(read_file(file).value(), testing::HasSubstr("\"mtime\":3"));
}

}  // namespace
}  // namespace tallowick
