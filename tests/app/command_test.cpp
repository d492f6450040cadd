/*
 * Runs commands the way the interface does, with a name and a JSON text going in and a JSON answer
 * coming out. The fixture gives each test a fresh state in a temporary folder and turns an answer
 * into one string that can be compared. Some tests build a Command of their own to check how
 * arguments are matched to parameters and how failures are worded. Others call registered commands
 * and then look into the store to see what was kept.
 */
#include "command.h"

#include <gmock/gmock.h>

#include "app_config.h"
#include "commands.h"
#include "dead_mount.h"
#include "failure.h"
#include "files.h"

namespace tallowick {
namespace {

// The parameter types decide how the JSON is read: the store takes no key, and the optional number
// may be missing. The words "fail" and "away" pick the kind of failure to throw.
std::string join_all(const AppStore&, const std::string& one, std::optional<std::uint32_t> two, bool three) {
    if (one == "fail") throw Failure("One sentence.");
    if (one == "away") throw Failure("Nobody there.", Failure::Kind::offline);
    return one + (two ? std::to_string(*two) : "-") + (three ? "yes" : "no");
}

class CommandTest : public testing::Test {
protected:
    CommandTest() {
        // Both variables must point to the temporary folder before AppState is made, so that it
        // cannot pick up the user's own folders. The 1 replaces values that are already set.
        setenv("XDG_CONFIG_HOME", folder.path().c_str(), 1);
        setenv("XDG_DATA_HOME", folder.path().c_str(), 1);
        state = std::make_unique<AppState>();
    }

    std::string ask(const Command& command, std::string_view arguments) {
        Program program{*state, events};
        const auto answer = answer_call(program, command, arguments);
        // The mark "! " stands before the JSON of a failure, so one comparison checks both the
        // outcome and the text.
        return (answer.worked ? "" : "! ") + answer.json;
    }
    std::string ask(std::string_view name, std::string_view arguments) {
        // The name must be a registered one, because find_command gives null for others.
        return ask(*find_command(name), arguments);
    }

