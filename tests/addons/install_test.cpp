/*
 * Runs installing, updating, rolling back, removing and undoing on real folders below a temporary
 * home. The fixture Install sets up two tracked add-ons and the answers that a local server plays
 * in place of the catalogues. A test usually changes the answers, the folders or the stored
 * records, calls one of the fixture's short methods and then compares the disk with the records.
 * Both must fit together after each step, also when a download fails, several updates run at once
 * or another add-on shares a folder.
 */
#include "install.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <future>

#include "addon_archive.h"
#include "archive.h"
#include "catalogues/played_services.h"
#include "failure_of.h"
#include "rollback.h"
#include "rollback_snapshots.h"
#include "scan.h"
#include "track_addon.h"
#include "write_file.h"

namespace tallowick {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

std::string ok(std::string_view body) { return LoopbackServer::answer(200, body); }

// Answers for a project whose newest file has the number 9, so an installation without a wanted
// file asks for files/9. The text in more goes behind the last field and must begin with a comma.
std::string mod(int id, std::string_view name, std::string_view more = "") {
    return R"({"data": {"id": )" + std::to_string(id) + R"(, "name": ")" + std::string(name) +
           R"(", "slug": "x",
        "latestFilesIndexes": [{"gameVersion": "12.0.1", "fileId": 9, "filename": "x.zip", "releaseType": 1,
        "gameVersionTypeId": 517}])" +
           std::string(more) + "}}";
}

// Describes one file of a project. The modId stays 7 even where a test uses it for project 8 or
// 12. Without a downloadUrl in more, the file counts as withheld.
std::string file(int id, std::string_view name, std::string_view more = "") {
    return R"({"data": {"id": )" + std::to_string(id) + R"(, "modId": 7, "displayName": ")" +
           std::string(name) +
           R"(", "fileName": "x.zip", "releaseType": 1, "fileDate": "", "gameVersions": ["12.0.1"])" +
           std::string(more) + "}}";
}

// One tracked add-on with the name My. CurseForge has version 2 of it.
class Install : public testing::Test {
protected:
    // Leaves two records, and the tests rely on their order: list[0] is "other" from GitHub with
    // Shared, list[1] is project 7 with My and Shared. The first record spells its folder in
    // capitals, unlike the disk.
    Install() {
        write_file(addons / "My/My.toc", "## Version: 1");
        write_file(addons / "Shared/Shared.toc", "of both");
        track_addon(store, client.addonsPath, {.provider = Provider::git_hub, .externalId = "other"});
        store.update_state([&](PersistedState& state) {
            auto& list = client_list(state, client.addonsPath);
            list[0].folders = {"SHARED"};
            list[0].mainFolder = "Shared";
            list.push_back({.provider = Provider::curse_forge,
                .externalId = "7",
                .folders = {"My", "Shared"},
                .mainFolder = "My"});
        });
        // Some keys end with a space, which ends the path of the request. This keeps mods/7 apart
        // from mods/7/files/9.
        answers = {
            {"GET /curseforge_keys", ok(R"({"token": "key"})")},
            {"GET /curseforge/v1/mods/7 ", ok(mod(7, "My"))},
            {"GET /curseforge/v1/mods/7/files/9 ", ok(file(9, "My 2", url("/my.zip")))},
            {"GET /my.zip", ok(archive({{"My/My.toc", "## Version: 2"}}))},
        };
    }

    // Begins with a comma because it is passed as more to file, possibly with further fields
    // behind it.
    std::string url(std::string_view path) { return R"(, "downloadUrl": ")" + services.address(path) + "\""; }

    // Packs the given files into a real .zip archive and returns its bytes, not its path, because
    // the folder it is built in exists only during this call.
    std::string archive(const std::map<std::string, std::string>& files) {
        const TemporaryFolder source;
        for (const auto& [path, bytes] : files) write_file(source.path() / "in" / path, bytes);
        write_archive(source.path() / "x.zip", items_below(source.path() / "in"));
        return *read_file(source.path() / "x.zip");
    }

    // Plays the current answers before each installation, so a test can change one entry of
    // answers and simply install again.
    InstalledAddon install(Provider provider = Provider::curse_forge, const std::string& id = "7",
        std::optional<std::string> file = {}) {
        services.play(answers);
        return install_addon(store, catalogues, events, client, {provider, id, std::move(file)});
    }
    // The result tells whether a copy was kept from which the removal can be undone. The tests get
    // false when they pass withoutCopy while no copy can be written.
    bool uninstall(Provider provider, const std::optional<std::string>& id, std::vector<std::string> folders,
        bool withoutCopy = false) {
        return uninstall_addon(store, client, provider, id, std::move(folders), withoutCopy);
    }
    std::vector<std::string> rollback() { return rollback_addon(store, client, Provider::curse_forge, "7"); }

    // Returns a copy, so later changes to the store do not show in it. If there is no such record,
    // it is a default one, and the tests recognise that by its empty externalId. The provider is
    // not compared.
    TrackedAddon record(std::string_view id = "7") {
        for (auto& addon : store.tracked_addons_for_client(client.addonsPath)) {
            if (addon.externalId == id) return addon;
        }
        return {};
    }
    // Gives the whole text of the .toc file, not only its version, or "gone" if the file cannot be
    // read.
    std::string version() { return read_file(addons / "My/My.toc").value_or("gone"); }

    // All tests share this one server, so each must play its own answers before it makes a
    // request.
    PlayedServices& services = PlayedServices::get();
    PlayedServices::Answers answers;
    // The order of these members matters: addons and store are built from home, and catalogues
    // from store and http, so each must come after what it uses.
    TemporaryFolder home;
    const fs::path addons = home.path() / "AddOns";
    AppStore store{home.path()};
    HttpClient http{"test"};
    Catalogues catalogues{store, http};
    std::vector<std::string> told;
    // Installations may run in several threads at once and all report to the same list, so each
    // push needs the lock.
    std::mutex tellLock;
    const Events events{[this](std::string_view, std::string payload) {
        const std::lock_guard guard(tellLock);
        told.push_back(std::move(payload));
    }};
    const WowClient client{.flavor = Flavor::retail, .addonsPath = addons};
};

}  // namespace

