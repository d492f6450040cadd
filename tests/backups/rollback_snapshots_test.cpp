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

TEST(RollbackSnapshots, ReplaceTheEarlierOneOnlyWhenKept) {
    const TemporaryFolder folder;
    const AppStore store(folder.path());
    const auto addons = folder.path() / "AddOns";
    const auto path = rollback_snapshot_path(store, addons.native(), Provider::curse_forge, "42");
    const auto open = [&] {
        return open_rollback_snapshot(store, addons.native(), Provider::curse_forge, "42");
    };
    EXPECT_THROW(open(), Failure);

    write_file(addons / "MyAddon/MyAddon.toc", "old");
    fs::create_directories(addons / "MyAddon_Options/empty");
    NewRollbackSnapshot(path, addons, {"myaddon", "MyAddon_Options", "Gone"}).keep();
    EXPECT_THAT(names_in(open()),
        ElementsAre("MyAddon/", "MyAddon/MyAddon.toc", "MyAddon_Options/", "MyAddon_Options/empty/"));

    write_file(addons / "MyAddon/MyAddon.toc", "newer");
    { const NewRollbackSnapshot abandoned(path, addons, {"MyAddon"}); }
    NewRollbackSnapshot(path, addons, {"Gone"}).keep();
    const auto kept = open();
    EXPECT_EQ(kept.read(kept.entries()[1]), "old");
    EXPECT_EQ(entries_of(path.parent_path()).size(), 1u);
}

}  // namespace tallowick