    // Members are destroyed in reverse order, so the state is gone before its folder is removed.
    TemporaryFolder folder;
    std::unique_ptr<AppState> state;
    Events events{[](std::string_view, std::string) {}};
};

TEST_F(CommandTest, ReadsArgumentsInOrderAndAnswersFailures) {
    const Command command{"join_all", now, join_all, {"one", "two", "three"}};
    // An unknown key such as "more" is ignored. With {"two":"x"} the complaint is about "one",
    // since reading stops at the first parameter that fails. 4294967296 is 2^32, one more than a
    // u32 can hold. An ordinary failure is answered as a plain string, an offline one as an object
    // that also carries its kind.
    struct {
        std::string_view arguments, answer;
    } cases[] = {
        {R"({"one":"a","three":true,"more":{}})", R"("a-yes")"},
        {R"({"one":"a","two":5,"three":false})", R"("a5no")"},
        {R"({"one":"fail","three":true})", R"(! "One sentence.")"},
        {R"({"one":"away","three":true})", R"(! {"sentence":"Nobody there.","kind":"offline"})"},
        {R"({"two":"x"})",
            R"(! "invalid args `one` for command `join_all`: command join_all missing required key one")"},
        {R"({"one":"a","two":4294967296,"three":true})",
            R"(! "invalid args `two` for command `join_all`: invalid value: integer `4294967296`, expected u32")"},
        {R"([])",
            R"(! "invalid args `one` for command `join_all`: command join_all missing required key one")"},
    };
    for (const auto& [arguments, answer] : cases) EXPECT_EQ(ask(command, arguments), answer) << arguments;
}

TEST_F(CommandTest, NeverWaitsForADiskThatIsSilent) {
    const DeadMount disk(folder.path() / "nas");
    if (!disk.isThere) GTEST_SKIP() << "mounting is not allowed";
    const auto addons = folder.path() / "AddOns", link = addons / "Mine";
    fs::create_directory(addons);
    // Making a link does not look at its target, so this step does not wait for the silent disk.
    fs::create_directory_symlink(folder.path() / "nas/Mine", link);
    const auto game = folder.path() / "nas/_retail_";
    // The silent place is in turn the client's folder, its add-on folder, and a link inside an
    // add-on folder that does answer. In the last case the sentence must name the link, not where
    // it leads.
    const std::pair<WowClient, fs::path> cases[] = {
        {{.path = game, .addonsPath = addons}, game},
        {{.path = folder.path(), .addonsPath = game}, game},
        {{.path = folder.path(), .addonsPath = addons}, link},
    };
    for (const auto& [client, place] : cases) {
        EXPECT_EQ(ask("get_installed_patch", R"({"client":)" + write_json(client) + "}"),
            R"(! "The disk with )" + place.native() +
                R"( does not answer. Check its connection, then try again.")");
    }
}

struct Wishes {
    std::string word;
    std::uint32_t most = 8;
    std::optional<bool> loud;
};
// The key "w" replaces the member's name, so JSON with "word" is refused. With mayBeNull, a null
// for "most" leaves the 8 from the struct in place.
constexpr auto describe(Type<Wishes>) {
    return record(field<&Wishes::word>("w"), field<&Wishes::most>(mayBeNull), field<&Wishes::loud>);
}

TEST_F(CommandTest, GivesWhatHasNoKeyOfItsOwnToARecord) {
    // There are two parameters but one key, so the record is filled from the same JSON object that
    // holds "who". The plus turns the lambda into a plain function pointer.
    const Command command{"wish",
        now,
        +[](const std::string& who, const Wishes& wishes) {
            return who + wishes.word + std::to_string(wishes.most) + (wishes.loud.value_or(false) ? "!" : "");
        },
        {"who"}};
    struct {
        std::string_view arguments, answer;
    } cases[] = {
        {R"({"who":"a","w":"b","most":5,"loud":true})", R"("ab5!")"},
        {R"({"who":"a","w":"b","most":null,"loud":null})", R"("ab8")"},
        {R"({"who":"a","word":"b"})",
            R"(! "invalid args `w` for command `wish`: command wish missing required key w")"},
        {R"({"who":"a","w":"b","most":"x"})",
            R"(! "invalid args `most` for command `wish`: invalid type: string \"x\", expected u32")"},
    };
    for (const auto& [arguments, answer] : cases) EXPECT_EQ(ask(command, arguments), answer) << arguments;
}

TEST_F(CommandTest, FindsOnlyExactNames) {
    EXPECT_NE(find_command("get_config"), nullptr);
    for (const auto* name : {"Get_config", "get_config ", ""}) EXPECT_EQ(find_command(name), nullptr);
    EXPECT_EQ(unknown_command("nope").json, R"("Command nope not found")");
}

TEST_F(CommandTest, SavingTheSettingsNeitherSignsInNorOut) {
    // The saved settings below carry no session, yet the token must survive, so save_config may
    // not simply replace the whole config.
    state->store.update_config([](AppConfig& config) { config.authSession = {"kept", {}, 1}; });
    EXPECT_EQ(ask("save_config", R"({"config":{"customPaths":["/a"],"defaultChannel":"alpha"}})"), "null");
    EXPECT_EQ(state->store.read_config().authSession->token, "kept");
    EXPECT_THAT(ask("get_config", ""), testing::HasSubstr(R"("defaultChannel":"alpha")"));
    // The list of paths is required here, and the failure names both the argument and the field
    // inside it.
    EXPECT_EQ(ask("save_config", R"({"config":{"defaultChannel":"alpha"}})"),
        R"(! "invalid args `config` for command `save_config`: missing field `customPaths`")");
}

TEST_F(CommandTest, AChangeOfTheSettingsLeavesAllOthersAsTheyAre) {
    state->store.update_config([](AppConfig& config) {
        config.curseforgeApiKey = "secret";
        config.wclClientSecret = "hidden";
        config.authSession = {"kept", {}, 1};
        config.customPaths = {"/a"};
        config.favoriteClientId = "retail";
        config.marketSelectedRealms = {{"era", "Stitches"}, {"retail", "Everlook"}};
    });
    // A null clears an optional setting, but a null session is ignored. The realms are merged key
    // by key: "era" changes to Gehennas while "retail" keeps Everlook.
    const auto told = ask("change_config", R"({"changes":{"favoriteClientId":null,"curseforgeApiKey":null,
        "authSession":null,"marketSelectedRealms":{"era":"Gehennas"}}})");
    EXPECT_EQ(told, ask("get_config", ""));
    auto config = state->store.read_config();
    EXPECT_EQ(config.curseforgeApiKey, std::nullopt);
    EXPECT_EQ(config.wclClientSecret, "hidden");
    EXPECT_EQ(config.authSession->token, "kept");
    EXPECT_EQ(config.customPaths, std::vector<std::string>{"/a"});
    EXPECT_EQ(config.favoriteClientId, std::nullopt);
    EXPECT_EQ(config.marketSelectedRealms["era"] + config.marketSelectedRealms["retail"], "GehennasEverlook");

    // The first change is valid and the second is not. Neither may be applied, so closeToTray must
    // still be true afterwards.
    EXPECT_EQ(ask("change_config", R"({"changes":{"closeToTray":false,"defaultChannel":"gamma"}})"),
        R"(! "unknown variant `gamma`, expected one of `release`, `beta`, `alpha`")");
    EXPECT_TRUE(state->store.read_config().closeToTray);
}

}  // namespace
}  // namespace tallowick