TEST_F(Install, AnUpdateCanBeRolledBack) {
    // The pin and everything else in the record must survive both the update and the rollback,
    // which is why whole records are compared below.
    store.set_addon_pinned(client.addonsPath, Provider::curse_forge, "7", true);
    const auto before = record();
    answers["GET /curseforge/v1/mods/7 "] = ok(mod(7, "My", R"(, "summary": "Shows what is mine.")"));
    const auto row = install(Provider::curse_forge, "7", "9");
    EXPECT_EQ(row.id + " " + row.summary, "curse_forge:7 Shows what is mine.");
    EXPECT_TRUE(row.pinned && row.hasRollback);
    EXPECT_EQ(version(), "## Version: 2");
    EXPECT_EQ(read_file(addons / "Shared/Shared.toc"), "of both");
    EXPECT_EQ(record().installedFileId, "9");
    // A download stops at 99 percent, and 100 comes only with "done", after the folders are in
    // place. While unpacking there is no percentage. The key spells the provider differently from
    // the row's id above.
    EXPECT_THAT(told,
        ElementsAre(R"({"key":"CurseForge:7","stage":"downloading","percent":0})",
            R"({"key":"CurseForge:7","stage":"downloading","percent":99})",
            R"({"key":"CurseForge:7","stage":"extracting","percent":null})",
            R"({"key":"CurseForge:7","stage":"done","percent":100})"));

    EXPECT_THAT(rollback(), ElementsAre("My"));
    EXPECT_EQ(version(), "## Version: 1");
    EXPECT_EQ(record(), before);

    rollback();  // undoes the rollback
    EXPECT_EQ(version(), "## Version: 2");
    EXPECT_EQ(record().installedFileId, "9");
}

TEST_F(Install, AnUpdateWithoutTheGamesDiskSaysSo) {
    const auto place = strip_verbatim_prefix(client.addonsPath);
    // The store remembers that the game was seen here. Together with the folder that is missing
    // next, this tells a disk that is not connected from an add-on that was removed.
    store.update_state([&](PersistedState& state) { state.seenClients = {{.place = place}}; });
    fs::remove_all(addons);
    const WantedAddon update{.provider = Provider::curse_forge, .externalId = "7", .foldersBefore = {"My"}};
    const auto told = failure_of([&] { install_addon(store, catalogues, events, client, update); });
    EXPECT_THAT(told, HasSubstr("is no longer at"));  // and does not say that the add-on was removed
}

TEST_F(Install, AFailedUpdateKeepsTheAddonAndItsRollback) {
    // This makes the copy of version 1. The rollback at the end must still reach it, which would
    // fail if one of the four failed attempts had stored version 2 in its place.
    install();
    // Announces 999 bytes but sends only two, so the connection ends too early.
    answers["GET /my.zip"] = "HTTP/1.1 200 OK\r\nContent-Length: 999\r\n\r\nPK";
    EXPECT_EQ(
        failure_of([&] { install(); }), "The download was interrupted before finishing. Please try again.");
    answers["GET /my.zip"] = ok("no archive");
    EXPECT_EQ(
        failure_of([&] { install(); }), "Downloaded file was not a valid .zip archive. Please try again.");
    // A proper archive, but without a .toc file. So it fails only after the download and the
    // unpacking of its list have worked.
    answers["GET /my.zip"] = ok(archive({{"My/readme.txt", ""}}));
    EXPECT_THAT(failure_of([&] { install(); }), HasSubstr("valid World of Warcraft addon"));
    answers.erase("GET /my.zip");
    EXPECT_EQ(failure_of([&] { install(); }),
        "The addon download link is temporarily unavailable. Please try again.");
    EXPECT_EQ(version(), "## Version: 2");
    rollback();
    EXPECT_EQ(version(), "## Version: 1");
}

