/*
 * Launches World of Warcraft clients out of temporary Wine prefixes and checks the command line
 * that results, or the message that the player gets instead. A test lays out prefixes and launcher
 * records in the fixture's home, installs scripts under the launchers' names, calls
 * launch_wow_client and reads with call() what a script wrote. Scripts and tests share one named
 * pipe, so a started program and a call() have to come in pairs: either one waits for the other.
 */
#include "launch.h"

#include <sqlite3.h>
#include <sys/stat.h>

#include <cstdio>

#include "failure_of.h"
#include "flavors.h"
#include "players_home.h"

namespace tallowick {
namespace {

// Relative to a prefix, so it can be appended to whichever prefix a test uses.
constexpr auto battlenet = "drive_c/Program Files (x86)/Battle.net/Battle.net.exe";

// Scripts replace the launchers and write down how they were called. No other program can be found.
class Launch : public PlayersHome {
protected:
    // PATH holds nothing but the folder of the scripts, so a launcher that is really installed on
    // this machine is not found through it. The scripts get by with /bin/sh and its built-in
    // commands for the same reason.
    Launch() {
        ::setenv("PATH", programs.c_str(), 1);
        fs::create_directories(programs);
        // Opening a pipe for reading waits for a writer. That lets call() wait for a program that
        // starts late, which a plain file would not do.
        if (::mkfifo(told.c_str(), 0600) != 0) ADD_FAILURE() << "no pipe";
    }
    // The environment belongs to the whole process, so later tests need the old PATH back.
    ~Launch() override { ::setenv("PATH", path.c_str(), 1); }

    void install(const std::string& name) {
        // The :+ form adds its text only if the variable is set and not empty, so launchers called
        // without a prefix leave a short line. PROTON_VERB is added bare: a value in it would show
        // at the end and fail an exact comparison.
        const auto variables = "${WINEPREFIX:+ in $WINEPREFIX}${PROTONPATH:+ with $PROTONPATH}$PROTON_VERB";
        // Brackets around each argument show where it ends: [--exec=launch WoW] is one argument,
        // not two. The script's own name comes first, without its folder.
        write_file(programs / name,
            "#!/bin/sh\nfor word; do all=\"$all [$word]\"; done\necho \"${0##*/}$all" +
                std::string(variables) + "\" > " + told.native() + "\n");
        fs::permissions(programs / name, fs::perms::owner_all);
    }

    // The command line of the next program that is started. The player's home is written as ~.
    std::string call() const {
        std::string line;
        // Blocks until a program opens the pipe for writing. Call this only after something was
        // started, or the test hangs.
        std::getline(std::ifstream(told), line);
        return replace_all(line, fs::canonical(home.path()).native(), "~");
    }

    // Runs a Battle.net in the prefix until the test ends.
    std::shared_ptr<FILE> run_battlenet(const fs::path& prefix) {
        return run_battlenet_with("WINEPREFIX='" + prefix.native() + "'");
    }
    // The process is a link to /bin/sh, so it runs under the name Battle.net.exe with just the
    // environment that the caller wants to show. It writes an empty line to the pipe and then
    // waits in read. When the last owner lets go of the stream, pclose closes the input, read ends
    // and the process exits.
    std::shared_ptr<FILE> run_battlenet_with(const std::string& environment) {
        const auto program = home.path() / "Battle.net.exe";
        // A test may run two of these, and creating the link a second time would throw.
        if (!fs::exists(program)) fs::create_symlink("/bin/sh", program);
        const auto command =
            environment + " " + program.native() + " -c 'echo > " + told.native() + "; read end'";
        std::shared_ptr<FILE> running(::popen(command.c_str(), "w"), ::pclose);
        // Takes the empty line. After that the process is surely running, and the next call() gets
        // a launcher's line instead of this one.
        call();
        return running;
    }

    // The system's Wine was the last one to use the prefix.
    void mark_as_of_wine(const fs::path& prefix) const {
        // Wine notes the modification time of its wine.inf in a prefix that it updates. Equal
        // numbers therefore mean that this Wine was there last. The file lies in share, beside the
        // bin folder with the scripts, as in an installed Wine.
        const auto settings = home.path() / "share/wine/wine.inf";
        write_file(settings, "");
        // stat gives whole seconds since 1970, which is the form that the prefix stores. The clock
        // of std::filesystem may count from another moment.
        struct stat about;
        ::stat(settings.c_str(), &about);
        write_file(prefix / ".update-timestamp", std::to_string(about.st_mtime) + "\n");
    }

