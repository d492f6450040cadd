/*
 * Follows the snapshots that hold what a change took out of the add-ons folder. The taken files
 * wait in a folder of their own; keep_taken packs them into one archive, at the path for this
 * client, provider and add-on, together with a note of what the change brought in. Later runs of
 * forget_removed_addons compare these archives with the add-ons that are installed and delete old
 * ones that have lost theirs.
 */
#include "rollback_snapshots.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>

#include "failure.h"
#include "write_file.h"

namespace tallowick {
namespace {

using testing::ElementsAre;

std::vector<std::string> names_in(const Archive& archive) {
    std::vector<std::string> names;
    for (const auto& entry : archive.entries()) names.push_back(entry.name);
    return names;
}

}  // namespace

TEST(RollbackSnapshots, HaveOneFileForEachClientAndAddon) {
    const AppStore store("/app");
    const auto path = rollback_snapshot_path(store, "/Games/AddOns", Provider::git_hub, "owner/repo.name");
    EXPECT_EQ(path.parent_path(), "/app/rollback");
    EXPECT_TRUE(path.native().ends_with("_GitHub_owner_repo_name.zip")) << path;
    // Case in the client's folder makes no difference, while a slash at its end gives another
    // file.
    EXPECT_EQ(path, rollback_snapshot_path(store, "/games/addons", Provider::git_hub, "owner/repo.name"));
    EXPECT_NE(path, rollback_snapshot_path(store, "/Games/AddOns/", Provider::git_hub, "owner/repo.name"));
    const auto own = [&](const char* name) {
        return rollback_snapshot_path(store, "/AddOns", Provider::local, name);
    };
    // Neither Korean letters nor the space survive in a file name, yet the paths have to differ,
    // or two add-ons would share one snapshot.
    EXPECT_NE(own("등불"), own("용사"));
    EXPECT_NE(own("My Sounds"), own("My_Sounds"));
}

TEST(RollbackSnapshots, HoldWhatAChangeTookAndWhatItDid) {
    const TemporaryFolder folder;
    AppStore store(folder.path());
    const auto path = rollback_snapshot_path(store, "/AddOns", Provider::curse_forge, "42");
    const auto open = [&] { return open_rollback_snapshot(path); };
    const auto taken = folder.path() / "taken";
    EXPECT_THROW(open(), Failure);

    write_file(taken / "MyAddon/MyAddon.toc", "old");
    fs::create_directories(taken / "MyAddon_Options/empty");
    write_file(taken / changeFile, "");
    keep_taken(store, taken, {.arriving = {"MyAddon"}, .snapshot = path});
    EXPECT_THAT(names_in(open()),
        ElementsAre(
            ".change.json", "MyAddon/", "MyAddon/MyAddon.toc", "MyAddon_Options/", "MyAddon_Options/empty/"));
    EXPECT_THAT(change_in(open()).value().arriving, ElementsAre("MyAddon"));
    EXPECT_FALSE(fs::exists(taken / changeFile));  // or the next start would make the snapshot again
}

TEST(RollbackSnapshots, OfMissingAddonsGoAfterTwoWeeks) {
    const TemporaryFolder folder;
    AppStore store(folder.path());
    const auto addons = folder.path() / "AddOns";
    const auto copy = [&](const char* id, int days, const std::vector<std::string>& arriving = {}) {
        const auto path = rollback_snapshot_path(store, addons.native(), Provider::curse_forge, id);
        write_file(folder.path() / "taken" / id / "a.lua", "");
        keep_taken(store, folder.path() / "taken", {.arriving = arriving, .snapshot = path});
        // keep_taken packs whatever lies in taken, so without this the next snapshot would also
        // hold the add-on before.
        fs::remove_all(folder.path() / "taken");
        // This has to follow keep_taken, which writes the file and thereby gives it a new time.
        fs::last_write_time(path, fs::file_time_type::clock::now() - std::chrono::hours(24 * days));
        return path;
    };
    // 15 and 13 days lie on either side of the two weeks. 4 came back as New and counts as
    // installed once that folder exists; 5 gets no folder at all.
    const auto old = copy("1", 15), young = copy("2", 13), again = copy("3", 15),
               renamed = copy("4", 15, {"New"}), deletedByHand = copy("5", 15, {"5"});
    forget_removed_addons(store, addons);
    EXPECT_TRUE(fs::exists(old)) << "the disk with the add-ons is away";
    for (const auto* installed : {"3", "New"}) write_file(addons / installed / "a.lua", "");
    forget_removed_addons(store, addons);
    for (const auto& gone : {old, deletedByHand}) EXPECT_FALSE(fs::exists(gone)) << gone;
    // Dated 15 days back and now without its folder, the snapshot that brought New still stays,
    // since the run before found New installed.
    fs::remove_all(addons / "New");
    forget_removed_addons(store, addons);
    for (const auto& kept : {young, again, renamed}) EXPECT_TRUE(fs::exists(kept)) << kept;
}

// Players link their add-ons from one client to others, and also link sound files into them.
TEST(RollbackSnapshots, HoldWhatLinksShow) {
    const TemporaryFolder folder;
    AppStore store(folder.path());
    const auto path = rollback_snapshot_path(store, "/AddOns", Provider::local, "My");
    const auto taken = folder.path() / "Interface/AddOns/.taken";
    write_file(folder.path() / "Interface/Shared/Shared.toc", "shared");
    write_file(folder.path() / "Interface/Sounds/bell.ogg", "ding");
    write_file(taken / "My/bell.ogg", "ding");
    // The link was made for Interface/AddOns, where ../Shared means Interface/Shared. Read from
    // .taken it would lead to Interface/AddOns/Shared, which does not exist, so it has to be
    // followed from its old place.
    fs::create_symlink("../Shared", taken / "Shared");
    fs::create_symlink("../../Sounds", taken / "My/Sounds");
    fs::create_symlink("bell.ogg", taken / "My/alarm.ogg");
    keep_taken(store, taken, {.snapshot = path});
    EXPECT_THAT(names_in(open_rollback_snapshot(path)),
        ElementsAre(".change.json",
            "My/",
            "My/Sounds/",
            "My/Sounds/bell.ogg",
            "My/alarm.ogg",
            "My/bell.ogg",
            "Shared/",
            "Shared/Shared.toc"));
}

// An older snapshot would restore files from before this change.
TEST(RollbackSnapshots, MakeRoomForNewerOnes) {
    const TemporaryFolder folder;
    AppStore store(folder.path());
    const auto path = rollback_snapshot_path(store, "/AddOns", Provider::local, "My");
    const auto taken = folder.path() / "taken";
    write_file(path, "an older one");
    rlimit limit, full{64, RLIM_INFINITY};
    getrlimit(RLIMIT_FSIZE, &limit);
    signal(SIGXFSZ, SIG_IGN);  // writing more than this fails, as on a full disk
    setrlimit(RLIMIT_FSIZE, &full);
    // An archive that cannot be written raises nothing here, but the older file at its path has to
    // go.
    keep_taken(store, taken, {.snapshot = path});
    // The limit holds for the whole test program, so it is lifted before the checks.
    setrlimit(RLIMIT_FSIZE, &limit);
    EXPECT_FALSE(fs::exists(path));
}

}  // namespace tallowick
