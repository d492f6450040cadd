/*
 * Tests what the program needs from a Linux system: reports to its starter, folders for its data,
 * protected secrets, and starting and listing programs. Each test gets a home folder of its own
 * through the environment, which the tested functions read when they are called.
 */
#include "system.h"

#include <gmock/gmock.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <future>

namespace fs = std::filesystem;
using namespace tallowick;
using testing::Contains;
using testing::Field;

namespace {

// A separate home folder, so that no test changes the user's own.
class System : public testing::Test {
protected:
    void SetUp() override {
        // This must be an array that can be changed, because mkdtemp writes the final name into
        // it.
        char pattern[] = "/tmp/tallowick-system-XXXXXX";
        home = mkdtemp(pattern);
        setenv("HOME", home.c_str(), 1);
        unsetenv("XDG_CONFIG_HOME");
        unsetenv("XDG_DATA_HOME");
    }
    void TearDown() override { fs::remove_all(home); }

    fs::path home;
};

// The first starters take every report for that of a start that went well.
TEST_F(System, OnlyAStarterThatKnowsOfItHearsThatTheWindowWasClosed) {
    for (const std::string word : {"", " closed"}) {
        int ends[2];
        ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0);
        setenv("TALLOWICK_REPORT", (std::to_string(ends[1]) + word).c_str(), 1);
        prepare_process();
        report_start(StartReport::closed);
        char byte = 0;
        // A result of 0 means that the other end was closed without a word. The test does not
        // close that end itself, so if the tested code left it open, this read would wait forever.
        EXPECT_EQ(read(ends[0], &byte, 1), word.empty() ? 0 : 1);
        close(ends[0]);
    }
}

TEST_F(System, FoldersFollowTheDesktopsVariables) {
    EXPECT_EQ(config_home(), home / ".config");
    EXPECT_EQ(data_home(), home / ".local/share");
    setenv("XDG_CONFIG_HOME", "/elsewhere", 1);
    setenv("XDG_DATA_HOME", "relative/does/not/count", 1);
    EXPECT_EQ(config_home(), "/elsewhere");
    EXPECT_EQ(data_home(), home / ".local/share");
}

TEST_F(System, SecretsComeBackOnlyWithTheirKeyAndUnchanged) {
    // The length is given because the text contains a zero byte, at which it would otherwise end.
    const std::string secret("to\0ken", 6);
    const std::string hidden = protect_secret(secret);
    EXPECT_EQ(unprotect_secret(hidden), secret);
    EXPECT_EQ(hidden.find("ken"), std::string::npos);
    EXPECT_NE(protect_secret(secret), hidden);
    EXPECT_EQ(unprotect_secret(protect_secret("")), "");

    for (size_t cut = 0; cut < hidden.size(); ++cut) EXPECT_FALSE(unprotect_secret(hidden.substr(0, cut)));
    for (size_t at = 0; at < hidden.size(); ++at) {
        auto changed = hidden;
        // One changed bit at any position must be noticed, not only in some part of the text.
        changed[at] ^= 1;
        EXPECT_FALSE(unprotect_secret(changed)) << at;
    }

    const fs::path key = data_home() / "tallowick/secret.key";
    struct stat about;
    ASSERT_EQ(stat(key.c_str(), &about), 0);
    EXPECT_EQ(about.st_mode & 0777, 0600u);
    // A key of the wrong size counts as lost: the next secret gets a new key, and what the old one
    // protected stays unreadable.
    fs::resize_file(key, 5);
    EXPECT_FALSE(unprotect_secret(hidden));
    EXPECT_EQ(unprotect_secret(protect_secret("new")), "new");
    EXPECT_FALSE(unprotect_secret(hidden));

    fs::remove(key);
    fs::create_symlink(key, key);  // simulates any reason for which the file cannot be opened
    EXPECT_THROW(protect_secret("newer"), std::system_error);
    EXPECT_TRUE(fs::is_symlink(key));
}

// Eight threads find no key at the same moment. If two of them stored different keys, some secrets
// could not be read afterwards.
TEST_F(System, TheFirstKeyIsMadeOnce) {
    std::vector<std::future<std::string>> secrets;
    for (int i = 0; i < 8; ++i)
        secrets.push_back(std::async(std::launch::async, [] { return protect_secret("x"); }));
    for (auto& secret : secrets) EXPECT_EQ(unprotect_secret(secret.get()), "x");
}

TEST_F(System, StartsProgramsWithTheirWordsAndEnvironment) {
    prepare_process();  // this file is not for others
    const fs::path pipe = home / "pipe";
    // Opening a pipe waits for the other side, so the test needs no delay until the program has
    // written.
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    // The second "sh" becomes $0 and the odd text $1. It must arrive as one word, with nothing in
    // it run by a shell.
    start_program("sh",
        {"-c", "echo \"$1/$WINEPREFIX$(env | grep '=disable for')\" > " + pipe.string(), "sh", "a b;$(c)"},
        {{"WINEPREFIX", "/games"}});
    std::string line;
    std::getline(std::ifstream(pipe) >> std::ws, line);
    EXPECT_EQ(line, "a b;$(c)//games");
    EXPECT_THROW(start_program("/no/such/program"), std::system_error);
}

TEST_F(System, ListsProcessesWithTheirArguments) {
    // The name is that of the test program itself, so this fails if the program is built under
    // another name.
    EXPECT_THAT(running_processes(),
        Contains(testing::AllOf(Field(&Process::id, getpid()),
            Field(&Process::name, "test-platform"),
            Field(&Process::arguments, testing::SizeIs(testing::Ge(1))))));
}

}  // namespace