    // Members are initialized before the constructor's body runs, so this still gets the PATH from
    // before the change.
    const std::string path = std::getenv("PATH");
    const fs::path programs = home.path() / "bin", told = home.path() / "told";
};

// The client is filled in by hand and not by discovery, so the name that the expected messages
// repeat is fixed here.
WowClient make_retail(const fs::path& game) {
    fs::create_directories(game / "_retail_/Interface");
    WowClient client;
    client.name = "Retail: Midnight";
    client.flavor = Flavor::retail;
    client.path = game / "_retail_";
    return client;
}

// Both games have the same slug, so only configpath tells them apart. A record named
// battlenet-2.yml leads to number 7, and battlenet-1.yml leads to 3.
void write_lutris_database(const fs::path& file) {
    fs::create_directories(file.parent_path());
    sqlite3* database = nullptr;
    sqlite3_open(file.c_str(), &database);
    const auto* rows =
        "CREATE TABLE games (id INTEGER PRIMARY KEY, slug TEXT, configpath TEXT);"
        "INSERT INTO games VALUES (3, 'battlenet', 'battlenet-1'), (7, 'battlenet', 'battlenet-2')";
    EXPECT_EQ(sqlite3_exec(database, rows, nullptr, nullptr, nullptr), SQLITE_OK);
    sqlite3_close(database);
}

// Steam's list of programs that the player added. The first one has the number 4149988629.
std::string steam_shortcuts(const std::vector<std::pair<std::string, std::string>>& programs) {
    using namespace std::string_literals;
    // The s suffix keeps the zero bytes inside the literals. Without it the text would end at the
    // first one.
    auto list = "\0shortcuts\0"s;
    for (std::size_t i = 0; i != programs.size(); ++i) {
        const auto& [program, options] = programs[i];
        // The number is stored in four bytes with the lowest first, so 0x15 + i counts up from
        // entry to entry: 4149988629 for the first, 4149988630 for the second.
        list += "\0"s + std::to_string(i) + "\0\2appid\0"s + static_cast<char>(0x15 + i) +
                "\xCD\x5B\xF7\1AppName\0Battle.net\0\1Exe\0"s + program + "\0\1LaunchOptions\0"s + options +
                "\0\0tags\0\x08\x08"s;
    }
    // Each entry closes its tags and itself with two end bytes. These two close the list and the
    // level around it.
    return list + "\x08\x08";
}
// For a single entry. It puts the program in quotes, which the form with a list leaves to the
// caller.
std::string steam_shortcuts(const std::string& program, const std::string& options) {
    return steam_shortcuts({{"\"" + program + "\"", options}});
}

}  // namespace

// Every layout is launched twice: first without any program, for the message that sends the player
// to the launcher, then with the programs of its row, for the command line.
TEST_F(Launch, LetsEachLauncherStartItsOwnPrefix) {
    const std::string here = home.path();
    const auto program = [&](const std::string& prefix) { return here + "/" + prefix + "/" + battlenet; };
    const auto flatpak = [](const std::string& id) { return ".var/app/" + id; };
    const auto lutris = [&](const std::string& prefix) {
        return "game:\n  exe: " + program(prefix) + "\n  prefix: " + here + "/" + prefix +
               "\nname: Battle.net\n";
    };
    // Ends inside the quotes of the executable, so a row adds the path and closes the JSON.
    const auto heroic = R"({"games": [{"app_name": "a1b2", "install": {"executable": ")";
    const std::string steam = ".local/share/Steam/", inFlatpak = flatpak("com.valvesoftware.Steam/");
    struct Layout {
        // The first word is the launcher's name as the messages give it. The rest only describes
        // the case.
        std::string name;
        // Relative to the home folder, like the files in records.
        std::string prefix;
        std::vector<std::pair<std::string, std::string>> records;
        std::vector<std::string> programs;  // programs that are installed
        std::string call;
    };
    // A Steam address has the shortcut's number in its upper 32 bits and 0x02000000 in the lower
    // ones: 4149988629 becomes 17824065440360431616. The rows with Hearthstone.exe in front expect
    // 17824065444655398912, which is the second entry, 4149988630.
    const Layout layouts[] = {
        {"Lutris",
            "Игры/battlenet",
            {{".config/lutris/games/battlenet-2.yml", lutris("Игры/battlenet")}},
            {"lutris"},
            "lutris [lutris:rungameid/7]"},
        {"Lutris as a Flatpak",
            "Games/flat",
            {{flatpak("net.lutris.Lutris/data/lutris/games/battlenet-1.yml"),
                "game:\n  exe: " + program("Games/flat") + "\n"}},
            {"flatpak"},
            "flatpak [run] [net.lutris.Lutris] [lutris:rungameid/3]"},
        {"Bottles",
            ".local/share/bottles/bottles/Battle-net",
            {{".local/share/bottles/bottles/Battle-net/bottle.yml",
                "Name: Battle.net\nRunner: soda-9.0-1\n"}},
            {"bottles-cli"},
            "bottles-cli [run] [-b] [Battle.net] [-e] [~/.local/share/bottles/bottles/Battle-net/" +
                std::string(battlenet) + "] [--] [--exec=launch WoW]"},
        {"Bottles as a Flatpak, with a bottle elsewhere",
            "disk/wow",
            {{flatpak("com.usebottles.bottles/data/bottles/bottles/wow/placeholder.yml"),
                 "Path: " + here + "/disk/wow\n"},
                {"disk/wow/bottle.yml", "Name: 'Maerwyn''s'\n"}},
            {"flatpak"},
            "flatpak [run] [--command=bottles-cli] [com.usebottles.bottles] [run] [-b] [Maerwyn's] [-e] "
            "[~/disk/wow/" +
                std::string(battlenet) + "] [--] [--exec=launch WoW]"},
        {"Steam",
            steam + "steamapps/compatdata/4149988629/pfx",
            {{steam + "userdata/17/config/shortcuts.vdf",
                steam_shortcuts(program(steam + "steamapps/compatdata/4149988629/pfx"), "")}},
            {"steam"},
            "steam [steam://rungameid/17824065440360431616]"},
        {"Steam as a Flatpak, with a folder from the launch options",
            inFlatpak + steam + "steamapps/compatdata/NonSteamLaunchers/pfx",
            {{inFlatpak + steam + "userdata/17/config/shortcuts.vdf",
                steam_shortcuts(program("pfx"),
                    "STEAM_COMPAT_DATA_PATH=\"" + here + "/" + inFlatpak + steam +
                        "steamapps/compatdata/NonSteamLaunchers/\" %command%")}},
            {"flatpak"},
            "flatpak [run] [com.valvesoftware.Steam] [steam://rungameid/17824065440360431616]"},
        {"Steam with the prefix in its library on another disk",
            "disk/Steam Library/steamapps/compatdata/4149988630/pfx",
            {{steam + "userdata/18/config/shortcuts.vdf",
                 steam_shortcuts({{"Hearthstone.exe", ""}, {program("any"), ""}})},
                {steam + "steamapps/libraryfolders.vdf",
                    "\"libraryfolders\"\n{\n\t\"0\"\n\t{\n\t\t\"path\"\t\t\"" + here + "/" + steam +
                        "\"\n\t}\n\t\"1\"\n\t{\n\t\t\"path\"\t\t\"" + here +
                        "/disk/Steam Library\"\n\t\t\"label\"\t\t\"\"\n\t}\n}\n"}},
            {"steam"},
            "steam [steam://rungameid/17824065444655398912]"},
        {"Steam as a Flatpak, with a library in the home folder that it sees",
            inFlatpak + "Library/steamapps/compatdata/4149988630/pfx",
            {{inFlatpak + steam + "userdata/18/config/shortcuts.vdf",
                 steam_shortcuts({{"Hearthstone.exe", ""}, {program("any"), ""}})},
                {inFlatpak + steam + "steamapps/libraryfolders.vdf",
                    "\t\"path\"\t\"" + here + "/Library\"\n"}},
            {"flatpak"},
            "flatpak [run] [com.valvesoftware.Steam] [steam://rungameid/17824065444655398912]"},
        {"Bottles without a bottle",
            ".local/share/bottles/umu/prefixes/battle-net",
            {{".local/share/bottles/umu/games/battle-net/game.yml",
                "name: Battle.net\nexecutable: " + program("any") +
                    "\nprefix:\n  path: prefixes/battle-net\n"}},
            {"bottles-cli"},
            "bottles-cli [umu] [run] [--game] [battle-net]"},
        {"Heroic",
            "Games/Heroic/Prefixes/shared/pfx",
            {{".config/heroic/sideload_apps/library.json", heroic + program("any") + "\"}}]}"},
                {".config/heroic/GamesConfig/a1b2.json",
                    R"({"a1b2": {"winePrefix": ")" + here +
                        R"(/Games/Heroic/Prefixes/shared"}, "version": "v0"})"}},
            {"heroic"},
            "heroic [--no-gui] [heroic://launch?appName=a1b2&runner=sideload]"},
        {"Faugus",
            "Faugus/battlenet",
            {{".local/share/faugus-launcher/games.json",
                R"([{"gameid": "battlenet", "title": "Battle.net", "path": ")" + program("any") +
                    R"(", "prefix": ")" + here + R"(/Faugus/battlenet", "runner": "GE-Proton"}])"}},
            {"faugus-launcher"},
            "faugus-launcher [--game] [battlenet]"},
        {"Faugus before version 2",
            "Faugus/older",
            {{".config/faugus-launcher/games.json",
                R"([{"gameid": "older", "path": ")" + program("any") + R"(", "prefix": ")" + here +
                    R"(/Faugus/older"}])"}},
            {"faugus-launcher"},
            "faugus-launcher [--game] [older]"},
        {"PlayOnLinux",
            ".PlayOnLinux/wineprefix/BattleNet",
            {{".PlayOnLinux/shortcuts/Battle.net",
                "#!/usr/bin/env playonlinux-bash\nexport WINEPREFIX=\"" + here +
                    "/.PlayOnLinux//wineprefix/BattleNet\"\nPOL_Wine \"Battle.net Launcher.exe\"  \"$@\"\n"}},
            {"playonlinux"},
            "playonlinux [--run] [Battle.net]"},
        {"umu",
            "Games/umu/umu-default",
            {{"Games/umu/umu-default/config_info", "GE-Proton9-1\n" + here + "/proton/files/share/fonts/\n"},
                {"proton/proton", ""}},
            {"umu-run", "wine"},
            "umu-run [~/Games/umu/umu-default/" + std::string(battlenet) +
                "] [--exec=launch WoW] in ~/Games/umu/umu-default with ~/proton"},
        {"Wine itself",
            ".wine",
            {},
            {"wine"},
            "wine [~/.wine/" + std::string(battlenet) + "] [--exec=launch WoW] in ~/.wine"},
        {"Wine with a prefix of winetricks",
            ".local/share/wineprefixes/wow",
            {},
            {"wine"},
            "wine [~/.local/share/wineprefixes/wow/" + std::string(battlenet) +
                "] [--exec=launch WoW] in ~/.local/share/wineprefixes/wow"},
    };
    // The package and the Flatpak get the same database. That their rows expect 7 and 3 comes from
    // the names of their records alone.
    write_lutris_database(home.path() / ".local/share/lutris/pga.db");
    write_lutris_database(home.path() / flatpak("net.lutris.Lutris/data/lutris/pga.db"));
    // Flatpak keeps the programs that a user installed for himself in this folder.
    for (const auto* id : {"net.lutris.Lutris", "com.usebottles.bottles", "com.valvesoftware.Steam"})
        fs::create_directories(home.path() / ".local/share/flatpak/app" / id);
    // All layouts are in place before the first launch, so a launch has to find its own record
    // among those of the other launchers.
    for (const auto& layout : layouts) {
        for (const auto& [file, content] : layout.records) write_file(home.path() / file, content);
        // Creating a link that exists throws, so no two layouts may share a prefix.
        make_prefix(home.path() / layout.prefix);
        write_file(program(layout.prefix), "");
    }

    for (const auto& layout : layouts) {
        SCOPED_TRACE(layout.name);
        const auto client = make_retail(home.path() / layout.prefix / "drive_c/World of Warcraft");
        // Removes the scripts of the row before, which could otherwise answer for this one.
        fs::remove_all(programs);
        const auto failure = failure_of([&] { launch_wow_client(client); });
        // "Steam as a Flatpak" gives Steam. In a name without a space, find returns npos and the
        // whole name is kept.
        const auto launcher = layout.name.substr(0, layout.name.find(' '));
        EXPECT_EQ(failure,
            launcher == "umu" || launcher == "Wine"
                ? "Start Retail: Midnight with the program that installed it."
                : "Open " + launcher + " and start Retail: Midnight there.");
        for (const auto& name : layout.programs) install(name);
        EXPECT_EQ(launch_wow_client(client),
            "Battle.net is starting. Choose Retail: Midnight there and press Play.");
        EXPECT_EQ(call(), layout.call);
    }
    // One install for each layout, even if several records or folders lead to it. The fixture's
    // own prefix holds no game in this test and adds nothing.
    EXPECT_EQ(discover_wow_installs({}).size(), std::size(layouts));  // without duplicates
}

