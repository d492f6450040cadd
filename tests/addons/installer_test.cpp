/*
 * Tests how add-on folders are exchanged, removed and repaired when the work is disturbed. The
 * definitions of rename, remove and flock below take the place of the C library's and ask shared
 * variables whether to fail, end the process or run a hook first. A test sets these variables,
 * changes folders through change_addon_folders, and compares the files on disk with `before` or
 * `after`. Trouble must be switched on after the preparations and off before a repair, because the
 * test's own steps are counted too.
 */
#include "installer.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/file.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <functional>

#include "failure_of.h"
#include "health.h"
#include "rollback.h"
#include "scan.h"
#include "track_addon.h"
#include "write_file.h"

// Every rename and every deletion of a file in the program goes through this function. So a test can end the
// process or simulate a disk error at each of them.
namespace {

enum class Trouble { none, killed, refused, refused_from_then_on };
Trouble trouble = Trouble::none;
int stepsUntilTrouble = 0;
std::function<void()> beforeNextHold;  // called before the next folder is locked

// Counts one step. With stepsUntilTrouble at 2, the first two calls go through; the third finds 0,
// leaves -1 behind and is refused. Later calls leave -2, -3 and so on, so `refused` lets them pass
// again and `refused_from_then_on` does not.
bool is_refused() {
    if (trouble == Trouble::none || stepsUntilTrouble-- > 0) return false;
    if (trouble == Trouble::killed) ::_exit(9);
    return stepsUntilTrouble == -1 || trouble == Trouble::refused_from_then_on;
}

}  // namespace

// Library code that calls rename by its name arrives here too. The real work has to be a direct
// system call, since a call of rename would come back to this function.
extern "C" int rename(const char* from, const char* to) noexcept {
    if (is_refused()) return errno = EACCES, -1;
    return static_cast<int>(::syscall(SYS_renameat2, AT_FDCWD, from, AT_FDCWD, to, 0));
}

// Linux answers EISDIR if unlink is given a folder. Only then is rmdir tried, so other errors keep
// their own errno.
extern "C" int remove(const char* path) noexcept {
    if (is_refused()) return errno = EACCES, -1;
    return ::unlink(path) == 0 || (errno == EISDIR && ::rmdir(path) == 0) ? 0 : -1;
}

// The hook is taken out of the variable before it runs. Otherwise its own calls of flock would
// start it again without end.
extern "C" int flock(int file, int operation) noexcept {
    if (const auto first = std::exchange(beforeNextHold, nullptr)) first();
    return static_cast<int>(::syscall(SYS_flock, file, operation));
}

namespace tallowick {
namespace {

using testing::AnyOf;
using Contents = std::map<std::string, std::string>;

// Empty folders leave no trace in the result, so tests that look for forgotten working folders
// also count entries_of.
Contents contents_of(const fs::path& folder) {
    Contents contents;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
        if (entry.is_regular_file())
            contents[entry.path().lexically_relative(folder)] = *read_file(entry.path());
    }
    return contents;
}

// An add-on with two folders. Its new version has one of them and another new one.
class Installer : public testing::Test {
protected:
    Installer() {
        for (const auto& [path, bytes] : before) write_file(addons / path, bytes);
    }
    // Runs before the members are destroyed, so the temporary folder can be deleted undisturbed,
    // also if an ASSERT ended the test early.
    ~Installer() { trouble = Trouble::none; }

    Archive archive_of(const Contents& files) {
        const auto source = folder.path() / "source";
        fs::remove_all(source);
        for (const auto& [path, bytes] : files) write_file(source / path, bytes);
        write_archive(folder.path() / "addon.zip", items_below(source));
        return Archive::open(folder.path() / "addon.zip");
    }

    // `left` are the folders of the old version.
    void install(
        const Archive& archive, const fs::path& place, const std::vector<std::string>& left = {},
        const std::function<void()>& reached = [] {}) {
        // The folders are already exchanged when this is called, but the change does not count
        // yet: if `reached` throws, it is undone. So a test can look at, stop or break an
        // installation here.
        const auto record = [&](PersistedState&, ChangedAddons& change) {
            reached();
            change.snapshot = snapshot_of(place).filename();
        };
        change_addon_folders(store,
            place,
            {.archive = &archive,
                .plan = plan_install(archive.entries()),
                .decide = [&](const fs::path&) { return Exchange{left}; },
                .record = record});
    }
    void update(const std::function<void()>& reached = [] {}) {
        install(newVersion, addons, {"My", "My_Old"}, reached);
    }
    void remove(const std::vector<std::string>& folders) {
        change_addon_folders(store, addons, {.decide = [&](const fs::path&) { return Exchange{folders}; }});
    }
    fs::path snapshot_of(const fs::path& place) const {
        return rollback_snapshot_path(store, place.native(), Provider::local, "My");
    }

