/*
 * Lays out games, Wine prefixes, launcher files and links below a player's home folder and checks
 * what the program makes of them: which clients it lists and how it names them, and which prefix,
 * product code and settings files belong to each. What is on the disk at the moment of a call
 * decides its result, so many tests change the folders between two calls. Tests with a `DeadMount`
 * skip themselves where mounting is not allowed. They check that a disk that does not answer
 * neither blocks the search nor hides the clients elsewhere.
 */
#include "discovery.h"

#include <future>

#include "app_config.h"
#include "battlenet.h"
#include "client_folders.h"
#include "dead_mount.h"
#include "failure_of.h"
#include "launch.h"
#include "players_home.h"
#include "region.h"
#include "wine.h"

namespace tallowick {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

using Discovery = PlayersHome;

}  // namespace

// The client is the same whether its disk is connected or not. Nothing is written to the place where the disk
// will appear.
TEST_F(Discovery, KnowsAddonsOnAnotherDiskWhileThatIsAway) {
    const auto game = home.path() / "World of Warcraft/_retail_", disk = home.path() / "disk";
    fs::create_directories(game / "Interface");
    // `create_directory` makes no parents, so `disk` must already exist from the fixture.
    fs::create_directory(disk / "AddOns");
    fs::create_directory_symlink(disk / "AddOns", game / "Interface/AddOns");
    // Searches anew at each call, so the comparison below shows that the id does not depend on
    // whether the link's target exists.
    const auto id = [&] { return discover_wow_installs({game.parent_path()}).at(0).id; };
    const auto before = id();
    // The id also serves as the path of the add-on folder. A folder that is already there is no
    // error.
    EXPECT_EQ(create_addons_folder(before), std::error_code());
    fs::remove(disk / "AddOns");
    EXPECT_EQ(id(), before);
    const auto client = discover_wow_installs({game.parent_path()}).at(0);
    const auto refusal = "The disk with the addons is away: there is no " + client.addonsPath + " now.";
    AppStore store(home.path());
    EXPECT_EQ(failure_of([&] { refuse_absent_addons(store, client); }), refusal);
    refuse_absent_game(store, client);  // the client's settings and combat logs are there
    // The link now leads nowhere. The call must report an error and not create the folder at the
    // link's target, where the disk will appear.
    EXPECT_TRUE(create_addons_folder(before));
    EXPECT_TRUE(fs::is_empty(disk));
    // This removes the link itself. From here on the add-on folder is simply absent, which is a
    // different case from a link to an absent disk.
    fs::remove(game / "Interface/AddOns");
    const WowClient own{.path = game, .addonsPath = game / "Interface/AddOns"};
    const auto seen = strip_verbatim_prefix(own.addonsPath);
    // The client counts as known from before. Even so, a missing add-on folder is no reason to
    // refuse while the game's folder is there.
    store.update_state([&](PersistedState& state) { state.seenClients = {{.place = seen}}; });
    refuse_absent_addons(store, own);  // the player has no add-ons yet
    EXPECT_EQ(create_addons_folder(own.addonsPath), std::error_code());
    fs::remove_all(game);  // the disk with the game is not connected
    EXPECT_THAT(failure_of([&] { refuse_absent_addons(store, own); }), HasSubstr("The game is no longer at"));
}

TEST_F(Discovery, FindsTheGameOnTheDrivesOfAPrefix) {
    const auto game = home.path() / "disk/games/world of warcraft";  // letter case is the player's
    fs::create_directories(game / "_Retail_/WTF");
    fs::create_directories(game / "_classic_era_/interface/addons");
    fs::create_directories(game / "_my_test_");
    fs::create_directories(game / "Data");
    // Of the three rows, the one with 11.1.0 must win: the first is inactive, and the second
    // writes the product as `WoW`. The client's name, "The War Within", follows from that version
    // too.
    write_file(game / ".build.info",
        "Branch!STRING:0|Active!DEC:1|Product!STRING:0|Version!STRING:0\r\n"
        "eu|0|wow|10.2.7.55000\r\nus|1|WoW|9.2.7.45745\r\nus|1|wow|11.1.0.60000\r\n");

    const auto clients = discover_wow_installs({});
    // `Data` is not listed, as it is no client, while the unknown `_my_test_` gets a name made
    // from its folder.
    ASSERT_THAT(names(clients), ElementsAre("Classic Era", "My test", "Retail: The War Within"));
    EXPECT_EQ(clients[0].addonsPath, fs::canonical(game) / "_classic_era_/interface/addons");
    // The folder is `_Retail_` on the disk, but the flavor's folder is kept in lower case.
    EXPECT_EQ(clients[2].flavorDir, "_retail_");
    // Only `WTF` was there before, so the search itself has created the add-on folder.
    EXPECT_TRUE(fs::is_directory(game / "_Retail_/Interface/AddOns"));
    EXPECT_FALSE(clients[2].manual);
    EXPECT_EQ(installed_patch(clients[2]), "11.1.0");
    // The build file has no row for this client's product, which gives an empty text and not the
    // patch of another client.
    EXPECT_EQ(installed_patch(clients[0]), "");
    EXPECT_EQ(prefix_of(clients[0].path), fs::canonical(prefix));

    // If the player has also chosen the game's folder, each client is still only listed once.
    const auto own = discover_wow_installs({game.native() + "/"});
    EXPECT_EQ(own.size(), 3u);
    for (const auto& client : own) EXPECT_TRUE(client.manual);

    // From the add-on folder of one client the search goes up to the game's folder, so the other
    // clients beside it are listed too.
    const auto chosen = discover_wow_installs({clients[0].addonsPath});  // the folder inside the client's
    EXPECT_EQ(names(chosen), names(clients));
    EXPECT_EQ(chosen[0].path, clients[0].path);
}