TEST_F(Launch, StartsWhatThePlayerWouldClick) {
    const auto steam = home.path() / ".local/share/Steam";
    // The folder's name is no shortcut number, so the entries have to be tied to this prefix by
    // their launch options.
    const auto prefix = steam / "steamapps/compatdata/NonSteamLaunchers/pfx";
    make_prefix(prefix);
    const auto client = make_retail(prefix / "drive_c/World of Warcraft");
    const auto program = (prefix / battlenet).native();
    // The folder above pfx, since that is what STEAM_COMPAT_DATA_PATH names.
    const auto folder = steam.native() + "/steamapps/compatdata/NonSteamLaunchers";
    const auto inPrefix = "STEAM_COMPAT_DATA_PATH=\"" + folder + "\" %command% ";
    install("steam");

    struct Case {
        // Program and launch options of the shortcuts, in the order of Steam's list.
        std::vector<std::pair<std::string, std::string>> entries;
        std::optional<std::size_t> started;  // nothing: the player is sent to Steam
    };
    const std::string quoted = "\"" + program + "\"", inHome = "/.local/share/Steam/steamapps/compatdata/";
    // The folder is written in the ways a shell would read: with a tilde, $HOME, either kind of
    // quotes or a backslash. Where two entries fit, plain Battle.net goes before its setup and
    // before one with launch WoW, though either of those is taken when alone. An entry for WTCG is
    // not taken even then.
    const Case cases[] = {
        {{{quoted, inPrefix}}, 0},
        {{{quoted + " --some=\"argument\"", inPrefix}}, 0},
        {{{"\"/usr/bin/umu-run\" " + quoted, inPrefix}}, 0},
        {{{"\"/home/someone/Downloads/Battle.net-Setup.exe\"", inPrefix}}, 0},
        {{{quoted, "STEAM_COMPAT_DATA_PATH=~" + inHome + "NonSteamLaunchers %command%"}}, 0},
        {{{quoted, "STEAM_COMPAT_DATA_PATH='" + folder + "' %command%"}}, 0},
        {{{quoted, "STEAM_COMPAT_DATA_PATH=\"$HOME\"" + inHome + "'NonSteamLaunchers' %command%"}}, 0},
        {{{quoted, "STEAM_COMPAT_DATA_PATH=~" + inHome + "Non\\SteamLaunchers %command%"}}, 0},
        {{{"Battle.net-Setup.exe", inPrefix}, {quoted, inPrefix}}, 1},
        {{{quoted, inPrefix + "--exec='launch WoW'"}}, 0},
        {{{quoted, inPrefix + "--exec=\"launch WTCG\""}, {quoted, inPrefix}}, 1},
        {{{quoted, inPrefix + "--exec=\"launch WoWC\""}, {quoted, inPrefix + "--exec=\"launch WoW\""}}, 1},
        {{{quoted, inPrefix + "--exec=\"launch WoW\""}, {quoted, inPrefix}}, 1},
        {{{quoted, inPrefix + "--exec=\"launch WTCG\""}}, std::nullopt},
        {{{"\"C:/Games/Hearthstone.exe\"", inPrefix}}, std::nullopt},
    };
    for (const auto& [entries, started] : cases) {
        SCOPED_TRACE(entries[0].first + " " + entries[0].second);
        write_file(steam / "userdata/17/config/shortcuts.vdf", steam_shortcuts(entries));
        // Nothing is started in these rows, so a call() would wait without end.
        if (!started) {
            EXPECT_EQ(failure_of([&] { launch_wow_client(client); }),
                "Open Steam and start Retail: Midnight there.");
            continue;
        }
        // This has to stop the test on a failure, because call() below would hang if no script
        // ran.
        ASSERT_EQ(failure_of([&] { launch_wow_client(client); }), "no failure");
        // The shift by 32 needs a type of 64 bits. For the entry at index 1 the number is
        // 4149988630.
        const std::uint64_t number = 4149988629 + *started;
        EXPECT_EQ(call(), "steam [steam://rungameid/" + std::to_string(number << 32 | 0x02000000) + "]");
    }
}