    const TemporaryFolder folder;
    AppStore store{folder.path()};
    const fs::path addons = folder.path() / "AddOns";
    const Contents before{{"My/My.toc", "1"}, {"My_Old/My_Old.toc", "1"}, {"Other/Other.toc", "1"}};
    const Contents after{{"My/My.toc", "2"}, {"My_New/My_New.toc", "2"}, {"Other/Other.toc", "1"}};
    const Archive newVersion = archive_of({{"My/My.toc", "2"}, {"My_New/My_New.toc", "2"}});
};

}  // namespace

TEST_F(Installer, ReplacesTheOldFolders) {
    update();
    EXPECT_EQ(contents_of(addons), after);
    EXPECT_EQ(entries_of(addons).size(), 3u);
}

TEST_F(Installer, LocksNobodyOutOfASharedFolder) {
    const auto shared = fs::perms(02775);
    fs::permissions(addons / "My", shared);
    update();
    EXPECT_EQ(fs::status(addons / "My").permissions(), shared);
}

// For example, after `sudo unzip`.
TEST_F(Installer, NamesTheUserToWhomAnAddonBelongs) {
    if (::geteuid() != 0) GTEST_SKIP() << "only root can give files away";
    constexpr uid_t nobody = 65534;
    // The iterator does not return the folder it starts from, so that one is given away
    // separately. My goes back to root, and `|` gives 0 only if both calls returned 0.
    for (const auto& entry : fs::recursive_directory_iterator(folder.path()))
        ASSERT_EQ(::chown(entry.path().c_str(), nobody, nobody), 0);
    ASSERT_EQ(::chown(folder.path().c_str(), nobody, nobody) | ::chown((addons / "My").c_str(), 0, 0), 0);
    ASSERT_EQ(::seteuid(nobody), 0);
    // The messages are compared only after the process is root again, so nothing but the three
    // operations runs without its rights.
    const auto ofUpdate = failure_of([&] { update(); }), ofRemoval = failure_of([&] { remove({"My"}); });
    const auto ofCleaning = failure_of([&] { clean_addon_folders({.addonsPath = addons}, {"My"}, false); });
    ASSERT_EQ(::seteuid(0), 0);
    EXPECT_EQ(ofUpdate, "Could not replace 'My' — it belongs to the user root.");
    EXPECT_EQ(ofRemoval, "Could not delete 'My' — it belongs to the user root.");
    EXPECT_EQ(ofCleaning, "Failed to remove 'My' — it belongs to the user root.");
    EXPECT_EQ(contents_of(addons), before);
}

// If `game` is missing or empty, the installation must fail and not create a second tree where a
// disk will be mounted. Once Wow.exe is there, the missing Interface/AddOns is created.
TEST_F(Installer, MakesFoldersThatWereDeletedButNoGameWhoseDiskIsAway) {
    const auto game = folder.path() / "game", there = game / "Interface/AddOns";
    EXPECT_THROW(install(newVersion, there), Failure);
    EXPECT_FALSE(fs::exists(game));
    fs::create_directory(game);  // an empty folder in the place where the disk will appear
    EXPECT_THROW(install(newVersion, there), Failure);
    write_file(game / "Wow.exe", "");
    install(newVersion, there);
    EXPECT_TRUE(fs::exists(there / "My"));
    fs::remove_all(there);
    EXPECT_FALSE(
        change_addon_folders(store, there, {.decide = [](const fs::path&) { return Exchange{{"My"}}; }}));
}

TEST_F(Installer, ReplacesAFolderThatDiffersInLetterCase) {
    // `install` gets no list of old folders here, so My has to go just because its name equals MY
    // without regard to case.
    const auto archive = archive_of({{"MY/My.toc", "2"}});
    install(archive, addons);
    EXPECT_EQ(contents_of(addons),
        (Contents{{"MY/My.toc", "2"}, {"My_Old/My_Old.toc", "1"}, {"Other/Other.toc", "1"}}));
}