TEST_F(Discovery, FollowsTheLaunchersDatabase) {
    // In new prefixes, the disk is only part of drive Z:.
    const auto game = home.path() / "Игры/World of Warcraft";
    fs::create_directories(game / "_classic_/Interface");
    // Nothing is found yet, because the game lies at a place of the player's own on drive Z:. Only
    // the launcher's database, written next, names it.
    EXPECT_TRUE(discover_wow_installs({}).empty());
    write_file(prefix / productDatabase, product_database("Z:" + game.native()));
    EXPECT_THAT(names(discover_wow_installs({})), ElementsAre("Classic: Mists of Pandaria"));
    // The path is cut out of raw bytes: what stands before the drive letter is skipped, and the
    // control byte after the path ends it.
    EXPECT_THAT(install_paths("x\x01?C:\\Games\\World of Warcraft\x02World of Warcraft\x03"),
        ElementsAre("C:\\Games\\World of Warcraft"));
}

TEST_F(Discovery, TellsInstallationsOfOneKindApart) {
    const auto second = home.path() / "Games/second";
    make_prefix(second);
    for (const auto& place : {prefix, second})
        fs::create_directories(place / "drive_c/Program Files (x86)/World of Warcraft/_retail_/WTF");
    fs::create_directories(second / "drive_c/World of Warcraft/_classic_era_/WTF");
    // Only names that occur twice get the prefix's folder in brackets. There is one Classic Era,
    // so its name stays short.
    EXPECT_THAT(names(discover_wow_installs({})),
        ElementsAre("Classic Era", "Retail: Midnight (battlenet)", "Retail: Midnight (second)"));
}

TEST_F(Discovery, TakesAPlayersFolderOfAddons) {
    const auto folder = home.path() / "Addons Test";
    // The first folder does not exist yet, and the second has no client in it. Neither is an
    // error.
    EXPECT_TRUE(discover_wow_installs({folder, home.path()}).empty());
    fs::create_directories(folder / "Interface/AddOns");
    // Both paths lead to the same add-ons, so they give one client, named after the folder that
    // was given first.
    const auto clients = discover_wow_installs({folder, folder / "Interface/AddOns"});
    ASSERT_THAT(names(clients), ElementsAre("Custom (Addons Test)"));
    EXPECT_EQ(clients[0].flavor, Flavor::unknown);
    EXPECT_EQ(clients[0].path, folder);
    // Given alone, the add-on folder itself supplies the name.
    EXPECT_THAT(names(discover_wow_installs({folder / "Interface/AddOns"})), ElementsAre("Custom (AddOns)"));
}

TEST_F(Discovery, MakesNoFolderForAFlavorThatIsGone) {
    // The game is still installed here, and only the folder of this one flavor is gone. As a
    // search can create add-on folders, it must not bring the flavor back that way.
    write_file(home.path() / "game/.build.info", "");
    const auto gone = home.path() / "game/_classic_";
    EXPECT_THAT(names(discover_wow_installs({gone})), ElementsAre());
    EXPECT_FALSE(fs::exists(gone));
}

