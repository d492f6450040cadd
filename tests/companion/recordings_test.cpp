/*
 * Checks the way from the game's saved variables to values that the program can use. The first
 * test lays out account folders, with links and odd letter case, and looks at which files are
 * found. The second lets a Lua script write such a file for several interface versions, parses the
 * global table `TallowickCompanionDB` from it and compares single entries. It needs `lua5.1` and a
 * start in the folder that holds `tests`.
 */
#include "recordings.h"

#include <gmock/gmock.h>

#include <cstdlib>

#include "client_folders.h"
#include "files.h"
#include "lua.h"
#include "write_file.h"

namespace tallowick {
namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

TEST(CompanionSavedVariables, AreFoundOnceInEveryAccount) {
    const TemporaryFolder folder;
    // The settings folder is spelled `Wtf` here, so it must be found whatever its letter case.
    const auto flavor = folder.path() / "_retail_", accounts = flavor / "Wtf/Account";
    WowClient client;
    client.path = flavor;
    client.addonsPath = flavor / "Interface/AddOns";
    EXPECT_THAT(find_companion_saved_variables(client), ElementsAre());

    write_file(accounts / "ONE/SavedVariables/TallowickCompanion.lua", "");
    // Neither the backup nor the file of a single character, one line below, may be listed.
    write_file(accounts / "ONE/SavedVariables/TallowickCompanion.lua.bak", "");
    write_file(accounts / "ONE/Realm/Thrall/SavedVariables/TallowickCompanion.lua", "");
    write_file(accounts / "TWO/SavedVariables/tallowickcompanion.LUA", "");
    // `LINK` leads to the same file as `ONE`, which must appear once. `TWO` becomes a link to a
    // folder elsewhere, and its file must still be found, under the path inside the accounts
    // folder.
    fs::create_directory_symlink(accounts / "ONE", accounts / "LINK");
    fs::rename(accounts / "TWO", folder.path() / "synced");
    fs::create_directory_symlink(folder.path() / "synced", accounts / "TWO");
    // A client's path can be the flavor's folder or the `Interface` folder in it, and both must
    // lead to the same accounts.
    for (const auto& path : {flavor, flavor / "Interface"}) {
        client.path = path;
        EXPECT_EQ(accounts_folder(client), accounts);
        std::vector<fs::path> files;
        for (const auto& found : find_companion_saved_variables(client)) files.push_back(found.file);
        EXPECT_THAT(files,
            UnorderedElementsAre(accounts / "ONE/SavedVariables/TallowickCompanion.lua",
                accounts / "TWO/SavedVariables/tallowickcompanion.LUA"));
    }
}

// The game's stand-in plays an evening and writes the file as each client would.
TEST(CompanionSavedVariables, OfAPlayedSessionAreRead) {
    const TemporaryFolder folder;
    const auto file = folder.path() / "TallowickCompanion.lua";
    for (const std::string interface : {"11509", "16001", "20506", "50504", "120107"}) {
        const auto play = "lua5.1 tests/companion/played_session.lua " + file.native();
        ASSERT_EQ(std::system((play + " " + interface).c_str()), 0);
        const auto database = parse_lua_global_table(read_file(file).value(), "TallowickCompanionDB");
        ASSERT_TRUE(database) << interface;

        const auto& codex = (*database)->table("codex");
        // The script gets the interface as text, but the file must hold it as a number.
        EXPECT_EQ(codex.number("toc"), std::stod(interface));
        EXPECT_EQ(codex.table("items").table("18832").text("name"), "Brutality Blade") << interface;
        EXPECT_EQ(codex.table("items").table("18832").table("lines").text("2"), "One-Hand   Sword");
        EXPECT_EQ(codex.table("npcs").table("3098").number("kills"), 6);
        EXPECT_EQ(codex.table("npcs").table("3098").table("drops").number("769"), 3);
        const auto& characters = (*database)->table("characters");
        EXPECT_EQ(characters.size(), 3);
        // For 16001 the characters have surnames, and the key begins with "PvP" where the others
        // have the realm. The surname must also be in the award.
        const bool isForever = interface == "16001";
        const auto& maerwyn = characters.table(isForever ? "PvP - Maerwyn Vale" : "Sylvanas - Maerwyn");
        EXPECT_EQ(maerwyn.table("armory").table("equipment").table("1").number("id"), 14152);
        const auto& award = (*database)->table("lootCouncil").table("awards").table("1");
        EXPECT_EQ(award.text("awardedTo"), isForever ? "Elodwen Birchwell" : "Elodwen");
    }
}

}  // namespace
}  // namespace tallowick