TEST_F(Install, BringsWhatItNeeds) {
    // Only relationType 3, a required dependency, is installed. Project 10 has type 2 and must not
    // even be asked for. Project 11 is required but has no answer here, and that must not stop the
    // installation.
    answers["GET /curseforge/v1/mods/7/files/9 "] = ok(file(9,
        "My 2",
        url("/my.zip") +
            R"(, "dependencies": [{"modId": 8, "relationType": 3}, {"modId": 10, "relationType": 2},
        {"modId": 11, "relationType": 3}])"));
    answers["GET /curseforge/v1/mods/8 "] = ok(mod(8, "Library"));
    // The library needs a further add-on and also project 7, which is being installed already. The
    // search must follow the first and not run in a circle with the second.
    answers["GET /curseforge/v1/mods/8/files/9 "] = ok(file(9,
        "Library 1",
        url("/library.zip") +
            R"(, "dependencies": [{"modId": 12, "relationType": 3}, {"modId": 7, "relationType": 3}])"));
    answers["GET /curseforge/v1/mods/12 "] = ok(mod(12, "Deeper"));
    answers["GET /curseforge/v1/mods/12/files/9 "] = ok(file(9, "Deeper 1", url("/deeper.zip")));
    answers["GET /deeper.zip"] = ok(archive({{"Deeper/Deeper.toc", ""}}));
    answers["GET /library.zip"] = ok(archive({{"Library/Library.toc", ""}}));
    track_addon(store,
        client.addonsPath,  // the player has deleted the add-on's folder manually
        {.provider = Provider::curse_forge, .externalId = "8", .folders = {"Library"}});
    // Names only what was really installed, in the order it was found: the library first, then
    // what the library needs. Project 11 is missing from the text.
    EXPECT_EQ(install().summary, " (+ installed dependencies: Library, Deeper)");
    EXPECT_TRUE(fs::exists(addons / "Library/Library.toc"));
    EXPECT_TRUE(fs::exists(addons / "Deeper/Deeper.toc"));
    EXPECT_EQ(install().summary, "");  // the library is installed now
    // Takes away the record but leaves the folder, so the next installation can find the library
    // only on the disk.
    store.update_state([&](PersistedState& state) {
        std::erase_if(client_list(state, client.addonsPath),
            [](const TrackedAddon& addon) { return addon.externalId == "8"; });
    });
    EXPECT_EQ(install().summary, "");  // no matter where it came from

    // Now the library has a second folder that is not on the disk. If it were installed again,
    // Library_New would appear in the summary.
    answers["GET /library.zip"] =
        ok(archive({{"Library/Library.toc", ""}, {"Library_New/Library_New.toc", ""}}));
    track_addon(store,
        client.addonsPath,
        {.provider = Provider::git_hub, .externalId = "me/library", .folders = {"Library"}, .pinned = true});
    EXPECT_EQ(install().summary, "");  // although some of the folders are missing
    // The record from GitHub is still there and pinned, so the library from CurseForge has not
    // replaced it.
    EXPECT_TRUE(record("me/library").pinned);
    EXPECT_THAT(services.requests("GET /curseforge/v1/mods/10"), IsEmpty());
}

TEST_F(Install, TakesWhatCurseForgeWithholdsFromItsOtherHome) {
    answers["GET /curseforge/v1/mods/7 "] =
        ok(mod(7, "My", R"(, "links": {"websiteUrl": "w", "sourceUrl": "https://github.com/me/my"})"));
    // This answer has no download address. The project's sourceUrl leads to GitHub, whose latest
    // release then supplies the archive.
    answers["GET /curseforge/v1/mods/7/files/9 "] = ok(file(9, "My 2"));
    answers["GET /github_api/repos/me/my/releases/latest"] =
        ok(R"({"tag_name": "2", "html_url": "h", "assets": [
        {"name": "my.zip", "browser_download_url": ")" +
            services.address("/my.zip") + R"("}]})");
    // The bytes come from GitHub, but the add-on stays one of CurseForge, so later updates are
    // still looked up there.
    EXPECT_EQ(install().provider, Provider::curse_forge);
    EXPECT_EQ(version(), "## Version: 2");
}