TEST_F(Discovery, TellsThePrefixThatTheGameRunsIn) {
    const auto wine = home.path() / ".wine", lutris = home.path() / "Games/lutris";
    const auto disk = home.path() / "disk/World of Warcraft", other = home.path() / "mnt/World of Warcraft";
    const auto inside = prefix / "drive_c/World of Warcraft/_retail_";
    for (const auto& folder : {disk, other, inside}) fs::create_directories(folder);
    for (const auto& place : {wine, lutris}) {
        make_prefix(place);
        // Both prefixes get the same disk as D:, so the drive letter alone cannot decide between
        // them.
        fs::create_directory_symlink(home.path() / "disk", place / "dosdevices/d:");
    }
    // Of the drives set up here, only H: reaches `mnt`, so it decides for `other` until a
    // launcher's database names that folder.
    fs::create_directory_symlink(home.path(), wine / "dosdevices/h:");
    write_file(lutris / "drive_c/Program Files (x86)/Battle.net/Battle.net.exe", "");

    const auto root = fs::canonical(home.path());
    // Although another prefix has the whole home folder as drive H:.
    EXPECT_EQ(prefix_of(inside), root / "Games/battlenet");
    EXPECT_EQ(
        // Of three prefixes with this disk, the one with Battle.net is used.
        prefix_of(disk),
        root / "Games/lutris");
    EXPECT_EQ(prefix_of(other), root / ".wine");
    // The database outweighs a drive letter: the same game now belongs to the prefix whose
    // launcher installed it, also when asked for a folder inside it.
    write_file(prefix / productDatabase, product_database("Z:" + other.native()));
    EXPECT_EQ(prefix_of(other / "_retail_"), root / "Games/battlenet");
}

TEST_F(Discovery, KeepsThePlayersFoldersInTheSettings) {
    AppStore store(home.path());
    fs::create_directories(home.path() / "_retail_/WTF");
    const std::string path = home.path() / "_retail_";
    EXPECT_THAT(names(add_custom_wow_path(store, path)), ElementsAre("Retail: Midnight"));
    // Adding the same folder again must not give a second entry in the settings.
    add_custom_wow_path(store, path);
    EXPECT_THAT(store.read_config().customPaths, ElementsAre(path));
    EXPECT_TRUE(remove_custom_wow_path(store, path).empty());
}

TEST_F(Discovery, FindsPrefixesThatNoLauncherListsAnyMore) {
    // Lutris is told to keep its games in `lutris`, which is why the prefix `lutris/battlenet`
    // below can be found.
    write_file(home.path() / ".var/app/net.lutris.Lutris/data/lutris/system.yml",
        "system:\n  game_path: '" + (home.path() / "lutris").native() + "'\n");
    const std::string places[] = {"Games/Heroic/Prefixes/Battle.net",
        "Games/Heroic/Prefixes/default/wow",
        "Games/Heroic/Prefixes/default/proton/pfx",
        "Games/umu/umu-wow",
        "lutris/battlenet",
        "PortProton/data/prefixes/BATTLE_NET",
        ".cxoffice/Battle.net",
        ".local/share/wineprefixes/battlenet",
        "snap/steam/common/.local/share/Steam/steamapps/compatdata/17/pfx"};
    // An empty `dosdevices` folder is all that these places get, so it must be enough to recognize
    // a prefix.
    for (const auto& place : places) fs::create_directories(home.path() / place / "dosdevices");
    const auto prefixes = wine_prefixes(SilentDisks());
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
    // Without a file that names the product, the code comes from the folder, in lower case and
    // without the outer underscores.
    EXPECT_EQ(product(Flavor::classic_era, "_Classic_Era_PTR_"), "wow_classic_era_ptr");
    EXPECT_EQ(product(Flavor::classic_anniversary, "_anniversary_"), "wow_classic_anniversary");
    EXPECT_EQ(product(Flavor::forever, "_forever_"), "wowf");
    // The code is passed on with the letter case of the file, and the row `wow` of the other
    // product is not taken.
    write_file(home.path() / ".build.info", "Product!STRING:0\nwow\nWow_Forever_ptr\n");
    EXPECT_EQ(product(Flavor::forever, "_forever_"), "Wow_Forever_ptr");
    // A code with other characters than a product's is not used, and the flavor's usual one takes
    // its place.
    write_file(home.path() / ".build.info", "Product!STRING:0\nwow_forever;reboot\n");
    EXPECT_EQ(product(Flavor::forever, "_forever_"), "wowf");
    // The client's own file decides here, although the `.build.info` beside it still holds the
    // unusable row from above.
    write_file(home.path() / "_xptr_/.flavor.info", "Product Flavor!STRING:0\r\nwowxptr\r\n");
    EXPECT_EQ(product(Flavor::retail_ptr, "_xptr_"), "wowxptr");
}

