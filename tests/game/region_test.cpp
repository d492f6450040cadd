/*
 * Checks where a client's region comes from: the player's choice, the portal in the game's
 * Config.wtf, or the installation's .build.info.
 */
#include "region.h"

#include <gtest/gtest.h>

#include "app_config.h"
#include "write_file.h"

namespace tallowick {
namespace {

TEST(Region, IsTheGamesUntilThePlayerChooses) {
    const TemporaryFolder folder;
    WowClient client;
    client.path = folder.path() / "Interface/AddOns";  // the client was added by its add-ons folder
    struct {
        const char *settings, *stored;
        bool isChosen;
        const char* region;
    } cases[] = {
        {"", "us", false, "us"},
        {"SET locale \"deDE\"\r\nSET portal \"EU\"\r\n", "us", false, "eu"},
        {"SET portal \"EU\"", "us", true, "us"},
        // The region was chosen in an older version, which did not mark that.
        {"SET portal \"EU\"", "kr", false, "kr"},
        {"SET portal \"test\"", "us", false, "us"},
    };
    // A stored us without the mark gives way to the portal, while an unmarked kr stays. A portal
    // that is no region, such as test, changes nothing.
    for (const auto& [settings, stored, isChosen, region] : cases) {
        // WTF lies beside Interface, so it has to be found from two folders further down.
        write_file(folder.path() / "WTF/Config.wtf", settings);
        AppConfig config;
        config.marketRegion = stored;
        config.marketRegionChosen = isChosen;
        EXPECT_EQ(region_of(config, client), region) << settings << stored;
    }
}

TEST(Region, IsWhereTheGameIsUpdatedFromUntilItHasSettings) {
    const TemporaryFolder folder;
    WowClient client;
    client.path = folder.path() / "_retail_";
    client.flavor = Flavor::retail;
    fs::create_directory(client.path);
    EXPECT_EQ(known_region({}, client), std::nullopt);
    // The first row is another product and the second is not active, which leaves kr.
    write_file(folder.path() / ".build.info",
        "Branch!STRING:0|Active!DEC:1|Version!STRING:0|Product!STRING:0\n"
        "us|1|1.15.9.1|wow_classic_era\neu|0|11.2.7.1|wow\nkr|1|12.1.5.1|wow\n");
    EXPECT_EQ(known_region({}, client), "kr");
    write_file(
        folder.path() / "_retail_/WTF/Config.wtf", "SET portal \"TW\"\r\nSET realmName \"Area 52\"\r\n");
    // The game's own portal now goes before kr, in small letters.
    EXPECT_EQ(known_region({}, client), "tw");
    // The space inside the quotes belongs to the value.
    EXPECT_EQ(game_setting(client, "realmName"), "Area 52");
}

}  // namespace
}  // namespace tallowick
