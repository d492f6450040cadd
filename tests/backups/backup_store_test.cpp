/*
 * Covers the metadata file that lies beside the backups, keyed by their file names, and the texts
 * that go into such names or tell which machine made a backup.
 */
#include "backup_store.h"

#include <gtest/gtest.h>

#include "write_file.h"

namespace tallowick {

TEST(BackupStore, KeepsMetadataByFileName) {
    const TemporaryFolder folder;
    write_file(
        folder.path() / "backups_meta.json", R"({"a.zip": {"sha256": "12", "cloudId": null, "later": 1}})");
    backups_meta(folder.path()).change([](BackupsMeta& meta) { meta["b.zip"].machineName = "Desk"; });
    const auto meta = backups_meta(folder.path()).read();
    ASSERT_EQ(meta.size(), 2u);
    EXPECT_EQ(meta.at("a.zip").sha256, "12");
    EXPECT_EQ(meta.at("b.zip").machineName, "Desk");
    // The null that was read is not written back: an unset field is left out of the file.
    EXPECT_EQ(read_file(folder.path() / "backups_meta.json")->find("cloudId"), std::string::npos);
}

TEST(BackupStore, AsidesADamagedMetadataFile) {
    const TemporaryFolder folder;
    write_file(folder.path() / "backups_meta.json", "{\"a.zip\": ");
    EXPECT_TRUE(backups_meta(folder.path()).read().empty());
    // Even a change that does nothing writes the file anew; the damaged one lives on as .bad.
    backups_meta(folder.path()).change([](BackupsMeta&) {});
    EXPECT_EQ(read_file(folder.path() / "backups_meta.json"), "{}");
    EXPECT_TRUE(fs::exists(folder.path() / "backups_meta.json.bad"));
}

TEST(BackupStore, MakesTextsFitForFileNames) {
    EXPECT_EQ(sanitize_backup_name_part("a/b\\..c"), "a_b___c");
    // The two bytes of ü become one underscore.
    EXPECT_EQ(sanitize_backup_name_part("Frühjahr 2"), "Fr_hjahr_2");
    EXPECT_EQ(shown_machine_name(" MyPC.local\n"), "MyPC");
    EXPECT_EQ(shown_machine_name("My\tPC\u0085"), "MyPC");
    EXPECT_EQ(shown_machine_name("\x01"), "Desktop");
    EXPECT_EQ(shown_machine_name(std::string(70, 'x')).size(), 64u);
    EXPECT_EQ(read_machine_info().machineId.size(), 12u);
}

}  // namespace tallowick
