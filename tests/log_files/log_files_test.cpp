/*
 * Checks what happens to combat logs on disk: listing, archiving as gzip, deleting, switching on
 * the game's advanced logging, and uploading. Each fixture test gets a temporary folder with a
 * small game tree and one log, calls the library and looks at the files that are left. The upload
 * tests add a web server on this machine that records the request and can change the log while the
 * upload waits. Much of this guards one rule: a log that is still being written to stays where it
 * is.
 */
#include <gmock/gmock.h>
#include <unistd.h>

#include <atomic>
#include <fstream>
#include <thread>

#include "advanced_logging.h"
#include "app_config.h"
#include "failure_of.h"
#include "gzip.h"
#include "log_archive.h"
#include "log_folder.h"
#include "log_upload.h"
#include "loopback_server.h"
#include "write_file.h"

namespace tallowick {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::MatchesRegex;
using testing::SizeIs;

std::string unpacked(const fs::path& path) {
    return from_gzip(read_file(path).value_or(""), SIZE_MAX).value_or("no gzip");
}

void set_age(const fs::path& path, int minutes) {
    fs::last_write_time(path, fs::file_time_type::clock::now() - std::chrono::minutes(minutes));
}

class LogFilesTest : public testing::Test {
protected:
    LogFilesTest() {
        client.flavor = Flavor::classic_era;
        client.path = folder.path() / "game";
        write_file(log, "first line\n");
    }

    std::vector<fs::path> archives() const {
        std::vector<fs::path> paths;
        for (const auto& entry : entries_of(logs / "TallowickArchive")) paths.push_back(entry.path());
        return paths;
    }

