/*
 * Scans an AddOns folder for empty folders and folders without a .toc file, then cleans some of
 * them by name. One test builds all kinds of folders in a temporary home, compares the reported
 * issues and then checks which of the requested names clean_addon_folders really removes.
 */
#include "health.h"

#include <gmock/gmock.h>

#include "track_addon.h"
#include "write_file.h"

namespace tallowick {

using testing::ElementsAre;

TEST(Health, FindsAndCleansWhatTheGameCannotUse) {
    const TemporaryFolder home;
    AppStore store(home.path());
    const WowClient client{.addonsPath = home.path() / "AddOns"};
    const fs::path addons = client.addonsPath;
    EXPECT_TRUE(scan_addon_health(store, client).empty());  // this folder does not exist yet

    // The record spells Tracked in another case, and that folder is still not reported for its
    // missing .toc file. Being tracked does not help "c", which is empty and is reported.
    TrackedAddon tracked{.externalId = "t", .folders = {"TRACKED", "c"}};
    track_addon(store, client.addonsPath, tracked);
    for (const auto* name : {"b", "A", "c", ".tallowick-stage-1-0", "Blizzard_AuctionUI"}) {
        fs::create_directories(addons / name);
    }
    write_file(addons / "Tracked/x.lua", "");
    write_file(addons / "Good/Good.TOC", "");
    write_file(addons / "Blizzard/Inner/Inner.toc", "");
    write_file(addons / "file.txt", "");

    std::vector<std::string> issues;
    for (const auto& issue : scan_addon_health(store, client))
        issues.push_back(issue.folderName + " " + issue.kind);
    // The order ignores case, so "b" comes before "Blizzard" and "A" comes first. The stage folder
    // and Blizzard_AuctionUI are empty too but do not appear.
    EXPECT_THAT(
        issues, ElementsAre("A empty_folder", "b empty_folder", "Blizzard missing_toc", "c empty_folder"));

    // Boss mods and similar add-ons play the player's own sounds from such folders.
    EXPECT_THAT(clean_addon_folders(client, {"b", "Blizzard"}, true), ElementsAre("b"));
    EXPECT_TRUE(fs::exists(addons / "Blizzard/Inner/Inner.toc"));

    write_file(home.path() / "x/kept", "");
    fs::create_directory_symlink(home.path() / "x", addons / "Link");
    // Only "A" and the link may go. The other names lead outside, belong to the game in another
    // case, are a stage folder, are empty or missing, or mean a file.
    EXPECT_THAT(clean_addon_folders(client,
                    {"A",
                        "../x",
                        "blizzard_AuctionUI",
                        ".tallowick-stage-1-0",
                        "",
                        "Gone",
                        "file.txt",
                        home.path() / "x",
                        "Link"}),
        ElementsAre("A", "Link"));
    // Removing the link must not follow it, so the file behind it is still there.
    EXPECT_TRUE(fs::exists(home.path() / "x/kept"));
    EXPECT_TRUE(fs::exists(addons / "Blizzard_AuctionUI"));
}

}  // namespace tallowick