TEST_F(Installer, FilesAndRecordsAgreeAfterBeingKilledAtAnyStep) {
    // Round n lets n steps pass and kills the child at the next one, on a fresh copy of the
    // folders, until a child reaches its end. The repair must lead to new files with a record and
    // a copy, or to old files with neither.
    int killed = 0;
    for (bool finished = false; !finished; ++killed) {
        const auto earlier = store.read_state().lastInstallation;
        const auto place = folder.path() / std::to_string(killed);
        fs::copy(addons, place, fs::copy_options::recursive);
        const pid_t child = ::fork();
        // The trouble exists only in the child's memory, so the parent can repair undisturbed. The
        // child leaves through _exit, because a normal end would destroy the fixture and delete
        // the folder that the parent still needs.
        if (child == 0) {
            trouble = Trouble::killed;
            stepsUntilTrouble = killed;
            install(newVersion, place, {"My", "My_Old"});
            ::_exit(0);
        }
        int status = 0;
        ::waitpid(child, &status, 0);
        finished = WEXITSTATUS(status) == 0;
        finish_interrupted_installs(store, place);
        const bool recorded = store.read_state().lastInstallation != earlier;
        EXPECT_EQ(contents_of(place), recorded ? after : before) << "killed at step " << killed;
        EXPECT_EQ(fs::exists(snapshot_of(place)), recorded) << "killed at step " << killed;
        EXPECT_EQ(entries_of(place).size(), 3u);
    }
    // The last round, in which nobody was killed, is counted too, so 10 means at least nine
    // interrupted installations.
    EXPECT_GE(killed, 10);
}

TEST_F(Installer, WhatWasNotRecordedIsTakenBack) {
    EXPECT_EQ(failure_of([&] {
        update([&] {
            EXPECT_EQ(read_file(addons / "My/My.toc"), "2");
            throw Failure("The disk is full");
        });
    }),
        "The disk is full");
    EXPECT_EQ(contents_of(addons), before);
    EXPECT_EQ(entries_of(addons).size(), 3u);
}

TEST_F(Installer, ARemovalIsKeptForARollbackAlsoIfTheDiskWithTheAddonsTakesNoMoreFiles) {
    const auto record = [&](PersistedState&, ChangedAddons& change) {
        change.snapshot = snapshot_of(addons);
        for (const auto& entry : entries_of(addons)) {
            // fs::remove returns true only where a list existed, so the add-ons themselves get no
            // such folder. A folder in the way stops root as well, whom permissions would not
            // stop.
            const auto list = entry.path() / ".moves.json";
            if (fs::remove(list)) fs::create_directory(list);  // so that nothing can be written there
        }
    };
    EXPECT_TRUE(change_addon_folders(
        store, addons, {.decide = [](const fs::path&) { return Exchange{{"My"}}; }, .record = record}));
    const auto snapshot = open_rollback_snapshot(snapshot_of(addons));
    EXPECT_TRUE(change_in(snapshot).has_value());
    EXPECT_EQ(entries_of(addons).size(), 2u);
}

// Two users of a machine may share the game.
TEST_F(Installer, AnotherProcessLeavesARunningInstallationAlone) {
    int reached[2], goOn[2];
    char byte = 0;
    ASSERT_EQ(::pipe(reached) + ::pipe(goOn), 0);
    if (::fork() == 0) {
        update([&] {
            const bool told = ::write(reached[1], &byte, 1) == 1 && ::read(goOn[0], &byte, 1) == 1;
            if (!told) ::_exit(1);
        });
        ::_exit(0);
    }
    EXPECT_EQ(::read(reached[0], &byte, 1), 1);
    // The child is in the middle of its installation and waits for a byte. So this call must
    // neither touch its folders nor wait for it to end, or both processes would wait for ever.
    finish_interrupted_installs(store, addons);
    EXPECT_EQ(::write(goOn[1], &byte, 1), 1);
    int status = 0;
    ::wait(&status);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(contents_of(addons), after);
    EXPECT_EQ(entries_of(addons).size(), 3u);
    for (const int end : {reached[0], reached[1], goOn[0], goOn[1]}) ::close(end);
}

