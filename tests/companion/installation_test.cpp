/*
 * Checks how the companion's files get into a client's add-on folder and when they are written
 * again. The fixture points a client at a temporary folder. Tests install with
 * `write_companion_files`, alter something on the disk and then look at what
 * `ensure_companion_current` returns, which is true only if it rewrote something. The last test
 * builds zip archives with a signed list of checksums and counts the files that `unpack_companion`
 * accepts.
 */
#include "installation.h"

#include "archive.h"
#include "build_settings.h"
#include "failure_of.h"
#include "files.h"
#include "text.h"
#include "write_file.h"

namespace tallowick {
namespace {

TEST(TocVersion, IsReadAndStamped) {
    EXPECT_EQ(stamp_toc_version("", "1.2.3"), "## Version: 1.2.3\n");
    EXPECT_EQ(stamp_toc_version("## Title: X\r\n\r\nA.lua\r\n", "1.2.3"),
        "## Title: X\n\nA.lua\n## Version: 1.2.3\n");
    // Every version line is replaced, also one without a value, and a last line without a line
    // break stays so.
    EXPECT_EQ(
        stamp_toc_version("## Version: 1\n## Version:\nA.lua", "2"), "## Version: 2\n## Version: 2\nA.lua\n");
    // A version line with only blanks is passed over, and the next one counts.
    EXPECT_EQ(read_toc_version("## Version: \t\r\n## Version: 1.2.3\r\n"), "1.2.3");
    EXPECT_EQ(read_toc_version("## version: 1"), std::nullopt);
}

class CompanionInstallation : public testing::Test {
protected:
    // Only the path is set. The folder itself does not exist until a test writes something there.
    CompanionInstallation() { client.addonsPath = addons; }

    // A file that cannot be read gives "missing", so a comparison fails with a readable text
    // instead of an exception.
    std::string text(std::string_view file) { return read_file(addons / file).value_or("missing"); }
    // Replaces the whole `.toc` file of the main module, so its interface line is gone unless
    // `line` has one.
    void set_installed_version(std::string_view line) {
        write_file(addons / "TallowickCompanion/TallowickCompanion.toc", line);
    }