TEST_F(Discovery, DoesNotWaitForANetworkMountThatIsSilent) {
    fs::create_directories(prefix / "drive_c/World of Warcraft/_retail_/WTF");
    const auto data = home.path() / "shared";
    // Three silent places: the target of the links below, a folder where prefixes are searched,
    // and a disk that other tests use for games.
    const DeadMount own(data), games(home.path() / "Games/nas"), drive(home.path() / "disk");
    if (!drive.isThere) GTEST_SKIP() << "mounting is not allowed";
    // This client would be found, but its add-ons lie on the silent mount, so it must be missing
    // from the list.
    fs::create_directories(prefix / "drive_c/World of Warcraft/_classic_era_/Interface");
    fs::create_symlink(data, prefix / "drive_c/World of Warcraft/_classic_era_/Interface/AddOns");
    fs::create_directories(home.path() / ".local/share");
    fs::create_symlink(data, home.path() / ".local/share/Steam");

    // The second time, the program already knows that the disk does not answer.
    for (const auto patience : {1500, 500}) {
        const auto begin = std::chrono::steady_clock::now();
        const auto clients = discover_wow_installs({data / "World of Warcraft"});
        EXPECT_THAT(names(clients), ElementsAre("Retail: Midnight"));
        EXPECT_EQ(prefix_of(clients.at(0).path), fs::canonical(prefix));
        EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::milliseconds(patience));
    }
}

TEST_F(Discovery, TellsWhenASilentDiskHasAnswered) {
    // In an `optional`, so that the mount can end in the middle of the test.
    std::optional<DeadMount> mount(std::in_place, home.path() / "nas");
    if (!mount->isThere) GTEST_SKIP() << "mounting is not allowed";
    const auto silent = silent_disks({});
    EXPECT_THAT(silent, ElementsAre(home.path() / "nas"));
    // Given the disks that are already known as silent, the call returns only after that has
    // changed. It therefore runs in a thread of its own, and after 100 milliseconds it must still
    // be waiting.
    auto later = std::async(std::launch::async, silent_disks, silent);
    EXPECT_EQ(later.wait_for(std::chrono::milliseconds(100)), std::future_status::timeout);
    mount.reset();  // its server is gone for good, so the question to it ends
    EXPECT_THAT(later.get(), ElementsAre());
}

// Some files are links, and some disks do not tell in their lists whether an entry is a file.
TEST_F(Discovery, FindsTheWantedFilesOfAccounts) {
    WowClient client;
    client.path = home.path() / "_retail_";
    const auto saved = home.path() / "_retail_/WTF/Account/ME/SavedVariables";
    for (const auto* name : {"Details.lua", "Questie.lua"}) write_file(saved / name, "");
    fs::create_symlink("Details.lua", saved / "Linked.lua");
    // The filter sees the name of the link and not that of its target: `Linked.txt` is left out
    // although it leads to a `.lua` file.
    fs::create_symlink("Details.lua", saved / "Linked.txt");
    const auto found =
        files_of_accounts(client, 3, [](std::string_view name) { return !name.ends_with(".txt"); });
    EXPECT_THAT(found, ElementsAre(saved / "Details.lua", saved / "Linked.lua", saved / "Questie.lua"));
    EXPECT_THAT(files_of_accounts(client, 3, [](std::string_view name) { return name == "Questie.lua"; }),
        ElementsAre(saved / "Questie.lua"));
}

// The whole settings folder can be a link, or the folder of one account.
TEST_F(Discovery, ReadsTheSettingsThatAnswer) {
    WowClient client;
    client.path = home.path() / "_retail_";
    const auto accounts = home.path() / "_retail_/WTF/Account", nas = home.path() / "nas";
    write_file(accounts / "ME/SavedVariables/Details.lua", "");
    // Lies beside the accounts but is not one, so it must not appear in the list.
    fs::create_directories(accounts / "SavedVariables");
    const DeadMount mount(nas);
    if (!mount.isThere) GTEST_SKIP() << "mounting is not allowed";
    // Making a link does not touch its target, so the test itself does not wait for the silent
    // mount here.
    fs::create_directory_symlink(nas / "OTHER", accounts / "OTHER");
    EXPECT_THAT(account_folders(client), ElementsAre(accounts / "ME"));
    EXPECT_THAT(files_of_accounts(client, 5, [](std::string_view) { return true; }),
        ElementsAre(accounts / "ME/SavedVariables/Details.lua"));

    // Removes the link to `OTHER` without following it. Then the whole settings folder leads to
    // the silent mount, and both questions must give an empty answer instead of waiting.
    fs::remove_all(home.path() / "_retail_/WTF");
    fs::create_directory_symlink(nas / "WTF", home.path() / "_retail_/WTF");
    EXPECT_THAT(account_folders(client), ElementsAre());
    EXPECT_EQ(game_setting(client, "portal"), "");
}

}  // namespace tallowick