// Launchers also have entries for the other games of the same Battle.net.
TEST_F(Launch, StartsNoEntryOfAnotherGame) {
    const auto client = make_retail(prefix / "drive_c/World of Warcraft");
    const auto program = (prefix / battlenet).native(), folder = prefix.native();
    struct {
        // The record is before + game + after, so the two parts carry the quotes that each format
        // needs around the game's code.
        std::string launcher, program, file, before, after;
    } const cases[] = {
        {"Bottles",
            "bottles-cli",
            ".local/share/bottles/umu/games/one/game.yml",
            "executable: " + program + "\nprefix:\n  path: " + folder + "\narguments:\n- --exec=launch ",
            "\nworking_directory: null\n"},
        {"Heroic",
            "heroic",
            ".config/heroic/GamesConfig/one.json",
            R"({"one": {"winePrefix": ")" + folder + R"(", "launcherArgs": "--exec=\"launch )",
            R"(\""}})"},
        {"Faugus",
            "faugus-launcher",
            ".local/share/faugus-launcher/games.json",
            R"([{"gameid": "one", "path": ")" + program + R"(", "prefix": ")" + folder +
                R"(", "game_arguments": "--exec='launch )",
            R"('"}])"},
        {"PlayOnLinux",
            "playonlinux",
            ".PlayOnLinux/shortcuts/one",
            "export WINEPREFIX=\"" + folder + "\"\nPOL_Wine Battle.net.exe '--exec=launch ",
            "' \"$@\"\n"},
    };
    // Heroic's record comes in two parts: the executable is here, while the prefix and the
    // arguments are in GamesConfig, which the loop writes.
    write_file(home.path() / ".config/heroic/sideload_apps/library.json",
        R"({"games": [{"app_name": "one", "install": {"executable": ")" + program + "\"}}]}");
    for (const auto& [launcher, name, file, before, after] : cases) {
        SCOPED_TRACE(launcher);
        install(name);
        // WTCG has to be refused first. WoW in the otherwise unchanged record then shows that the
        // record was understood and that the game made the difference.
        for (const auto& [game, result] :
            {std::pair("WTCG", "Open " + launcher + " and start Retail: Midnight there."),
                std::pair("WoW", std::string("no failure"))}) {
            write_file(home.path() / file, before + game + after);
            const auto failure = failure_of([&] { launch_wow_client(client); });
            EXPECT_EQ(failure, result) << game;
            // EXPECT_EQ goes on after a mismatch, so this condition keeps call() from waiting for
            // a program that was not started.
            if (failure == "no failure") EXPECT_THAT(call(), testing::StartsWith(name));
        }
        // All rows use the same prefix, so a record left behind could answer for the next
        // launcher.
        fs::remove(home.path() / file);
    }
}