    TemporaryFolder folder;
    fs::path addons = folder.path() / "Interface/AddOns";
    WowClient client;
};

TEST_F(CompanionInstallation, WritesEveryModuleAndKeepsWhatTheProgramMadeBefore) {
    // Three leftovers with different fates: data that the program made stays, while a file in its
    // former place and an unfinished temporary file are removed.
    write_file(addons / "TallowickCompanion_Guide/TallowickGuideData.lua", "made");
    write_file(addons / "TallowickCompanion/TallowickGuideSync.lua", "former place");
    write_file(addons / "TallowickCompanion_Armory/Armory.lua.0-1.tmp", "a process ended here");
    write_companion_files(client, "999.0.0");
    // The 25 characters end inside the second number. That is enough to show that the list starts
    // with 120200 and goes on, and every module must start with the same text.
    const auto interfaces = text("TallowickCompanion/TallowickCompanion.toc").substr(0, 25);
    EXPECT_EQ(interfaces, "## Interface: 120200, 120");
    for (const std::string module : {"", "_Cooldowns", "_Guide", "_Codex", "_Armory", "_LootCouncil"}) {
        const auto name = "TallowickCompanion" + module;
        EXPECT_EQ(read_toc_version(text(name + "/" + name + ".toc")), "999.0.0") << name;
        EXPECT_EQ(text(name + "/" + name + ".toc").find('\r'), std::string::npos) << name;
        EXPECT_EQ(text(name + "/" + name + ".toc").substr(0, interfaces.size()), interfaces) << name;
    }
    EXPECT_TRUE(contains(text("TallowickCompanion_Codex/Codex.lua"), "recordCodexItem"));
    EXPECT_EQ(text("TallowickCompanion_Guide/TallowickGuideData.lua"), "made");
    // The queue file did not exist before, so it gets a default that keeps a value the global
    // already has.
    EXPECT_EQ(text("TallowickCompanion_Codex/TallowickCodexQueue.lua"),
        "TallowickCodexQueue = TallowickCodexQueue or nil\n");
    EXPECT_FALSE(fs::exists(addons / "TallowickCompanion/TallowickGuideSync.lua"));
    EXPECT_FALSE(fs::exists(addons / "TallowickCompanion_Armory/Armory.lua.0-1.tmp"));
}

TEST_F(CompanionInstallation, TellsWhichFileCouldNotBeWritten) {
    write_file(addons / "TallowickCompanion_Guide", "a file in the way");
    // The text after these 46 characters is not compared.
    EXPECT_EQ(failure_of([&] { write_companion_files(client, "1"); }).substr(0, 46),
        "Failed creating TallowickCompanion_Guide folde");
}

TEST_F(CompanionInstallation, KeepsAnInstalledOneCurrent) {
    // Without an installed companion there is nothing to keep current, and the call must not
    // create the folder either.
    EXPECT_FALSE(ensure_companion_current(client, programVersion));
    EXPECT_FALSE(fs::exists(addons));

    write_companion_files(client, programVersion);
    // Equal and newer versions stay, and so does one that is not a number. An older, absent or
    // unreadable version leads to a rewrite. So does an interface line that names only 110200,
    // although the version beside it is newer.
    const std::pair<std::string, bool> cases[] = {{"## Version: 0.1.0", true},
        {"## Version: " + std::string(programVersion), false},
        {"## Version: 999.0.0", false},
        {"## Version: dev", false},
        {"## Interface: 110200\n## Version: 999.0.0", true},
        {"## Title: X", true},
        {"\xFF", true}};
    for (const auto& [line, rewrites] : cases) {
        set_installed_version(line);
        EXPECT_EQ(ensure_companion_current(client, programVersion), rewrites) << line;
    }
    // The last case above ended in a rewrite, so the version is current again and the absent file
    // alone must cause this one.
    fs::remove(addons / "TallowickCompanion_Codex/Codex.lua");
    EXPECT_TRUE(ensure_companion_current(client, programVersion));
    EXPECT_NE(text("TallowickCompanion_Codex/Codex.lua"), "missing");
}

// The interface versions in the game's own file, and those that the companion must name so that the game
// loads it.
TEST_F(CompanionInstallation, NamesTheVersionOfTheInstalledGame) {
    const auto game = folder.path() / "game";
    client.path = game / "_forever_";
    client.flavor = Flavor::forever;
    const auto patch = [&](std::string_view version) {
        // Only the last row is both active and of the product `wowf`. The other two make sure that
        // neither another product nor an inactive row is taken.
        write_file(game / ".build.info",
            "Active!DEC:1|Version!STRING:0|Product!STRING:0\n1|12.1.5.62012|wow\n0|1.60.2.70900|wowf\n1|" +
                std::string(version) + "|wowf\n");
    };
    const auto names = [&](std::string_view interface) {
        const auto contents = text("TallowickCompanion_Guide/TallowickCompanion_Guide.toc");
        return contains(lines_of(contents).front(), interface);
    };
    patch("1.60.4.72001");
    write_companion_files(client, "999.0.0");
    // 1.60.4 becomes 1 * 10000 + 60 * 100 + 4 = 16004. The build number after it has no part in
    // this.
    EXPECT_TRUE(names(", 16004"));
    EXPECT_FALSE(ensure_companion_current(client, "999.0.0"));

    // This text shows whether the Lua files are touched. When only the game's patch has changed,
    // the new number must get into the `.toc` files while the code of the module stays as it is.
    write_file(addons / "TallowickCompanion/TallowickCompanion.lua", "a newer companion");
    patch("1.60.5.73001");
    EXPECT_TRUE(ensure_companion_current(client, "999.0.0"));
    EXPECT_TRUE(names(", 16004, 16005"));
    EXPECT_EQ(text("TallowickCompanion/TallowickCompanion.lua"), "a newer companion");
    // None of these gives a usable number. In "1.600.5" the middle part does not fit into its two
    // digits: the sum would be 70005, which reads as version 7.0.5.
    for (const auto nonsense : {"", "1.60", "1.x.5", "1.600.5"}) {
        patch(nonsense);
        EXPECT_FALSE(ensure_companion_current(client, "999.0.0")) << nonsense;
    }
}

TEST_F(CompanionInstallation, DoesNotClaimARewriteThatFailed) {
    write_companion_files(client, programVersion);
    set_installed_version("## Version: 0.1.0");
    // With a file where the folder should be, the rewrite must fail. The old version number then
    // has to stay in the main `.toc` file, since a new one would make the half-written companion
    // look current.
    fs::remove_all(addons / "TallowickCompanion_Armory");
    write_file(addons / "TallowickCompanion_Armory", "a file in the way");
    EXPECT_FALSE(ensure_companion_current(client, programVersion));
    EXPECT_EQ(read_toc_version(text("TallowickCompanion/TallowickCompanion.toc")), "0.1.0");
}

// The checksums below were signed with the minisign program.
constexpr std::string_view key = "RWSGTiyfKppzE79/e0g1m2n51v6QXMnMAwuZitdKkO0lQ51RDrrslPo5";
// The checksums belong to the exact bytes that the test below writes, including the `\r\n` in the
// `.toc` file. Whoever changes those texts needs new checksums, and then a new signature over the
// list.
constexpr std::string_view sums =
    "931549757a068693218c6f33f94a78b6a435ccd6b6211ce6bee071332b3e14c8  "
    "TallowickCompanion/TallowickCompanion.toc\n"
    "946828450247cd82f8b250fae92b3aece17210738b451ce4dc966e391a1270ae  TallowickCompanion_Guide/Guide.lua\n";
constexpr std::string_view signature =
    "untrusted comment: signature from minisign secret key\n"
    "RUSGTiyfKppzE99X/Kcjna623zkvi1Rs26Iy1HCw5SJBpyevG1WwA6lOedJu0SgRb0ia95qquwGj3WOip7NVVwQTR3FX1hYhmw8=\n"
    "trusted comment: companion 99\n"
    "gRGCDQyPr/c5kFhc80Dn5WaXrXaq7u4x0Ih/q4jdnmXlIaNdC6ByulMffBwUwgSJsJoZ9kUIkKhf/oy0sn9IDA==\n";

TEST(DownloadedCompanion, IsUsedOnlyWhenTheReleaseKeyVouchesForEveryFile) {
    const TemporaryFolder folder;
    const auto source = folder.path() / "source";
    const auto unpack = [&](std::string_view releaseKey) {
        write_archive(folder.path() / "companion.zip", items_below(source));
        const auto files = unpack_companion(*read_file(folder.path() / "companion.zip"), releaseKey);
        // The number of accepted files, or -1 if the archive as a whole was refused.
        return files ? static_cast<int>(files->size()) : -1;
    };
    write_file(source / "SHA256SUMS", sums);
    write_file(source / "SHA256SUMS.minisig", signature);
    write_file(source / "TallowickCompanion/TallowickCompanion.toc", "## Title: X\r\n## Version: 99.0.0\r\n");
    write_file(source / "TallowickCompanion_Guide/Guide.lua", "newer = true\n");
    write_file(source / "TallowickCompanion_Guide/deeper/Guide.lua", "ignored");
    write_file(source / "OtherAddon/Other.lua", "ignored");
    // Only the two listed files count. The deeper folder and the other add-on are left out without
    // making the archive invalid.
    EXPECT_EQ(unpack(key), 2);
    EXPECT_EQ(unpack(""), -1);

    // Unlike the ignored files above, this one lies where a module's file belongs. As the list
    // does not name it, the whole archive is refused.
    write_file(source / "TallowickCompanion_Codex/Codex.lua", "not in the list");
    EXPECT_EQ(unpack(key), -1);
    // Removed again, so that the next refusal can only come from the changed content of
    // `Guide.lua`.
    fs::remove_all(source / "TallowickCompanion_Codex");
    write_file(source / "TallowickCompanion_Guide/Guide.lua", "newer = 'changed'\n");
    EXPECT_EQ(unpack(key), -1);
    EXPECT_FALSE(unpack_companion("no archive", key));
}

}  // namespace
}  // namespace tallowick
