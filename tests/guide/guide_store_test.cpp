/*
 * Checks the store that keeps guide characters, their marks and the leveling packs as files in one
 * folder. Tests change things through the commands, then read guide_progress.json or the packs
 * from the folder, so they see what was really saved and not just what the store remembers. Where
 * a restart matters, a second GuideStore is opened on the same folder. Other tests damage, remove
 * or block files between two calls. The last ones need no store and check how the text of a pack
 * is encoded and parsed.
 */
#include "guide_store.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>

#include "clock.h"
#include "digest.h"
#include "failure_of.h"
#include "guide_commands.h"
#include "gzip.h"
#include "pack_codes.h"
#include "pack_commands.h"
#include "sample_steps.h"
#include "write_file.h"

namespace tallowick {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// Gives each test a folder and a store of its own. The folder has to be declared before the store,
// because members are built in that order and the store takes its path.
class Guide : public testing::Test {
protected:
    // Reads the file anew on each call, past the store. A missing file counts as an empty state.
    GuidePersistedState progress() {
        return read_json<GuidePersistedState>(
            read_file(folder.path() / "guide_progress.json").value_or("{}"));
    }
    // The store may change the id it is given, so callers have to go on with the one that is
    // returned. Each pack made here has the same two steps, "a" and "b", which lets tests see
    // whether marks leak from one pack into another.
    std::string import_pack(const std::string& id, bool activate = false) {
        LevelingPackFile file;
        file.pack.id = id;
        file.dataset.steps = {sample_step("a"), sample_step("b")};
        return store_leveling_pack(guide, std::nullopt, file, activate, PackOrigin::shareCode).id;
    }
    std::vector<std::string> listed() {
        std::vector<std::string> names;
        // The official guide is listed without "active" even when it is, so the word only tells of
        // the player's own packs.
        for (const auto& pack : list_leveling_packs(guide, std::nullopt).packs)
            names.push_back(pack.name + (pack.isActive && !pack.isBuiltin ? " active" : ""));
        return names;
    }
    // The id "thrall" belongs to a character that was added as "Thrall" without a realm. With
    // realm X it would be "x-thrall".
    void mark(const std::string& step) { set_guide_step_status(guide, std::nullopt, "thrall", step, "done"); }

