/*
 * Checks which cooldowns are read from the saved variables of the companion. Most tests build a
 * small Lua table with noted() and character(); cooldowns_of() writes it into a temporary game
 * folder, reads it with recorded_cooldowns() and turns the result into short texts. Their times
 * are seconds after one fixed moment of recording, so Salt 7 is ready seven seconds after it.
 * Tests in which the folder or the age of the file matters write their own files.
 */
#include "cooldowns.h"

#include <gmock/gmock.h>

#include "clock.h"
#include "files.h"
#include "write_file.h"

namespace tallowick {
namespace {

using testing::ElementsAre;

constexpr std::uint64_t day = 86'400, recorded = 1'790'000'000;

// A cooldown in the form that the companion writes.
std::string noted(const std::string& name, std::uint64_t readyAt) {
    return "[\"" + name + "\"] = { name = \"" + name + "\", readyAt = " + std::to_string(readyAt) +
           ", recordedAt = " + std::to_string(recorded) + " }, ";
}

std::vector<std::string> cooldowns_of(
    const std::string& characters, const std::string& ofCopiedAccount = "") {
    const TemporaryFolder folder;
    const WowClient client{.path = folder.path(), .addonsPath = folder.path() / "Interface/AddOns"};
    const auto save = [&](const std::string& account, const std::string& content) {
        write_file(folder.path() / "WTF/Account" / account / "SavedVariables/TallowickCompanion.lua",
            "TallowickCompanionDB = { characters = { " + content + " } }");
    };
    save("ONE", characters);
    if (!ofCopiedAccount.empty()) save("ONE (copy)", ofCopiedAccount);
    std::vector<std::string> found;
    for (const auto& character : recorded_cooldowns(client)) {
        for (const auto& cooldown : character.cooldowns) {
            // The unsigned difference wraps if the cooldown was ready before the recording, and
            // the cast makes it a negative number again.
            const auto left = static_cast<std::int64_t>(cooldown.readyAt - recorded);
            found.push_back(character.name + ": " + cooldown.name + " " + std::to_string(left));
        }
    }
    return found;
}

std::string character(const std::string& name, const std::string& cooldowns) {
    return "[\"Hill - " + name + "\"] = { name = \"" + name + "\", cooldowns = { " + cooldowns + "} }, ";
}

TEST(Cooldowns, AreRightWhereTheGamesClockWentRound) {
    const std::pair<std::uint64_t, std::uint64_t> cases[] = {
        {14 * day, 14 * day},
        {4'294'967 + 3 * day, 3 * day},
        {200 * day, 0},
    };
    for (const auto& [written, left] : cases)
        EXPECT_THAT(cooldowns_of(character("Anna", noted("Salt", recorded + written))),
            ElementsAre("Anna: Salt " + std::to_string(left)));
}

TEST(Cooldowns, AreListedOnceTheSoonestFirstAndForNobodyWithoutAName) {
    // The two spellings differ only in a capital letter and a space at the end, so they are one
    // cooldown. The later time, 9, stays.
    const auto anna =
        noted("Mooncloth", recorded + 9) + noted("mooncloth ", recorded + 5) + noted("Salt", recorded + 7);
    EXPECT_THAT(cooldowns_of(character("Anna", anna) + character("Unknown", noted("Salt", recorded))),
        ElementsAre("Anna: Salt 7", "Anna: Mooncloth 9"));
}

TEST(Cooldowns, AreThoseOfTheNewestRecordWhereAnAccountWasCopied) {
    const auto seen = [](std::uint64_t lastSeen, std::uint64_t readyAt) {
        return "[\"Hill - Anna\"] = { name = \"Anna\", lastSeen = " + std::to_string(lastSeen) +
               ", cooldowns = { " + noted("Mooncloth", recorded + readyAt) + "} }, ";
    };
    // Both orders are tried, because the record with the higher lastSeen must win in whichever
    // folder it is.
    EXPECT_THAT(cooldowns_of(seen(9, 500), seen(4, 1)), ElementsAre("Anna: Mooncloth 500"));
    EXPECT_THAT(cooldowns_of(seen(4, 1), seen(9, 500)), ElementsAre("Anna: Mooncloth 500"));
}

TEST(Cooldowns, OfARenamedCharacterAreListedOnce) {
    const auto seen = [](const std::string& name, const std::string& guid, int lastSeen) {
        return "[\"Hill - " + name + "\"] = { name = \"" + name + "\", guid = \"" + guid +
               "\", lastSeen = " + std::to_string(lastSeen) + ", cooldowns = { " + noted("Salt", recorded) +
               "} }, ";
    };
    // Anna and Berta share a guid, so they are one character, and the record seen last, 9 against
    // 4, gives the name.
    EXPECT_THAT(cooldowns_of(seen("Anna", "Player-1-A", 4) + seen("Carla", "", 3) + seen("Dora", "", 2),
                    seen("Berta", "Player-1-A", 9)),
        ElementsAre("Berta: Salt 0", "Carla: Salt 0", "Dora: Salt 0"));
}

// Era and Anniversary may share their settings, or one may begin with a copy of the other's.
TEST(Cooldowns, AreThoseOfTheClientsOwnGame) {
    const TemporaryFolder folder;
    write_file(folder.path() / "WTF/Account/ONE/SavedVariables/TallowickCompanion.lua",
        "TallowickCompanionDB = { game = \"classic_anniversary\", characters = { " +
            character("Anna", noted("Spellcloth", recorded)) +
            "}, elsewhere = { classic_era = { characters = { " +
            character("Berta", noted("Mooncloth", recorded)) + "} } } }");
    const std::pair<Flavor, std::string> cases[] = {
        {Flavor::classic_era, "Berta"}, {Flavor::classic_anniversary, "Anna"}, {Flavor::forever, ""}};
    // Each client has its own folder with a link to the same WTF, so all three read one file. Its
    // top level belongs to the game named there, and WoW Forever, which is in neither part, gets
    // nothing.
    for (const auto& [flavor, name] : cases) {
        const auto game = folder.path() / text_of(flavor);
        fs::create_directory(game);
        fs::create_directory_symlink(folder.path() / "WTF", game / "WTF");
        const auto found = recorded_cooldowns({.flavor = flavor, .path = game});
        EXPECT_EQ(found.empty() ? "" : found[0].name, name);
    }
}

TEST(Cooldowns, NotedWithAClockThatWasAheadGoOnFromNow) {
    const auto now = unix_time_secs(), nextYear = now + 365 * day;
    const auto cooldown = "Salt = { name = \"Salt\", readyAt = " + std::to_string(nextYear + 3 * day) +
                          ", recordedAt = " + std::to_string(nextYear) + " }";
    const auto found = cooldowns_of(character("Anna", cooldown));
    ASSERT_EQ(found.size(), 1u);
    // The text counts from the recording, so this makes it count from now. Unsigned numbers wrap,
    // so it also holds if now is before the recording. The 5 seconds below allow for the time that
    // the test takes.
    const auto left = std::stoull(found[0].substr(found[0].rfind(' '))) + recorded - now;
    EXPECT_NEAR(double(left), 3.0 * day, 5);
}

TEST(Cooldowns, StayWhileTheGameWritesTheirFile) {
    const TemporaryFolder folder;
    const WowClient client{.path = folder.path(), .addonsPath = folder.path() / "Interface/AddOns"};
    const auto file = folder.path() / "WTF/Account/ONE/SavedVariables/TallowickCompanion.lua";
    const auto characters = "characters = { " + character("Anna", noted("Salt", recorded)) + "}, ";
    const auto whole = "TallowickCompanionDB = { " + characters + "codex = { } }";
    const auto count_in = [&](std::size_t size) {
        write_file(file, whole.substr(0, size));
        return recorded_cooldowns(client).size();
    };
    // The second size cuts the file inside the cooldowns, yet Anna is still found, because the
    // earlier reading stands in for a fresh file that is incomplete. So the whole file must be
    // read first.
    for (const auto size : {whole.size(), whole.find("Salt"), whole.size()}) EXPECT_EQ(count_in(size), 1u);

    // If a file stays damaged, everything that can be read is used.
    const auto age = [&] {
        // After two minutes without a change, the file no longer counts as one that is being
        // written.
        fs::last_write_time(file, fs::file_time_type::clock::now() - std::chrono::minutes(2));
        return recorded_cooldowns(client).size();
    };
    count_in(whole.size() - 3);  // the damage is inside the codex
    EXPECT_EQ(age(), 1u);
    count_in(whole.find("Salt"));
    EXPECT_EQ(age(), 0u);
}

TEST(Cooldowns, OfTransmutesAreOne) {
    const auto transmutes = noted("Transmute: Arcanite", recorded + 500) +
                            noted("Transmute: Earth to Life", recorded + 3) + noted("Salt", recorded + 4);
    // Both transmutes get the later time, 500, though 3 was noted for one of them.
    EXPECT_THAT(cooldowns_of(character("Anna", transmutes)),
        ElementsAre("Anna: Salt 4", "Anna: Transmute: Arcanite 500", "Anna: Transmute: Earth to Life 500"));
}

}  // namespace
}  // namespace tallowick
