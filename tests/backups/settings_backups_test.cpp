/*
 * Takes backups of a game client's settings through their whole life: they are made, listed,
 * thinned out, restored, and exchanged with a server. The settings folder is the source of a
 * backup and the target of a restore, and the store keeps the archives with a metadata file beside
 * them. Most tests therefore make a backup, change the settings, restore, and look at the files
 * and at what lies beside them. Some provoke trouble with links, mounts, user rights, a file size
 * limit or a killed process; what they change for the whole process has to be put back before the
 * next test.
 */
#include "settings_backups.h"

#include <gmock/gmock.h>
#include <sys/mount.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <fstream>
#include <future>
#include <set>
#include <thread>

#include "app_config.h"
#include "archive.h"
#include "cloud_backups.h"
#include "dead_mount.h"
#include "digest.h"
#include "failure_of.h"
#include "files.h"
#include "loopback_server.h"
#include "saved_variables.h"
#include "settings_restore.h"
#include "write_file.h"

namespace tallowick {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;
using testing::StartsWith;

// A test starts with small settings: one file at the top, one in an account, and an empty folder.
// Game and store share one temporary folder, so whatever a test moves aside within it vanishes at
// the end.
class BackupsTest : public testing::Test {
protected:
    BackupsTest() {
        setenv("XDG_DATA_HOME", folder.path().c_str(), 1);
        client.flavorDir = "__forever__";
        client.path = folder.path() / "game";
        // The path of the add-ons doubles as the client's id, and this id is what the metadata
        // lists under clients.
        client.id = client.addonsPath = folder.path() / "game/Interface/AddOns";
        write_file(settings / "Config.wtf", "SET one");
        write_file(settings / "Account/ME/SavedVariables/Bagnon.lua", "x = 1");
        // A list of files alone would lose this folder, so it shows whether archives also carry
        // folders.
        fs::create_directories(settings / "Account/ME/Empty");
    }

    // A backup that another program or machine may have made.
    void add_backup(const std::string& name, const std::vector<std::string>& entries) {
        std::vector<ArchiveItem> items;
        // The entries share the bytes of one file, since the tests that use such archives care
        // about the names.
        for (const auto& entry : entries) items.push_back({entry, settings / "Config.wtf"});
        write_archive(backups_dir(store) / name, items);
    }
    // An older backup of the client, from a version that did not mark automatic ones.
    void add_own_backup(const std::string& name) {
        add_backup(name, {});
        // The entry in the metadata ties the archive to this client; the file name alone gives
        // just the folder's name, the time and the label.
        backups_meta(backups_dir(store)).change([&](BackupsMeta& all) { all[name].clients = {client.id}; });
    }

    // For a user with all rights, no file is read-only.
    void continue_as_nobody() {
        constexpr uid_t nobody = 65534;
        ASSERT_EQ(::chown(folder.path().c_str(), nobody, nobody), 0);
        for (const auto& entry : fs::recursive_directory_iterator(folder.path()))
            ASSERT_EQ(::chown(entry.path().c_str(), nobody, nobody), 0);
        // Only the effective user changes, so seteuid(getuid()) can take the old rights back. The
        // files have to change hands before this, as nobody lacks the right to do it.
        ASSERT_EQ(::seteuid(nobody), 0);
    }

    // Restores put their work folders beside the settings, so a list with WTF alone shows that
    // nothing was left behind.
    std::vector<std::string> beside_settings() {
        std::vector<std::string> names;
        for (const auto& entry : fs::directory_iterator(client.path))
            names.push_back(entry.path().filename());
        return names;
    }