TEST_F(Install, LooksThroughAReleaseThatDoesNotSayWhichArchiveIsForWhichGame) {
    const auto asset = [&](const std::string& name) {
        return R"({"name": ")" + name + R"(.zip", "browser_download_url": ")" +
               services.address("/" + name + ".zip") + "\"}";
    };
    // The two archives differ only inside: 11509 is an interface of Classic Era and 120105 one of
    // Retail. The names in the release must not decide.
    answers["GET /era.zip"] = ok(archive({{"My/My.toc", "## Interface: 11509\n## Version: era"}}));
    answers["GET /retail.zip"] = ok(archive({{"My/My.toc", "## Interface: 120105\n## Version: retail"}}));
    const auto release = [&](const std::string& assets) {
        answers["GET /github_api/repos/me/my/releases/latest"] =
            ok(R"({"tag_name": "2", "html_url": "h", "assets": [)" + assets + "]}");
    };
    // The archive for the wrong game comes first, so it has to be opened and passed over before
    // the right one is found.
    release(asset("era") + "," + asset("retail"));
    install(Provider::git_hub, "me/my");
    EXPECT_EQ(version(), "## Interface: 120105\n## Version: retail");
    release(asset("retail") + "," + asset("era"));
    // Drops the remembered release, so that the changed list of archives is asked for again.
    catalogues.github.forget("me/my");  // an hour later
    answers["GET /retail.zip"] = ok("no archive");
    EXPECT_THAT(failure_of([&] { install(Provider::git_hub, "me/my"); }), HasSubstr("Please try again."));
    // One archive could not be read, so it is still unknown whether the release suits this game.
    // It must not be remembered as one for other games, or a later try would not look again.
    EXPECT_THAT(store.read_state().foreignReleases, IsEmpty());
    release(asset("era"));
    catalogues.github.forget("me/my");
    EXPECT_EQ(failure_of([&] { install(Provider::git_hub, "me/my"); }),
        "me/my does not have a compatible release for Retail yet.");
}

TEST_F(Install, TheMainFolderTellsForWhichGameAnArchiveIs) {
    // Fonts supports both games, My only Retail. So the answer must follow My, with a catalogue's
    // number in its .toc file and also without one.
    for (const auto* number : {"\n## X-WoWI-ID: 5", ""}) {
        const auto found =
            look_into_archive(Archive::holding(archive({{"Fonts/Fonts.toc", "## Interface: 120105, 11509"},
                {"My/My.toc", std::string("## Interface: 120105") + number},
                {"My/My.lua", ""}})));
        ASSERT_TRUE(found);
        EXPECT_TRUE(found->suits(Flavor::retail));
        EXPECT_FALSE(found->suits(Flavor::classic_era)) << number;
    }
}

TEST_F(Install, SaysWhatCannotBeInstalled) {
    EXPECT_EQ(failure_of([&] { install(Provider::local); }), "Local-only addons cannot be updated online.");
    // These are letters, a sign, a space in front, a number too large for 32 bits and nothing at
    // all. Each must be refused as a whole, not read up to the first wrong character as 12 would
    // be from "12a".
    for (const auto* id : {"12a", "-5", " 123", "99999999999", ""}) {
        EXPECT_EQ(failure_of([&] { install(Provider::curse_forge, id); }),
            "Could not look up that CurseForge addon.");
    }
    answers.erase("GET /curseforge/v1/mods/7 ");
    services.play(answers);  // neither the project nor this file exists any more
    const auto update = [&] {
        install_addon(store, catalogues, events, client, {Provider::curse_forge, "7", "404"});
    };
    EXPECT_EQ(failure_of(update), "Could not load addon details from CurseForge.");
    // The project exists again but lists no files, which must give another message than a project
    // that cannot be loaded.
    answers["GET /curseforge/v1/mods/7 "] = ok(R"({"data": {"id": 7, "name": "My", "slug": "my"}})");
    EXPECT_EQ(failure_of([&] { install(); }), "My does not have a compatible release for Retail yet.");
    // None of the failed attempts above may have left a copy behind.
    EXPECT_EQ(failure_of([&] { rollback(); }), "No rollback snapshot available for this addon");
}

TEST_F(Install, TwoUpdatesAtOnceTakeTurns) {
    // The answers are played once before the threads start. The fixture's install would play them
    // again in each thread.
    services.play(answers);
    const auto run = [&] {
        return install_addon(store, catalogues, events, client, {Provider::curse_forge, "7", "9"});
    };
    std::vector<std::future<InstalledAddon>> runs;
    // With launch::async each run gets a thread of its own. Without it, the runs could be put off
    // until get is called and then never overlap.
    for (int i = 0; i != 8; ++i) runs.push_back(std::async(std::launch::async, run));
    // An exception in a thread is thrown again by get, so a failed run also fails the test.
    for (auto& each : runs) EXPECT_THAT(each.get().folders, ElementsAre("My"));
    EXPECT_EQ(version(), "## Version: 2");
    // My and Shared are all that is left, so no run has forgotten a folder for staging or backup.
    EXPECT_EQ(entries_of(addons).size(), 2u);
    EXPECT_EQ(entries_of(home.path() / "rollback").size(), 1u);
}

