#include "discovery.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/mount.h>
#include <sys/stat.h>

#include <cstdio>
#include <cstdlib>

#include "app_config.h"
#include "failure_of.h"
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

// A network mount whose server has gone: whoever touches it waits until this ends. Needs root.
class DeadMount {
public:
    explicit DeadMount(const fs::path& place) : place_(place) {
        fs::create_directories(place);
        const auto options = "fd=" + std::to_string(server_.number) + ",rootmode=40000,user_id=0,group_id=0";
        isThere = ::mount("nas", place.c_str(), "fuse", 0, options.c_str()) == 0;
    }
    ~DeadMount() { ::umount2(place_.c_str(), MNT_FORCE | MNT_DETACH); }
    bool isThere;

private:
    const fs::path place_;
    const OpenFile server_{"/dev/fuse", O_RDWR};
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

    const auto chosen = discover_wow_installs({clients[0].addonsPath});  // the folder inside the client's
    EXPECT_EQ(names(chosen), names(clients));
    EXPECT_EQ(chosen[0].path, clients[0].path);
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

TEST_F(Discovery, FollowsTheSettingsOfTheProgramsThatKeepPrefixes) {
    const auto flatpaks = home.path() / ".var/app";
    write_file(flatpaks / "net.lutris.Lutris/data/lutris/system.yml",
        "system:\n  game_path: '" + (home.path() / "lutris").native() + "'\n");
    write_file(flatpaks / "com.usebottles.bottles/data/bottles/data.yml", "custom_bottles_path: ~/own\n");
    const std::string places[] = {"Games/Heroic/Prefixes/default/wow",
        "Games/Heroic/Prefixes/default/proton/pfx",
        "Games/umu/umu-wow",
        "lutris/battlenet",
        "own/wow",
        "snap/steam/common/.local/share/Steam/steamapps/compatdata/17/pfx"};
    for (const auto& place : places) fs::create_directories(home.path() / place / "dosdevices");
    const auto prefixes = wine_prefixes();
    for (const auto& place : places) {
        EXPECT_THAT(prefixes, testing::Contains(fs::canonical(home.path() / place))) << place;
    }
}

TEST_F(Discovery, NamesTheProductOfAClient) {
    const auto product = [&](Flavor flavor, const char* folder) {
        WowClient client;
        client.flavor = flavor;
        client.flavorDir = folder;
        client.path = home.path() / folder;
        return product_code(client);
    };
    EXPECT_EQ(product(Flavor::classic_ptr, "_Classic_Era_PTR_"), "wow_classic_era_ptr");
    EXPECT_EQ(product(Flavor::classic_anniversary, "_anniversary_"), "wow_classic_anniversary");
    EXPECT_EQ(product(Flavor::forever, "_forever_"), "wowf");
    write_file(home.path() / ".build.info", "Product!STRING:0\nwow\nWow_Forever_ptr\n");
    EXPECT_EQ(product(Flavor::forever, "_forever_"), "Wow_Forever_ptr");
    write_file(home.path() / ".build.info", "Product!STRING:0\nwow_forever;reboot\n");
    EXPECT_EQ(product(Flavor::forever, "_forever_"), "wowf");
    write_file(home.path() / "_xptr_/.flavor.info", "Product Flavor!STRING:0\r\nwowxptr\r\n");
    EXPECT_EQ(product(Flavor::retail_ptr, "_xptr_"), "wowxptr");
}

TEST_F(Discovery, DoesNotWaitForANetworkMountThatIsSilent) {
    fs::create_directories(prefix / "drive_c/World of Warcraft/_retail_/WTF");
    const auto data = home.path() / "shared";
    const DeadMount own(data), games(home.path() / "Games/nas"), drive(home.path() / "disk");
    if (!drive.isThere) GTEST_SKIP() << "mounting is not allowed";
    fs::create_directories(prefix / "drive_c/World of Warcraft/_classic_era_/Interface");
    fs::create_symlink(data, prefix / "drive_c/World of Warcraft/_classic_era_/Interface/AddOns");

    for (const auto patience : {1500, 500}) {  // it is known from the first time on
        const auto begin = std::chrono::steady_clock::now();
        const auto clients = discover_wow_installs({data / "World of Warcraft"});
        EXPECT_THAT(names(clients), ElementsAre("Retail: Midnight"));
        EXPECT_EQ(prefix_of(clients.at(0).path), fs::canonical(prefix));
        EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::milliseconds(patience));
    }
}

// Wine is played by a script that tells its arguments.
TEST_F(Discovery, StartsTheGameAsBattleNetCanBeTold) {
    const auto programs = home.path() / "bin", told = home.path() / "told";
    write_file(programs / "wine", "#!/bin/sh\nshift\necho \"$@\" > " + told.native() + "\n");
    fs::permissions(programs / "wine", fs::perms::owner_all);
    ASSERT_EQ(mkfifo(told.c_str(), 0600), 0);
    const std::string path = std::getenv("PATH");
    ::setenv("PATH", (programs.native() + ":" + path).c_str(), 1);
    const auto hear = [&] {
        std::string line;
        std::getline(std::ifstream(told), line);
        return line;
    };

    const auto game = prefix / "drive_c/World of Warcraft";
    for (const auto* folder : {"_retail_", "_classic_era_", "_anniversary_", "_forever_"}) {
        fs::create_directories(game / folder / "Interface");
    }
    const auto clients = discover_wow_installs({});
    ASSERT_EQ(names(clients),
        (std::vector<std::string>{
            "Classic Era", "Classic: Burning Crusade", "Retail: Midnight", "WoW Forever"}));
    EXPECT_EQ(failure_of([&] { launch_wow_client(clients[0]); }),
        "Battle.net was not found. Start Classic Era with the program that installed it.");

    write_file(prefix / "drive_c/Program Files (x86)/Battle.net/Battle.net.exe", "");
    EXPECT_EQ(
        launch_wow_client(clients[3]), "Battle.net is starting. Choose WoW Forever there and press Play.");
    hear();

    fs::create_symlink("/bin/sh", home.path() / "Battle.net.exe");
    const auto start =
        (home.path() / "Battle.net.exe").native() + " -c 'echo > " + told.native() + "; read end'";
    auto* battlenet = ::popen(start.c_str(), "w");
    hear();
    const std::pair<std::string, std::string> expected[] = {
        {"--exec=launch_uid wow_classic_era", "Battle.net shows Classic Era now. Press Play there."},
        {"--exec=launch_uid wow_classic_anniversary",
            "Battle.net shows Classic: Burning Crusade now. Press Play there."},
        {"--exec=launch WoW", "Launching Retail: Midnight via Battle.net..."},
        {"--exec=launch WoWF", "Launching WoW Forever via Battle.net..."}};
    for (std::size_t i = 0; i < clients.size(); ++i) {
        EXPECT_EQ(launch_wow_client(clients[i]), expected[i].second);
        EXPECT_EQ(hear(), expected[i].first);
    }
    ::pclose(battlenet);
    ::setenv("PATH", path.c_str(), 1);
}

}  // namespace tallowick
