/*
 * Tests the reading of logs from disk: plain and gzipped files, damaged or cut archives, failing
 * reads and missing files. The CombatLog tests put their samples into a temporary folder and pass
 * the path to the preview or the event query. A preview also returns places, and a later query of
 * the same file can start from them. The ReadAhead test stands apart and needs no file.
 */
#include "combat_log.h"

#include <gtest/gtest.h>

#include <ctime>

#include "failure_of.h"
#include "gzip.h"
#include "log_samples.h"
#include "read_ahead.h"
#include "write_file.h"

namespace tallowick {
namespace {

std::string zipped(std::string_view text) { return to_gzip(text, 1); }

class CombatLog : public testing::Test {
protected:
    // Some tests call this in a loop with one name and count on the new content replacing the old.
    std::string write(const std::string& name, const std::string& content) {
        const auto path = folder.path() / name;
        write_file(path, content);
        return path;
    }

    TemporaryFolder folder;
    // The blows are 5'000 ms apart, which is just long enough to count as a fight; together they
    // do 30 damage.
    const std::string fight = swing(0, anna, boar, 10) + swing(5'000, anna, boar, 20);
};

TEST_F(CombatLog, PreviewsAFile) {
    const auto path = write("WoWCombatLog.txt", fight);
    const auto preview = preview_combat_log(Game::era, path, "  Tuesday ");
    const auto& report = preview.overview;
    EXPECT_EQ(preview.sourcePath, path);
    EXPECT_EQ(report.title, "Tuesday");
    EXPECT_EQ(report.game, Game::era);
    EXPECT_EQ(report.rawGzBytes, fight.size());
    EXPECT_LE(std::time(nullptr) - report.createdAt, 60);
    EXPECT_EQ(write_json(report.fights.at(0)), write_json(preview.fights.at(0).summary));
    EXPECT_TRUE(write_json(preview).starts_with("{\"sourcePath\":"));
}

TEST_F(CombatLog, ReadsZippedFilesOfSeveralMembersAsFarAsTheyGo) {
    // Gzip members may follow each other in one file. The two blows are in different members, so a
    // total of 30 shows that reading goes on after the first.
    const auto members = zipped(swing(0, anna, boar, 10)) + zipped(swing(5'000, anna, boar, 20));
    const auto damage = [&](const std::string& content) {
        return preview_combat_log(Game::retail, write("log.TXT.GZ", content), {})
            .overview.fights.at(0)
            .totalDamage;
    };
    EXPECT_EQ(damage(members), 30u);
    EXPECT_EQ(damage(members + "no gzip"), 30u);
    // The whole member holds the fight twice, 2 * 30 = 60. The 30 bytes of the next member add no
    // damage.
    EXPECT_EQ(damage(zipped(fight + fight) + members.substr(0, 30)), 60u);

    // A gzip member ends with 8 bytes of checksum and length, so dropping 12 also takes 4 bytes of
    // packed data from the second member. The first is whole, and its event must still be found.
    const auto page =
        query_local_combat_log_events(write("cut.gz", members.substr(0, members.size() - 12)), {});
    EXPECT_GE(page.events.size(), 1u);
    // Without .gz in the name the packed bytes are read as plain text, in which there is no fight.
    EXPECT_EQ(failure_of([&] { preview_combat_log(Game::retail, write("log.txt", members), {}); }),
        "No valid combat encounters or damage events were found in this WoWCombatLog file.");
}

TEST_F(CombatLog, ReadsADamagedZippedFileToTheDamage) {
    // Puts line breaks between the lines, so the result lacks the last line break of the text.
    const auto text_of = [&](const std::string& content) {
        std::error_code error;
        auto lines = open_log_near(write("log.gz", content), error, {}, 1);
        std::string text;
        for (std::string_view line; lines.next(line);)
            text.append(lines.number() == 1 ? "" : "\n").append(line);
        return text;
    };
    const auto whole = zipped(fight);
    for (std::size_t i = 0; i < whole.size(); i += 5) {
        EXPECT_TRUE(fight.starts_with(text_of(whole.substr(0, i)))) << i;
        auto flipped = whole;
        flipped[i] = static_cast<char>(~flipped[i]);
        text_of(flipped);  // whatever the damaged file contains, reading it must come to an end
    }
    // The parts of the packed file may begin anywhere in the blocks in which it is read.
    const std::string before(512 * 1024 - 10, '\n');
    // Without its last 8 bytes the member still has all its text. EXPECT_TRUE keeps a failure from
    // printing half a megabyte.
    EXPECT_TRUE(text_of(zipped(before) + whole.substr(0, whole.size() - 8)) ==
                before + fight.substr(0, fight.size() - 1));
}

// After its first reading, a long log can be read from several places, and its parts are searched at the same
// time.
TEST_F(CombatLog, KnowsItsLinesWhereverReadingBegins) {
    std::string night;
    for (int i = 0; i != 40'000; ++i) night += swing(10 * i, i == 7 ? bert : anna, boar, i);
    const auto nights = night + night + night;
    // The first one is too long for a line.
    const auto noLines = std::string(33 << 20, 'x') + "\n\xFF is no text\n";
    const auto text = nights + noLines + nights;
    struct {
        EventQuery query;
        std::uint64_t matched;
        std::vector<std::uint64_t> lines;
    } cases[] = {{{.startLine = 239'990, .endLine = 239'999, .actor = "anna"}, 10, {239'990, 239'991}},
        {{.startLine = 90'000, .endLine = 210'000, .actor = "bert"}, 3, {120'008, 160'008}},
        {{.startLine = 0, .endLine = 0, .actor = "bert"}, 6, {8, 40'008}},
        {{.actor = "bert", .offset = 5}, 6, {200'008}}};
    for (auto& [query, matched, lines] : cases) query.limit = 2;
    for (const auto& path : {write("log.txt", text), write("log.txt.gz", zipped(text))}) {
        const auto places = preview_combat_log(Game::retail, path, {}).places;
        for (const auto& [query, matched, lines] : cases) {
            const auto page = query_local_combat_log_events(path, query, places);
            EXPECT_EQ(page.totalMatched, matched) << path << query.startLine << query.actor;
            std::vector<std::uint64_t> shown;
            for (const auto& row : page.events) shown.push_back(row.lineNo);
            EXPECT_EQ(shown, lines) << path << query.startLine << query.actor;
        }
    }
}

// Long lines are read in several parts, which are different each time.
TEST_F(CombatLog, TellsTheSameOfAPackedLog) {
    std::string log;
    for (int i = 0; i != 300'000; ++i) {
        if (i % 60'000 == 30'000) log += at(i, "ENCOUNTER_START,672,\"Ragnaros\",9,40,409");
        log += swing(i, i % 7 == 0 ? bert : anna, ragnaros, i);
    }
    const auto fights_in = [&](const std::string& name, const std::string& content) {
        return write_json(preview_combat_log(Game::retail, write(name, content), {}).fights);
    };
    const auto plain = fights_in("log.txt", log);
    EXPECT_TRUE(fights_in("log.txt.gz", zipped(log)) == plain);
    // Twelve bytes hold little more than the 10-byte header of a gzip member, so the cut one adds
    // nothing.
    EXPECT_TRUE(fights_in("cut.gz", zipped(log) + zipped("cut").substr(0, 12)) == plain);
}

TEST_F(CombatLog, TakesTheYearFromTheFile) {
    // Dates in the log have no year, so it comes from the file's last change. The start is read
    // back with gmtime because the log's clock time is kept as if it were UTC.
    const auto changed_in = [&](const std::string& log, int year, int month) {
        const auto path = write("log.txt", log);
        std::tm date{.tm_mday = 2, .tm_mon = month - 1, .tm_year = year - 1900};
        fs::last_write_time(path,
            std::chrono::file_clock::from_sys(std::chrono::system_clock::from_time_t(std::mktime(&date))));
        const std::time_t start = preview_combat_log(Game::retail, path, {}).overview.startedAt;
        return std::gmtime(&start)->tm_year + 1900;
    };
    EXPECT_EQ(changed_in(fight, 2031, 5), 2031);
    // The time of a line has 17 characters; both times are replaced and the rest is kept. The file
    // was changed in January 2031, so a log that begins on 12/31 began in 2030.
    const auto new_year = "12/31 23:59:58.000" + fight.substr(17, fight.find('\n') - 16) + "1/1 0:00:04.000" +
                          fight.substr(fight.find('\n') + 18);
    EXPECT_EQ(changed_in(new_year, 2031, 1), 2030);
}

TEST_F(CombatLog, SaysWhenItsDiskFails) {
    for (const char* name : {"log.txt", "log.txt.gz"}) {
        const auto path = folder.path() / name;
        fs::create_symlink("/proc/self/mem", path);  // a file that can be opened but not read
        EXPECT_EQ(failure_of([&] { preview_combat_log(Game::retail, path, {}); }),
            "Local combat log preview task failed: Input/output error");
    }
}

TEST(ReadAhead, TellsItsReaderWhatWentWrong) {
    // The third call throws. The reader must first get 1 and 2, and meet the exception where the
    // third number would be.
    ReadAhead<int> numbers([last = 0](int& number) mutable {
        if (last == 2) throw std::bad_alloc();
        number = ++last;
        return true;
    });
    EXPECT_EQ(numbers.next(), 1);
    EXPECT_EQ(numbers.next(), 2);
    EXPECT_THROW(numbers.next(), std::bad_alloc);
}

TEST_F(CombatLog, SaysWhichFileIsMissing) {
    // The path exists but is a folder, and that counts as a missing file too.
    const auto path = folder.path().string();
    EXPECT_EQ(failure_of([&] { preview_combat_log(Game::retail, path, {}); }),
        "Combat log file not found: " + path);
    EXPECT_EQ(failure_of([&] { query_local_combat_log_events(path, {}); }),
        "Local combat log file not found: " + path);
}

}  // namespace
}  // namespace tallowick
