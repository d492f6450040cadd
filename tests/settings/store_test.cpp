/*
 * Tests how settings and the list of tracked add-ons survive damage, newer formats, missing keys,
 * simultaneous writers and sudden ends of the program. Most tests put a prepared file in place,
 * call the store and then compare both what it returns and what is left on the disk. Secrets
 * depend on a key file outside the settings, so several tests remove or block that file. The last
 * tests cover how add-ons, clients and credentials are matched.
 */
#include "store.h"

#include <gmock/gmock.h>

#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <thread>

#include "app_config.h"
#include "damaged_files.h"
#include "failure.h"
#include "files.h"
#include "track_addon.h"

namespace tallowick {

using testing::ElementsAre;

class StoreTest : public testing::Test {
protected:
    // The store already exists when this runs, because members are made before the constructor's
    // body. The variable only has to be set before the first secret is read or written.
    StoreTest() {
        setenv("XDG_DATA_HOME", folder.path().c_str(), 1);
    }  // this folder contains the key for encrypting secrets

    TemporaryFolder folder;
    AppStore store{folder.path()};
};

TrackedAddon addon(const std::string& id, std::vector<std::string> folders) {
    TrackedAddon addon;
    addon.provider = Provider::curse_forge;
    addon.externalId = id;
    addon.folders = std::move(folders);
    return addon;
}

TEST_F(StoreTest, GivesDefaultsForWhatItCannotUse) {
    // None of these has a usable channel: the last one fails because of its capital letter.
    for (const char* text : {"", "{}", "[null,[]]", R"({"customPaths":[],"defaultChannel":"Beta"})"}) {
        replace_file(store.config_path, text);
        EXPECT_EQ(store.read_config().defaultChannel, ReleaseChannel::release) << text;
    }
    replace_file(
        store.config_path, R"({"customPaths":[],"defaultChannel":"beta","marketServerUrl":null,"new":1})");
    const auto config = store.read_config();
    EXPECT_EQ(config.defaultChannel, ReleaseChannel::beta);
    EXPECT_TRUE(config.closeToTray);
    EXPECT_FALSE(config.marketServerUrl);
}

TEST_F(StoreTest, KeepsEveryDamagedFileAndTellsOfIt) {
    // The list of kept files is shared by the whole process, so this drops what earlier tests left
    // in it.
    take_kept_files();
    replace_file(store.config_path, "{ damaged");
    EXPECT_TRUE(store.read_config().customPaths.empty());
    // Unlike "/", "+=" adds to the file name itself and does not start a new part of the path.
    const auto first = fs::path(store.config_path) += ".bad", second = fs::path(store.config_path) += ".bad2";
    EXPECT_THAT(take_kept_files(), ElementsAre(first));
    replace_file(store.config_path, "{ damaged again");
    // A change to a damaged file starts from the defaults, but the damaged text must be kept
    // first, and under a new name, as ".bad" is taken.
    store.update_config([](AppConfig& config) { config.customPaths = {"/games"}; });
    EXPECT_THAT(store.read_config().customPaths, ElementsAre("/games"));
    EXPECT_THAT(take_kept_files(), ElementsAre(second));
    EXPECT_EQ(read_file(first), "{ damaged");
    EXPECT_EQ(read_file(second), "{ damaged again");
}

// A file in the form that a newer program might write.
TEST_F(StoreTest, LosesNoMoreThanWhatItDoesNotKnow) {
    const std::string addon = R"({"provider":"curse_forge","externalId":"3","name":"DBM"})";
    const std::string unknown = R"({"provider":"new_forge","externalId":"4","name":"Other"})";
    replace_file(store.config_path,
        R"({"curseforgeApiKey":"key","customPaths":["/games",7],"defaultChannel":"nightly",)"
        R"("preferredProvider":"new_forge","closeToTray":false,"customPacks":[)"
        R"({"id":"p","name":"Raid","tagline":"","flavor":"retail","addons":[)" +
            unknown + "," + addon + "]}]}");
    const auto locked = folder.path() / "tallowick" / "secret.key";
    fs::create_directories(locked);  // secrets cannot be encrypted, as on a full disk
    // Reading still works, as the key is plain text in this file. Writing must fail, because it
    // could neither protect the secret nor should it lose it.
    EXPECT_EQ(store.read_config().curseforgeApiKey, "key");
    EXPECT_THROW(store.update_config([](AppConfig&) {}), Failure);
    fs::remove_all(locked);
    // Only the unknown parts are lost: the 7 among the paths and the add-on of "new_forge" are
    // left out, and the unknown channel and provider become the defaults. Everything around them
    // stays.
    const auto config = store.read_config();
    EXPECT_EQ(config.curseforgeApiKey, "key");
    EXPECT_THAT(config.customPaths, ElementsAre("/games"));
    EXPECT_EQ(config.defaultChannel, ReleaseChannel::release);
    EXPECT_EQ(config.preferredProvider, Provider::curse_forge);
    EXPECT_FALSE(config.closeToTray);
    ASSERT_EQ(config.customPacks.size(), 1);
    EXPECT_EQ(config.customPacks[0].addons.size(), 1);
}

TEST_F(StoreTest, FailsOnAFileThatCannotBeOpened) {
    // A folder in place of a file cannot be opened as one. Unlike a damaged file it may still hold
    // good data, so a change must fail and not begin with defaults.
    fs::create_directory(store.config_path);
    fs::create_directory(store.state_path);
    EXPECT_THROW(store.update_config([](AppConfig&) {}), Failure);
    EXPECT_THROW(store.tracked_addon_index("c", Provider::curse_forge, "3"), Failure);
    for (int i = 0; i != 2; ++i) EXPECT_TRUE(store.read_config().customPaths.empty());
    EXPECT_THAT(take_closed_files(), ElementsAre(store.config_path));  // the player is told only once
}

// Only the folder's owner can change its rights, and some disks have no rights at all.
TEST_F(StoreTest, OpensAFolderOfAnotherUser) {
    if (::geteuid() != 0) GTEST_SKIP() << "needs two users";
    setenv("XDG_CONFIG_HOME", folder.path().c_str(), 1);
    fs::create_directory(folder.path() / "tallowick");
    for (const auto& place : {folder.path(), folder.path() / "tallowick"})
        fs::permissions(place, fs::perms::all);
    constexpr uid_t nobody = 65534;
    // Only the effective user changes. The real one is still root, which is why the test can
    // switch back below.
    ASSERT_EQ(::seteuid(nobody), 0);
    EXPECT_NO_THROW(AppStore(open_application_folder()).update_config([](AppConfig&) {}));
    ASSERT_EQ(::seteuid(::getuid()), 0);
    unsetenv("XDG_CONFIG_HOME");
}

TEST_F(StoreTest, HoldsSecretsProtected) {
    store.update_config([](AppConfig& config) {
        config.curseforgeApiKey = "costly";
        config.wclClientSecret = "hush";
        config.authSession = {"bearer", {1, "sub", "Player#1", 0}, 5};
    });
    const auto text = read_file(store.config_path).value();
    for (const auto secret : {"costly", "hush", "bearer"})
        EXPECT_THAT(text, testing::Not(testing::HasSubstr(secret)));
    EXPECT_EQ(store.read_config().curseforgeApiKey, "costly");
    EXPECT_EQ(store.read_config().wclClientSecret, "hush");
    EXPECT_EQ(store.read_config().authSession->token, "bearer");

    // The key is missing for a while, for example because its folder is not there.
    const auto key = folder.path() / "tallowick";
    fs::rename(key, folder.path() / "away");
    EXPECT_FALSE(store.read_config().wclClientSecret);
    EXPECT_FALSE(store.read_config().authSession);
    // While the key is missing, the secrets read as absent. This change of another setting must
    // still carry their protected texts over, or they would be gone when the key returns.
    store.update_config([](AppConfig& config) { config.customPaths = {"/games"}; });
    // The change above may have made a new folder with a new key, which would be in the way of the
    // old one.
    fs::remove_all(key);
    fs::rename(folder.path() / "away", key);
    EXPECT_EQ(store.read_config().wclClientSecret, "hush");
    EXPECT_EQ(store.read_config().authSession->token, "bearer");

    fs::remove_all(key);  // now it is missing for good, as on another machine
    // With the old key gone, a new secret must be readable again, and a session that is reset must
    // also vanish from the file, even though it could not be read.
    store.update_config([](AppConfig& config) {
        config.wclClientSecret = "new";
        config.authSession.reset();
    });
    EXPECT_EQ(store.read_config().wclClientSecret, "new");
    EXPECT_THAT(read_file(store.config_path).value(), testing::Not(testing::HasSubstr("authSession")));
}

TEST_F(StoreTest, ProtectsAtTheStartWhatAnOlderProgramKeptPlain) {
    const auto left = [&](const std::string& before) {
        replace_file(store.config_path, before);
        store.protect_plain_secrets();
        return read_file(store.config_path).value();
    };
    const std::string old =
        R"({"curseforgeApiKey":"costly","customPaths":["/games"],"selectedClientId":null,"defaultChannel":"beta"})";
    ASSERT_TRUE(try_read_json<AppConfig>(old)) << "a newer setting lacks or_default";
    const auto locked = folder.path() / "tallowick" / "secret.key";
    fs::create_directories(locked);  // no key can be stored there
    // If no key can be stored, the old file must stay as it was, with its secret still in it.
    EXPECT_THROW(left(old), Failure);
    EXPECT_EQ(read_file(store.config_path), old);
    fs::remove_all(locked);

    const auto text = left(old);
    EXPECT_THAT(text, testing::Not(testing::HasSubstr("costly")));
    EXPECT_EQ(store.read_config().curseforgeApiKey, "costly");
    EXPECT_THAT(store.read_config().customPaths, ElementsAre("/games"));

    // Nothing here needs protection: the first text already has it, the second cannot be read, and
    // the key in the third is empty. The file must not change by a single byte.
    for (const std::string fine : {text, std::string("{ damaged"), std::string(R"({"curseforgeApiKey":""})")})
        EXPECT_EQ(left(fine), fine);
    fs::remove(store.config_path);
    store.protect_plain_secrets();
    EXPECT_FALSE(fs::exists(store.config_path));
}

TEST_F(StoreTest, LosesNoChangeOfWritersAtTheSameTime) {
    std::vector<std::thread> writers;
    for (int writer = 0; writer != 8; ++writer) {
        writers.emplace_back([&, writer] {
            for (int i = 0; i != 10; ++i) {
                // Each change reads the file, adds one entry and writes it. If two writers could
                // read the same state, one entry would be lost and the sum would be below 8 * 10 =
                // 80.
                store.update_config(
                    [&](AppConfig& config) { config.clientOrder.push_back(std::to_string(writer)); });
            }
        });
    }
    for (auto& writer : writers) writer.join();
    EXPECT_EQ(store.read_config().clientOrder.size(), 80u);
}

TEST_F(StoreTest, LeavesWholeFilesWhenKilledAtAnyMoment) {
    store.update_config([](AppConfig& config) { config.customPaths = {"first"}; });
    for (int delay = 0; delay != 40; ++delay) {
        const auto child = fork();
        if (child == 0) {
            // The child must never leave this loop, or it would go on with the tests as a second
            // process. Only the signal ends it.
            for (;;) {
                // The file grows by 5000 letters each time, so that writing takes longer and is
                // more likely to be hit by the signal.
                store.update_config(
                    [](AppConfig& config) { config.customPaths.push_back(std::string(5000, 'x')); });
                track_addon(store, "client", addon("1", {"A"}));
            }
        }
        usleep(200 * delay);
        kill(child, SIGKILL);
        // The child must be gone before the files are checked, otherwise it might still be
        // writing.
        waitpid(child, nullptr, 0);
        ASSERT_FALSE(store.read_config().customPaths.empty());
        // The state file may be missing if the child was killed early. If it is there, it must be
        // complete and have its client.
        ASSERT_FALSE(fs::exists(store.state_path) && store.read_state().clients.empty());
    }
}

TEST_F(StoreTest, KnowsOneClientByAllSpellingsOfItsPath) {
    replace_file(store.state_path, R"({"clients":{"\\\\?\\C:\\WoW\\AddOns\\":[],"c:/wow/addons":[]}})");
    track_addon(store, " C:\\WoW\\AddOns/ ", addon("1", {"A"}));
    EXPECT_EQ(store.read_state().clients.size(), 1u);
    EXPECT_EQ(store.tracked_addons_for_client("\\\\?\\c:\\wow\\addons").size(), 1u);
}

TEST_F(StoreTest, TwoGamesWhosePathsDifferInLetterCaseHaveAListEach) {
    const auto addons = [&](const char* game) { return store.config_path.parent_path() / game / "AddOns"; };
    fs::create_directories(addons("WoW"));
    track_addon(store, addons("WoW").native(), addon("1", {"A"}));
    fs::create_directories(addons("wow"));
    track_addon(store, addons("wow").native(), addon("2", {"B"}));
    // As long as only "WoW" existed, add-on 1 went under the usual key, which ignores letter case.
    // Now that both folders exist, "wow" owns that list with add-ons 1 and 2, and "WoW" starts its
    // own with add-on 3.
    track_addon(store, addons("WoW").native(), addon("3", {"C"}));
    const auto count = [&](const char* game) {
        return store.tracked_addons_for_client(addons(game).native()).size();
    };
    EXPECT_EQ(count("wow"), 2u);  // it uses the list under the usual key again
    EXPECT_EQ(count("WoW"), 1u);
}

TEST_F(StoreTest, FindsAddonsByCatalogueAndIdentifier) {
    track_addon(store, "c", addon("1", {"A"}));
    track_addon(store, "c", addon("3", {"b", "c"}));
    EXPECT_TRUE(store.set_addon_pinned("c", Provider::curse_forge, "3", true));
    EXPECT_THROW(store.set_addon_pinned("c", Provider::local, "3", true), Failure);
    // The result has the folder of the other add-on, in small letters, and not those of add-on 3
    // itself.
    EXPECT_THAT(store.tracked_addon_index("c", Provider::curse_forge, "3"), ElementsAre("a"));
    const auto addons = store.tracked_addons_for_client("c");
    EXPECT_TRUE(find_addon(addons, Provider::curse_forge, "3")->pinned);
}

TEST_F(StoreTest, TakesCredentialsFromSettingsThenEnvironment) {
    unsetenv("CURSEFORGE_API_KEY");
    EXPECT_EQ(store.api_key_status().source, "built-in key");
    // The spaces check that a key is trimmed, both from the environment and from the settings,
    // which go first.
    setenv("CURSEFORGE_API_KEY", " key ", 1);
    EXPECT_EQ(store.resolve_curseforge_key()->key, "key");
    store.update_config([](AppConfig& config) { config.curseforgeApiKey = " own "; });
    EXPECT_EQ(store.resolve_curseforge_key()->key, "own");
    unsetenv("CURSEFORGE_API_KEY");
}

// One shared folder is not enough, since many add-ons bring the same library. With {"oUF_Farva",
// "oUF"} and {"oUF"}, the second's main folder is in the first, but "oUF_Farva" is not in the
// second, so they differ. Letter case does not count.
TEST(TrackedAddons, AreTheSameIfEachHasTheOthersMainFolder) {
    struct {
        std::vector<std::string> folders, others;  // the main ones come first
        bool areSame;
    } cases[] = {
        {{"A", "Old"}, {"a", "New"}, true},
        {{"A", "Shared"}, {"B", "Shared"}, false},
        {{"oUF_Farva", "oUF"}, {"oUF_Lily", "oUF"}, false},
        {{"oUF_Farva", "oUF"}, {"oUF"}, false},
        {{"Suite", "Bean"}, {"Bean"}, false},
        {{"New", "Old"}, {"Old", "New"}, true},  // the author made another folder the main one
        {{}, {}, false},
    };
    // The list may be empty, and front() must not be called then. Two add-ons without folders are
    // not the same, although both main folders are empty.
    const auto made = [](const std::vector<std::string>& folders) {
        return TrackedAddon{.folders = folders, .mainFolder = folders.empty() ? "" : folders.front()};
    };
    for (const auto& [folders, others, areSame] : cases)
        EXPECT_EQ(is_same_addon(made(folders), made(others)), areSame) << testing::PrintToString(others);
}

}  // namespace tallowick
