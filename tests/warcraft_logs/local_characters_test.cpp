/*
 * Checks how the list of characters is put together from the account folders of the game, the
 * companion's saved data and the characters linked on Warcraft Logs, and how remembered characters
 * and reports are kept. The fixture builds a small game folder on disk; scan() then reads it and
 * flattens each character into one string. Folders and records therefore have to be written before
 * scan() is called.
 */
#include "local_characters.h"

#include <gmock/gmock.h>

#include "files.h"
#include "remembered_logs.h"
#include "write_file.h"

namespace tallowick {
namespace {

using testing::ElementsAre;

class LocalCharacters : public testing::Test {
protected:
    // The folder stays empty, so class and level have to come from the companion or a link.
    // Without them the tests expect UNKNOWN and 0.
    void add_character(const std::string& account, const std::string& realm, const std::string& name) {
        fs::create_directories(folder.path() / "WTF/Account" / account / realm / name);
    }

    // The region is fixed to "eu", which decides which links count. A character without a link
    // shows 0 as its last part.
    std::vector<std::string> scan(Flavor flavor, const std::vector<WclLinkedCharacter>& linked) {
        WowClient client{.flavor = flavor};
        client.path = folder.path();
        client.addonsPath = folder.path() / "Interface/AddOns";
        std::vector<std::string> shown;
        for (const auto& it : scan_wtf_characters(client, linked, "eu")) {
            shown.push_back(it.name + "/" + it.realm + "/" + it.classFile + "/" + std::to_string(it.level) +
                            "/" + it.account + "/" + std::to_string(it.wclCharacterId.value_or(0)));
        }
        return shown;
    }

    // Takes the inside of a Lua table, without its braces, and saves it for account ONE only.
    void record(const std::string& characters) {
        write_file(folder.path() / "WTF/Account/ONE/SavedVariables/TallowickCompanion.lua",
            "TallowickCompanionDB = { [\"characters\"] = {" + characters + "} }");
    }

    // GoogleTest makes a new fixture object for each test, so no test sees the folders of another.
    TemporaryFolder folder;
};

TEST_F(LocalCharacters, ComeFromFoldersTheCompanionAndLinks) {
    add_character("ONE", "Sylvanas", "bob");
    add_character("ONE", "Sylvanas", "Alice");
    add_character("ONE", "Sylvanas", "unknown");
    add_character("ONE", "SavedVariables", "Addon");
    add_character("TWO", "Sylvanas", "Bob");  // the same character, played from another account
    add_character("TWO", "Kel'Thuzad", "Cara");
    record(
        R"(["Sylvanas - Alice"] = {["name"] = "Alice", ["realm"] = "Sylvanas", ["class"] = "MAGE", ["level"] = 60},)");
    // Cara's link is for classic_ptr and still counts in a scan of classic, giving her id 11 and
    // her class.
    const std::vector<WclLinkedCharacter> linked = {
        {11, "Cara", "Kel'Thuzad", "kelthuzad", "EU", "DeathKnight", Flavor::classic_ptr},
        // A character with the same name in another game.
        {17, "Bob", "Sylvanas", "sylvanas", "EU", "Rogue", Flavor::retail},
        {12, "Dora", "Lakeshire", "lakeshire", "EU", "Druid", Flavor::classic},
        {14, "Alice", "Area 52", "area-52", "EU", "Mage", Flavor::classic},
        // A character with the same name in America.
        {15, "Bob", "Sylvanas", "sylvanas", "US", "Rogue", Flavor::classic},
        // Another player's character there.
        {16, "Zoe", "Area 52", "area-52", "US", "Mage", Flavor::classic},
        {13, "Elfi", "Lakeshire", "lakeshire", "EU", "Druid", Flavor::retail},
    };
    // ElementsAre also checks the order: characters with a folder come first, then those known
    // only from links, with WCL as their account. The folders "unknown" and "SavedVariables" give
    // no character, and Bob appears once, under ONE.
    EXPECT_THAT(scan(Flavor::classic, linked),
        ElementsAre("Cara/Kel'Thuzad/DEATHKNIGHT/0/TWO/11",
            "Alice/Sylvanas/MAGE/60/ONE/0",
            "bob/Sylvanas/UNKNOWN/0/ONE/0",
            "Alice/Area 52/MAGE/0/WCL/14",  // not the one on Sylvanas
            "Dora/Lakeshire/DRUID/0/WCL/12"));
}

// The folder names neither the ruleset nor the name with a blank; both come from the record. Its
// PvP then picks link 21 out of two with the same name, and link 20 becomes an entry of its own.
TEST_F(LocalCharacters, OfWowForeverHaveTwoNamesAndARulesetInPlaceOfARealm) {
    add_character("ONE", "70", "Alda-Storm");
    record(
        R"(["PvP - Alda Storm"] = {["name"] = "Alda Storm", ["realm"] = "PvP", ["class"] = "ROGUE", ["level"] = 9},)");
    EXPECT_THAT(scan(Flavor::forever,
                    {{20, "Alda Storm", "Normal", "normal", "EU", "Mage", Flavor::forever},
                        {21, "Alda Storm", "PvP", "pvp", "EU", "Rogue", Flavor::forever}}),
        ElementsAre("Alda Storm/PvP/ROGUE/9/ONE/21", "Alda Storm/Normal/MAGE/0/WCL/20"));
}

TEST(RememberedLogs, KeepEachOnceAndTheNewestReports) {
    std::vector<WclLinkedCharacter> linked = {
        {.id = 1, .name = "Old", .flavor = Flavor::retail}, {.id = 2, .flavor = Flavor::retail}};
    // The same id in retail and retail_ptr is one character, so New replaces Old. In classic, id 1
    // is somebody else and is added, which makes three.
    remember_character(
        linked, {.id = 1, .name = "New", .flavor = Flavor::retail_ptr});  // this game has no site of its own
    remember_character(linked, {.id = 1, .name = "A namesake's number", .flavor = Flavor::classic});
    EXPECT_EQ(linked.size(), 3u);
    EXPECT_EQ(linked.front().name, "New");

    std::vector<WclSavedReport> reports;
    // Fourteen codes go in, newest first, and twelve stay: A, then m down to c. The two oldest, a
    // and b, drop out.
    for (const char letter : std::string("abcdefghijklmA")) remember_report(reports, {.code = {letter}});
    EXPECT_EQ(reports.size(), 12u);
    EXPECT_EQ(reports.front().code, "A");
    EXPECT_EQ(reports.back().code, "c");
}

}  // namespace
}  // namespace tallowick
