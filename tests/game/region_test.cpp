#include "region.h"

#include <gtest/gtest.h>

#include "write_file.h"

namespace tallowick {
namespace {

TEST(Region, IsTheGamesUntilThePlayerChooses) {
    const TemporaryFolder folder;
    WowClient client;
    client.path = folder.path() / "Interface/AddOns";  // as when its add-ons' folder was added
    struct {
        const char *settings, *stored;
        bool isChosen;
        const char* region;
    } cases[] = {
        {"", "us", false, "us"},
        {"SET locale \"deDE\"\r\nSET portal \"EU\"\r\n", "us", false, "eu"},
        {"SET portal \"EU\"", "us", true, "us"},
        {"SET portal \"EU\"", "kr", false, "kr"},  // chosen before the choice was noted
        {"SET portal \"test\"", "us", false, "us"},
    };
    for (const auto& [settings, stored, isChosen, region] : cases) {
        write_file(folder.path() / "WTF/Config.wtf", settings);
        AppConfig config;
        config.marketRegion = stored;
        config.marketRegionChosen = isChosen;
        EXPECT_EQ(region_of(config, client), region) << settings << stored;
    }
}

}  // namespace
}  // namespace tallowick