    // Comes first because the store and the paths below are built from it; it is destroyed after
    // them.
    TemporaryFolder folder;
    AppStore store{folder.path()};
    WowClient client;
    const fs::path logs = folder.path() / "game/Logs", log = logs / "WoWCombatLog.txt";
};

TEST(LogNames, AreMadeAndReadBack) {
    const std::string longName(60, 'x');
    // ".log" is no ending that is removed, so its dot becomes an underscore. An "é" is two bytes
    // in UTF-8 but gives one underscore. Names are cut to 48 characters, and ".txt" leaves
    // nothing, so the default name steps in.
    struct {
        std::string log, stem;
    } stems[] = {{"a/WoWCombatLog.txt", "WoWCombatLog"},
        {"WoWCombatLog-051224_201500.txt", "WoWCombatLog-051224_201500"},
        {"Raid Night.txt.gz", "Raid_Night"},
        {"Dépôt.log", "D_p_t_log"},
        {longName + ".gz", longName.substr(0, 48)},
        {".txt", "WoWCombatLog"}};
    for (const auto& [log, stem] : stems) EXPECT_EQ(log_file_stem(log), stem);

    EXPECT_EQ(report_code_from_archive_name("WoWCombatLog-1700000000-TWab12cd.txt.gz"), "TWab12cd");
    for (const auto name :
        {"WoWCombatLog-1700000000.txt.gz", "x-1-CLOUD.txt.gz", "x-TWab12.gz", "x-TWab12cd.txt"})
        EXPECT_EQ(report_code_from_archive_name(name), std::nullopt) << name;
}

TEST_F(LogFilesTest, AreListedWithTheNewestFirst) {
    // Two files count as logs here: the name is matched without regard to capitals, while other
    // endings, another start, empty files and links are passed over.
    write_file(logs / "WOWCOMBATLOG-old.TXT", "x");
    set_age(logs / "WOWCOMBATLOG-old.TXT", 5);
    for (const auto name : {"WoWCombatLog.log", "WoWCombatLog.txt.zip", "combatlog.txt"})
        write_file(logs / name, "x");
    write_file(logs / "WoWCombatLog-empty.txt", "");
    fs::create_symlink(log, logs / "WoWCombatLog-link.txt");
    // 45 archives are made and 40 come back, so the list has a limit; a-0, the newest, leads it.
    for (int i = 0; i != 45; ++i) {
        const auto archive = logs / "TallowickArchive" / ("a-" + std::to_string(i) + "-TWab12cd.txt.gz");
        write_file(archive, "x");
        set_age(archive, i);
    }
    for (const auto path : {"", "/Interface", "/interface/ADDONS"}) {
        WowClient same;
        same.path = client.path + path;
        const auto overview = inspect_local_combat_logs(store, same);
        ASSERT_THAT(overview.files, SizeIs(2)) << path;
        EXPECT_EQ(overview.files[1].fileName, "WOWCOMBATLOG-old.TXT");
        ASSERT_THAT(overview.archives, SizeIs(40));
        EXPECT_EQ(overview.archives[0].fileName, "a-0-TWab12cd.txt.gz");
        EXPECT_EQ(overview.archives[0].reportCode, "TWab12cd");
    }
    store.update_state([](PersistedState& state) { state.seenClients = {{.place = ""}}; });
    client.path = folder.path() / "unplugged";
    EXPECT_THAT(
        failure_of([&] { inspect_local_combat_logs(store, client); }), HasSubstr("The game is no longer at"));
}

TEST_F(LogFilesTest, AreInTheOrderOfTheirNamesWithinASecond) {
    const auto second = fs::file_time_type::clock::now();
    std::string names;
    // The files are made in a mixed order and get the same time, so neither can explain the
    // result; the higher name comes first.
    for (const char login : {'2', '4', '1', '3'}) {
        const auto path = logs / (std::string("WoWCombatLog-010127_20000") + login + ".txt");
        write_file(path, "x");
        fs::last_write_time(path, second);
    }
    fs::remove(log);
    for (const auto& file : inspect_local_combat_logs(store, client).files)
        names += file.fileName[file.fileName.size() - 5];
    EXPECT_EQ(names, "4321");
}

// The game gives the name of an archived log to the next one.
TEST_F(LogFilesTest, AreKnownByTheirFirstLinesWhereverTheyLie) {
    // `more` is one long line without an end, to show that only the header is taken, without its
    // "\r\n".
    const std::string header = "1/4/2027 20:00:00.1231  COMBAT_LOG_VERSION,22", more(1 << 20, 'x');
    write_file(log, header + "\r\n" + more);
    archive_local_combat_log(client, log, true);
    write_file(log, "1/5");  // the game is still writing its first line
    const auto overview = inspect_local_combat_logs(store, client);
    EXPECT_EQ(overview.archives.at(0).firstLine, header);
    EXPECT_EQ(overview.files.at(0).firstLine, "");
}

TEST_F(LogFilesTest, AreDeletedInTheLogsFolderOnly) {
    const auto attempt = [&](const fs::path& path) {
        return failure_of([&] { delete_local_combat_log_file(client, path); });
    };
    write_file(logs / "TallowickArchive/a.gz", "x");
    write_file(logs / "notes.md", "x");
    write_file(folder.path() / "game/Logs2/a.txt", "x");
    EXPECT_EQ(attempt(logs / "TallowickArchive/a.gz"), "no failure");
    EXPECT_EQ(attempt(logs / "TallowickArchive/a.gz"), "Combat log file no longer exists on disk.");
    EXPECT_EQ(attempt(logs / "notes.md"), "Only .txt and .txt.gz combat log files can be deleted.");
    // The first path starts with the Logs folder and leaves it by "..". Logs2 merely begins with
    // the same letters. Comparing the paths as plain text would let such files through.
    for (const auto path : {logs / "../Logs2/a.txt", folder.path() / "game/Logs2/a.txt"})
        EXPECT_EQ(attempt(path), "Refusing to delete a file outside the WoW client's Logs directory.");
}

TEST_F(LogFilesTest, AreArchivedUnderNamesOfTheirOwn) {
    // False keeps the log, and leaving the choice open removes it. Both archives come from the
    // same log in quick succession, so the second has to find a name that is not taken.
    const auto first = archive_local_combat_log(client, log, false);
    EXPECT_TRUE(fs::exists(log));
    const auto second = archive_local_combat_log(client, log, {});
    EXPECT_FALSE(fs::exists(log));
    EXPECT_NE(first.path, second.path);
    EXPECT_THAT(second.fileName, MatchesRegex("WoWCombatLog-[0-9]+\\.txt\\.gz"));
    EXPECT_EQ(unpacked(first.path), "first line\n");
    EXPECT_EQ(unpacked(second.path), "first line\n");

    // A file that already lies in the archive is given back as it is, neither packed again nor
    // removed, even with true.
    const auto same = archive_local_combat_log(client, first.path, true);
    EXPECT_EQ(same.path, first.path);
    EXPECT_THAT(archives(), SizeIs(2));

    // The content is no real gzip, so an equal copy shows that a ".gz" file is not packed again.
    // It lies outside the Logs folder and stays there despite the true.
    write_file(folder.path() / "elsewhere.txt.gz", "packed");
    const auto copy = archive_local_combat_log(client, folder.path() / "elsewhere.txt.gz", true);
    EXPECT_EQ(read_file(copy.path), "packed");
    EXPECT_TRUE(fs::exists(folder.path() / "elsewhere.txt.gz"));
}

TEST_F(LogFilesTest, LoseTheNamesThatAKilledProcessHeldForThem) {
    const auto abandoned = logs / "TallowickArchive/WoWCombatLog-5.txt.gz";
    write_file(abandoned, "");
    // An empty archive file is a name that is being held. The first place clears away the one that
    // nobody holds any more, while the second has to leave alone the one that `place` still holds.
    const ArchivePlace place(client, log);
    EXPECT_FALSE(fs::exists(abandoned));
    const ArchivePlace other(client, log);
    EXPECT_TRUE(fs::exists(place.path));
}

TEST_F(LogFilesTest, LeaveNothingBehindWhenTheyCannotBeArchived) {
    write_file(logs / "WoWCombatLog-empty.txt", "");
    EXPECT_EQ(failure_of([&] { archive_local_combat_log(client, logs / "WoWCombatLog-empty.txt", {}); }),
        "Combat log file is empty (0 bytes).");
    EXPECT_EQ(failure_of([&] { archive_local_combat_log(client, logs, {}); }),
        "Combat log file not found: " + logs.native());
    // No held name may remain as an empty file after a failure.
    EXPECT_THAT(archives(), IsEmpty());
}

// Another program writes to the log until the archive is made. It either keeps the file open or opens it for
// each line.
TEST_F(LogFilesTest, KeepEveryLineThatIsWrittenMeanwhile) {
    for (const bool stayOpen : {true, false}) {
        // Twenty megabytes keep the packing busy, so that lines can arrive during it.
        write_file(log, std::string(20'000'000, 'x') + "\n");
        std::atomic<bool> stop = false;
        std::atomic<int> written = 0;
        std::thread writer([&] {
            std::ofstream file(log, std::ios::app);
            // `written` goes up after a line is out, so after the join the last line has the
            // number written - 1.
            for (; !stop; ++written) {
                // The file is closed between two lines here, so a look at who has it open may find
                // nobody although more lines will come.
                if (!stayOpen) file = std::ofstream(log, std::ios::app);
                file << "line " << written << "\n" << std::flush;
                if (!stayOpen) file.close();
            }
        });
        const auto archive = archive_local_combat_log(client, log, true);
        stop = true;
        writer.join();
        const auto last = "line " + std::to_string(written - 1) + "\n";
        const auto left = read_file(log).value_or("");
        // The log has to be the original file, starting with the x's, and hold the last line. Had
        // it been removed and begun anew by the writer, it would start with "line".
        EXPECT_TRUE(left.ends_with(last) && left.starts_with("xxx")) << stayOpen;
        EXPECT_TRUE(left.starts_with(unpacked(archive.path)));
    }
}

// Between two pulls the game writes nothing, but it keeps the file open and will continue.
TEST_F(LogFilesTest, StayWhileTheGameHasThemOpen) {
    // The open stream is what keeps the log in place; it writes nothing during the archiving, so
    // the size of the file gives no hint.
    std::ofstream game(log, std::ios::app);
    const auto archive = archive_local_combat_log(client, log, true);
    game << "second line\n" << std::flush;
    EXPECT_EQ(unpacked(archive.path), "first line\n");
    EXPECT_EQ(read_file(log), "first line\nsecond line\n");
}

// As on a Windows disk, where all files belong to one user, who is often not the player.
TEST_F(LogFilesTest, StayWhileTheGameHasThoseOfAnotherUserOpen) {
    if (::geteuid() != 0) GTEST_SKIP() << "needs two users";
    std::ofstream game(log, std::ios::app);
    // The other user has to get into the folder and write to the Logs folder, which also allows
    // removing a file that belongs to root.
    for (const auto& place : {folder.path(), logs}) fs::permissions(place, fs::perms::all);
    constexpr uid_t nobody = 65534;
    // Only the effective user changes. The real one stays root, which lets the last line switch
    // back; otherwise later tests and the removal of the folder would run as the other user.
    ASSERT_EQ(::seteuid(nobody), 0);
    archive_local_combat_log(client, log, true);
    EXPECT_TRUE(fs::exists(log));
    game.close();
    archive_local_combat_log(client, log, true);
    EXPECT_FALSE(fs::exists(log));
    ASSERT_EQ(::seteuid(::getuid()), 0);
}

TEST_F(LogFilesTest, GetMoreToTellByTheGamesSetting) {
    const auto settings = folder.path() / "game/WTF/Config.wtf";
    EXPECT_FALSE(inspect_local_combat_logs(store, client).advancedLoggingEnabled);
    // An old setting is found whatever its capitals and indentation, and a new line at the end
    // replaces it. "\r\n" becomes "\n", a last line without an end gets one first, and blank lines
    // and other indents stay.
    struct {
        std::string before, after;
    } cases[] = {
        {"", "SET advancedCombatLogging \"1\"\n"},
        {"SET x \"1\"\r\n set ADVANCEDcombatlogging \"0\"\r\n",
            "SET x \"1\"\nSET advancedCombatLogging \"1\"\n"},
        {"SET x \"1\"\n\n  SET y \"2\" ", "SET x \"1\"\n\n  SET y \"2\" \nSET advancedCombatLogging \"1\"\n"},
    };
    for (const auto& [before, after] : cases) {
        write_file(settings, before);
        EXPECT_FALSE(advanced_logging_enabled(client));
        EXPECT_TRUE(enable_client_advanced_logging(client));
        EXPECT_EQ(read_file(settings), after);
        EXPECT_TRUE(advanced_logging_enabled(client));
    }
    const auto unfinished = fs::path(settings) += ".0-1.tmp";
    write_file(unfinished, "a process ended here");
    enable_client_advanced_logging(client);
    EXPECT_FALSE(fs::exists(unfinished));
    const auto elsewhere = fs::path(settings) += ".of another computer";
    fs::rename(settings, elsewhere);
    // The settings may be a link; writing has to go through it and not put a plain file in its
    // place.
    fs::create_symlink(elsewhere, settings);
    enable_client_advanced_logging(client);
    EXPECT_TRUE(fs::is_symlink(settings));
    // The byte FF cannot occur in UTF-8. Such a file is refused and left as it was.
    write_file(settings, "SET x \"\xFF\"\n");
    EXPECT_THAT(failure_of([&] { enable_client_advanced_logging(client); }), HasSubstr("Failed updating "));
    EXPECT_EQ(read_file(settings), "SET x \"\xFF\"\n");
}

// Hides the base's store behind one in a folder of its own, so a test can see whether an upload
// leaves anything beside the settings there. `meanwhile` runs in a thread of the server after the
// request has come in and before the answer goes out, which is the moment to change the log.
class LogUploadTest : public LogFilesTest {
protected:
    LogUploadTest() {
        setenv("XDG_DATA_HOME", folder.path().c_str(), 1);
        store.update_config([&](AppConfig& config) {
            config.marketServerUrl = server.address();
            config.authSession = {"t", {1, "me", "Me#1", 0}, 5};
        });
    }

