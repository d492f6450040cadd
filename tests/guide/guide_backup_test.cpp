/*
 * Checks that a backup finds its characters again on a machine where the clients have other ids.
 * Two states are filled, one is written as a backup and read again, and restoring it into the
 * other must match characters by the flavor of their game and merge their marks.
 */
#include "guide_backup.h"

#include <gmock/gmock.h>

#include "guide_characters.h"

namespace tallowick {
namespace {

using testing::ElementsAre;

const WowClient era{.id = "/new/era", .flavor = Flavor::classic_era};
const WowClient forever{.id = "/new/forever", .flavor = Flavor::forever};

GuideCharacterRecord& add(GuidePersistedState& state, const std::string& clientId, Flavor flavor) {
    auto& character = append_character(state, "Maerwyn", "Everlook");
    character.charKey = "Everlook - Maerwyn";
    character.clientId = clientId;
    character.flavor = flavor;
    return character;
}

// The game was already played on the new machine. The backup comes from the old one.
TEST(GuideBackup, BringsEachCharacterBackToItsOwnGame) {
    GuidePersistedState before, after;
    // Both states have a mark for "b", so the result shows which one wins: the backup's "deferred"
    // replaces "done", while "e", which the backup lacks, stays.
    add(before, "/old/era", Flavor::classic_era).progress = {{"a", "done"}, {"b", "deferred"}};
    add(before, "/old/forever", Flavor::forever).progress = {{"c", "done"}};
    append_character(before, "Plan").progress = {{"d", "done"}};
    add(after, era.id, Flavor::classic_era).progress = {{"b", "done"}, {"e", "done"}};
    append_character(after, "Plan");

    const auto saved = read_guide_backup(build_guide_backup(before), "host");
    // The planned character has no client, so it is added under a new name and goes to the client
    // given here, era. The other one finds forever in the list.
    restore_guide_backup(after, saved, era, {era, forever});
    std::vector<std::string> told;
    for (const auto& it : after.characters)
        told.push_back(it.name + " " + it.clientId.value_or("") + " " + write_json(it.progress));
    EXPECT_THAT(told,
        ElementsAre(R"(Maerwyn /new/era {"a":"done","b":"deferred","e":"done"})",
            "Plan  {}",
            R"(Maerwyn /new/forever {"c":"done"})",
            R"(Plan (imported 1) /new/era {"d":"done"})"));
    EXPECT_EQ(after.characters[0].undo.size(), 1);
    EXPECT_EQ(after.characters[2].charKey, "Everlook - Maerwyn") << "the game knows it again";

    // Four characters are there by now. Both that the game knows are found again, and only "Plan"
    // is added once more, which makes five.
    restore_guide_backup(after, saved, forever, {era, forever});
    EXPECT_EQ(after.characters.size(), 5) << "nobody is doubled but who was planned";
}

}  // namespace
}  // namespace tallowick
