#include "discovery.h"

#include <gmock/gmock.h>

#include <cstdlib>

#include "launch.h"
#include "wine.h"
#include "write_file.h"

namespace tallowick {
namespace {

using testing::ElementsAre;

// A home folder with one Wine prefix, whose drive D: is another disk.
class Discovery : public testing::Test {
protected:
    Discovery() {
        for (const auto* name : {"WINEPREFIX", "XDG_CONFIG_HOME", "XDG_DATA_HOME"}) ::unsetenv(name);
        ::setenv("HOME", home.path().c_str(), 1);
        fs::create_directories(prefix / "dosdevices");
        fs::create_directories(prefix / "drive_c");
        fs::create_directories(home.path() / "disk");
        fs::create_symlink("../drive_c", prefix / "dosdevices/c:");
        fs::create_symlink(home.path() / "disk", prefix / "dosdevices/d:");
        fs::create_symlink("/", prefix / "dosdevices/z:");
    }

    static std::vector<std::string> names(const std::vector<WowClient>& clients) {
        std::vector<std::string> names;
        for (const auto& client : clients) names.push_back(client.name);
        return names;
    }

    const TemporaryFolder home;
    const fs::path prefix = home.path() / "Games/battlenet";
};

}  // namespace

TEST_F(Discovery, FindsTheGameOnTheDrivesOfAPrefix) {
    const auto game = home.path() / "disk/games/world of warcraft";  // letter case is the player's
    fs::create_directories(game / "_Retail_/WTF");
    fs::create_directories(game / "_classic_era_/interface/addons");
    fs::create_directories(game / "_my_test_");
    fs::create_directories(game / "Data");
    write_file(game / ".build.info",
        "Branch!STRING:0|Product!STRING:0|Version!STRING:0\r\nus|WoW|9.2.7.45745\r\nus|wow|11.1.0.60000\r\n");

    const auto clients = discover_wow_installs({});
    ASSERT_THAT(names(clients), ElementsAre("Classic Era", "My test", "Retail: The War Within"));
    EXPECT_EQ(clients[0].addonsPath, fs::canonical(game) / "_classic_era_/interface/addons");
    EXPECT_EQ(clients[2].flavorDir, "_retail_");
    EXPECT_TRUE(fs::is_directory(game / "_Retail_/Interface/AddOns"));
    EXPECT_FALSE(clients[2].manual);
    EXPECT_EQ(prefix_of(clients[0].path), fs::canonical(prefix));

    const auto own =
        discover_wow_installs({game.native() + "/"});  // the same clients once, as the player's own
    EXPECT_EQ(own.size(), 3u);
    for (const auto& client : own) EXPECT_TRUE(client.manual);
}

TEST_F(Discovery, FollowsTheLaunchersDatabase) {
    const auto game = prefix / "drive_c/Elsewhere/World of Warcraft/_classic_";
    fs::create_directories(game / "Interface");
    write_file(prefix / "drive_c/ProgramData/Battle.net/Agent/product.db",
        std::string("\x0A\x04wow\x00\x12'C:/Elsewhere/World of Warcraft\x1A", 40));
    EXPECT_THAT(names(discover_wow_installs({})), ElementsAre("Classic: Mists of Pandaria"));
    EXPECT_THAT(install_paths("x\x01?C:\\Games\\World of Warcraft\x02World of Warcraft\x03"),
        ElementsAre("C:\\Games\\World of Warcraft"));
}

TEST_F(Discovery, TakesAPlayersFolderOfAddons) {
    const auto folder = home.path() / "Addons Test";
    EXPECT_TRUE(discover_wow_installs({folder, home.path()}).empty());
    fs::create_directories(folder / "Interface/AddOns");
    const auto clients = discover_wow_installs({folder, folder / "Interface/AddOns"});
    ASSERT_THAT(names(clients), ElementsAre("Custom (Addons Test)"));
    EXPECT_EQ(clients[0].flavor, Flavor::unknown);
    EXPECT_EQ(clients[0].path, folder);
    EXPECT_THAT(names(discover_wow_installs({folder / "Interface/AddOns"})), ElementsAre("Custom (AddOns)"));
}

TEST_F(Discovery, MakesNoFolderForAFlavorThatIsGone) {
    write_file(home.path() / "game/.build.info", "");
    const auto gone = home.path() / "game/_classic_";
    EXPECT_THAT(names(discover_wow_installs({gone})), ElementsAre());
    EXPECT_FALSE(fs::exists(gone));
}

TEST_F(Discovery, TellsThePrefixThatTheGameLiesIn) {
    const auto other = home.path() / ".wine", game = prefix / "drive_c/World of Warcraft/_retail_";
    fs::create_directories(other / "dosdevices");
    fs::create_directory_symlink(home.path(), other / "dosdevices/h:");
    fs::create_directories(game);
    EXPECT_EQ(prefix_of(fs::canonical(game)), fs::canonical(prefix));
}

TEST_F(Discovery, KeepsThePlayersFoldersInTheSettings) {
    AppStore store(home.path());
    fs::create_directories(home.path() / "_retail_/WTF");
    const std::string path = home.path() / "_retail_";
    EXPECT_THAT(names(add_custom_wow_path(store, path)), ElementsAre("Retail: Midnight"));
    add_custom_wow_path(store, path);
    EXPECT_THAT(store.read_config().customPaths, ElementsAre(path));
    EXPECT_TRUE(remove_custom_wow_path(store, path).empty());
}

TEST_F(Discovery, NamesTheLaunchersProduct) {
    const auto client = [&](Flavor flavor, const char* folder) {
        WowClient client;
        client.flavor = flavor;
        client.flavorDir = folder;
        client.path = home.path() / folder;
        return client;
    };
    EXPECT_EQ(product_code(client(Flavor::classic_ptr, "_Classic_Era_PTR_")), "wow_classic_era_ptr");
    EXPECT_EQ(product_code(client(Flavor::forever, "_forever_")), "wow_forever");
    write_file(home.path() / ".build.info", "Product!STRING:0\nwow\nWow_Forever_ptr\n");
    EXPECT_EQ(product_code(client(Flavor::forever, "_forever_")), "Wow_Forever_ptr");
    write_file(home.path() / ".build.info", "Product!STRING:0\nwow_forever;reboot\n");
    EXPECT_EQ(product_code(client(Flavor::forever, "_forever_")), "wow_forever");
}

}  // namespace tallowick
