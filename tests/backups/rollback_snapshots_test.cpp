#include "rollback_snapshots.h"

#include <gmock/gmock.h>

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
    EXPECT_EQ(path, rollback_snapshot_path(store, "/games/addons", Provider::git_hub, "owner/repo.name"));
    EXPECT_NE(path, rollback_snapshot_path(store, "/Games/AddOns/", Provider::git_hub, "owner/repo.name"));
}

TEST(RollbackSnapshots, TakeTheirNameOnceTheRecordsKnowThem) {
    const TemporaryFolder folder;
    AppStore store(folder.path());
    const auto addons = folder.path() / "AddOns";
    const auto path = rollback_snapshot_path(store, addons.native(), Provider::curse_forge, "42");
    const auto open = [&] {
        return open_rollback_snapshot(store, addons.native(), Provider::curse_forge, "42");
    };
    const auto settle =
        [&](const std::vector<std::string>& folders, const std::string& change, bool isRecorded) {
            NewRollbackSnapshot snapshot(store, addons, folders);
            EXPECT_TRUE(snapshot.wait_for(change));
            if (isRecorded) {
                store.update_state(
                    [&](PersistedState& state) { state.rollbacks[path.filename()].change = change; });
            }
            settle_rollback_snapshots(store, change);
            EXPECT_EQ(entries_of(path.parent_path()).size(), 1u);
        };
    EXPECT_THROW(open(), Failure);

    write_file(addons / "MyAddon/MyAddon.toc", "old");
    fs::create_directories(addons / "MyAddon_Options/empty");
    settle({"myaddon", "MyAddon_Options", "Gone"}, "1", true);
    EXPECT_THAT(names_in(open()),
        ElementsAre("MyAddon/", "MyAddon/MyAddon.toc", "MyAddon_Options/", "MyAddon_Options/empty/"));
    write_file(addons / "MyAddon/MyAddon.toc", "newer");
    settle({"MyAddon"}, "2", false);
    const auto kept = open();
    EXPECT_EQ(kept.read(kept.entries()[1]), "old");
}

TEST(RollbackSnapshots, HoldWhatIsThereUntilItChanges) {
    const TemporaryFolder folder;
    const AppStore store(folder.path());
    write_file(folder.path() / "A/Libs/a.lua", "1");
    write_file(folder.path() / "B/b.lua", "1");
    const NewRollbackSnapshot snapshot(store, folder.path(), {"b", "A"});
    EXPECT_TRUE(snapshot.holds({"B", "A"}));
    EXPECT_FALSE(snapshot.holds({"A"}));
    write_file(folder.path() / "A/Libs/mine.lua", "");
    EXPECT_FALSE(snapshot.holds({"A", "B"}));
}

}  // namespace tallowick