TEST_F(Install, AnArchiveOfThePlayersOwnIsKnownByItsVersion) {
    // First there is file 9 of the catalogue in the record, so that the checks below can show what
    // the player's archive changes in it.
    install();
    write_file(home.path() / "my.zip", archive({{"My/My.toc", "## Version: 3"}}));
    EXPECT_THAT(install_local_zip(store, client, home.path() / "my.zip"), ElementsAre("My"));
    EXPECT_EQ(record().installedVersion, "3");
    // The archive is not known to be a file of the catalogue, so the old number must go. Otherwise
    // the record would claim that file 9 is still installed.
    EXPECT_EQ(record().installedFileId, std::nullopt);
    // No third record has come up: the archive was recognised as project 7.
    EXPECT_EQ(store.tracked_addons_for_client(client.addonsPath).size(), 2u);
}

// The new version has given up two parts and a catalogue's number. One part only needs the other one.
TEST_F(Install, AnArchiveOfThePlayersOwnReplacesAllPartsOfTheOlderVersion) {
    const std::string number = "## X-Curse-Project-ID: 7\n";
    write_file(addons / "My/My.toc", number + "## X-WoWI-ID: 5");
    write_file(addons / "My_Raids/My_Raids.toc", number + "## X-WoWI-ID: 5\n## Dependencies: My");
    // My_Test has no number and names only My_Raids. It can be recognised as a part only by way of
    // that folder, which itself is known by its number and by needing My.
    write_file(addons / "My_Test/My_Test.toc", "## Dependencies: My_Raids");
    store.update_state([&](PersistedState& state) {
        client_list(state, client.addonsPath)[1].folders = {"My", "My_Raids", "My_Test"};
    });
    write_file(home.path() / "my.zip", archive({{"My/My.toc", number}}));
    install_local_zip(store, client, home.path() / "my.zip");
    // My and Shared remain. My_Raids and My_Test are gone although the new archive does not
    // mention them.
    EXPECT_THAT(entries_of(addons), SizeIs(2));  // including the folder of another add-on
    EXPECT_THAT(record().folders, ElementsAre("My"));
}

// Another add-on has taken over the whole collection, so none of its folders would leave.
TEST_F(Install, OneAddonOfACollectionIsNotTakenForTheCollection) {
    write_file(addons / "Suite/Suite.toc", "");
    store.update_state([&](PersistedState& state) {
        auto& list = client_list(state, client.addonsPath);
        // Both records now contain My, but neither has it as its main folder. Project 8 brings My
        // alone, and this must not be taken for a new home of project 7.
        list[0].folders = {"Big", "My", "Suite"};
        list[0].mainFolder = "Big";
        list[1].folders = {"My", "Suite"};
        list[1].mainFolder = "Suite";
    });
    answers["GET /my.zip"] = ok(archive({{"My/My.toc", "## X-Curse-Project-ID: 8"}}));
    answers["GET /curseforge/v1/mods/8 "] = ok(mod(8, "My"));
    answers["GET /curseforge/v1/mods/8/files/9 "] = ok(file(9, "My 1", url("/my.zip")));
    install(Provider::curse_forge, "8");
    EXPECT_THAT(record("7").folders, ElementsAre("My", "Suite"));
}

TEST_F(Install, ARollbackBringsBackTheRecordsOfAllThatChanged) {
    install();
    const auto before = record("other");
    // The archive replaces a folder of each record, so one installation changes both.
    write_file(home.path() / "my.zip", archive({{"My/My.toc", ""}, {"Shared/Shared.toc", "## Version: 3"}}));
    install_local_zip(store, client, home.path() / "my.zip");
    EXPECT_EQ(record("other").installedVersion, "3");
    // The archive's copy is kept under the name of the folder, not under project 7, as no scan has
    // run since.
    rollback_addon(store, client, Provider::local, "My");
    EXPECT_EQ(record("other"), before);
}

// If an archive from the player replaces folders, they are kept under the folder's name until a scan knows
// the add-on.
TEST_F(Install, ARollbackBringsBackWhatTheLastChangeTook) {
    write_file(home.path() / "my.zip", archive({{"My/My.toc", "## Version: 1.5"}}));
    install_local_zip(store, client, home.path() / "my.zip");
    // Now there are two copies: version 1 from the player's archive and version 1.5 from this
    // update. When the scan connects the first with project 7, it must not replace the newer one.
    install();
    KnownFingerprints fingerprints;
    scan_installed_addons(store, catalogues, fingerprints, client, false);
    rollback();
    EXPECT_EQ(version(), "## Version: 1.5");
}