// The desktop would open the package's addresses with the Flatpak, which has other numbers for its games.
TEST_F(Launch, FollowsThePlayerFromThePackageToTheFlatpak) {
    const auto data = home.path() / ".var/app/net.lutris.Lutris/data/lutris";
    const auto record = "game:\n  exe: " + (prefix / battlenet).native() + "\n";
    // The same prefix is recorded twice: the package knows it as number 7 and the Flatpak as 3.
    write_file(home.path() / ".local/share/lutris/games/battlenet-2.yml", record);
    write_lutris_database(home.path() / ".local/share/lutris/pga.db");
    write_file(data / "games/battlenet-1.yml", record);
    write_lutris_database(data / "pga.db");
    fs::create_directories(home.path() / ".local/share/flatpak/app/net.lutris.Lutris");
    // This entry claims the lutris addresses, and mimeapps.list makes it the default. If a launch
    // went through the desktop, the line in the pipe would begin with lutris-by-address and the
    // comparison would fail.
    write_file(home.path() / ".local/share/applications/lutris.desktop",
        "[Desktop Entry]\nType=Application\nName=Lutris\nExec=" + (programs / "lutris-by-address").native() +
            " %u\nMimeType=x-scheme-handler/lutris;\n");
    write_file(home.path() / ".config/mimeapps.list",
        "[Default Applications]\nx-scheme-handler/lutris=lutris.desktop\n");
    install("lutris-by-address");
    install("flatpak");
    launch_wow_client(make_retail(prefix / "drive_c/World of Warcraft"));
    EXPECT_EQ(call(), "flatpak [run] [net.lutris.Lutris] [lutris:rungameid/3]");
}