    TemporaryFolder folder;
    GuideStore guide{folder.path(), [] { return std::string("0.107.5"); }};
};

TEST_F(Guide, BeginsAfreshOnlyWhereThereWasNothing) {
    write_file(folder.path() / "guide_progress.json", "{\"version\":1,");
    add_guide_character(guide, std::nullopt, "Thrall");
    EXPECT_EQ(progress().characters.size(), 1);
    EXPECT_EQ(read_file(folder.path() / "guide_progress.json.bad"), "{\"version\":1,");

    // A folder in the place of the file is there but cannot be read. That must be reported and not
    // taken for a missing file, or an empty state would replace what the player has. The file has
    // to go first, since no folder can be made over it.
    fs::remove(folder.path() / "guide_progress.json");
    fs::create_directory(folder.path() / "guide_progress.json");
    EXPECT_THAT(failure_of([&] { add_guide_character(guide, std::nullopt, "Jaina"); }),
        HasSubstr("Failed reading guide progress: "));
}

TEST_F(Guide, LosesARemovedCharacterUntilTheGameHasSeenItAgain) {
    const auto game = folder.path() / "game";
    const WowClient client{.id = "c", .path = game, .addonsPath = game / "Interface/AddOns"};
    const auto play = [&](std::uint64_t lastSeen) {
        write_file(game / "WTF/Account/ONE/SavedVariables/TallowickCompanion.lua",
            "TallowickCompanionDB = {\n[\"characters\"] = {\n[\"X - Thrall\"] = { [\"name\"] = \"Thrall\", "
            "[\"realm\"] = \"X\", [\"lastSeen\"] = " +
                std::to_string(lastSeen) +
                ", [\"cooldowns\"] = { [\"a\"] = { [\"readyAt\"] = 5 } } },\n},\n}\n");
    };
    const auto shown = [&] {
        // Asking for the state is what takes in the characters from the game's file, so it has to
        // come before the look at the cooldowns. Both must agree on whether the character exists.
        const auto state = read_json<GuideStatePayload>(get_guide_state(guide, client, std::nullopt).json);
        return std::pair(state.characters.size(),
            read_tradeskill_cooldowns(AppStore(folder.path()), guide, client).hasData);
    };
    play(50);
    EXPECT_EQ(shown(), std::pair(1ul, true));
    delete_guide_character(guide, client, "x-thrall");
    // The game's file still holds the character, but it was last seen at 50, long before the
    // removal, so it stays away.
    EXPECT_EQ(shown(), std::pair(0ul, false));
    // A minute ahead is surely later than the removal, even if both fall into the same second.
    play(unix_time_secs() + 60);
    EXPECT_EQ(shown(), std::pair(1ul, true));
    // Once the character is back, the note of its removal has to be gone as well.
    EXPECT_TRUE(progress().removed.empty());
}

// Runs the action with a limit for the size of files.
std::string failure_on_full_disk(const std::function<void()>& work, rlim_t room = 0) {
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    // Only the soft limit is lowered. A process may raise that again up to the hard limit, which
    // stays as it was. With a room of 0 no file can take a single byte.
    const rlimit full{room, limit.rlim_max};
    signal(SIGXFSZ, SIG_IGN);  // writing more than that fails, as on a full disk
    setrlimit(RLIMIT_FSIZE, &full);
    const auto failure = failure_of(work);
    // This line is reached even if the work fails, because failure_of turns the exception into a
    // text. Otherwise the limit would stay for all tests that follow.
    setrlimit(RLIMIT_FSIZE, &limit);
    return failure;
}

TEST_F(Guide, IsShownWhereTheDiskIsFull) {
    const auto game = folder.path() / "game";
    write_file(game / "WTF/Account/ONE/SavedVariables/TallowickCompanion.lua",
        "TallowickCompanionDB = {\n[\"characters\"] = {\n"
        "[\"X - Thrall\"] = { [\"name\"] = \"Thrall\", [\"realm\"] = \"X\" },\n},\n}\n");
    const WowClient client{.id = "c", .path = game, .addonsPath = game / "Interface/AddOns"};
    std::string shown;
    // The text is filled inside the lambda, so it stays empty if the call throws. The character
    // from the game must be shown even though it cannot be saved. The failure is printed only if
    // the check does not hold.
    const auto failure =
        failure_on_full_disk([&] { shown = get_guide_state(guide, client, std::nullopt).json; });
    EXPECT_THAT(shown, HasSubstr("Thrall")) << failure;
}

TEST_F(Guide, KeepsADamagedFileThatWasReadWhileTheDiskWasFull) {
    write_file(folder.path() / "guide_progress.json", "{\"version\":1,");
    // Here the store meets the damaged file while it can write nothing. The next call is the first
    // that can save, and it must still put the damaged text aside before it writes a new file.
    failure_on_full_disk([&] { get_guide_state(guide, std::nullopt, std::nullopt); });
    add_guide_character(guide, std::nullopt, "Thrall");
    EXPECT_EQ(progress().characters.size(), 1);
    EXPECT_EQ(read_file(folder.path() / "guide_progress.json.bad"), "{\"version\":1,");
}

TEST_F(Guide, SeesWhatOthersWriteIntoItsFile) {
    add_guide_character(guide, std::nullopt, "Thrall");
    auto state = progress();
    state.characters[0].name = "Jaina";
    // The store has already saved this state itself. It has to notice that the file has changed
    // since and must not answer with what it remembers.
    write_file(folder.path() / "guide_progress.json", write_pretty_json(state));
    EXPECT_THAT(get_guide_state(guide, std::nullopt, std::nullopt).json, HasSubstr("Jaina"));
}

TEST_F(Guide, KeepsAProgressForEveryPack) {
    add_guide_character(guide, std::nullopt, "Thrall");
    add_guide_character(guide, std::nullopt, "Untouched");
    import_pack("mine", true);
    mark("a");
    const auto marked = progress().characters;
    // A blank id stands for the official guide. Thrall's marks are put away with "mine", so his
    // progress is empty and his time moves on. The other character has nothing to put away and
    // keeps its time.
    activate_leveling_pack(guide, std::nullopt, " ");
    EXPECT_EQ(progress().characters[0].progress, StepStatuses{});
    EXPECT_GT(progress().characters[0].updatedAt, marked[0].updatedAt);
    EXPECT_EQ(progress().characters[1].updatedAt, marked[1].updatedAt);
    // An undo from the other pack would bring back marks of steps that this guide does not have.
    EXPECT_TRUE(progress().characters[0].undo.empty());

    // If it cannot be saved, nothing changes.
    const auto activate = [&] { activate_leveling_pack(guide, std::nullopt, "mine"); };
    EXPECT_THAT(failure_on_full_disk(activate), HasSubstr("Failed writing guide progress"));
    // The store must not run ahead of its file: after the failed save the official guide is still
    // the active one. The same call then succeeds and brings back the mark of "a".
    EXPECT_EQ(guide.active(std::nullopt)->packId, builtInPack);
    activate();
    EXPECT_EQ(progress().characters[0].progress, (StepStatuses{{"a", "done"}}));
}

// pack_progress.json stays as the first version of the program has left it.
TEST_F(Guide, GivesNobodyTheMarksThatTheFirstVersionKeptOfADeletedCharacter) {
    write_file(folder.path() / "leveling_packs/pack_progress.json", R"({"thrall":{"mine":{"a":"done"}}})");
    add_guide_character(guide, std::nullopt, "Thrall");
    import_pack("mine");
    // A new store has to find everything in the folder. The new character has the same id as the
    // deleted one in the old file, "thrall", and the same pack, "mine", so only the store's own
    // care keeps it from getting that mark.
    GuideStore later(folder.path(), nullptr);
    activate_leveling_pack(later, std::nullopt, "mine");
    EXPECT_EQ(progress().characters[0].progress, StepStatuses());
}

TEST_F(Guide, LeavesOpenWhatWasReopenedWhenAnotherPackIsTried) {
    add_guide_character(guide, std::nullopt, "Thrall");
    import_pack("mine", true);
    mark("a");
    // Taking back the mark puts "a" into keptOpen, the list of steps that shall stay open. That
    // list belongs to the pack like the marks do: it is empty in the official guide and returns
    // with "mine".
    undo_guide_progress(guide, std::nullopt, "thrall");
    activate_leveling_pack(guide, std::nullopt, std::string(builtInPack));
    EXPECT_TRUE(progress().characters[0].keptOpen.empty()) << "it begins there anew";
    activate_leveling_pack(guide, std::nullopt, "mine");
    EXPECT_THAT(progress().characters[0].keptOpen, ElementsAre("a"));
}

TEST_F(Guide, KeepsTheNotesOfEachPackApart) {
    const auto note = [&](const std::string& text) {
        set_guide_step_note(guide, std::nullopt, "thrall", "a", text);
    };
    const auto notes = [&] { return progress().characters[0].stepNotes; };
    add_guide_character(guide, std::nullopt, "Thrall");
    import_pack("mine", true);
    note("bring water");
    // The id of this pack becomes "a-friends": the space turns into a hyphen and the apostrophe is
    // dropped. Its step is also called "a", so a note kept by step alone would show up here.
    import_pack("a friend's", true);
    EXPECT_EQ(notes(), StepNotes()) << "its step of the same name is another one";
    activate_leveling_pack(guide, std::nullopt, "mine");
    EXPECT_EQ(notes(), (StepNotes{{"a", "bring water"}}));
    activate_leveling_pack(guide, std::nullopt, "a-friends");
    EXPECT_EQ(notes(), StepNotes());
}

TEST_F(Guide, OpensThePackThatWasActive) {
    add_guide_character(guide, std::nullopt, "Thrall");
    import_pack("mine", true);
    // Nothing but the folder connects the two stores, so the active pack must have been saved
    // there.
    GuideStore next(folder.path(), nullptr);
    EXPECT_EQ(next.active(std::nullopt)->source, "pack:mine");
}

TEST_F(Guide, GoesBackToTheOfficialGuideWithItsMarksWhenAPackIsGone) {
    add_guide_character(guide, std::nullopt, "Thrall");
    // The step is taken from the guide itself, so the test does not depend on the ids in the
    // official guide.
    const auto step = guide.active(std::nullopt)->dataset.steps.front().id;
    mark(step);
    import_pack("mine", true);
    mark("a");
    const auto pack = folder.path() / "leveling_packs/mine.json";
    // The text is kept so that the very same pack can come back below.
    const auto kept = *read_file(pack);
    fs::remove(pack);

    GuideStore later(folder.path(), nullptr);
    // No command switches the pack here. The new store finds the file gone and falls back by
    // itself, and the marks of the official guide come back with it.
    EXPECT_EQ(later.active(std::nullopt)->source, "bundled");
    EXPECT_EQ(list_leveling_packs(later, std::nullopt).packs.size(), 1);
    EXPECT_EQ(progress().characters[0].progress, (StepStatuses{{step, "done"}}));

    // The marks of the lost pack were not thrown away. They wait until a pack with this id is
    // there again.
    write_file(pack, kept);
    activate_leveling_pack(later, std::nullopt, "mine");
    EXPECT_EQ(progress().characters[0].progress, (StepStatuses{{"a", "done"}}));
}

// Lua has a limit for the number of texts in a function, which no real pack reaches.
TEST_F(Guide, RefusesAPackThatTheRulesCannotFollowAndAlwaysLetsThePlayerLeaveIt) {
    add_guide_character(guide, std::nullopt, "Thrall");
    LevelingPackFile file{.pack = {.id = "mine", .name = "Mine"}};
    file.dataset.steps = {sample_step("a")};
    // The texts must all differ, because Lua keeps equal ones only once in its table of constants.
    for (int number = 0; number != 300'000; ++number)
        file.dataset.steps[0].conditions.push_back(std::to_string(number));
    const auto store = [&] { store_leveling_pack(guide, std::nullopt, file, true, PackOrigin::file); };
    EXPECT_THAT(failure_of(store), HasSubstr("constant table overflow"));
    EXPECT_EQ(guide.active_pack(), builtInPack);

    auto state = progress();
    // Writing the id into the file makes the pack active without asking the store, which has just
    // refused it.
    state.activePackId = "mine";
    write_file(folder.path() / "guide_progress.json", write_json(state));
    GuideStore later(folder.path(), nullptr);
    EXPECT_THAT(failure_of([&] { get_guide_state(later, std::nullopt, std::nullopt); }),
        HasSubstr("constant table overflow"));
    // Leaving the pack must not need its rules, or the player would be stuck with a guide that
    // cannot be opened. failure_of gives "no failure" when nothing was thrown.
    activate_leveling_pack(later, std::nullopt, std::string(builtInPack));
    EXPECT_EQ(failure_of([&] { get_guide_state(later, std::nullopt, std::nullopt); }), "no failure");
}

TEST_F(Guide, LetsNoPackNameAFileOutsideItsFolder) {
    write_file(folder.path() / "config.json", "settings");
    // Packs lie one folder deeper, so this name taken as a path would lead to config.json.
    delete_local_leveling_pack(guide, std::nullopt, "../config");
    EXPECT_TRUE(fs::exists(folder.path() / "config.json"));
    // "index" and "pack_progress" are files of the store in the folder of the packs and must not
    // pass for packs. A blank id would mean the official guide, so the empty one is tried as "/".
    for (const std::string id : {"../config", "index", "pack_progress", "a\nb", "", ".hidden"})
        EXPECT_EQ(failure_of([&] { activate_leveling_pack(guide, std::nullopt, id.empty() ? "/" : id); }),
            "Leveling pack '" + (id.empty() ? "/" : id) + "' was not found locally.");

    EXPECT_EQ(import_pack("../config"), "config");
    EXPECT_EQ(import_pack("  My Pack!  "), "my-pack");
    EXPECT_EQ(import_pack("a - b"), "a--b");
    const auto first = import_pack("index"), second = import_pack("???");
    EXPECT_THAT(first, testing::StartsWith("custom-"));
    EXPECT_NE(first, second);
}

// All guides that were made from the official one have the same id.
TEST_F(Guide, KeepsThePlayersPackWhenAFriendsHasItsId) {
    const auto id = import_pack("my-forever-1-60-pack", true);
    const auto own = read_file(folder.path() / "leveling_packs" / (id + ".json"));
    // Both packs have the same steps, and still the second becomes a copy with a number, because
    // it came by share code. The player's file must stay the same to the last byte and his pack
    // must stay active.
    EXPECT_EQ(import_pack("my-forever-1-60-pack"), "my-forever-1-60-pack-2");
    EXPECT_EQ(read_file(folder.path() / "leveling_packs" / (id + ".json")), own);
    EXPECT_EQ(guide.active(std::nullopt)->packId, id);
    EXPECT_THAT(listed(),
        ElementsAre(std::string(builtInPackName), "Custom Leveling Pack (2)", "Custom Leveling Pack active"));
}

TEST_F(Guide, KnowsAFileAgainThatItsAuthorWritesByHand) {
    LevelingPackFile written{.pack = {.id = "mine", .name = "Mine"}};
    written.dataset.steps = {
        sample_step("a", "'text':'Go'"), sample_step("b", "'text':'Stay'"), sample_step("c", "'text':'Sit'")};
    const auto bring = [&](const LevelingPackFile& file, bool activate = false) {
        return import_leveling_pack_input(guide, std::nullopt, write_json(file), activate);
    };
    add_guide_character(guide, std::nullopt, "Thrall");
    bring(written, true);
    for (const auto* step : {"a", "b", "c"}) mark(step);
    // The last step gets another id and text while the first two stay, which is enough to know the
    // file again.
    written.dataset.steps[2] = sample_step("new", "'text':'Run'");
    EXPECT_EQ(bring(written).name, "Mine");
    undo_guide_progress(guide, std::nullopt, "thrall");
    // The last mark was for "c", which the renewed pack no longer has. The undo therefore takes
    // back "b", the last one whose step is still there. The mark of "c" is kept for the case that
    // the step returns.
    EXPECT_EQ(progress().characters[0].progress, (StepStatuses{{"a", "done"}, {"c", "done"}}));

    // A pack from a stranger that was made from the same template only has the same names.
    auto strangers = written;
    // The ids of the pack and its steps stay the same, but each text differs. That makes it
    // another pack, so it gets an id of its own.
    for (auto& step : strangers.dataset.steps) step.text += " on";
    EXPECT_EQ(bring(strangers).id, "mine-2");

    // A pack that is loaded again after it was deleted does not get its old marks.
    delete_local_leveling_pack(guide, std::nullopt, "mine");
    // If it were stored as "mine" again, the marks kept under that id would come back.
    EXPECT_NE(bring(written, true).id, "mine");
    EXPECT_TRUE(progress().characters[0].progress.empty());
}

// Older programs did not store which files belong to a pack.
TEST_F(Guide, KnowsTheFileOfAPackThatAnOlderProgramHasStored) {
    LevelingPackFile stored{.pack = {.id = "mine", .name = "Mine", .serverId = "s1", .updatedAt = 50}};
    stored.dataset.steps = {sample_step("a"), sample_step("b")};
    // The file is put there directly, so the store has no record of where it came from. The same
    // text must renew it under its id and keep its tie to the server.
    write_file(folder.path() / "leveling_packs/mine.json", write_json(stored));
    const auto renewed = import_leveling_pack_input(guide, std::nullopt, write_json(stored), false);
    EXPECT_EQ(std::pair(renewed.id, renewed.serverId), std::pair(std::string("mine"), stored.pack.serverId));
}

TEST_F(Guide, ServesTheClientForWhichAPackWasBrought) {
    const WowClient mists{.flavor = Flavor::classic}, era{.flavor = Flavor::classic_era};
    const std::tuple<WowClient, std::string, std::string> cases[] = {{mists, "", "mists"},
        {mists, "classic", "mists"},  // made with an older program's template
        {era, " TBC ", " TBC "},
        {era, "", "classic_era"}};
    // A pack without a flavor takes that of the client it is brought for. What the author wrote
    // stays, even with its spaces, except that "classic" becomes "mists" for this client. Each
    // pack is activated at once, so active() gives the one just stored.
    for (const auto& [client, flavor, expected] : cases) {
        LevelingPackFile file{.pack = {.id = "x", .name = "X", .flavor = flavor}};
        file.dataset.steps = {sample_step("a")};
        store_leveling_pack(guide, client, file, true, PackOrigin::shareCode);
        EXPECT_EQ(guide.active(client)->flavor, expected);
    }
}

TEST_F(Guide, ListsTheOfficialGuideAsTheGameHasIt) {
    const auto official = [&](Flavor flavor) {
        return list_leveling_packs(guide, WowClient{.flavor = flavor}).packs.front();
    };
    const auto forever = official(Flavor::forever);
    EXPECT_EQ(forever.name, builtInPackName);
    // The import at the end of the first round makes "mine" active, so the second round sees the
    // official guide while it is not in use. Its entry has to say the same both times.
    for (const bool isActive : {true, false}) {
        const WowClient client{.flavor = Flavor::classic_era};
        const auto era = official(client.flavor);
        EXPECT_EQ(era.name, "Official Horde 1–60");
        EXPECT_THAT(era.tagline + era.description, Not(HasSubstr("Forever")));
        EXPECT_LT(era.stepCount, forever.stepCount);
        // The steps can only be compared while the official guide is active. Later active() would
        // give those of "mine".
        if (isActive) EXPECT_EQ(era.stepCount, guide.active(client)->dataset.steps.size());
        import_pack("mine", true);
    }
    EXPECT_EQ(official(Flavor::classic).name, builtInPackName) << "it does not serve Mists";
}

TEST_F(Guide, FindsPacksByTheirFiles) {
    import_pack("one");
    import_pack("two");
    write_file(folder.path() / "leveling_packs/two.json", "damaged");
    // An empty index and one that breaks off must make no difference, because the files themselves
    // decide. Of the two packs only "one" can still be read, so only that is listed.
    for (const auto index : {"", "[{"}) {
        write_file(folder.path() / "leveling_packs/index.json", index);
        EXPECT_THAT(listed(), ElementsAre(std::string(builtInPackName), "Custom Leveling Pack"));
    }
}

TEST_F(Guide, KnowsAPackOfTheServerAgain) {
    import_pack("one", true);

    LevelingPackMeta meta{.name = "Renamed", .serverId = "s1"};
    // This ties the local pack to "s1" on the server, besides giving it a new name.
    update_local_pack_meta(guide, "one", meta);
    EXPECT_EQ(guide.active(std::nullopt)->packName, "Renamed");
    LevelingPackFile pulled{.pack = {.id = "other", .serverId = "s1"}};
    pulled.dataset.steps = {sample_step("a")};
    // The id from the server is "other", but "s1" already belongs to "one", so that pack is
    // renewed instead of a second one being made.
    EXPECT_EQ(store_leveling_pack(guide, std::nullopt, pulled, false, PackOrigin::server).id, "one");

    pulled.dataset.steps = {sample_step("b")};
    const auto friends = encode_pack_share_code(pulled);
    // A share code carries the id of the server too. Somebody else's copy must not replace the
    // player's pack through it, so it is stored separately and without that id.
    const auto copy = import_leveling_pack_input(guide, std::nullopt, friends, false);
    EXPECT_EQ(copy.id, "other");
    EXPECT_EQ(copy.serverId, std::nullopt);
    EXPECT_EQ(build_leveling_pack_file(guide, "one").dataset.steps[0].id, "a");
}

TEST_F(Guide, LeavesOpenWhatWasReopenedWhenItIsRenewed) {
    add_guide_character(guide, std::nullopt, "Thrall");
    LevelingPackFile pulled{.pack = {.id = "mine", .serverId = "s1"}};
    pulled.dataset.steps = {sample_step("a"), sample_step("b")};
    store_leveling_pack(guide, std::nullopt, pulled, true, PackOrigin::server);
    mark("a");
    undo_guide_progress(guide, std::nullopt, "thrall");
    pulled.dataset.steps.push_back(sample_step("c"));
    // The pack is renewed while it is active, with one more step. Neither the mark that can be
    // redone nor the step that was reopened may get lost, or "a" could be taken for done again.
    store_leveling_pack(guide, std::nullopt, pulled, true, PackOrigin::server);
    EXPECT_EQ(progress().characters[0].redo.size(), 1);
    EXPECT_THAT(progress().characters[0].keptOpen, ElementsAre("a"));
}

TEST(PackCodes, BringAPackFromPlayerToPlayer) {
    LevelingPackFile file;
    file.pack.id = "mine";
    file.pack.name = "Mine";
    file.dataset.steps = {sample_step("a", "'text':'Über den Berg'")};
    const auto code = encode_pack_share_code(file);
    // Codes are often pasted with spaces and line breaks around them, so these must not matter.
    // The text has a letter outside ASCII to show that it survives the way there and back.
    EXPECT_EQ(write_json(parse_leveling_pack_input("\n " + code + " \n")), write_json(file));

    // Makes codes whose content is no proper pack, to reach the checks that come after the
    // unpacking.
    const auto packed = [](std::string_view json) { return "TWG1:" + to_base64(to_gzip(json, 1)); };
    const auto long_text = [&](std::size_t length) {
        file.dataset.steps[0].text.assign(length, ' ');
        return write_json(file);
    };
    // The cases follow the way through the parser: nothing at all, a damaged code, unpacking,
    // JSON, the fields, the number of steps, the length of texts. So many equal brackets pack into
    // a short code, so the size must be checked while unpacking as well. A text of just the
    // allowed length passes and one character more fails.
    const std::pair<std::string, std::string> cases[] = {
        {" \n", "Paste a Leveling Pack JSON or TWG1: share code first."},
        {code.substr(0, code.size() - 3), "That TWG1: share code looks incomplete or damaged."},
        {"TWG1:" + to_base64("no gzip at all, but long enough"),
            "Could not decompress that TWG1: share code."},
        {packed(std::string(largestPack + 1, '[')), "Could not decompress that TWG1: share code."},
        {std::string(largestPack + 1, '['), "That leveling pack is too large"},
        {packed("nothing"), "Invalid JSON in leveling pack"},
        {"[1,]", "Invalid JSON in leveling pack"},
        {R"({"pack":{}})", "JSON did not match LevelingPackFile or GuideDataset schema: missing field `id`"},
        {R"({"pack":{},"dataset":{}})", "Leveling pack schema error: missing field `id`"},
        {R"({"pack":["a","A"],"dataset":["d","D",null,[],[],[],[]]})",
            "Leveling pack dataset must contain at least 1 step."},
        {R"({"id":"d","title":"D","steps":[]})", "Leveling guide JSON must contain at least 1 step."},
        {long_text(longestPackText + 1), "A text in that leveling pack is too long"},
        {long_text(longestPackText), "no failure"},
    };
    // Only the beginning is compared, since some messages may go on with details.
    for (const auto& [text, sentence] : cases)
        EXPECT_THAT(failure_of([&] { parse_leveling_pack_input(text); }), testing::StartsWith(sentence));
}

TEST(PackCodes, ReadBareGuidesAndThePagesTemplate) {
    const auto step = write_json(sample_step("a"));
    // A blank title counts as none, so the pack gets the default name. The tagline counts the
    // steps.
    const auto bare = parse_leveling_pack_input(R"({"id":"d","title":" ","steps":[)" + step + "]}");
    EXPECT_EQ(bare.pack.name, "Custom Leveling Pack");
    EXPECT_EQ(bare.pack.tagline, "Custom leveling pack (1 steps)");

    // The template has "meta" in place of "pack", and its dataset has neither id nor title. The
    // title is then taken from the name in "meta".
    const auto made = parse_leveling_pack_input(
        R"({"format":"tallowick-leveling-pack","meta":{"id":"custom","name":"My Pack"},"dataset":{"version":1,)"
        R"("chapters":[{"id":"c","title":"C","summary":"S"}],"paths":[],"steps":[)" +
        step + "]}}");
    EXPECT_EQ(made.pack.name, "My Pack");
    EXPECT_EQ(made.dataset.title, "My Pack");
}

}  // namespace
}  // namespace tallowick