// The next version of the other add-on looks like a part of this one.
TEST_F(Install, ARollbackSparesWhatCameBesideTheAddonWhateverItSaysNow) {
    install();
    // At this time nothing connects Beside with My: it has another version and names no
    // dependency. The rollback must go by this and not by the .toc file that is written later.
    write_file(home.path() / "my.zip",
        archive({{"My/My.toc", "## Version: 3"}, {"Beside/Beside.toc", "## Version: 5"}}));
    install_local_zip(store, client, home.path() / "my.zip");
    KnownFingerprints fingerprints;
    scan_installed_addons(store, catalogues, fingerprints, client, false);
    write_file(addons / "Beside/Beside.toc", "## Version: 3\n## Dependencies: My");
    rollback();
    EXPECT_EQ(version(), "## Version: 2");
    EXPECT_TRUE(fs::exists(addons / "Beside"));
}

// Older versions of the program did not store what came beside the add-on.
TEST_F(Install, ARollbackFromAnOlderCopySparesWhatSeemsToHaveComeBesideTheAddon) {
    write_file(addons / "My/My.toc", "## Version: 3");
    // Has the same version as My and needs it, so it is taken for a part and leaves with the
    // rollback. Beside has another version and no such line, so it stays.
    write_file(addons / "My_Part/My_Part.toc", "## Version: 3\n## Dependencies: My");
    write_file(addons / "Beside/Beside.toc", "## Version: 5");
    // Writes the copy by hand where the rollback looks for it. Its list says only which folders
    // arrived, not which of them belong to the add-on.
    write_file(rollback_snapshot_path(store, client.addonsPath, Provider::curse_forge, "7"),
        archive({{".change.json", R"({"arriving": ["Beside", "My", "My_Part"]})"},
            {"My/My.toc", "## Version: 1"}}));
    rollback();
    EXPECT_EQ(version(), "## Version: 1");
    EXPECT_TRUE(fs::exists(addons / "Beside"));
    EXPECT_FALSE(fs::exists(addons / "My_Part"));
}

TEST_F(Install, WhatChangesWhileFilesAreWrittenCounts) {
    store.update_state([&](PersistedState& state) {
        client_list(state, client.addonsPath)[1].folders = {"My", "My_Moved", "My_Old", "Shared"};
        client_list(state, client.addonsPath)[1].installedFileId = "8";
    });
    for (const auto* folder : {"My_Moved", "My_Old"})
        write_file(addons / folder / (std::string(folder) + ".toc"), "");
    // The installation stops at the list of an interrupted one, until this test has written that list.
    const auto interrupted = addons / ".tallowick-backup-1-0";
    fs::create_directory(interrupted);
    // Opening a pipe waits for the other side. So the installation stops when it opens this list
    // for reading, until the test opens it for writing.
    ASSERT_EQ(::mkfifo((interrupted / ".moves.json").c_str(), 0600), 0);
    auto update = std::async(std::launch::async, [&] { return install(); });
    {
        // This also waits until the installation has arrived at the list. From then on both
        // changes below happen in the middle of the update. At the end of the block the pipe
        // closes, the installation reads an empty list and goes on.
        const OpenFile list(interrupted / ".moves.json", O_WRONLY);
        store.set_addon_pinned(client.addonsPath, Provider::curse_forge, "7", true);
        track_addon(store,
            client.addonsPath,  // the folder has moved to this add-on
            {.provider = Provider::git_hub, .externalId = "me/other", .folders = {"Other", "My_Moved"}});
    }
    // Both the returned row and the stored record must have the new pin. An update that wrote back
    // the record it had read at its start would lose it.
    EXPECT_TRUE(update.get().pinned);
    EXPECT_TRUE(record().pinned);
    // The new version has neither folder. My_Moved belongs to another record by now and must stay,
    // while My_Old still belonged to this add-on and goes.
    EXPECT_TRUE(fs::exists(addons / "My_Moved"));
    EXPECT_FALSE(fs::exists(addons / "My_Old"));
}

// An older version of the program has left both records.
TEST_F(Install, AScanJoinsTheRecordsOfOneAddonFromTwoCatalogues) {
    install();
    write_file(addons / "My_Old/My_Old.toc", "## Dependencies: My");
    store.update_state([&](PersistedState& state) {
        client_list(state, client.addonsPath)
            .push_back({.provider = Provider::git_hub, .externalId = "me/my", .folders = {"My", "My_Old"}});
    });
    KnownFingerprints fingerprints;
    // Two rows remain, one for My with its old part and one for Shared. The record from CurseForge
    // takes over My_Old, and the one from GitHub disappears.
    EXPECT_THAT(scan_installed_addons(store, catalogues, fingerprints, client, false), SizeIs(2));
    EXPECT_THAT(record().folders, ElementsAre("My", "My_Old"));
    EXPECT_EQ(record("me/my").externalId, "");
}

