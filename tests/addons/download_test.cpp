/*
 * Tests two helpers for downloads: the steps in which progress is told, and the watch that finds
 * an archive saved by the browser. The watch looks at a real folder, and what a look returns
 * depends on the looks before it.
 */
#include <gmock/gmock.h>

#include "archive.h"
#include "browser_download.h"
#include "write_file.h"

namespace tallowick {

using testing::ElementsAre;

TEST(Download, TellsOfEveryFifthPercentAndStopsAt99) {
    DownloadSteps tens, ones, unknown;
    std::vector<int> shown;
    // A call that tells nothing would show up as -1.
    for (int received = 100; received <= 1000; received += 100)
        shown.push_back(tens.next(received, 1000).value_or(-1));
    EXPECT_THAT(shown, ElementsAre(10, 20, 30, 40, 50, 60, 70, 80, 90, 99));

    shown.clear();
    for (int received = 1; received <= 101; ++received) {
        if (const auto percent = ones.next(received, 100)) shown.push_back(*percent);
    }
    // Of 100 bytes, each is one percent: 5 to 95 are told in fives, then bytes 99, 100 and 101
    // each give 99.
    EXPECT_THAT(shown,
        ElementsAre(5, 10, 15, 20, 25, 30, 35, 40, 45, 50, 55, 60, 65, 70, 75, 80, 85, 90, 95, 99, 99, 99));
    EXPECT_EQ(unknown.next(100, std::nullopt), std::nullopt);
    // A size of 0 must not be divided by.
    EXPECT_EQ(unknown.next(0, 0), std::nullopt);
}

TEST(Download, TakesTheArchiveThatTheBrowserSaves) {
    const TemporaryFolder downloads;
    const auto save = [&](const char* name, std::string_view bytes) {
        write_file(downloads.path() / name, bytes);
    };
    write_file(downloads.path() / "x.toc", "");
    const ArchiveItem main{"Details/x.toc", downloads.path() / "x.toc"};
    const ArchiveItem plugin{"Details_Streamer/x.toc", downloads.path() / "x.toc"};
    write_archive(downloads.path() / "Details-10.2.zip", {main, plugin});
    const auto bytes = *read_file(downloads.path() / "Details-10.2.zip");
    // The first archive is there before the watch begins, and no look below reports it.
    DownloadsWatch watch(
        downloads.path(), {"Details!", "dbm", "Details-10.2.ZIP", "", {"Details", "Details_Streamer"}});
    const auto arrived = [&] {
        const auto found = watch.look();
        return found ? found->filename().native() : "";
    };

    save("dbm-1.zip", bytes);  // three letters are not enough to recognise an add-on
    write_archive(downloads.path() / "Details-10.2-Streamer.zip", {plugin});  // this is another add-on
    // Nine bytes of the archive beside a .part file are like a download that is still running.
    save("Details-10.2 (1).zip", bytes.substr(0, 9));
    save("Details-10.2 (1).zip.part", "");
    EXPECT_EQ(arrived(), "");
    EXPECT_EQ(arrived(), "");
    fs::remove(downloads.path() / "Details-10.2 (1).zip.part");
    EXPECT_EQ(arrived(), "");  // the file cannot be opened
    // A file must be unchanged since the look before, so even the whole archive takes two looks.
    save("Details-10.2 (1).zip", bytes);
    EXPECT_EQ(arrived(), "");  // the file has just grown
    EXPECT_EQ(arrived(), "Details-10.2 (1).zip");
}

}  // namespace tallowick