// Inside the Flatpak, the home folder is another one, and so is what the links there lead to.
TEST_F(Launch, TakesNoRecordOfThePackageForOneOfTheFlatpak) {
    const auto steam = home.path() / ".local/share/Steam";
    const auto inside = home.path() / ".var/app/com.valvesoftware.Steam/.steam";
    const auto own = steam / "steamapps/compatdata/4149988629/pfx";
    make_prefix(own);
    write_file(steam / "userdata/17/config/shortcuts.vdf", steam_shortcuts((own / battlenet).native(), ""));
    fs::create_directories(inside);
    // Followed from outside, this link leads into the package's folder and makes its shortcut look
    // like one of the Flatpak's.
    fs::create_directory_symlink(steam, inside / "steam");
    fs::create_directories(home.path() / ".local/share/flatpak/app/com.valvesoftware.Steam");
    // The Flatpak could be started, but the matching shortcut belongs to the package, whose
    // program is missing. A message is the right result.
    install("flatpak");
    EXPECT_EQ(failure_of([&] { launch_wow_client(make_retail(own / "drive_c/World of Warcraft")); }),
        "Open Steam and start Retail: Midnight there.");
}

TEST_F(Launch, TellsBattleNetWhichGameWhereItListens) {
    const auto game = prefix / "drive_c/World of Warcraft";
    for (const auto* folder : {"_retail_", "_classic_era_", "_anniversary_", "_forever_"}) {
        fs::create_directories(game / folder / "Interface");
    }
    const auto clients = discover_wow_installs({});
    const std::string anniversary(traits_of(Flavor::classic_anniversary).label);
    // The indexes below rely on this order, so the test stops if it differs: 0 is Classic Era, 1
    // the anniversary client, 2 Retail and 3 WoW Forever.
    ASSERT_EQ(names(clients),
        (std::vector<std::string>{"Classic Era", anniversary, "Retail: Midnight", "WoW Forever"}));
    // The prefix has no Battle.net.exe yet, which gives a message of its own.
    EXPECT_EQ(failure_of([&] { launch_wow_client(clients[0]); }),
        "Battle.net was not found. Start Classic Era with the program that installed it.");

    install("wine");
    // Wine starts this prefix only when its timestamp fits, as KeepsWineOutOfPrefixesOfAnotherOne
    // shows.
    mark_as_of_wine(prefix);
    write_file(prefix / battlenet, "");
    const auto elsewhere = run_battlenet(home.path());  // that process does not know this prefix
    EXPECT_EQ(
        launch_wow_client(clients[3]), "Battle.net is starting. Choose WoW Forever there and press Play.");
    // Takes the line of the wine script, so that it can't be mistaken for the output of a later
    // launch.
    call();

    const auto running = run_battlenet(prefix);
    // In the order of clients. With launch_uid Battle.net only shows the game and the player
    // presses Play, while launch starts it, and the messages differ accordingly.
    const std::pair<std::string, std::string> expected[] = {
        {"[--exec=launch_uid wow_classic_era]", "Battle.net shows Classic Era now. Press Play there."},
        {"[--exec=launch_uid wow_classic_anniversary]",
            "Battle.net shows " + anniversary + " now. Press Play there."},
        {"[--exec=launch WoW]", "Launching Retail: Midnight via Battle.net..."},
        {"[--exec=launch WoWF]", "Launching WoW Forever via Battle.net..."}};
    for (std::size_t i = 0; i < clients.size(); ++i) {
        EXPECT_EQ(launch_wow_client(clients[i]), expected[i].second);
        EXPECT_THAT(call(), testing::HasSubstr(expected[i].first));
    }
}