TEST_F(Install, RemovalSparesTheFoldersOfOthers) {
    write_file(addons / "Loose/x", "");
    // It calls itself a part of My but has a number of its own in a catalogue. So it is an add-on
    // of its own and stays, even though the removal names it.
    write_file(addons / "My_Skin/My_Skin.toc", "## X-Part-Of: My\n## X-WoWI-ID: 5");
    uninstall(Provider::curse_forge, "7", {"Loose", "My", "My_Skin"});
    EXPECT_TRUE(fs::exists(addons / "My_Skin"));
    EXPECT_EQ(version(), "gone");
    EXPECT_TRUE(fs::exists(addons / "Shared"));
    EXPECT_FALSE(fs::exists(addons / "Loose"));
    EXPECT_EQ(record().externalId, "");
    // Without an id, only the folder names say what to remove. Shared belongs to another record,
    // and the second name leads out of the folder and back to it, which would take everything.
    uninstall(Provider::local, std::nullopt, {"Shared", "../AddOns"});
    EXPECT_TRUE(fs::exists(addons / "Shared"));
}

TEST_F(Install, ASharedFolderWithTheNumberOfAnAddonStaysWhenThatOneIsRemoved) {
    // The number says that Shared belongs to project 7, but the other add-on's record lists it as
    // well. The record must win.
    write_file(addons / "Shared/Shared.toc", "## X-Curse-Project-ID: 7");
    write_file(addons / "My/My.toc", "## X-Curse-Project-ID: 7");
    uninstall(Provider::curse_forge, "7", {"Shared", "My"});
    EXPECT_TRUE(fs::exists(addons / "Shared"));
    EXPECT_FALSE(fs::exists(addons / "My"));
}

// The add-on that needs the library is not tracked.
TEST_F(Install, ALibraryStaysAsLongAsSomebodyNeedsItButNotAgainstThePlayersWill) {
    // Own needs Library, and Library needs Base, so both must stay although the removed add-on
    // brought them. Nobody needs Unused, so it goes.
    write_file(addons / "Library/Library.toc", "## Dependencies: Base");
    write_file(addons / "Base/Base.toc", "");
    write_file(addons / "Unused/Unused.toc", "");
    // Own needs My as well, but the player asks for the removal of My itself, so this does not
    // keep it.
    write_file(addons / "Own/Own.toc", "## Dependencies: Library, My");
    store.update_state([&](PersistedState& state) {
        client_list(state, client.addonsPath)[1].folders = {"My", "Library", "Base", "Unused"};
    });
    uninstall(Provider::curse_forge, "7", {"My"});
    // Base, Library, Own and Shared.
    EXPECT_THAT(entries_of(addons), SizeIs(4));  // including the shared folder
    EXPECT_TRUE(fs::exists(addons / "Library") && fs::exists(addons / "Base"));
    uninstall(Provider::local, "Library", {"Library"});  // its row has a record of its own now
    EXPECT_FALSE(fs::exists(addons / "Library"));
}

TEST_F(Install, ARemovalIsUndoneWithItsRecord) {
    install();
    const auto before = record();
    const auto folders = std::vector<std::string>{"My"};
    uninstall(Provider::curse_forge, "7", folders);
    // The player's own folder for the add-on contains its number. Until the add-on is back, the folder is
    // taken for it.
    write_file(addons / "My_Sounds/My_Sounds.toc", "## X-Curse-Project-ID: 7");
    // Does what a scan would do meanwhile: it makes a new record for project 7 with only the
    // player's folder. The undo must put the old record in its place and still leave that folder
    // alone.
    track_addon(store,
        client.addonsPath,
        {.provider = Provider::curse_forge, .externalId = "7", .folders = {"My_Sounds"}});
    undo_uninstall(store, client, Provider::curse_forge, "7", folders);
    EXPECT_EQ(version(), "## Version: 2");
    EXPECT_EQ(record(), before);
    EXPECT_TRUE(fs::exists(addons / "My_Sounds"));

    rollback();  // back to the version before, as it was possible before the removal
    EXPECT_EQ(version(), "## Version: 1");

    write_file(addons / "Own/Own.toc", "mine");  // an add-on that is in no catalogue
    // There is no record and no id here, so the undo has to find the copy by the same folder
    // names.
    uninstall(Provider::local, std::nullopt, {"Own"});
    undo_uninstall(store, client, Provider::local, std::nullopt, {"Own"});
    EXPECT_EQ(read_file(addons / "Own/Own.toc"), "mine");
}

TEST_F(Install, AnAddonThatComesBackWithoutASharedFolderIsOfferedForRepair) {
    install();
    write_file(addons / "Other/Other.toc", "");
    store.update_state([&](PersistedState& state) {
        auto& list = client_list(state, client.addonsPath);
        list[0].folders = {"Other", "Shared"};
        list[0].mainFolder = "Other";
        list[1].folders = {"My", "Shared"};
    });
    const auto before = record();
    // Shared stays on the disk because the other add-on uses it, so it is not missing when My
    // comes back and the record can be restored in full.
    uninstall(Provider::curse_forge, "7", {"My"});
    undo_uninstall(store, client, Provider::curse_forge, "7", {"My"});
    EXPECT_EQ(record(), before);

    uninstall(Provider::curse_forge, "7", {"My"});
    // Now nobody else uses Shared, and it leaves with the other add-on. The undo below brings back
    // My alone, so the record must not claim that file 9 is complete.
    uninstall(Provider::git_hub, "other", {"Other"});
    EXPECT_FALSE(fs::exists(addons / "Shared"));
    undo_uninstall(store, client, Provider::curse_forge, "7", {"My"});
    EXPECT_EQ(record().installedFileId, "");  // no file of a catalogue, so an update is offered
}