// Runs many updates and scans at the same time.
TEST_F(Installer, AnInstallationThatJustBeginsIsNotTakenForAForgottenOne) {
    // The cleaning up runs at the last moment before the update gets its first lock, when its
    // working folder could look like one without an owner. The hook makes this happen in every
    // run, without a second process.
    beforeNextHold = [&] { finish_interrupted_installs(store, addons); };
    update();
    EXPECT_EQ(contents_of(addons), after);
    EXPECT_EQ(entries_of(addons).size(), 3u);
}

TEST_F(Installer, TheChangeThatEndsLastHasTheGreatestNumber) {
    std::vector<std::string> numbers;
    const auto record = [&](PersistedState&, ChangedAddons& change) { numbers.push_back(change.number); };
    const auto change = [&] { change_addon_folders(store, addons, {.record = record}); };
    // At its first lock the outer change lets a whole second one run. The inner change therefore
    // records first and must have the smaller number, which would fail if numbers were given out
    // at the beginning of a change.
    beforeNextHold = change;  // begins later and ends earlier
    change();
    ASSERT_EQ(numbers.size(), 2u);
    EXPECT_LT(numbers[0], numbers[1]);
}

TEST_F(Installer, AMoveThatFailsTakesTheOthersBack) {
    int failures = 0;
    // Each round refuses one step further on. The loop ends when the update needs no more than
    // `step` steps, so that the counter never falls below zero.
    for (int step = 0;; ++step) {
        trouble = Trouble::refused;
        stepsUntilTrouble = step;
        const auto failure = failure_of([&] { update(); });
        const bool isUndisturbed = stepsUntilTrouble >= 0, isDone = failure == "no failure";
        trouble = Trouble::none;
        EXPECT_EQ(contents_of(addons), isDone ? after : before) << failure;
        if (isUndisturbed) break;
        if (isDone) {  // only the copy for a rollback or the cleaning up fails
            fs::remove_all(addons);
            for (const auto& [path, bytes] : before) write_file(addons / path, bytes);
            continue;
        }
        ++failures;
        EXPECT_THAT(failure,
            AnyOf("Could not replace 'My' — close World of Warcraft if it is using the file, then try again.",
                "Could not replace 'My_Old' — close World of Warcraft if it is using the file, then try "
                "again.",
                "Could not move 'My' into your AddOns folder.",
                "Could not move 'My_New' into your AddOns folder.",
                "Failed to write state: Permission denied"));
    }
    // Two old folders move out, two new ones move in and the state is written: five steps that can
    // fail, with one message each.
    EXPECT_EQ(failures, 5);
}

TEST_F(Installer, WhatCannotBeMovedBackIsKeptAndTriedAgain) {
    trouble = Trouble::refused_from_then_on;
    // The third step, moving the new My in, fails, and so does every attempt to undo the first
    // two. The message names the first cause and not the failed return.
    stepsUntilTrouble = 2;  // both old folders were already moved
    EXPECT_EQ(failure_of([&] { update(); }), "Could not move 'My' into your AddOns folder.");
    EXPECT_FALSE(fs::exists(addons / "My"));

    trouble = Trouble::none;
    finish_interrupted_installs(store, addons);
    EXPECT_EQ(contents_of(addons), before);
}

TEST_F(Installer, AListOfMovesThatIsNotItsOwnMovesNothing) {
    // The entry leads out of the working folder. If it were followed, Other would be moved, which
    // has nothing to do with this list.
    write_file(addons / ".tallowick-backup-1-0/.moves.json", R"({"arriving": ["../Other"]})");
    fs::create_directory(addons / ".tallowick-stage-1-0");
    fs::create_directories(addons / ".tallowick-backup-2-0/.moves.json");  // a folder that cannot be read
    const auto there = contents_of(addons);
    finish_interrupted_installs(store, addons);
    EXPECT_EQ(contents_of(addons), there);
    EXPECT_TRUE(fs::exists(addons / ".tallowick-backup-2-0/.moves.json"));
}

TEST_F(Installer, ADamagedArchiveChangesNothing) {
    auto bytes = *read_file(folder.path() / "addon.zip");
    // The name has 9 letters, so + 9 is the first byte behind it and + 1 the next, in which one
    // bit is turned over. The archive can still be opened, so the installation itself has to
    // notice the damage.
    bytes[bytes.find("My/My.toc") + 9 + 1] ^= 1;
    const auto archive = Archive::of_bytes(bytes);
    EXPECT_THROW(install(archive, addons), Failure);
    EXPECT_EQ(contents_of(addons), before);
}

