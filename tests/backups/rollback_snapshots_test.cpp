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

TEST(RollbackSnapshots, HoldWhatAChangeTookAndWhatItDid) {
    const TemporaryFolder folder;
    AppStore store(folder.path());
    const auto path = rollback_snapshot_path(store, "/AddOns", Provider::curse_forge, "42");
    const auto open = [&] { return open_rollback_snapshot(path); };
    const auto taken = folder.path() / "taken";
    EXPECT_THROW(open(), Failure);

    write_file(taken / "MyAddon/MyAddon.toc", "old");
    fs::create_directories(taken / "MyAddon_Options/empty");
    note_change(taken, {.arriving = {"MyAddon"}, .snapshot = path.filename()});
    keep_taken(store, taken);
    EXPECT_THAT(names_in(open()),
        ElementsAre(
            ".change.json", "MyAddon/", "MyAddon/MyAddon.toc", "MyAddon_Options/", "MyAddon_Options/empty/"));
    EXPECT_THAT(change_in(open()).value().arriving, ElementsAre("MyAddon"));

    write_file(taken / "MyAddon/MyAddon.toc", "newer");
    keep_taken(store, taken);  // of this nobody noted that it is to be kept
    const auto kept = open();
    EXPECT_EQ(kept.read(kept.entries()[2]), "old");
}

}  // namespace tallowick