// The desktop starts Tallowick in the player's home folder.
TEST_F(Launch, TakesNoProgramOfAnotherPlayerForOneInThePrefixHere) {
    make_prefix(home.path() / ".wine");
    write_file(home.path() / ".wine" / battlenet, "");
    // The prefix gets no timestamp here. Like the rows for Wine above, one in .wine is started
    // without it.
    install("wine");
    const auto before = fs::current_path();
    fs::current_path(home.path());
    // With env -i the process has neither WINEPREFIX nor HOME. A default prefix built from an
    // empty HOME would be the relative path .wine, and from this working directory that is the
    // player's own prefix.
    const auto running = run_battlenet_with("/usr/bin/env -i");
    EXPECT_EQ(launch_wow_client(make_retail(home.path() / ".wine/drive_c/World of Warcraft")),
        "Battle.net is starting. Choose Retail: Midnight there and press Play.");
    call();
    // The working directory belongs to the whole process, and the home folder is a temporary one,
    // so later tests must not stay in it.
    fs::current_path(before);
}

// Another prefix, which a launcher lists, has the disk as a drive and even this game in its own Battle.net.
TEST_F(Launch, StartsAGameInThePrefixAroundIt) {
    const auto own = home.path() / "disk/by hand";
    make_prefix(own);
    const auto client = make_retail(own / "drive_c/World of Warcraft");
    // Drive D: of the listed prefix is the disk folder, so this path and the client's path are the
    // same place.
    write_file(prefix / productDatabase, product_database("D:/by hand/drive_c/World of Warcraft"));
    // Both prefixes get a Battle.net and a fitting timestamp, so either could be started and only
    // the folder around the game decides.
    for (const auto& place : {own, prefix}) {
        write_file(place / battlenet, "");
        mark_as_of_wine(place);
    }
    install("wine");
    EXPECT_EQ(
        launch_wow_client(client), "Battle.net is starting. Choose Retail: Midnight there and press Play.");
    // The script writes WINEPREFIX last, so the end of the line tells which prefix was used.
    EXPECT_THAT(call(), testing::EndsWith(" in ~/disk/by hand"));
}

