/*
 * Checks how a downloaded interface bundle is unpacked, verified, started and dropped, and which
 * file of a release serves as installer. The bundle lives in one active folder: reading it hands
 * out its script and also marks it as started, and a read that finds the mark of an earlier start
 * deletes the folder unless the bundle was kept or pardoned in between. The order of these calls
 * therefore matters in the tests.
 */
#include "ota_ui.h"

#include <gmock/gmock.h>

#include "archive.h"
#include "build_settings.h"
#include "digest.h"
#include "failure_of.h"
#include "files.h"
#include "loopback_server.h"
#include "updater.h"

namespace tallowick {
namespace {

using testing::StartsWith;

class OtaUiTest : public testing::Test {
protected:
    // The active bundle folder is found through this variable, so it has to point into the
    // temporary folder before a test installs something.
    OtaUiTest() { setenv("XDG_DATA_HOME", folder.path().c_str(), 1); }

    std::string archive_of(const std::vector<std::pair<std::string, std::string>>& files) {
        std::vector<ArchiveItem> items;
        for (const auto& [name, text] : files) {
            // Sources get a number in their name, since an entry such as ../../evil must occur in
            // the archive without touching the disk.
            const auto source = folder.path() / ("source-" + std::to_string(items.size()));
            replace_file(source, text);
            items.push_back({name, source});
        }
        write_archive(folder.path() / "bundle.zip", items);
        return read_file(folder.path() / "bundle.zip").value();
    }

    void install(std::string_view version, std::uint32_t level) {
        fs::create_directories(active_ui_bundle_dir());
        replace_file(active_ui_bundle_dir() / "manifest.json",
            write_json(OtaUiManifest{std::string(version), level, "", "", "", ""}));
        replace_file(active_ui_bundle_dir() / "ui-bundle.js", "script");
    }

    TemporaryFolder folder;
};

TEST_F(OtaUiTest, ABundleThatWasClosedBeforeItDrewGetsOneMoreTry) {
    install("999.0.0", backendApiVersion);
    EXPECT_TRUE(read_active_ui_bundle());
    pardon_ui_bundle();
    EXPECT_TRUE(read_active_ui_bundle());
    // The first pardon bought one more start; a second one in a row buys none, so the bundle goes.
    pardon_ui_bundle();
    EXPECT_FALSE(read_active_ui_bundle());
    EXPECT_FALSE(fs::exists(active_ui_bundle_dir()));
}

TEST_F(OtaUiTest, RunsABundleOnlyWhileItFitsAndIsNewer) {
    EXPECT_FALSE(read_active_ui_bundle());
    install("999.0.0", backendApiVersion);
    EXPECT_EQ(active_ui_version(), "999.0.0");
    // Two rounds show that keep_ui_bundle settles a start; without it, the second read would drop
    // the bundle.
    for (int start = 0; start < 2; ++start) {
        EXPECT_EQ(read_active_ui_bundle()->js, "script");
        keep_ui_bundle();
    }
    // An equal version is not newer, and an interface made for a backend one level lower does not
    // fit; either reason is enough.
    for (const auto& [version, level] : {std::pair(programVersion, backendApiVersion),
             std::pair(std::string_view("999.0.0"), backendApiVersion - 1)}) {
        install(version, level);
        EXPECT_EQ(active_ui_version(), programVersion);
        EXPECT_FALSE(read_active_ui_bundle());
        EXPECT_FALSE(fs::exists(active_ui_bundle_dir()));
    }
    remove_active_ui_bundle();
}

TEST_F(OtaUiTest, DropsABundleThatWasStartedAndHasNotDrawn) {
    install("999.0.0", backendApiVersion);
    EXPECT_TRUE(read_active_ui_bundle());
    EXPECT_FALSE(read_active_ui_bundle());
    EXPECT_FALSE(fs::exists(active_ui_bundle_dir()));
}

TEST_F(OtaUiTest, TakesTwoFilesFromTheArchiveAndNothingElse) {
    const auto target = folder.path() / "target";
    fs::create_directory(target);
    unpack_ui_bundle(
        archive_of({{"dist/ui-bundle.js", "js"}, {"../../evil", "x"}, {"notes.txt", "x"}}), target);
    // The script is found although it lies in dist/ inside the archive, and it lands directly in
    // the target.
    EXPECT_EQ(read_file(target / "ui-bundle.js"), "js");
    EXPECT_EQ(std::distance(fs::directory_iterator(target), {}), 1);
    EXPECT_EQ(failure_of([&] { unpack_ui_bundle(archive_of({{"UI-bundle.js", "js"}}), target); }),
        "OTA UI bundle zip is missing ui-bundle.js");
    EXPECT_THAT(failure_of([&] { unpack_ui_bundle("no zip", target); }), StartsWith("Invalid OTA UI zip: "));
}

TEST_F(OtaUiTest, ChecksSumAndSignature) {
    constexpr auto sentence = "Downloaded update failed integrity check. Please try again.";
    OtaUiManifest manifest;
    manifest.sha256 = " " + upper(sha256_hex("bytes")) + "\n";
    // The checksum matches here; what is lacking is a signature, and that alone has to stop the
    // bundle.
    for (const auto* key : {"", "a key"})
        EXPECT_EQ(failure_of([&] { check_ui_bundle(manifest, "bytes", key); }), sentence);

    // An old interface with a valid signature must not be accepted as a newer one.
    constexpr auto key = "RWRvZiB0ZXN0c7b6SnWWckMNOJRhCVnrfJXz4eW/DOViOwKv7D00RZI3";
    manifest.signature =
        "untrusted comment: the key of the tests\n"
        "RURvZiB0ZXN0c2r+EQ78RJLXuSzBTHA7qoxs9Pbxw6SHeM5bN61nzMwOqe6pO8JNfvHr0YVvic0/"
        "ipDEZp6K98gbmrvVLTYt+gc=\n"
        "trusted comment: tallowick-ui-0.108.0\n"
        "2MHrNMU+c8unmxRj74glD0W0gxFGp/Tr9yXNdgKO9td1f++iKuBQWjwEEzJbze8QmW+hwV7NU5Ro8IArcM78Dg==\n";
    // The signed comment names 0.108.0, so the same signature passes a manifest of that version
    // and fails one that claims 0.109.0, although the bytes are equal.
    for (const auto& [version, answer] :
        {std::pair("0.108.0", "no failure"), std::pair("0.109.0", sentence)}) {
        manifest.uiVersion = version;
        EXPECT_EQ(failure_of([&] { check_ui_bundle(manifest, "bytes", key); }), answer) << version;
        EXPECT_EQ(failure_of([&] { check_ui_bundle(manifest, "other", key); }), sentence);
    }
}

TEST(Updater, PrefersTheSetupOverOtherInstallers) {
    const std::vector<GhAsset> assets = {
        {"a.zip", "1"}, {"a.msi", "2"}, {"A-SETUP.exe", "3"}, {"b.exe", "4"}};
    // The word setup counts in either case, so 3 wins over the .msi and the plain .exe; a .zip is
    // no installer and yields nothing.
    EXPECT_EQ(pick_installer_asset(assets), "3");
    EXPECT_EQ(pick_installer_asset({assets[0], assets[1]}), "2");
    EXPECT_EQ(pick_installer_asset({assets[0]}), std::nullopt);
}

}  // namespace
}  // namespace tallowick
