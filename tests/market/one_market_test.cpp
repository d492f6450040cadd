/*
 * Checks that prices which add-ons and accounts keep under different names of one market are shown
 * as one market with its newest price. Each World describes a player's files and the texts
 * expected from them. The fixture writes and dates these files in a temporary folder, and the test
 * then reads them through one shared Market. It asks for the active market before and after
 * record_character adds the companion's file, then for each listed market, and last for each name
 * in the entries.
 */
#include <gmock/gmock.h>

#include <map>

#include "app_config.h"
#include "clock.h"
#include "market_search.h"
#include "market_snapshot.h"
#include "write_file.h"

namespace tallowick {
namespace {

// The texts of written() repeat this number, so both must change together, or the item asked for
// is not in the files.
constexpr std::uint32_t ore = 72092;

// A price in an add-on's file, under the name that this add-on has for the market.
struct Entry {
    const char *account, *addon, *market;
    // Zero means an hour ago, not now, because ago() takes off one more hour.
    int daysAgo;
    std::uint64_t copper;
};

struct World {
    Flavor flavor;
    const char *realm, *faction;  // of the last character
    std::vector<Entry> entries;
    std::string shown;    // on the page
    std::string markets;  // all that can be chosen, with the price of each
};

// A player's files after years: former names of the same market, several accounts, and add-ons that he does
// not use any more.
class SavedAuctionFiles : public testing::TestWithParam<World> {
protected:
    SavedAuctionFiles() {
        client.id = client.path = folder.path() / "game";
        client.addonsPath = folder.path() / "game/Interface/AddOns";
        client.flavor = GetParam().flavor;
        store.update_config([](AppConfig& config) { config.marketServerUrl = "http://127.0.0.1:1"; });
        // An add-on has one file per account for all its markets, so the entries are first
        // collected by account and add-on.
        std::map<std::pair<std::string, std::string>, std::pair<std::string, int>> files;
        for (const auto& entry : GetParam().entries) {
            // The first entry of a file starts it with an age above that of all entries, and later
            // ones append to it. In the classic world, Auctionator's file of account ONE meets the
            // ages 720, 1 and 0 and ends with 0.
            auto& [text, age] = files.try_emplace({entry.account, entry.addon}, "", 9999).first->second;
            text += written(entry);
            age = std::min(age, entry.daysAgo);
        }
        for (const auto& [name, file] : files) {
            const auto& [account, addon] = name;
            const auto path =
                folder.path() / "game/WTF/Account" / account / "SavedVariables" / (addon + ".lua");
            write_file(path, std::string(heads.at(addon)) + file.first + "}}");
            // Writing sets the file's time to now, so the wanted time must be set afterwards. It
            // is that of the newest entry in the file.
            fs::last_write_time(path,
                std::chrono::file_clock::from_sys(
                    std::chrono::sys_seconds(std::chrono::seconds(ago(file.second)))));
        }
        // For Flavor::forever the settings name no realm, so the active market has to follow from
        // the other files.
        const std::string realm = client.flavor == Flavor::forever ? "" : GetParam().realm;
        write_file(folder.path() / "game/WTF/Config.wtf", "SET realmName \"" + realm + "\"\r\n");
    }

    void record_character() {
        const auto& [flavor, realm, faction, entries, shown, markets] = GetParam();
        write_file(folder.path() / "game/WTF/Account/ONE/SavedVariables/TallowickCompanion.lua",
            "TallowickCompanionDB = {characters = {a = {realm = \"" + std::string(realm) +
                "\", lastSeen = 7, armory = {faction = \"" + faction + "\"}}}}");
    }

    static std::uint64_t ago(int days) { return unix_time_secs() - days * secondsPerDay - 3600; }

    static std::string written(const Entry& entry) {
        const auto copper = std::to_string(entry.copper),
                   market = "[\"" + std::string(entry.market) + "\"] = {";
        const auto time = ago(entry.daysAgo);
        const std::string addon = entry.addon;
        if (addon == "Auctionator")
            return market + "[\"72092\"] = {m = " + copper + ", h = {[\"" + std::to_string(market_day(time)) +
                   "\"] = " + copper + "}}},";
        if (addon == "Auc-Stat-Simple")
            return market + "dailypush = " + std::to_string(time + 57600) + ", daily = {[\"72092\"] = \"0@" +
                   copper + ";1;" + copper + ";1\"}},";
        // What is left is Auctioneer_Stats_OverTime, whose key is the time in whole hours: 7200
        // seconds become 2.
        return market + "[" + std::to_string(time / 3600) + "] = {price = {[\"72092\"] = " + copper + "}}},";
    }

