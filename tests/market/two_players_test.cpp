/*
 * Plays through the evenings of two players who share prices through a small server, and checks
 * which price each of them sees and how old it is. A Machine collects scans in memory, log_out
 * writes them to dated files, and look uploads them and reads the market back. CommunityMarket
 * merges the uploads of both machines, so a price can travel from one player to the other. The
 * steps of the test build on each other and cannot be reordered.
 */
#include <gmock/gmock.h>

#include <map>

#include "app_config.h"
#include "clock.h"
#include "gzip.h"
#include "item_candles.h"
#include "loopback_server.h"
#include "market_search.h"
#include "market_snapshot.h"
#include "market_upload.h"
#include "time_zone.h"
#include "write_file.h"

namespace tallowick {
namespace {

constexpr std::uint32_t lotus = 13468;
constexpr int hour = 3600;

struct UploadedItem {
    std::uint32_t itemId = 0;
    std::uint64_t currentCopper = 0;
};
constexpr auto describe(Type<UploadedItem>) {
    return record(field<&UploadedItem::itemId>, field<&UploadedItem::currentCopper>);
}

struct Upload {
    std::string realm;
    std::uint64_t scannedAt = 0;
    std::vector<UploadedItem> items;
};
constexpr auto describe(Type<Upload>) {
    return record(field<&Upload::realm>, field<&Upload::scannedAt>, field<&Upload::items>);
}

// A stand-in for the server. It keeps the last price of each realm, whoever sends it.
class CommunityMarket {
public:
    std::string address() const { return server_.address(); }

private:
    struct Item {
        std::uint64_t price = 0, seen = 0;
    };

    std::string answer(const std::string& request) {
        const std::lock_guard guard(lock_);
        if (request.starts_with("POST /api/v1/upload")) {
            // The body begins after the empty line that ends the headers. If it cannot be
            // unpacked, "?" takes its place, which is not valid JSON.
            const auto upload = read_json<Upload>(
                from_gzip(request.substr(request.find("\r\n\r\n") + 4), 1 << 20).value_or("?"));
            for (const auto& [id, price] : upload.items) {
                // An unknown item is created here with the time 0, so its first price is accepted.
                // Later, an older scan changes nothing, and of two with the same time the one that
                // arrives last wins.
                auto& known = realms_[upload.realm][id];
                if (upload.scannedAt >= known.seen) known = {price, upload.scannedAt};
            }
            return R"({"ok":true,"accepted":1,"day":"today"})";
        }
        std::string list;
        for (const auto& [realm, items] : realms_) {
            std::uint64_t newest = 0;
            std::string rows;
            for (const auto& [id, item] : items) {
                const auto price = std::to_string(item.price);
                newest = std::max(newest, item.seen);
                rows += (rows.empty() ? "" : ",") + std::string(R"({"id":)") + std::to_string(id) +
                        R"(,"c":)" + price + R"(,"candles":[[")" + market_date_text(item.seen) + "\"," +
                        price + "," + price + "," + price + "]]}";
            }
            // The closing brace belongs to this text because it ends both the answer for one realm
            // and an entry in the list of realms.
            const auto updated = R"(,"lastUpdated":)" + std::to_string(newest) + "}";
            // The "&" makes sure that the whole name matches and not just its beginning. The name
            // is compared as it is, so realms here must need no escaping in an address.
            if (contains(request, "/market?") && contains(request, "realm=" + realm + "&"))
                return R"({"items":[)" + rows + "]" + updated;
            list += (list.empty() ? "" : ",") +
                    std::string(R"({"region":"eu","ruleset":"default","realm":")") + realm +
                    R"(","itemCount":)" + std::to_string(items.size()) + updated;
        }
        // Before the first upload the list is "[]", which is still an answer. Only an empty text
        // becomes the status 404.
        return contains(request, "/realms?") ? "[" + list + "]" : "";
    }

    std::mutex lock_;
    std::map<std::string, std::map<std::uint32_t, Item>> realms_;
    // The server calls answer(), which uses the lock and the realms. It is declared after them so
    // that it starts later and stops earlier than they do.
    LoopbackServer server_{[this](const std::string& request) {
        const auto body = answer(request);
        return LoopbackServer::answer(body.empty() ? 404 : 200, body);
    }};
};

// A player's computer. The program is started again for each look at the market.
class Machine {
public:
    explicit Machine(const std::string& server) {
        client.id = client.path = folder_.path() / "game";
        client.addonsPath = folder_.path() / "game/Interface/AddOns";
        client.flavor = Flavor::classic_era;
        store_.update_config([&](AppConfig& config) {
            config.marketServerUrl = server;
            config.authSession = {"t", {1, "sub", "Player#1", 0}, 5};
        });
    }

    // A character logs out. After a patch, the companion is out of date and records nothing.
    void log_out(const std::string& character, const std::string& realm, std::uint64_t time,
        bool hasCompanion = true) {
        // Without the companion its file keeps its old content and time, while the files below are
        // still written anew.
        if (hasCompanion) {
            characters_[character] = "{realm = \"" + realm + "\", lastSeen = " + std::to_string(time) +
                                     ", armory = {faction = \"Horde\"}}";
        }
        std::string all;
        for (const auto& [name, noted] : characters_) all += name + " = " + noted + ",";
        if (hasCompanion)
            save("Account/ONE/SavedVariables/TallowickCompanion.lua",
                time,
                "TallowickCompanionDB = {characters = {" + all + "}}");
        save("Account/ONE/" + realm + "/" + character + "/AddOns.txt", time, "");
        // Every logout writes all scans again under a new file time. Old prices thus look as new
        // as the file, and the program must not be misled by that.
        save("Account/ONE/SavedVariables/Auctionator.lua",
            time,
            "AUCTIONATOR_PRICE_DATABASE = {" + scans_ + "}");
        save("Config.wtf", time, "SET portal \"EU\"\r\nSET realmName \"" + realm + "\"\r\n");
    }

