#include "files.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include "new_file.h"

// As in a home folder on a network disk: to lock a file, a process must be able to write to it.
extern "C" int flock(int file, int how) noexcept {
    struct stat status{};
    const bool isFile = ::fstat(file, &status) == 0 && S_ISREG(status.st_mode);
    const bool onlyReads = (::fcntl(file, F_GETFL) & O_ACCMODE) == O_RDONLY;
    if (isFile && onlyReads && (how & LOCK_EX)) return errno = EBADF, -1;
    return static_cast<int>(::syscall(SYS_flock, file, how));
}

namespace tallowick {

TEST(Files, ReplacesAFileWholeOrNotAtAll) {
    TemporaryFolder folder;
    const auto path = folder.path() / "config.json";
    EXPECT_FALSE(replace_file(path, "one"));
    EXPECT_FALSE(replace_file(path, "two"));
    EXPECT_EQ(read_file(path), "two");
    fs::permissions(path, fs::perms::owner_read);  // players make the game's settings read-only like this
    EXPECT_FALSE(replace_file(path, "locked"));
    EXPECT_EQ(fs::status(path).permissions(), fs::perms::owner_read);
    EXPECT_TRUE(replace_file(folder.path() / "absent" / "config.json", "three"));
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path()), {}), 1);

    // Players store the settings of several machines in one place.
    const auto link = folder.path() / "link.json";
    fs::create_symlink("config.json", link);
    EXPECT_FALSE(replace_file(link, "linked"));
    EXPECT_TRUE(fs::is_symlink(link));
    EXPECT_EQ(read_file(path), "linked");

    std::error_code error;
    EXPECT_FALSE(read_file(folder.path() / "none", error));
    EXPECT_EQ(error, std::errc::no_such_file_or_directory);
}

TEST(Files, PutsAFolderInThePlaceOfAnother) {
    TemporaryFolder folder;
    const auto old = folder.path() / "old", replacement = folder.path() / "new";
    for (const auto text : {"one", "two"}) {  // first to an empty place, then over the first file
        fs::create_directory(replacement);
        replace_file(replacement / text, text);
        EXPECT_FALSE(replace_folder(old, replacement));
        EXPECT_EQ(read_file(old / text), text);
        EXPECT_EQ(std::distance(fs::recursive_directory_iterator(folder.path()), {}), 2);
    }
    EXPECT_TRUE(replace_folder(old, replacement));
    EXPECT_EQ(read_file(old / "two"), "two");
}

TEST(Files, ClearsAwayWhatAnEndedProcessHadBegun) {
    TemporaryFolder folder;
    const auto child = fork();
    if (child == 0) {
        const TemporaryFile download(folder.path());
        replace_file(download.path(), "half");
        const NewFile archive(folder.path() / "old.zip");
        _exit(0);
    }
    waitpid(child, nullptr, 0);
    const auto count = [&] { return std::distance(fs::directory_iterator(folder.path()), {}); };
    EXPECT_EQ(count(), 2);
    NewFile ours(folder.path() / "new.zip");
    remove_unfinished_files(folder.path());
    EXPECT_EQ(count(), 1);
    ours.keep();
}

TEST(Files, LeavesWhatAnotherProcessStillWrites) {
    TemporaryFolder folder;
    int begun[2], end[2];
    ASSERT_TRUE(pipe(begun) == 0 && pipe(end) == 0);
    const auto child = fork();
    char byte = 0;
    if (child == 0) {
        NewFile archive(folder.path() / "a.zip");
        const bool told = write(begun[1], &byte, 1) == 1 && read(end[0], &byte, 1) == 1;
        if (told) archive.keep();
        _exit(0);
    }
    EXPECT_EQ(read(begun[0], &byte, 1), 1);
    remove_unfinished_files(folder.path());
    EXPECT_EQ(write(end[1], &byte, 1), 1);
    waitpid(child, nullptr, 0);
    EXPECT_TRUE(fs::exists(folder.path() / "a.zip"));
}

TEST(Files, FindsChildrenAsTheGameDoes) {
    TemporaryFolder folder;
    fs::create_directories(folder.path() / "Interface" / "addons");
    EXPECT_EQ(child_ignoring_case(folder.path(), "interface/AddOns"), folder.path() / "Interface" / "addons");
    EXPECT_EQ(child_ignoring_case(folder.path(), "WTF"), std::nullopt);
}

TEST(Files, AcceptsOnlyPlainNames) {
    for (const char* name : {"Bagnon", "Blizzard_UI", "a b"}) EXPECT_TRUE(is_plain_name(name)) << name;
    for (const char* name : {"", ".", "..", ".hidden", "a/b", "a\\b", "C:", "a..b"})
        EXPECT_FALSE(is_plain_name(name)) << name;
}

}  // namespace tallowick