    // The title has blanks around it and the report code is blank, so the request also shows that
    // the one is trimmed and the other left out.
    JsonValue upload(const fs::path& path, bool archive = true, std::optional<bool> merge = {}) {
        return upload_local_combat_log(store,
            http,
            line,
            client,
            path,
            {.title = " Tuesday Raid #2 ",
                .guildId = 42,
                .archiveAfterUpload = archive,
                .reportCode = " ",
                .autoMerge = merge});
    }

    TemporaryFolder data;
    AppStore store{data.path()};
    HttpClient http{"Tallowick/0.1.0"};
    UploadLine line;
    std::string request, reply = LoopbackServer::answer(200, R"({"overview":{},"code":"TWab12cd"})");
    std::function<void()> meanwhile = [] {};
    // Declared last, since its threads use the members above: it starts after them and has ended
    // before they go.
    LoopbackServer server{[this](const std::string& text) {
        request = text;
        meanwhile();
        return reply;
    }};
};

TEST_F(LogUploadTest, SendsTheLogAndKeepsWhatWasSent) {
    const auto answer = upload(log, true, false);
    EXPECT_THAT(request,
        testing::StartsWith(
            "POST /api/v1/logs/upload-raw?flavor=classic_era&title=Tuesday%20Raid%20%232&guildId=42&"
            "autoMerge=false HTTP"));
    EXPECT_THAT(request, HasSubstr("Content-Encoding: gzip\r\n"));
    const fs::path archive = *answer.find("archivedLocalPath")->text();
    EXPECT_THAT(archive.filename().native(), MatchesRegex("WoWCombatLog-[0-9]+-TWab12cd\\.txt\\.gz"));
    // What is kept is byte for byte what was sent, not a second packing.
    EXPECT_TRUE(request.ends_with("\r\n\r\n" + *read_file(archive)));
    EXPECT_EQ(unpacked(archive), "first line\n");
    EXPECT_EQ(answer.find("rotatedActiveLog")->held, JsonValue{true}.held);
    EXPECT_FALSE(fs::exists(log));

    EXPECT_EQ(upload(archive).find("archivedLocalPath"), nullptr);
    EXPECT_THAT(archives(), SizeIs(1));
}

TEST_F(LogUploadTest, LeavesALogThatGrewOrIsFollowed) {
    // The log grows after it was read, so removing it would lose the second line.
    meanwhile = [&] { std::ofstream(log, std::ios::app) << "second line\n"; };
    EXPECT_EQ(upload(log).find("rotatedActiveLog")->held, JsonValue{false}.held);
    EXPECT_EQ(read_file(log), "first line\nsecond line\n");

    // Nothing of an unfinished fight is sent.
    upload_local_combat_log(store, http, line, client, log, {.autoMerge = true, .part = LogPart{0, 11}});
    const auto sent = folder.path() / "sent.gz";
    write_file(sent, request.substr(request.find("\r\n\r\n") + 4));
    EXPECT_EQ(unpacked(sent), "first line\n");
    EXPECT_TRUE(fs::exists(log));

    // Nothing of another evening in the same log is sent either.
    upload_local_combat_log(store, http, line, client, log, {.autoMerge = true, .part = LogPart{11, 23}});
    // Bytes 11 to 23 are the second line: "first line\n" has 11 bytes and "second line\n" has 12.
    // What later uploads append lies behind that.
    write_file(sent, request.substr(request.find("\r\n\r\n") + 4));
    EXPECT_EQ(unpacked(sent), "second line\n");

    const auto before = archives().size();
    // This code would lead out of the archive folder if it became part of a file name. Without
    // archiving, the answer comes back unchanged; with it, the archive is marked CLOUD in place of
    // the code.
    reply = LoopbackServer::answer(200, R"({"code":"../x"})");
    EXPECT_EQ(write_json(upload(log, false, true)), R"({"code":"../x"})");
    EXPECT_EQ(archives().size(), before);
    meanwhile = [] {};
    EXPECT_THAT(*upload(log).find("archivedLocalPath")->text(), HasSubstr("-CLOUD.txt.gz"));
    EXPECT_THAT(entries_of(data.path()), SizeIs(1));  // the settings
}

TEST_F(LogUploadTest, LeavesTheLineToTheGame) {
    EXPECT_EQ(line.share(), 0u);
    line.spare(true);
    const UploadLine::User first(line);
    EXPECT_EQ(line.share(), 500'000u);
    const UploadLine::User second(line);
    // The share is split among the users. Both stay until the test ends, so the upload below
    // starts on a line that is already shared.
    EXPECT_EQ(line.share(), 250'000u);

    std::string text;  // it becomes 130 KB when it is packed
    // The product wraps around at 32 bits, so the numbers look random and pack badly. Text that
    // shrinks to almost nothing could be sent too quickly to show the limit.
    for (std::uint32_t number = 1, i = 0; i != 30'000; ++i)
        text += std::to_string(number = number * 1'664'525 + 1'013'904'223);
    write_file(log, text);
    const auto begin = std::chrono::steady_clock::now();
    upload(log, false);
    EXPECT_GT(std::chrono::steady_clock::now() - begin, std::chrono::milliseconds(200));
}

// Without the version, weak enemies would count as bosses. An evening may have its own: the client may have
// gone on to the next expansion since the log began.
TEST_F(LogUploadTest, SendsEachEveningWithTheVersionOfTheLog) {
    const std::string version =
                          "COMBAT_LOG_VERSION,9,ADVANCED_LOG_ENABLED,1,BUILD_VERSION,1.15.8,PROJECT_ID,2\r\n",
                      monday = "1/4/2027 20:00:00.0001  " + version,
                      wednesday = "1/6/2027 21:00:00.0001  ZONE_CHANGE,409,\"Molten Core\",9\r\n",
                      next = "1/6/2027 21:00:00.0001  COMBAT_LOG_VERSION,9,PROJECT_ID,5\r\n";
    // The first evening has no version line, so Monday's is put before it, with the time of the
    // evening's own first line. The other two have one, at the start or further down, and are sent
    // unchanged.
    struct {
        std::string evening, sent;
    } cases[] = {{wednesday, "1/6/2027 21:00:00.0001  " + version + wednesday},
        {next + wednesday, next + wednesday},
        {wednesday + next, wednesday + next}};
    for (const auto& [evening, sent] : cases) {
        write_file(log, monday + evening);
        upload_local_combat_log(store,
            http,
            line,
            client,
            log,
            {.autoMerge = true, .part = LogPart{monday.size(), monday.size() + evening.size()}});
        EXPECT_EQ(from_gzip(request.substr(request.find("\r\n\r\n") + 4), SIZE_MAX), sent);
    }
}

TEST_F(LogUploadTest, SaysWhyItFailed) {
    reply = LoopbackServer::answer(403, R"({"error":"Too large"})");
    EXPECT_EQ(failure_of([&] { upload(log); }), "Too large");
    reply = LoopbackServer::answer(502, "<html>");
    EXPECT_EQ(failure_of([&] { upload(log); }), "Tallowick Cloud returned HTTP 502");
    EXPECT_TRUE(fs::exists(log));
    EXPECT_THAT(archives(), IsEmpty());
    store.update_config([](AppConfig& config) { config.authSession.reset(); });
    // The file does not exist either, so the message shows that the sign-in is checked first.
    EXPECT_THAT(failure_of([&] { upload("nowhere"); }), HasSubstr("Sign in with Battle.net first to upload"));
}

TEST_F(LogUploadTest, DeletesReportsByTheirCodeAlone) {
    logs_delete_report(store, http, " TWab12cd ");
    EXPECT_THAT(request, testing::StartsWith("DELETE /api/v1/logs/reports/TWab12cd HTTP"));
    request.clear();
    // In a URL, "." and ".." as parts of a path are resolved to another address, so these have to
    // be refused before anything is sent. The request that stays empty shows that.
    for (const auto code : {"", " ", ".", ".."})
        EXPECT_EQ(failure_of([&] { logs_delete_report(store, http, code); }), "Invalid report code");
    EXPECT_EQ(request, "");
    reply = LoopbackServer::answer(404, "");
    EXPECT_EQ(failure_of([&] { logs_delete_report(store, http, "a/b"); }), "Delete failed (HTTP 404)");
    EXPECT_THAT(request, HasSubstr("reports/a%2Fb "));
}

}  // namespace
}  // namespace tallowick