TEST_F(Launch, NamesTheLauncherThatThePlayerHasToOpen) {
    // Wine could be called, but the place of each prefix shows that it belongs to a launcher, and
    // the player is sent there instead.
    install("wine");
    for (const auto& [launcher, place] : {std::pair("PortProton", "PortProton/data/prefixes/BATTLE_NET"),
             std::pair("CrossOver", ".cxoffice/Battle.net")}) {
        const auto own = home.path() / place;
        make_prefix(own);
        write_file(own / battlenet, "");
        EXPECT_EQ(failure_of([&] { launch_wow_client(make_retail(own / "drive_c/World of Warcraft")); }),
            "Open " + std::string(launcher) + " and start Retail: Midnight there.");
    }
}

TEST_F(Launch, KeepsWineOutOfPrefixesOfAnotherOne) {
    const auto client = make_retail(prefix / "drive_c/World of Warcraft");
    install("wine");
    mark_as_of_wine(prefix);
    // Replaces the fitting time with another one: wine.inf is still there, but the prefix now
    // looks like one that a different Wine updated.
    write_file(prefix / ".update-timestamp", "1700000000\n");
    write_file(prefix / battlenet, "");
    EXPECT_EQ(failure_of([&] { launch_wow_client(client); }),
        "Start Retail: Midnight with the program that installed it.");
    // Nothing may be started here, but a Battle.net that already runs in the prefix is enough to
    // send the player to it.
    const auto running = run_battlenet(prefix);
    EXPECT_EQ(launch_wow_client(client),
        "Battle.net is open already. Choose Retail: Midnight there and press Play.");
}

}  // namespace tallowick
