/*
 * Pins down how pasted text becomes a report code, site and fight or a character, and how realms,
 * names and credentials are written for a query or for the screen. Most tests are tables of input
 * and expected output, run through one loop. Whole results are compared at once: shown() flattens
 * a parsed report into one string, and failure_of gives the sentence of a parse that fails.
 */
#include "wcl_links.h"

#include <gtest/gtest.h>

#include "failure_of.h"
#include "wcl_names.h"
#include "wcl_status.h"

namespace tallowick {
namespace {

// Sixteen letters and digits, the length that the error sentences ask for. The tables build their
// addresses around it.
const std::string code = "aBcD1234eFgH5678";
const std::string malformed = "Report code in URL looks malformed.";
const std::string noReport = "That URL isn't a Warcraft Logs report link (expected /reports/<CODE>).";
const std::string noCode = "Enter a full Warcraft Logs report URL or a valid 16-character report code.";

// A missing site becomes "-" and a missing fight 0, so a fight of 0 and no fight look the same
// here.
std::string shown(const WclReportInput& input) {
    return input.code + " " + input.site.value_or("-") + " " +
           (input.fight == lastWclFight ? "last" : std::to_string(input.fight.value_or(0)));
}

// A fight in the query wins over one in the fragment: "?fight=3#fight=12" gives 3. A language in
// front of the host is not a site: "de." gives www and "ru.classic." gives classic. A negative
// fight counts as none.
TEST(WclLinks, ReadsWhateverPlayersPasteForAReport) {
    const std::pair<std::string, std::string> cases[] = {
        {"  " + code + " ", code + " - 0"},
        {"a:" + code, "a:" + code + " - 0"},
        {"classic.warcraftlogs.com/reports/" + code + "?fight=7", code + " classic 7"},
        {"https://www.warcraftlogs.com/reports/" + code + "#fight=12&type=damage-done", code + " www 12"},
        {"https://www.warcraftlogs.com/reports/" + code + "?fight=3#fight=12", code + " www 3"},
        {"https://fresh.warcraftlogs.com/reports/a:" + code + "/?fight=last", "a:" + code + " fresh last"},
        {"https://ru.classic.warcraftlogs.com/reports/" + code, code + " classic 0"},
        {"https://de.warcraftlogs.com/reports/" + code, code + " www 0"},
        {"https://warcraftlogs.com/REPORTS/" + code + "?fight=-2", code + " - 0"},
        {"www.archon.gg/wow/reports/" + code + "/fights/7/raid", code + " - 7"},
        {"https://www.archon.gg/wow/reports/" + code + "/fights/last", code + " - last"},
        {"https://www.archon.gg/wow/reports/" + code, code + " - 0"},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(shown(parse_wcl_report_input(text)), expected) << text;
}

// A code of 16 characters still fails if one of them is a hyphen. Behind "/reports/", an empty
// code means that the link is no report link, while a short one is malformed.
TEST(WclLinks, SaysWhatIsWrongWithAText) {
    const std::pair<std::string, std::string> cases[] = {
        {" ", "Paste a Warcraft Logs report URL or 16-character report code."},
        {"abcdefghijk", noCode},
        {"abcdefgh-jklmnop", noCode},
        {"https://", "That doesn't look like a valid Warcraft Logs URL."},
        {"https://www.warcraftlogs.com/reports/", noReport},
        {"https://www.warcraftlogs.com/character/id/1", noReport},
        {"https://www.warcraftlogs.com/reports/abcde", malformed},
    };
    for (const auto& [text, sentence] : cases)
        EXPECT_EQ(failure_of([&] { parse_wcl_report_input(text); }), sentence) << text;
}

// A bare number is read as an id. In an address, region and server become lower case, while the
// name keeps its case and its "+" becomes a space.
TEST(WclLinks, ReadsCharacters) {
    EXPECT_EQ(parse_wcl_character_link("12345")->id, 12345u);
    EXPECT_EQ(parse_wcl_character_link("forever.warcraftlogs.com/character/id/987654")->site, "forever");
    const auto link = parse_wcl_character_link(
        "https://fresh.warcraftlogs.com/character/EU/Old-Blanchy/Na%C3%AFs+Vale?zone=1");
    // ASSERT ends the test here, because the next line reads through the result, which must not be
    // empty.
    ASSERT_TRUE(link);
    EXPECT_EQ(link->region + '|' + link->server + '|' + link->name, "eu|old-blanchy|Naïs Vale");
    // The escapes begin with a capital Г, so the expected "гордунни" shows that lower case also
    // works outside ASCII.
    const auto russian = parse_wcl_character_link(
        "https://ru.warcraftlogs.com/character/eu/%D0%93%D0%BE%D1%80%D0%B4%D1%83%D0%BD%D0%BD%D0%B8/"
        "%D0%98%D0%B2%D0%B0");
    ASSERT_TRUE(russian);
    EXPECT_EQ(russian->region + '|' + russian->server + '|' + russian->name, "eu|гордунни|Ива");
    // A name without an address has no realm to go with it, 0 is no id, and the long number is
    // more than 64 bits can hold.
    for (const char* text :
        {"Thrall", "0", "", "99999999999999999999999", "https://www.warcraftlogs.com/character/id/abc"})
        EXPECT_FALSE(parse_wcl_character_link(text)) << text;
}

// Apostrophes, hyphens and brackets vanish, and a run of blanks inside becomes one hyphen. A realm
// of hyphens alone leaves an empty slug.
TEST(WclText, WritesRealmsLikeTheService) {
    const std::pair<const char*, const char*> cases[] = {
        {"Kel'Thuzad", "kelthuzad"},
        {"Azjol-Nerub", "azjolnerub"},
        {"  Argent   Dawn ", "argent-dawn"},
        {"Zul’jin (EU)", "zuljin-eu"},
        {"Рок-Делар", "рокделар"},
        {"---", ""},
    };
    for (const auto& [realm, slug] : cases) EXPECT_EQ(wcl_slug(realm), slug);
}

// One spelling can stand for several slugs, so the result is a list of candidates. "Area52" may be
// one word or "area-52". Retail turns Russian names into Latin slugs, where mists keeps them. An
// empty realm gives nothing in retail but all four rulesets in forever.
TEST(WclText, KnowsTheServersThatARealmCanBe) {
    struct {
        Game game;
        const char* realm;
        std::vector<std::string> servers;
    } cases[] = {
        {Game::mists, "Sylvanas", {"sylvanas"}},
        {Game::mists, "Azjol-Nerub", {"azjolnerub", "azjol-nerub"}},
        {Game::mists, "Гордунни", {"гордунни"}},
        {Game::retail, "Гордунни", {"gordunni"}},
        {Game::retail, "Чёрный Шрам", {"blackscar"}},
        {Game::retail, "ревущий-фьорд", {"howling-fjord"}},  // in the address of a page
        {Game::retail, "", {}},
        // As the game writes them behind a character's name.
        {Game::retail, "TwistingNether", {"twistingnether", "twisting-nether"}},
        {Game::retail, "Area52", {"area52", "area-52"}},
        {Game::retail, "Kel'Thuzad", {"kelthuzad"}},
        {Game::retail, "Twilight'sHammer", {"twilightshammer", "twilights-hammer"}},
        {Game::retail, "Aggra(Português)", {"aggraportuguês", "aggra-português"}},
        {Game::retail, "FestungderStürme", {"festungderstürme", "festungder-stürme", "festung-der-stürme"}},
        {Game::retail, "Chantséternels", {"chants-éternels"}},
        {Game::retail, "Pozzodell'Eternità", {"pozzo-delleternità"}},
        {Game::forever, "Normal", {"normal"}},
        {Game::forever, "RPPvP", {"roleplay-pvp"}},
        {Game::forever, "Roleplay PvP", {"roleplay-pvp"}},
        {Game::forever, "", {"normal", "pvp", "roleplay", "roleplay-pvp"}},
    };
    // Vectors compare element by element, so the order of the candidates is checked too.
    for (const auto& [game, realm, servers] : cases) EXPECT_EQ(wcl_servers(game, realm), servers) << realm;

    EXPECT_TRUE(may_be_same_realm(Game::retail, "Area 52", "Area52"));
    EXPECT_TRUE(may_be_same_realm(Game::retail, "Festung der Stürme", "FestungderStürme"));
    EXPECT_TRUE(may_be_same_realm(Game::forever, "PvE", "Normal"));
    EXPECT_TRUE(may_be_same_realm(Game::forever, "", "Normal"));
    EXPECT_FALSE(may_be_same_realm(Game::forever, "PvP", "Normal"));
}

TEST(WclText, KnowsACharacterHoweverItIsWritten) {
    for (const auto& [one, other] :
        {std::pair("Жанна", " жанна"), {"Alda Storm", "Alda-Storm"}, {"Zoe-Area 52", "Zoe-Area52"}})
        EXPECT_TRUE(is_same_character(one, other)) << one;
}

// Quotes, brackets and braces are dropped, but the blanks between them stay, hence the two blanks
// before the x. A code also loses its blanks and keeps its colon.
TEST(WclText, NothingLeavesTheQuotesOfAQuery) {
    EXPECT_EQ(plain_name("Beast Mastery\") { x }"), "Beast Mastery  x ");
    EXPECT_EQ(plain_code("a:Ab12\"){x}"), "a:Ab12x");
}

// Eight characters are hidden completely; nine show four at each end. In the last case the fourth
// byte from either end falls inside an é, which has two bytes in UTF-8, so the whole letter is
// left out and three remain.
TEST(WclText, MasksWithoutCuttingACharacter) {
    EXPECT_EQ(mask_credential(" 12345678 "), "••••••••");
    EXPECT_EQ(mask_credential("123456789"), "1234…6789");
    EXPECT_EQ(mask_credential("abcé-----éxyz"), "abc…xyz");
}

}  // namespace
}  // namespace tallowick