    // Declared before store and settings, because both are built from its path, and destroyed
    // after them.
    TemporaryFolder folder;
    AppStore store{folder.path()};
    WowClient client;
    fs::path settings = folder.path() / "game/WTF";
};

// A restore replaces the folder and does not merge into it: the changed file gets its old text,
// the empty folder returns, and a file that is younger than the backup goes.
TEST_F(BackupsTest, BringsTheSettingsBackAsTheyWere) {
    const auto backup = create_wtf_backup_zip(store, client, " my label ");
    EXPECT_EQ(backup.label, "my label");
    // The label keeps its space in the metadata, while the file name gets an underscore for it.
    EXPECT_THAT(backup.id, testing::EndsWith("__my_label.zip"));
    EXPECT_EQ(backup.sha256, sha256_hex_of_file(backup.path));
    write_file(settings / "Config.wtf", "SET two");
    write_file(settings / "later.txt", "");
    restore_local_wtf_backup(store, client, backup.id);
    EXPECT_EQ(read_file(settings / "Config.wtf"), "SET one");
    EXPECT_TRUE(fs::is_directory(settings / "Account/ME/Empty"));
    EXPECT_FALSE(fs::exists(settings / "later.txt"));
    EXPECT_THAT(beside_settings(), ElementsAre("WTF"));
}

TEST_F(BackupsTest, KeepsWhatARestoreReplaces) {
    const auto old = create_wtf_backup_zip(store, client, "old");
    write_file(settings / "Config.wtf", "SET months later");
    // The first turn saves the present settings before it replaces them. In the second turn they
    // equal the backup already, so nothing is added and the list stays at two.
    for (int turn = 0; turn != 2; ++turn) restore_local_wtf_backup(store, client, old.id);
    const auto list = list_local_wtf_backups(store, client);
    ASSERT_EQ(list.size(), 2u);
    // The comparison serves as index: if the first entry is the old backup, it gives 1, otherwise
    // 0, and so picks the copy that the restore made.
    restore_local_wtf_backup(store, client, list[list[0].id == old.id].id);
    EXPECT_EQ(read_file(settings / "Config.wtf"), "SET months later");

    // The game is played between two restores.
    write_file(settings / "Config.wtf", "SET an hour later");
    restore_local_wtf_backup(store, client, old.id);
    const auto newest = list_local_wtf_backups(store, client).front();
    restore_local_wtf_backup(store, client, newest.id);
    EXPECT_EQ(read_file(settings / "Config.wtf"), "SET an hour later");
    // The three are the old backup and the copies from months and from an hour later. The other
    // restores replaced settings that a backup already held.
    EXPECT_EQ(list_local_wtf_backups(store, client).size(), 3u);
}

// The backup may be the oldest one, and the player may want to restore it again.
TEST_F(BackupsTest, KeepsWhatThePlayerHasRestored) {
    // The number in the name is the time of the backup, so these ten are from the times 1 to 10
    // and the one restored below is the oldest.
    for (int day = 1; day != 11; ++day)
        add_own_backup("__forever____" + std::to_string(day) + "__auto-update.zip");
    restore_local_wtf_backup(store, client, "__forever____1__auto-update.zip");
    // The list runs from new to old. The copy made by the restore would be the eleventh and push
    // out time 1, if having been restored did not protect it.
    EXPECT_EQ(list_local_wtf_backups(store, client).back().createdAt, 1);
}

// The time of an auction scan is that of its file.
TEST_F(BackupsTest, KeepsTheTimesOfFiles) {
    const auto file = settings / "Config.wtf";
    const auto old = fs::last_write_time(file) - std::chrono::hours(30 * 24);
    fs::last_write_time(file, old);
    const auto backup = create_wtf_backup_zip(store, client, std::nullopt);
    write_file(file, "SET two");
    restore_local_wtf_backup(store, client, backup.id);
    // Less than a second of delay is allowed for, as a time may lose its fraction in the archive.
    EXPECT_LT(fs::last_write_time(file) - old, std::chrono::seconds(1));

    // Backups of older programs have no times for their files.
    const auto older =
        fs::path(backup.path).parent_path() / backup_name(client, 1'700'000'000, "older").text();
    // These items carry no times, so the restore has to fall back on the time in the backup's
    // name.
    write_archive(older, items_below(settings));
    restore_local_wtf_backup(store, client, older.filename());
    // stat counts in Unix seconds like the name of the backup, whereas the clock of
    // std::filesystem may start at another point.
    struct stat status{};
    ASSERT_EQ(::stat(file.c_str(), &status), 0);
    EXPECT_EQ(status.st_mtime, 1'700'000'000);
}

TEST_F(BackupsTest, FollowsLinkedFolders) {
    fs::rename(settings / "Account", folder.path() / "elsewhere");
    fs::create_directory_symlink(folder.path() / "elsewhere", settings / "Account");
    const auto backup = create_wtf_backup_zip(store, client, std::nullopt);
    EXPECT_EQ(backup.label, "snapshot");
    // The six are Config.wtf, Account, ME, Empty, SavedVariables and Bagnon.lua. If the link were
    // stored as a link or passed over, the last four would be lacking.
    EXPECT_EQ(Archive::open(backup.path).entries().size(), 6u);
}

// The game cannot open such a file either.
TEST_F(BackupsTest, LeavesOutWhatARestoreWouldRefuse) {
    // A colon makes a name that a restore refuses, and it refuses the whole archive for it. The
    // backup has to leave the file out, or it could not be restored at all.
    write_file(settings / "C:old", "");
    const auto backup = create_wtf_backup_zip(store, client, std::nullopt);
    restore_local_wtf_backup(store, client, backup.id);
    EXPECT_EQ(read_file(settings / "Config.wtf"), "SET one");
}

TEST_F(BackupsTest, RestoresIntoSettingsThatInstallationsShare) {
    const auto backup = create_wtf_backup_zip(store, client, std::nullopt);
    const auto shared = folder.path() / "shared/settings";
    fs::create_directory(shared.parent_path());
    fs::rename(settings, shared);
    fs::create_directory_symlink(shared, settings);
    write_file(shared / "Config.wtf", "SET two");
    restore_local_wtf_backup(store, client, backup.id);
    // Replacing the link by a folder would part this installation from the others, so the content
    // is exchanged where the link leads.
    EXPECT_TRUE(fs::is_symlink(settings));
    EXPECT_EQ(read_file(shared / "Config.wtf"), "SET one");

    // The older settings wait beside the real folder and not beside the link, so the repair has to
    // follow the link to find them.
    fs::rename(
        shared, shared.parent_path() / ".tallowick-wtf-prev-5");  // the state after an interrupted restore
    finish_interrupted_restore(client);
    EXPECT_EQ(read_file(shared / "Config.wtf"), "SET one");
}

// Two computers use the same synced folder.
TEST_F(BackupsTest, RestoresLinkedAccountsWhereTheyLie) {
    const auto synced = folder.path() / "synced", accounts = settings / "Account";
    write_file(accounts / "ME/Realm/Hero/layout.txt", "one");
    write_file(accounts / "TWO/SavedVariables/Bagnon.lua", "x = 2");
    // In this archive, Account and TWO are plain folders. The restore has to spread its files over
    // the links that exist by then.
    const auto backup = create_wtf_backup_zip(store, client, std::nullopt);  // nothing is a link yet
    fs::rename(accounts / "TWO", folder.path() / "two");
    fs::rename(accounts, synced);
    fs::create_directory_symlink(synced, accounts);
    // A link inside a linked folder.
    fs::create_directory_symlink("../two", synced / "TWO");
    // A link to something that is restored anyway.
    fs::create_directory_symlink(synced / "ME/Realm", synced / "ME/SameRealm");
    fs::create_directory_symlink("/no such disk", settings / "Screens");
    write_file(synced / ".stfolder/mark", "");  // without this file, the folder is no longer synced
    write_file(settings / ".stignore", "");
    write_file(synced / "ME/SavedVariables/Bagnon.lua", "x = 5");
    write_file(synced / "ME/SavedVariables/New.lua", "");
    write_file(synced / "NEW/SavedVariables/New.lua", "");
    write_file(folder.path() / "two/SavedVariables/Bagnon.lua", "x = 5");
    // Holds the later state, with x = 5 and the account NEW, so that the second restore can be
    // told from the first.
    const auto whole = create_wtf_backup_zip(store, client, std::nullopt);

    restore_local_wtf_backup(store, client, backup.id);
    // Links survive whether they lead to a folder, to a part of the same settings, or nowhere.
    for (const auto& link : {accounts, synced / "TWO", synced / "ME/SameRealm", settings / "Screens"})
        EXPECT_TRUE(fs::is_symlink(link)) << link;
    EXPECT_EQ(read_file(synced / "ME/SavedVariables/Bagnon.lua"), "x = 1");
    EXPECT_EQ(read_file(synced / "ME/Realm/Hero/layout.txt"), "one");
    EXPECT_EQ(read_file(folder.path() / "two/SavedVariables/Bagnon.lua"), "x = 2");
    // What is younger than the backup goes from linked folders too, be it a file or a whole
    // account.
    EXPECT_FALSE(fs::exists(synced / "ME/SavedVariables/New.lua") || fs::exists(synced / "NEW"));
    EXPECT_TRUE(fs::exists(synced / ".stfolder/mark") && fs::exists(settings / ".stignore"));

    restore_local_wtf_backup(store, client, whole.id);
    EXPECT_EQ(read_file(folder.path() / "two/SavedVariables/Bagnon.lua"), "x = 5");
    EXPECT_TRUE(fs::exists(synced / "NEW/SavedVariables/New.lua"));
    // A restore works beside the real folders, so the game, the synced folder and the second
    // account's place are each searched for remains.
    for (const auto& place : {fs::path(client.path), synced, folder.path() / "two"}) {
        for (const auto& entry : fs::directory_iterator(place))
            EXPECT_FALSE(entry.path().filename().native().starts_with(".tallowick")) << entry;
    }
}

// For example the root of a network share. Nobody can write files beside it.
TEST_F(BackupsTest, RestoresSettingsThatAreADiskOfTheirOwn) {
    write_file(settings / "Account/ME/new.txt", "");
    const auto backup = create_wtf_backup_zip(store, client, std::nullopt);
    const auto share = folder.path() / "share", other = folder.path() / "other";
    fs::create_directory(share);
    fs::rename(settings, other);
    // Binding a folder to another place makes a mount point of it. Such a folder cannot be
    // renamed, so the restore must exchange what is in it and not the folder itself.
    if (::mount(other.c_str(), share.c_str(), nullptr, MS_BIND, nullptr) != 0)
        GTEST_SKIP() << "needs the right to mount";
    // The first round reaches the disk through a link, the second has it mounted directly at the
    // settings' place.
    for (const bool isLinked : {true, false}) {
        if (isLinked) {
            fs::create_directory_symlink(share, settings);
        } else {
            fs::remove(settings);
            fs::create_directory(settings);
            ASSERT_EQ(::mount(other.c_str(), settings.c_str(), nullptr, MS_BIND, nullptr), 0);
        }
        write_file(other / "Config.wtf", "SET two");
        write_file(other / "later.txt", "");
        write_file(other / ".stfolder/mark", "");
        EXPECT_EQ(failure_of([&] { restore_local_wtf_backup(store, client, backup.id); }), "no failure");
        EXPECT_EQ(read_file(other / "Config.wtf"), "SET one");
        // The settings and the folder Account are both links.
        EXPECT_EQ(std::distance(fs::directory_iterator(other), {}), 3);
    }
    ::umount2(share.c_str(), MNT_DETACH);
    ::umount2(settings.c_str(), MNT_DETACH);
}

// The other half of the settings would be from another time.
TEST_F(BackupsTest, ARestoreThatFailsInALinkedFolderChangesNothing) {
    const auto backup = create_wtf_backup_zip(store, client, std::nullopt);
    const auto synced = folder.path() / "synced";
    fs::rename(settings / "Account", synced);
    fs::create_directory_symlink(synced, settings / "Account");
    write_file(settings / "Config.wtf", "SET two");
    write_file(synced / "ME/SavedVariables/Bagnon.lua", "x = 5");
    // The one file lies in the settings themselves and the other behind the link, so a restore
    // that had finished just one half would show here.
    const auto expect_no_change = [&] {
        EXPECT_EQ(read_file(settings / "Config.wtf"), "SET two");
        EXPECT_EQ(read_file(synced / "ME/SavedVariables/Bagnon.lua"), "x = 5");
    };
    if (::geteuid() == 0) continue_as_nobody();
    // Without the right to write here, no folder can be put beside the settings. The linked folder
    // could still be written, and it must stay as it is nevertheless.
    fs::permissions(client.path, fs::perms::owner_read | fs::perms::owner_exec);
    EXPECT_NE(failure_of([&] { restore_local_wtf_backup(store, client, backup.id); }), "no failure");
    fs::permissions(client.path, fs::perms::owner_all);
    // Takes back the rights that continue_as_nobody gave up; for an ordinary user it changes
    // nothing.
    ASSERT_EQ(::seteuid(::getuid()), 0);
    expect_no_change();

    // Now the link has no target, which the restore has to notice before it touches Config.wtf.
    fs::rename(synced, folder.path() / "unplugged");
    EXPECT_THAT(
        failure_of([&] { restore_local_wtf_backup(store, client, backup.id); }), HasSubstr("leads to"));
    fs::rename(folder.path() / "unplugged", synced);
    expect_no_change();
    // ME is the sole entry, so neither failure left a work folder in the synced place.
    EXPECT_EQ(std::distance(fs::directory_iterator(synced), {}), 1);
}

TEST_F(BackupsTest, RefusesToCopyOrRestoreSettingsWhoseDiskIsAway) {
    const auto backup = create_wtf_backup_zip(store, client, "before");
    const auto elsewhere = folder.path() / "elsewhere";
    // The same is tried with the account, the folder of accounts and the settings as a whole. Each
    // round puts its folder back at the end, so the next one starts without links.
    for (const auto& link : {settings / "Account/ME", settings / "Account", settings}) {
        fs::rename(link, elsewhere);
        fs::create_directory_symlink(elsewhere, link);
        // With the disk present the link is followed as usual, which shows that the failures below
        // come from its absence.
        EXPECT_EQ(failure_of([&] { create_wtf_backup_zip(store, client, "x"); }), "no failure");
        fs::rename(elsewhere, folder.path() / "unplugged");
        const auto expected = StartsWith(link.native() + " leads to " + elsewhere.native());
        EXPECT_THAT(failure_of([&] { create_wtf_backup_zip(store, client, "x"); }), expected);
        EXPECT_THAT(failure_of([&] { restore_local_wtf_backup(store, client, backup.id); }), expected);
        // An empty folder at that place must be refused like a missing one; a backup of it would
        // lack the player's files without telling so.
        fs::create_directory(elsewhere);  // the place where the disk will appear
        EXPECT_THAT(failure_of([&] { create_wtf_backup_zip(store, client, "x"); }), expected);
        fs::remove(elsewhere);
        // Removes the link alone; the folder it stood for waits under unplugged.
        fs::remove(link);
        fs::rename(folder.path() / "unplugged", link);
    }
    // Not each dead link stops a backup: this one lies further down in the account, and the copy
    // is made without it.
    fs::create_directory_symlink("/no such disk", settings / "Account/ME/Notes");
    EXPECT_EQ(failure_of([&] { create_wtf_backup_zip(store, client, "x"); }), "no failure");
}

TEST_F(BackupsTest, PassesOverALinkToADiskThatIsSilent) {
    const DeadMount disk(folder.path() / "nas");
    if (!disk.isThere) GTEST_SKIP() << "needs the right to mount";
    fs::create_directory_symlink(folder.path() / "nas/notes", settings / "Account/ME/Notes");
    const auto backup = create_wtf_backup_zip(store, client, "x");
    // The link itself has to outlive the restore, although what it leads to cannot be read.
    restore_local_wtf_backup(store, client, backup.id);
    EXPECT_TRUE(fs::is_symlink(settings / "Account/ME/Notes"));
}

// Players also share their accounts' settings by a mount. Replacing it would delete the settings of all
// installations.
TEST_F(BackupsTest, NeverReachesIntoWhatIsMountedInTheSettings) {
    const auto backup = create_wtf_backup_zip(store, client, std::nullopt);
    const auto account = settings / "Account/ME";
    // Through this mount the account shows the whole temporary folder, with the backups and the
    // game in it. Deleting the account's content would therefore delete all of them.
    if (::mount(folder.path().c_str(), account.c_str(), nullptr, MS_BIND, nullptr) != 0)
        GTEST_SKIP() << "needs the right to mount";
    const auto failure = failure_of([&] { restore_local_wtf_backup(store, client, backup.id); });
    // Called while the mount is still there: it has to stop before it and, as the checks show,
    // leaves Config.wtf alone too.
    remove_whole(settings);
    ASSERT_EQ(::umount2(account.c_str(), MNT_DETACH), 0);
    EXPECT_THAT(failure, StartsWith("Another folder is mounted inside"));
    EXPECT_TRUE(fs::exists(backup.path));
    EXPECT_TRUE(fs::exists(settings / "Config.wtf"));
}

TEST_F(BackupsTest, FailsOnWhatItCannotRead) {
    if (::geteuid() == 0) continue_as_nobody();
    const std::pair<const char*, fs::perms> cases[] = {
        {"Config.wtf", fs::perms::none},
        {"Account/ME", fs::perms::none},
        // The names in this folder can be listed, but nothing can be read.
        {"Account/ME", fs::perms::owner_read},
    };
    // A backup that skipped such a place would look whole and lack files, so the failure has to
    // name the file or folder.
    for (const auto& [name, rights] : cases) {
        fs::permissions(settings / name, rights);
        EXPECT_THAT(failure_of([&] { create_wtf_backup_zip(store, client, "x"); }),
            StartsWith("Failed reading " + (settings / name).native()));
        // The rights come back before the next case, which would otherwise fail on the place of
        // this one.
        fs::permissions(settings / name, fs::perms::owner_all);
    }
    ASSERT_EQ(::seteuid(::getuid()), 0);
}

TEST_F(BackupsTest, LeavesNothingOfSettingsThatWereLocked) {
    const auto backup = create_wtf_backup_zip(store, client, std::nullopt);
    if (::geteuid() == 0) continue_as_nobody();
    // Nothing can be deleted from a folder that lacks the right to write. The replaced settings
    // contain two such folders and still have to go completely.
    for (const auto* name : {"Account/ME/SavedVariables", "Account/ME"})
        fs::permissions(settings / name, fs::perms::owner_read | fs::perms::owner_exec);
    restore_local_wtf_backup(store, client, backup.id);
    ASSERT_EQ(::seteuid(::getuid()), 0);
    EXPECT_THAT(beside_settings(), ElementsAre("WTF"));
}

TEST_F(BackupsTest, AFullDiskCostsNeitherSettingsNorBackups) {
    const auto small = create_wtf_backup_zip(store, client, "small");
    // Random bytes hardly shrink, so an archive with these 3 MiB stays above the limit of 1 MiB
    // that is set below, while the backup named small fits.
    write_file(settings / "large", random_bytes(3 << 20));
    const auto backup = create_wtf_backup_zip(store, client, "whole");
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    // Just the soft limit sinks. The hard one keeps its value, so that the process may raise the
    // soft one again at the end.
    const rlimit full{1 << 20, limit.rlim_max};
    signal(SIGXFSZ, SIG_IGN);  // writing more than this fails, as on a full disk
    setrlimit(RLIMIT_FSIZE, &full);
    EXPECT_THAT(failure_of([&] { create_wtf_backup_zip(store, client, "half"); }),
        StartsWith("Failed creating WTF backup: "));
    // Gives the message and the kind of a failure; an empty message means that the restore went
    // through.
    const auto restore = [&](const LocalWtfBackup& wanted, bool withoutCopy) {
        try {
            restore_local_wtf_backup(store, client, wanted.id, withoutCopy);
        } catch (const Failure& failure) {
            return std::pair(std::string(failure.what()), failure.kind);
        }
        return std::pair(std::string(), Failure::Kind::other);
    };
    // This backup would fit, but the copy of the present settings does not. The kind no_copy tells
    // this case apart, so that the player can be asked whether to go on without a copy.
    EXPECT_THAT(restore(small, false), Pair(StartsWith("Failed creating "), Failure::Kind::no_copy));
    // Without the copy the restore gets further and fails on writing the large file. The present
    // settings must not have been given up by then, which the size below confirms.
    EXPECT_THAT(restore(backup, true), Pair(StartsWith("Failed writing "), Failure::Kind::other));
    EXPECT_EQ(fs::file_size(settings / "large"), 3u << 20);
    // The player wants to restore it all the same.
    EXPECT_THAT(restore(small, true), Pair("", Failure::Kind::other));
    EXPECT_FALSE(fs::exists(settings / "large"));
    setrlimit(RLIMIT_FSIZE, &limit);
    EXPECT_THAT(beside_settings(), ElementsAre("WTF"));
    // Two archives and the metadata are left, so the backup named half and the copy that failed
    // have left no piece of themselves.
    EXPECT_EQ(std::distance(fs::directory_iterator(backups_dir(store)), {}), 3);  // including the metadata
}

TEST_F(BackupsTest, KeepsTenAndAlwaysTheNewOne) {
    // The times run from 99999999100 to 99999999110, far in the future, as if the clock had once
    // been wrong. A backup made now is older than all of them by its number.
    for (int i = 0; i != 11; ++i)
        add_own_backup("__forever____99999999" + std::to_string(100 + i) + "__a__b.zip");
    add_own_backup("__forever____x.zip");
    add_backup("_retail___5__old.zip", {});
    const auto made = create_wtf_backup_zip(store, client, "new");
    const auto list = list_local_wtf_backups(store, client);
    ASSERT_EQ(list.size(), 10u);
    // The highest time leads the list, and the label keeps its double underscore, since it reaches
    // from the time to the end of the name.
    EXPECT_EQ(list.front().createdAt, 99999999110u);
    EXPECT_EQ(list.front().label, "a__b");
    // Sorted by time the new one comes last and would be the first to go. It stays because it has
    // just been made.
    EXPECT_EQ(list.back().id, made.id);
    const auto next = create_wtf_backup_zip(store, client, "next");  // the clock is still wrong
    EXPECT_TRUE(fs::exists(made.path) && fs::exists(next.path));
    // The backup of another client's folder neither counts towards the ten nor is deleted for
    // them.
    EXPECT_TRUE(fs::exists(backups_dir(store) / "_retail___5__old.zip"));
}

TEST_F(BackupsTest, KeepsThePlayersOwnBeforeThoseOfUpdates) {
    add_own_backup("__forever____5__My_raid_UI.zip");
    // Ten automatic ones at the times 10 to 19, with the two labels in turn. They carry no mark,
    // so the label has to tell what they are.
    for (int time = 10; time != 20; ++time)
        add_own_backup(
            "__forever____" + std::to_string(time) + (time % 2 ? "__pre-update.zip" : "__auto-update.zip"));
    create_wtf_backup_zip(store, client, "pre-update", true);
    const auto list = list_local_wtf_backups(store, client);
    // These are ten automatic ones and the player's own, which has the lowest time of all and
    // stays nonetheless.
    ASSERT_EQ(list.size(), 11u);
    EXPECT_EQ(list.back().label, "My_raid_UI");
    // Place 0 is the new one and places 1 to 9 are the times 19 down to 11, so time 10 was the one
    // to go.
    EXPECT_EQ(list[9].createdAt, 11u);
}

TEST_F(BackupsTest, KeepsItsDateWhenTheClientsFolderIsRenamed) {
    // The folder's name becomes part of the file name. Its digits, dots and brackets must not be
    // taken for the time, not even when the client no longer has this name.
    client.flavorDir = "WoW 3.3.5 (2) [x]";
    const auto made = create_wtf_backup_zip(store, client, "before (1) raid");
    client.flavorDir = "Northrend";
    const auto list = list_local_wtf_backups(store, client);
    ASSERT_EQ(list.size(), 1u);
    EXPECT_EQ(list[0].createdAt, made.createdAt);
    EXPECT_EQ(list[0].label, made.label);
}

// A player may have installed the game with two launchers.
TEST_F(BackupsTest, CostsNoOtherInstallationItsBackups) {
    auto other = client;
    other.path = folder.path() / "other";
    // Both installations have the same name for their folder, so only the id keeps their backups
    // apart.
    other.id = other.addonsPath = folder.path() / "other/Interface/AddOns";
    write_file(folder.path() / "other/WTF/Config.wtf", "SET other");
    // Without metadata nobody knows whose backup this is, so it is listed for the client but must
    // not be cleared away for it.
    add_backup("__forever____5__of_an_older_program.zip", {});
    const auto healer = create_wtf_backup_zip(store, client, "my healer UI");
    create_wtf_backup_zip(store, other, "my healer UI");  // made in the same second
    // The names in an archive are not compressed and can be searched for. The other installation
    // has no accounts, so finding one shows that its backup did not overwrite this one.
    EXPECT_TRUE(contains(read_file(healer.path).value(), "Account/ME"));
    for (int i = 0; i != 11; ++i) create_wtf_backup_zip(store, other, "raid");
    // Counts the backups by the clients they belong to. The other installation made twelve and
    // keeps ten; the one without an owner and the healer's stay.
    std::map<std::vector<std::string>, int> counts;
    for (const auto& backup : list_local_wtf_backups(store, client)) ++counts[backup.clients];
    EXPECT_THAT(counts,
        ElementsAre(testing::Pair(ElementsAre(), 1),
            testing::Pair(ElementsAre(client.id), 1),
            testing::Pair(ElementsAre(other.id), 10)));

    // A copied game also has the backups of the original. Neither of them may take them away from the other.
    auto copy = client;
    copy.id = copy.addonsPath = folder.path() / "copy/Interface/AddOns";
    // Now one backup belongs to two clients, as after copying the game.
    backups_meta(backups_dir(store)).change([&](BackupsMeta& all) {
        all[healer.id].clients = {client.id, copy.id};
    });
    // Together with the shared one, the copy has twelve and is over its ten. The shared one is the
    // oldest, but the original still needs it.
    for (int i = 0; i != 11; ++i) create_wtf_backup_zip(store, copy, "raid");
    EXPECT_TRUE(fs::exists(healer.path));
}

TEST_F(BackupsTest, OnlyWhatTheProgramMadeByItselfIsAutomatic) {
    const auto labels = [&] {
        std::vector<std::string> labels;
        for (const auto& backup : list_local_wtf_backups(store, client)) labels.push_back(backup.label);
        std::ranges::sort(labels);
        return labels;
    };
    // The first two sound like reasons of the program, but the player typed them. With the flag
    // for automatic ones not set, they count as the player's own and fill the ten.
    std::vector<std::string> own = {"pre-patch", "pre-update", "Größe", "패치 전 백업"};
    while (own.size() != 10) own.push_back("raid " + std::to_string(own.size()));
    for (const auto& label : own) create_wtf_backup_zip(store, client, label);
    for (const auto* reason : {"pre-clone", "auto-update"})
        create_wtf_backup_zip(store, client, reason, true);
    // Both automatic ones hold the same settings, so the later one has taken the place of
    // pre-clone.
    own.push_back("auto-update");
    std::ranges::sort(own);
    EXPECT_EQ(labels(), own);
    // A restore has promised to keep the present settings, and the next snapshot does not break that.
    write_file(settings / "Config.wtf", "SET months later");
    restore_local_wtf_backup(store, client, list_local_wtf_backups(store, client).back().id);
    create_wtf_backup_zip(store, client, "one more");
    // Ten of the player's own, one of which made room for the new one, and beside them auto-update
    // and pre-restore.
    EXPECT_EQ(labels().size(), 12u);
    EXPECT_THAT(labels(), testing::IsSupersetOf({"auto-update", "one more", "pre-restore"}));
    // An automatic one that was restored takes the place of none of the ten.
    const auto list = list_local_wtf_backups(store, client);
    restore_local_wtf_backup(
        store, client, std::ranges::find(list, "auto-update", &LocalWtfBackup::label)->id);
    // An eleventh own backup would be needed to push one out, and again it is one of the player's
    // older ones that goes.
    create_wtf_backup_zip(store, client, "the last one");
    EXPECT_EQ(labels().size(), 12u);
    EXPECT_THAT(labels(), testing::IsSupersetOf({"auto-update", "one more", "the last one"}));
}

// If a player does not play for weeks, the add-ons are still updated.
TEST_F(BackupsTest, UpdatesCostNoOlderSettingsWhileNobodyPlays) {
    // The sole copy of the settings before they changed; its label is the same as that of the many
    // below.
    const auto before = create_wtf_backup_zip(store, client, "auto-update", true);
    write_file(settings / "Config.wtf", "SET default");
    const auto own = create_wtf_backup_zip(store, client, "my label");
    // Eleven would be enough to push the first one out, if equal settings took a place each time.
    for (int day = 0; day != 11; ++day) create_wtf_backup_zip(store, client, "auto-update", true);
    const auto last = create_wtf_backup_zip(store, client, "pre-update", true);
    std::vector<std::string> kept;
    for (const auto& backup : list_local_wtf_backups(store, client)) kept.push_back(backup.id);
    // Of the twelve automatic copies with equal settings, the last one stands for all. The
    // player's own copy has the same content and stays because it is the player's.
    EXPECT_THAT(kept, testing::UnorderedElementsAre(before.id, own.id, last.id));
}

// At logout, the game replaces all of its settings files.
TEST_F(BackupsTest, ReadsOnceMoreWhatTheGameReplacesMeanwhile) {
    // Saved must change in one step, so each version is prepared under the name next and then
    // renamed over it.
    const auto saved = settings / "Account/ME/SavedVariables/Large.lua", next = folder.path() / "next";
    const std::string contents[] = {std::string(20 << 20, 'x'), std::string(20 << 20, 'y')};
    for (const auto& content : contents) write_file(folder.path() / content.substr(0, 1), content);
    std::atomic<bool> isWriting = false;
    // The thread uses the flag above by reference. It is declared after it, so it has been joined
    // before the flag goes away.
    std::jthread game([&] {
        const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(300);
        while (std::chrono::steady_clock::now() < end) {
            for (const auto* name : {"x", "y"}) {
                // A hard link spares copying 20 MiB each time. As x and y take turns, the two
                // names never belong to the same file, in which case rename would do nothing.
                fs::create_hard_link(folder.path() / name, next);
                fs::rename(next, saved);
            }
            // Set after a full turn, so the backup starts when the file exists and is already
            // being replaced.
            isWriting = true;
        }
    });
    while (!isWriting) std::this_thread::yield();
    const auto archive = Archive::open(create_wtf_backup_zip(store, client, "logout").path);
    const auto entry = std::ranges::find(archive.entries(), 20u << 20, &ArchiveEntry::size);
    ASSERT_NE(entry, archive.entries().end());
    // Each turn ends with y, so this is what stays when the game is done. An x, or a mixture,
    // would mean that the backup did not look again.
    EXPECT_EQ(archive.read(*entry), contents[1]);
}

TEST_F(BackupsTest, TakesNoHalfOfAFileThatIsStillWritten) {
    const auto saved = settings / "Account/ME/SavedVariables/Bagnon.lua";
    const auto kept_while_written = [&] {
        std::atomic<int> written = 0;
        std::jthread game([&] {
            // Opening empties the file, and from then on it grows by a line at a time until the
            // closing word is added.
            std::ofstream file(saved);
            for (const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(200);
                std::chrono::steady_clock::now() < end;
                ++written)
                file << "x = 1\n" << std::flush;
            file << "end";
        });
        while (written == 0) std::this_thread::yield();
        // Starts while the file is still growing; the thread is joined after the return value has
        // been read.
        const auto archive = Archive::open(create_wtf_backup_zip(store, client, "logout").path);
        const auto entry = std::ranges::find_if(
            archive.entries(), [](const auto& entry) { return entry.name.ends_with("Bagnon.lua"); });
        return archive.read(*entry);
    };
    // On a busy machine, the thread that plays the game may not run during the whole backup.
    bool isWhole = false;
    // The closing word shows that the copy was read after the last write. One good turn out of
    // five is enough.
    for (int tries = 0; !isWhole && tries != 5; ++tries) isWhole = kept_while_written().ends_with("end");
    EXPECT_TRUE(isWhole);
}

TEST_F(BackupsTest, LeavesLockedWhatThePlayerHasLocked) {
    const auto backup = create_wtf_backup_zip(store, client, std::nullopt);
    // Locked after the backup was made, so the archive knows nothing of it and the right has to be
    // taken from the present file.
    fs::permissions(settings / "Config.wtf", fs::perms::owner_read);
    restore_local_wtf_backup(store, client, backup.id);
    EXPECT_EQ(fs::status(settings / "Config.wtf").permissions(), fs::perms::owner_read);
}

// Two brothers share a game through their group.
TEST_F(BackupsTest, LocksNobodyOutOfSharedSettings) {
    const auto backup = create_wtf_backup_zip(store, client, std::nullopt);
    // 02770 gives owner and group all rights and lets new files inherit the folder's group. If a
    // restore made its folders with default rights, the other member of the group would be shut
    // out.
    const auto shared = fs::perms(02770), file = fs::perms(0660);
    for (const auto* name : {"", "Account", "Account/ME"}) fs::permissions(settings / name, shared);
    fs::permissions(settings / "Config.wtf", file);
    restore_local_wtf_backup(store, client, backup.id);
    for (const auto* name : {"", "Account", "Account/ME"})
        EXPECT_EQ(fs::status(settings / name).permissions(), shared) << name;
    EXPECT_EQ(fs::status(settings / "Config.wtf").permissions(), file);
}

// The checksums only depend on the files' contents.
TEST_F(BackupsTest, RefusesAFileWhoseNameIsDamaged) {
    const auto backup = create_wtf_backup_zip(store, client, std::nullopt);
    auto bytes = read_file(backup.path).value();
    // A ZIP archive has each name twice, in front of the file's data and in the directory at its
    // end. The search from the front and the one from the back hit these two places.
    for (const auto place : {bytes.find("Config.wtf"), bytes.rfind("Config.wtf")}) {
        auto damaged = bytes;
        damaged[place] = 'D';
        write_file(backup.path, damaged);
        EXPECT_THAT(failure_of([&] { restore_local_wtf_backup(store, client, backup.id); }),
            testing::EndsWith("The archive is damaged"));
    }
    EXPECT_EQ(read_file(settings / "Config.wtf"), "SET one");
}

TEST_F(BackupsTest, RefusesNamesThatAreNoBackups) {
    // An id has to be a plain name of a .zip file. Separators and a drive letter could lead out of
    // the folder, and the metadata file lies in it but is no backup.
    for (const auto* id : {"../x.zip", "a/b.zip", "a\\b.zip", "C:x.zip", "backups_meta.json", ""}) {
        EXPECT_EQ(failure_of([&] { delete_local_wtf_backup(store, id); }), "Invalid backup ID") << id;
        EXPECT_EQ(failure_of([&] { restore_local_wtf_backup(store, client, id); }), "Invalid backup ID")
            << id;
    }
    // Deleting what has already gone counts as done.
    EXPECT_EQ(failure_of([&] { delete_local_wtf_backup(store, "gone.zip"); }), "no failure");
}

TEST_F(BackupsTest, LeavesTheSettingsAloneWhenABackupIsBad) {
    write_file(backups_dir(store) / "text.zip", "no archive");
    for (const auto* name : {"../evil", "C:\\evil", "/evil", "a/../../evil"}) {
        // The good entry comes first. A restore that checked the names one by one while unpacking
        // would have begun before it met the bad one.
        add_backup("evil.zip", {"good", name});
        EXPECT_EQ(failure_of([&] { restore_local_wtf_backup(store, client, "evil.zip"); }),
            "Unsafe path in backup archive");
    }
    EXPECT_THAT(failure_of([&] { restore_local_wtf_backup(store, client, "text.zip"); }),
        StartsWith("Corrupt backup archive: "));
    // Both a damaged archive and a forbidden name have to be noticed before the settings are moved
    // aside.
    EXPECT_EQ(read_file(settings / "Config.wtf"), "SET one");
    EXPECT_THAT(beside_settings(), ElementsAre("WTF"));
}

TEST_F(BackupsTest, KilledAtAnyMomentARestoreLeavesTheOldOrTheNewSettings) {
    for (int i = 0; i != 60; ++i) write_file(settings / "Account/ME" / std::to_string(i), "new");
    const auto backup = create_wtf_backup_zip(store, client, "new");
    // All sixty files change together, so a single one with another text would give away a
    // mixture.
    for (int i = 0; i != 60; ++i) write_file(settings / "Account/ME" / std::to_string(i), "old");
    const auto synced = folder.path() / "synced";
    fs::create_directory(synced);
    // The delays from 0 to 19 ms are run through twice, first with plain folders and from 20 on
    // with the accounts behind a link, where two places have to change together.
    for (int delay = 0; delay != 40; ++delay) {
        if (delay == 20) {
            fs::rename(settings / "Account/ME", synced / "ME");
            fs::remove(settings / "Account");
            fs::create_directory_symlink(synced, settings / "Account");
        }
        const auto child = fork();
        if (child == 0) {
            restore_local_wtf_backup(store, client, backup.id);
            // Leaves at once, without running destructors or exit handlers, which belong to the
            // parent.
            _exit(0);
        }
        // Round 27, for example, waits 7 ms. The child may have finished by then, and the kill has
        // no effect.
        usleep(1000 * (delay % 20));
        kill(child, SIGKILL);
        // The child has to be gone before the repair starts, or both would work on the same
        // folders.
        waitpid(child, nullptr, 0);
        finish_interrupted_restore(client);
        EXPECT_THAT(beside_settings(), ElementsAre("WTF"));
        // The synced folder is empty during the first half and holds just ME afterwards; more
        // would be a work folder left behind.
        EXPECT_EQ(std::distance(fs::directory_iterator(synced), {}), delay < 20 ? 0 : 1);
        const auto first = read_file(settings / "Account/ME/0").value();
        // Which of the two texts it is does not matter, as long as all sixty agree.
        for (int i = 0; i != 60; ++i)
            ASSERT_EQ(read_file(settings / "Account/ME" / std::to_string(i)), first);
    }
}

TEST_F(BackupsTest, PutsLoneOlderSettingsBack) {
    // This is how it looks when a restore stops after moving the old settings away and before the
    // new ones are in place: the older ones go back and the unfinished folder goes.
    fs::rename(settings, fs::path(client.path) / ".tallowick-wtf-prev-5");
    fs::create_directory(fs::path(client.path) / ".tallowick-wtf-stage-5");
    finish_interrupted_restore(client);
    EXPECT_THAT(beside_settings(), ElementsAre("WTF"));
    EXPECT_EQ(read_file(settings / "Config.wtf"), "SET one");
}

// If the game finds no settings, it makes new ones.
TEST_F(BackupsTest, KeepsOlderSettingsThatTheGameHasReplacedSince) {
    const auto older = fs::path(client.path) / ".tallowick-wtf-prev-5";
    fs::rename(settings, older);
    write_file(settings / "Config.wtf", "SET default");
    // With settings in place again, the repair must not choose between the two. Neither the new
    // ones nor the older ones are deleted.
    finish_interrupted_restore(client);
    EXPECT_EQ(read_file(settings / "Config.wtf"), "SET default");
    EXPECT_EQ(read_file(older / "Config.wtf"), "SET one");
}

TEST_F(BackupsTest, CopiesNoMixtureWhileABackupIsRestored) {
    const auto fill = [&](const std::string& text) {
        // Two hundred files make the copy take long enough to overlap with a restore.
        for (int i = 0; i != 200; ++i) write_file(settings / "Account/ME" / std::to_string(i), text);
    };
    fill("one");
    const auto one = create_wtf_backup_zip(store, client, "one");
    fill("two");
    const auto two = create_wtf_backup_zip(store, client, "two");
    auto restored = std::async([&] {
        // Even turns bring two and odd turns one, so the content changes with each restore.
        for (int turn = 0; turn != 20; ++turn)
            restore_local_wtf_backup(store, client, (turn % 2 ? one : two).id);
    });
    while (restored.wait_for(std::chrono::seconds(0)) != std::future_status::ready) {
        const auto copy = Archive::open(create_wtf_backup_zip(store, client, "copy").path);
        std::set<std::string> texts;
        for (const auto& entry : copy.entries())
            if (entry.size == 3) texts.insert(copy.read(entry));
        // Two texts in one copy would mean that it began before a restore and ended after it.
        ASSERT_EQ(texts.size(), 1u);
    }
}

TEST_F(BackupsTest, ListsAndResetsSavedVariables) {
    // The folder and the extension are written in other cases, and both still have to be
    // recognised.
    write_file(settings / "Account/ME/Realm/Hero/savedvariables/Alpha.LUA.BAK", "12345");
    // Lies one folder too deep, so it must not show up in the list.
    write_file(settings / "Account/ME/Realm/Hero/SavedVariables/deep/Beta.lua", "");
    write_file(settings / "Account/ME/SavedVariables/big.lua", std::string(5 << 20, ' '));
    write_file(settings / "Account/ME/SavedVariables/big.lua.bak", "");
    std::vector<std::string> rows;
    for (const auto& file : list_saved_variable_files(store, client)) {
        rows.push_back(file.addonName + " " + file.scope + (file.isBloated ? "!" : ""));
    }
    // The rows go from 5 MiB down to the empty file. Alpha and Bagnon both have five bytes and
    // come by name.
    EXPECT_THAT(rows,
        ElementsAre("big Account (ME)!", "Alpha Realm / Hero", "Bagnon Account (ME)", "big Account (ME)"));

    fs::rename(settings / "Account/ME", folder.path() / "elsewhere");
    fs::create_directory_symlink(folder.path() / "elsewhere", settings / "Account/ME");
    fs::create_directory_symlink("ME", settings / "Account/ALIAS");  // nothing is in the list twice
    EXPECT_EQ(list_saved_variable_files(store, client).size(), rows.size());
    // Gives the message of a failed reset, or the words no failure, so that refusals and successes
    // can be checked alike.
    const auto reset = [&](const fs::path& file) {
        return failure_of([&] { reset_saved_variable_file(store, client, file, true); });
    };
    write_file(folder.path() / "outside.lua", "");
    // The path starts in the settings, but the two steps up lead out of them, so comparing its
    // beginning would not be enough.
    EXPECT_THAT(reset(settings / "../../outside.lua"), StartsWith("Refusing to remove file outside"));
    EXPECT_THAT(reset(settings / "Config.wtf"), StartsWith("Only .lua"));
    EXPECT_EQ(reset(settings / "Account/ME/SavedVariables/big.lua"), "no failure");
    // The .bak beside it went as well, although just the .lua was named.
    EXPECT_FALSE(fs::exists(settings / "Account/ME/SavedVariables/big.lua.bak"));
    EXPECT_EQ(list_local_wtf_backups(store, client).front().label, "pre-sv-reset");
    write_file(folder.path() / "shared/Shared.lua", "of two accounts");
    fs::create_symlink(
        folder.path() / "shared/Shared.lua", settings / "Account/ME/SavedVariables/Shared.lua");
    // Removes the link and not the file behind it, which another account still uses.
    EXPECT_EQ(reset(settings / "Account/ME/SavedVariables/Shared.lua"), "no failure");
    EXPECT_FALSE(fs::exists(settings / "Account/ME/SavedVariables/Shared.lua"));
    EXPECT_TRUE(fs::exists(folder.path() / "shared/Shared.lua"));

    fs::remove_all(folder.path() / "backups");
    // A file with this name stands where the folder should be made. As the backup cannot be
    // written, the reset must not delete anything.
    write_file(folder.path() / "backups", "no folder can be made here");
    EXPECT_THAT(
        reset(settings / "Account/ME/SavedVariables/Bagnon.lua"), StartsWith("Failed creating backups dir"));
    EXPECT_TRUE(fs::exists(settings / "Account/ME/SavedVariables/Bagnon.lua"));
}

// A player who deletes several files does it all at once.
TEST_F(BackupsTest, AResetCostsNoDataOfTheOneBefore) {
    const auto first = settings / "Account/ME/SavedVariables/Bagnon.lua",
               second = first.parent_path() / "B.lua";
    write_file(second, "");
    // These fill the ten places, so each reset below has to push one out.
    for (int patch = 0; patch != 10; ++patch) create_wtf_backup_zip(store, client, "pre-patch");
    for (const auto& file : {first, second}) reset_saved_variable_file(store, client, file, true);
    const auto list = list_local_wtf_backups(store, client);
    // The second backup no longer contains Bagnon.lua, which the first reset deleted. The first
    // backup is thus the one that can bring it back, and it has to outlast the second reset.
    EXPECT_EQ(std::ranges::count(list, "pre-sv-reset", &LocalWtfBackup::label), 2);
}

// Adds a server on this machine and a signed-in account. A test sets answer to decide what the
// server says, and can replace it between two calls.
class CloudBackupsTest : public BackupsTest {
protected:
    CloudBackupsTest() {
        store.update_config([&](AppConfig& config) {
            config.marketServerUrl = server.address();
            config.authSession = {"t", {}, 1};
        });
    }

    // What the server tells about a backup. The time of the backup, 77, differs from that of the
    // upload, 2, so a test can see which one was used.
    static std::string summary(const std::string& id, const std::string& sha256) {
        return R"({"id":")" + id +
               R"(","flavor":"forever","flavorDir":"x","clientName":"n","label":"My UI","sha256":")" +
               sha256 +
               R"(","sizeBytes":1,"machineName":"Other","machineOs":"Linux","machineArch":"a","machineId":"m",)"
               R"("appVersion":"1","originalTs":77,"uploadedAt":2})";
    }

    HttpClient http{"Tallowick/0.1.0"};
    // Declared before the server, whose callback uses it, so it is still there while the server
    // shuts down.
    std::function<std::string(const std::string&)> answer;
    LoopbackServer server{[this](const std::string& request) { return answer(request); }};
};

TEST_F(CloudBackupsTest, TakesBackupsToTheServerAndBack) {
    std::string stored;
    answer = [&](const std::string& request) {
        EXPECT_THAT(request, HasSubstr("Authorization: Bearer t"));
        if (request.starts_with("POST")) {
            EXPECT_THAT(request,
                HasSubstr(
                    "/api/v1/wtf-backups/upload?flavor=unknown&flavorDir=__forever__&clientName=&label=ui"));
            // The body begins after the empty line, whose two line ends take four characters.
            stored = request.substr(request.find("\r\n\r\n") + 4);
            // The checksum is that of the bytes that arrived, as a real server would work it out.
            return LoopbackServer::answer(200, summary("c1", sha256_hex(stored)));
        }
        if (contains(request, "/c1/download")) return LoopbackServer::answer(200, stored);
        return LoopbackServer::answer(200, R"({"backups":[]})");
    };
    const auto backup = create_wtf_backup(store, http, client, "ui");
    EXPECT_EQ(backup.cloudId, "c1");

    write_file(settings / "Config.wtf", "SET two");
    // In capitals the checksum still has to match.
    const auto cloud = read_json<CloudWtfBackupSummary>(summary("c1", upper(sha256_hex(stored))));
    const auto fetched = restore_cloud_wtf_backup(store, http, client, cloud, true);
    // The name takes the time 77 and the label from the server's summary, so the backup sorts by
    // when it was made and not by when it was fetched.
    EXPECT_EQ(fetched.id, "__forever____77__My_UI.zip");
    EXPECT_EQ(fetched.machineName, "Other");
    EXPECT_EQ(read_file(settings / "Config.wtf"), "SET one");

    list_cloud_wtf_backups(store, http, "forever");
    // The fetched backup is the oldest. An empty answer for one flavor does not take its cloud id
    // away; the empty answer to the blank flavor below does.
    EXPECT_EQ(list_local_wtf_backups(store, client).back().cloudId, "c1");
    list_cloud_wtf_backups(store, http, " ");
    EXPECT_EQ(list_local_wtf_backups(store, client).back().cloudId, std::nullopt);
}

TEST_F(CloudBackupsTest, SendsWhatWasMadeWhileTheServerWasAway) {
    const auto change = [&](auto change) { store.update_config(change); };
    const auto with_account = [&](std::int64_t id) {
        change([&](AppConfig& config) { config.authSession->user.id = id; });
    };
    // The server looks at both flags with each request, so the test can switch them between two
    // calls.
    bool isAway = true, isFull = false;
    std::vector<std::string> sent;
    answer = [&](const std::string& request) {
        if (isAway) return std::string();
        if (!request.starts_with("POST")) return LoopbackServer::answer(200, R"({"backups":[]})");
        if (isFull) return LoopbackServer::answer(507, "{}");
        // Notes the first letter of the label, which is why the labels here have one letter.
        sent.push_back(request.substr(request.find("label=") + 6, 1));
        return LoopbackServer::answer(200, summary("c1", ""));
    };
    const auto send = [&] { return send_waiting_backups(store, http, [&] { return std::vector{client}; }); };
    with_account(7);
    // The backup is made although the upload fails, and it waits for account 7.
    EXPECT_FALSE(create_wtf_backup(store, http, client, "a").cloudId);
    change([](AppConfig& config) { config.cloudSyncWtfBackups = false; });
    // Made while the sync is off, so it is not to be sent later either, when the sync is on again.
    create_wtf_backup(store, http, client, "b");
    EXPECT_FALSE(send());
    change([](AppConfig& config) { config.cloudSyncWtfBackups = true; });
    EXPECT_THROW(send(), Failure);

    isAway = false;
    with_account(8);  // a brother's
    // The waiting backup belongs to account 7 and must not land in another one.
    EXPECT_FALSE(send());
    with_account(7);
    EXPECT_TRUE(send());
    delete_cloud_wtf_backup(store, http, "c1");
    // Deleting it on the server must not make it wait again, or it would be back after the next
    // start.
    EXPECT_FALSE(send());
    EXPECT_THAT(sent, ElementsAre("a"));

    isFull = true;
    // The server has no room, but the local backup is made and keeps its note that it waits.
    const auto refused = create_wtf_backup(store, http, client, "c").id;
    EXPECT_FALSE(send());
    EXPECT_EQ(backups_meta(backups_dir(store)).read()[refused].waitsFor, 7) << "the next start tries again";
}

TEST_F(CloudBackupsTest, KeepsNothingOfADownloadThatIsNotWhole) {
    const auto fetch = [&](const std::string& sha256) {
        const auto cloud = read_json<CloudWtfBackupSummary>(summary("c1", sha256));
        return failure_of([&] { restore_cloud_wtf_backup(store, http, client, cloud, true); });
    };
    // The end record of a ZIP without entries, 4 + 18 = 22 bytes, is the shortest archive there
    // is. With 21 bytes it is none.
    const std::string empty = "PK\5\6" + std::string(18, '\0');
    answer = [&](const auto&) { return LoopbackServer::answer(200, "<html>").append("x"); };
    EXPECT_EQ(fetch(""), "Downloaded Cloud WTF archive is not a valid ZIP file.");
    answer = [&](const auto&) { return LoopbackServer::answer(200, empty.substr(0, 21)); };
    EXPECT_EQ(fetch(""), "Downloaded Cloud WTF archive is not a valid ZIP file.");
    answer = [&](const auto&) { return LoopbackServer::answer(200, empty); };
    EXPECT_THAT(fetch("abc"), StartsWith("Cloud WTF backup checksum mismatch"));
    // Cuts the whole response after 60 characters, so the connection ends before everything
    // promised has arrived.
    answer = [&](const auto&) { return LoopbackServer::answer(200, empty).substr(0, 60); };
    EXPECT_THAT(fetch(""), StartsWith("Interrupted downloading Cloud WTF backup: "));
    answer = [&](const auto&) { return LoopbackServer::answer(401, R"({"error":"Sign in again."})"); };
    EXPECT_EQ(fetch(""), "Sign in again.");
    // After all these failures there is neither a piece of an archive nor an entry in the
    // metadata.
    EXPECT_TRUE(fs::is_empty(backups_dir(store)));
    EXPECT_EQ(read_file(settings / "Config.wtf"), "SET one");
    EXPECT_EQ(failure_of([&] { delete_cloud_wtf_backup(store, http, ".."); }), "Invalid backup ID");

    // Without a scheme this is no address; fetching and listing each have their own message for
    // it.
    store.update_config([](AppConfig& config) { config.marketServerUrl = "server"; });
    EXPECT_THAT(fetch(""), StartsWith("Failed downloading Cloud WTF backup: "));
    EXPECT_THAT(failure_of([&] { list_cloud_wtf_backups(store, http, std::nullopt); }),
        StartsWith("Invalid server URL: "));
}

}  // namespace
}  // namespace tallowick