TEST_F(Install, TheVersionFromBeforeARemovalIsPinnedWhenItComesBackInThePlaceOfANewerOne) {
    // Keeps a copy of version 1. The installation below finds no folder My that it could copy, so
    // the rollback has to use this one.
    uninstall(Provider::curse_forge, "7", {"My"});
    answers["GET /my.zip"] = ok(archive({{"My/My.toc", "## Version: 2"}, {"My_New/My_New.toc", ""}}));
    install();
    rollback();
    EXPECT_EQ(version(), "## Version: 1");
    // The rollback takes away what only the newer version had brought.
    EXPECT_FALSE(fs::exists(addons / "My_New"));
    EXPECT_TRUE(record().pinned);
}

TEST_F(Install, WithoutRoomForACopyAnAddonOnlyLeavesForGood) {
    install();
    const auto snapshots = home.path() / "rollback";
    fs::rename(snapshots, home.path() / "kept");
    // With an ordinary file in the place of the folder, no copy can be written below it.
    write_file(snapshots, "");  // a part of a folder, as on a full disk
    try {
        uninstall(Provider::curse_forge, "7", {"My"});
        // Reached only if the removal did not throw. Without this line the test would pass even
        // then.
        ADD_FAILURE() << "removed";
    } catch (const Failure& failure) {
        EXPECT_EQ(failure.kind, Failure::Kind::no_copy);
    }
    // The failure must come before the first folder is touched, so the add-on is still complete.
    EXPECT_EQ(version(), "## Version: 2");
    // With the player's consent the add-on leaves without a copy, and the result says that this
    // cannot be undone.
    EXPECT_FALSE(uninstall(Provider::curse_forge, "7", {"My"}, true));
    fs::remove(snapshots);
    fs::rename(home.path() / "kept", snapshots);
    // The copy from the update is not taken for what was removed.
    EXPECT_EQ(failure_of([&] { undo_uninstall(store, client, Provider::curse_forge, "7", {"My"}); }),
        "There was no room to keep a copy of it.");
    EXPECT_EQ(version(), "gone");
}

TEST_F(Install, ARemovalIsUndoneBesideWhatAnotherAddonHasBroughtSince) {
    install();
    store.update_state(
        [&](PersistedState& state) { client_list(state, client.addonsPath)[1].folders = {"My", "Library"}; });
    write_file(addons / "Library/Library.toc", "old");
    EXPECT_TRUE(uninstall(Provider::curse_forge, "7", {"My", "Library"}));
    // Another add-on brings its own Library after the old one has left with project 7.
    answers["GET /my.zip"] = ok(archive({{"Bars/Bars.toc", ""}, {"Library/Library.toc", "new"}}));
    answers["GET /curseforge/v1/mods/8 "] = ok(mod(8, "Bars"));
    answers["GET /curseforge/v1/mods/8/files/9 "] = ok(file(9, "Bars 1", url("/my.zip")));
    install(Provider::curse_forge, "8");
    // The result names the add-on whose folder was in the way. Library stays as Bars brought it,
    // and only My comes back from the copy.
    EXPECT_THAT(
        undo_uninstall(store, client, Provider::curse_forge, "7", {"My", "Library"}), ElementsAre("Bars"));
    EXPECT_EQ(version(), "## Version: 2");
    EXPECT_EQ(read_file(addons / "Library/Library.toc"), "new");
    rollback();  // back to the version before, as it was possible before the removal
    EXPECT_EQ(version(), "## Version: 1");
}

TEST_F(Install, RemovalTakesThePartsAlongThatHadNoRow) {
    write_file(addons / "ElvUI/ElvUI.toc", "");
    // No record lists this folder, and the removal does not name it. Only the line in its .toc
    // file connects it with ElvUI.
    write_file(addons / "ElvUI_Options/ElvUI_Options.toc", "## X-Part-Of: ElvUI");
    write_file(addons / "ElvUI_Skins/ElvUI_Skins.toc", "## X-Part-Of: ElvUI\n## X-WoWI-ID: 5");
    // The store has no record of this add-on either, so the removal must work from the folder's
    // name and the .toc files alone. ElvUI_Skins has a number of its own and stays.
    uninstall(Provider::tuk_ui, "elvui", {"ElvUI"});
    EXPECT_FALSE(fs::exists(addons / "ElvUI_Options"));
    EXPECT_TRUE(fs::exists(addons / "ElvUI_Skins"));
}

}  // namespace tallowick