TEST_F(Installer, RemovesFoldersButNeverWhatALinkNames) {
    fs::create_symlink(addons / "Other", addons / "Link");
    // `my` finds My without regard to case, and of Link only the link goes. Gone does not exist,
    // and the other four are paths and not names of folders inside, so they are passed over
    // without an error.
    remove({"my", "Link", "Gone", "..", "", "../AddOns", addons / "Other"});
    EXPECT_EQ(contents_of(addons), (Contents{{"My_Old/My_Old.toc", "1"}, {"Other/Other.toc", "1"}}));
    EXPECT_FALSE(fs::is_symlink(addons / "Link"));

    trouble = Trouble::refused;
    stepsUntilTrouble = 1;  // the first folder was already moved
    // My_Old is already away when Other is refused, and must come back: a removal concerns all its
    // folders or none.
    EXPECT_EQ(failure_of([&] { remove({"My_Old", "Other"}); }),
        "Could not delete 'Other' — close World of Warcraft if it is open and try again.");
    EXPECT_EQ(contents_of(addons), (Contents{{"My_Old/My_Old.toc", "1"}, {"Other/Other.toc", "1"}}));
}

TEST_F(Installer, AFullDiskHidesNoAddons) {
    update();  // its copy is identified by the folder until a catalogue has recognised the add-on
    write_file(addons / "My/My.toc", "## X-Curse-Project-ID: 5");
    HttpClient http("test");
    Catalogues catalogues{store, http};
    KnownFingerprints fingerprints;
    const WowClient client{.flavor = Flavor::retail, .addonsPath = addons};
    const auto scan = [&] { return scan_installed_addons(store, catalogues, fingerprints, client, false); };
    // The first scan can store nothing but must still list My, My_New and Other. The second finds
    // the copy again, though the add-on is now identified by its project number.
    trouble = Trouble::refused_from_then_on;
    stepsUntilTrouble = 0;
    EXPECT_EQ(scan().size(), 3u);
    trouble = Trouble::none;
    EXPECT_EQ(std::ranges::count(scan(), true, &InstalledAddon::hasRollback), 1);
}

TEST_F(Installer, AnAddonThatCannotBeRemovedStaysTracked) {
    const WowClient client{.addonsPath = addons};
    track_addon(store,
        client.addonsPath,
        {.provider = Provider::git_hub, .externalId = "me/my", .folders = {"My", "My_Old"}});
    // Set only after track_addon, whose own writing would otherwise count as a step. One folder is
    // moved, the next is refused, and the record has to survive that.
    trouble = Trouble::refused;
    stepsUntilTrouble = 1;
    EXPECT_THROW(uninstall_addon(store, client, Provider::git_hub, "me/my", {}), Failure);
    EXPECT_EQ(store.tracked_addons_for_client(client.addonsPath).size(), 1u);
}

// Add-ons can be large, so the space is free again after some time.
TEST_F(Installer, TheCopyOfARemovedAddonIsKeptForTwoWeeks) {
    const WowClient client{.addonsPath = addons};
    for (const std::string name : {"Gone", "There"}) {
        write_file(addons / name / (name + ".toc"), "## Title: " + name);
        uninstall_addon(store, client, Provider::local, name, {name});
    }
    write_file(addons / "There/There.toc", "## Title: There");
    const auto copy_of = [&](const std::string& name) {
        return rollback_snapshot_path(store, client.addonsPath, Provider::local, name);
    };
    // The 13 days come first, because the round with 15 needs the copy of Gone that the first one
    // kept. There is installed again, so its copy stays at any of these ages.
    for (const auto& [days, isKept] : {std::pair(13, true), {15, false}}) {
        for (const auto* name : {"Gone", "There"})
            fs::last_write_time(
                copy_of(name), fs::file_time_type::clock::now() - std::chrono::hours(24 * days));
        forget_removed_addons(store, client.addonsPath);
        EXPECT_EQ(fs::exists(copy_of("Gone")), isKept) << days;
        EXPECT_TRUE(fs::exists(copy_of("There"))) << days;
    }
}

}  // namespace tallowick