    const std::map<std::string, const char*> heads = {{"Auctionator", "AUCTIONATOR_PRICE_DATABASE = {{},"},
        {"Auc-Stat-Simple", "AucAdvancedStatSimpleData = {Version = 3, RealmData = {"},
        {"Auctioneer_Stats_OverTime", "AuctioneerStatsOverTimeData = {{},"}};
    // The store needs the folder, and the market needs the store and the HTTP client. Members are
    // made in this order and destroyed in reverse, so it must stay.
    TemporaryFolder folder;
    AppStore store{folder.path()};
    HttpClient http{"Tallowick/0.1.0"};
    WowClient client;
    Market market{store, http};
};

TEST_P(SavedAuctionFiles, ShowTheNewestPriceOfEachMarket) {
    // Without a realm, the market of the last character is expected. Only one item is asked for,
    // so the first price is the only one, and a dash means that there is none.
    const auto price_on = [&](const std::optional<std::string>& realm) {
        const auto prices = read_market_prices(market, client, realm, {ore});
        const auto active = build_market_view(market, client, realm, {}).activeRealm;
        return active + " " + (prices.empty() ? "-" : std::to_string(prices.begin()->second.copper));
    };
    EXPECT_EQ(price_on({}), GetParam().shown);
    record_character();
    EXPECT_EQ(price_on({}), GetParam().shown);
    std::string markets;
    for (const auto& realm : build_market_view(market, client, {}, {}).realms) {
        markets += (markets.empty() ? "" : ", ") + price_on(realm);
    }
    // This compares the order, too, and a former name listed as a market of its own would fail
    // here.
    EXPECT_EQ(markets, GetParam().markets);
    // The player may have chosen a market by its former name.
    for (const auto& entry : GetParam().entries)
        EXPECT_THAT(GetParam().markets, testing::HasSubstr(price_on(entry.market)));
}

// In each world, 30000 is the newest price of the market shown and 70000 that of a second market,
// if there is one. The other amounts are older and must lose: in the classic world, 100000 from
// 720 days ago and 50000 from 40 days ago. Classic and retail expect names without a faction, the
// others a market for each faction.
INSTANTIATE_TEST_SUITE_P(OfAllGames, SavedAuctionFiles,
    testing::Values(World{Flavor::classic,
                        "Gehennas",
                        "Horde",
                        {{"ONE", "Auctionator", "Gehennas Horde", 720, 100'000},
                            {"ONE", "Auctionator", "Gehennas", 1, 30'000},
                            {"ONE", "Auctionator", "Everlook", 0, 70'000},
                            {"TWO", "Auc-Stat-Simple", "Gehennas_Alliance", 40, 50'000}},
                        "Gehennas 30000",
                        "Everlook 70000, Gehennas 30000"},
        World{Flavor::retail,
            "Twisting Nether",
            "Alliance",
            {{"ONE", "Auctionator", "TwistingNether", 1, 30'000},
                {"ONE", "Auctioneer_Stats_OverTime", "Twisting Nether", 90, 100'000},
                {"TWO", "Auctionator", "TwistingNether", 3, 50'000}},
            "TwistingNether 30000",
            "TwistingNether 30000"},
        World{Flavor::classic_era,
            "Pyrewood Village",
            "Horde",
            {{"ONE", "Auctionator", "Pyrewood Village Horde", 50, 100'000},
                {"ONE", "Auctionator", "Pyrewood Village Alliance", 2, 70'000},
                {"TWO", "Auc-Stat-Simple", "PyrewoodVillage_Horde", 1, 30'000}},
            "Pyrewood Village-Horde 30000",
            "Pyrewood Village-Horde 30000, Pyrewood Village-Alliance 70000"},
        World{Flavor::classic_anniversary,
            "Spineshatter",
            "Alliance",
            {{"ONE", "Auctionator", "Spineshatter Alliance", 1, 30'000},
                {"TWO", "Auctionator", "Spineshatter Alliance", 5, 50'000},
                {"TWO", "Auctionator", "Spineshatter Horde", 3, 70'000},
                {"TWO", "Auc-Stat-Simple", "Spineshatter_Alliance", 300, 100'000}},
            "Spineshatter-Alliance 30000",
            "Spineshatter-Alliance 30000, Spineshatter-Horde 70000"},
        World{Flavor::forever,
            "PvP",
            "Horde",
            {{"ONE", "Auctionator", "CAMWOWEU5Realm2PvP", 50, 100'000},
                {"ONE", "Auctionator", "CAMWOWEU5Realm4PvP", 52, 110'000},
                {"ONE", "Auctionator", "", 40, 90'000},
                {"ONE", "Auctionator", "PvP Horde", 1, 30'000},
                {"TWO", "Auctionator", "PvP Alliance", 2, 70'000},
                {"TWO", "Auctioneer_Stats_OverTime", "6931-Horde", 30, 60'000}},
            "PvP-Horde 30000",
            "PvP-Horde 30000, PvP-Alliance 70000"}),
    [](const auto& world) { return std::string(text_of(world.param.flavor)); });

}  // namespace
}  // namespace tallowick