    void scan(const std::string& realm, int price, std::uint64_t time) {
        const auto copper = std::to_string(price);
        // Only the day of the scan gets into the file. Each machine scans a realm at most once, so
        // no key occurs twice in this table.
        scans_ += "[\"" + realm + " Horde\"] = {[\"13468\"] = {m = " + copper + ", h = {[\"" +
                  std::to_string(market_day(time)) + "\"] = " + copper + "}}},";
    }

    // The prices in the form "Firemaw-Horde: 100 @21", with the hours since `since`. All pages must show the
    // same.
    std::string look(std::uint64_t since, const std::optional<std::string>& realm = {}) {
        // A new Market remembers nothing of the last look, so the age of a price must come from
        // what was stored or from the server.
        Market market(store_, http_);
        upload_market_scans(market, client, realm);
        const auto snapshot = read_market_snapshot(market, client, realm, std::nullopt);
        const auto search = search_all_market_items(market, client, realm, false, {"lotus"});
        EXPECT_EQ(search.activeRealm, snapshot.activeRealm);
        if (snapshot.items.empty()) return snapshot.activeRealm + ": nothing";
        const auto price = snapshot.items.at(0).currentCopper;
        EXPECT_EQ(search.items.at(0).currentCopper, price);
        EXPECT_EQ(get_item_candles(market, client, realm, lotus, 30).candles.back().close, price);
        // The difference is signed because a scan can be older than `since`. A scan at hour -30
        // with the logout at -29 gives "@-29", since the file does not tell the hour.
        return snapshot.activeRealm + ": " + std::to_string(price) + " @" +
               std::to_string((std::int64_t(*snapshot.lastScannedAt) - std::int64_t(since)) / hour);
    }

    WowClient client;

private:
    void save(const std::string& name, std::uint64_t time, const std::string& text) {
        const auto file = folder_.path() / "game/WTF" / name;
        write_file(file, text);
        fs::last_write_time(
            file, std::chrono::file_clock::from_sys(std::chrono::sys_seconds(std::chrono::seconds(time))));
    }

    TemporaryFolder folder_;
    AppStore store_{folder_.path()};
    HttpClient http_{"Tallowick/0.1.0"};
    std::map<std::string, std::string> characters_;
    std::string scans_;
};

// Two players with three characters each, on two realms. They scan in the evening, log out after midnight and
// return after a patch.
TEST(TwoPlayers, SeeTheMarketThatTheyPlayOnWithTheAgeOfEachScan) {
    const TimeZone utc("UTC0");
    CommunityMarket community;
    Machine first(community.address()), second(community.address());
    // This is the start of a day, in spite of its name, so hour 23 is its last and 25 belongs to
    // the next. Nine days back leave room for the last logout at hour 121, which is still in the
    // past.
    const auto evening = market_day(unix_time_secs() - 9 * secondsPerDay) * secondsPerDay + marketEpoch;
    const auto at = [&](int hours) { return evening + hours * hour; };

    first.log_out("Alda", "Firemaw", at(-30));
    first.scan("Gehennas", 50, at(-30));
    first.log_out("Bero", "Gehennas", at(-29));
    EXPECT_EQ(first.look(evening), "Gehennas-Horde: 50 @-29");
    second.scan("Firemaw", 90, at(15));
    second.log_out("Cara", "Firemaw", at(16));
    EXPECT_EQ(second.look(evening), "Firemaw-Horde: 90 @16");

    // The first player's scan is newer than the second's, but the file only tells the day.
    first.scan("Firemaw", 100, at(21));
    // The logout at hour 25 is on the day after the scan, so the price gets the last hour of its
    // own day, 23. That is later than the 16 of the second player's 90, and 100 wins.
    first.log_out("Dorn", "Firemaw", at(25));
    EXPECT_EQ(first.look(evening), "Firemaw-Horde: 100 @23");
    second.scan("Gehennas", 200, at(22));
    second.log_out("Edda", "Gehennas", at(25));
    EXPECT_EQ(second.look(evening), "Gehennas-Horde: 200 @23");
    // This machine's own file still says 90, but the newer price from the server is shown.
    EXPECT_EQ(second.look(evening, "Firemaw-Horde"), "Firemaw-Horde: 100 @23");

    // Three days later there is a patch. Old prices must stay old at every logout.
    for (const int hours : {4 * 24, 5 * 24 + 1}) {
        // The companion's last record is of Dorn on Firemaw, so Gehennas can only follow from the
        // other files. This machine's own price there is still 50, now in a newer file, and must
        // not replace the 200.
        first.log_out("Bero", "Gehennas", at(hours), false);
        EXPECT_EQ(first.look(evening), "Gehennas-Horde: 200 @23");
        // Falk was never recorded by the companion, yet the market of the Horde is expected.
        second.log_out("Falk", "Firemaw", at(hours), false);
        EXPECT_EQ(second.look(evening), "Firemaw-Horde: 100 @23");
    }
}

}  // namespace
}  // namespace tallowick
