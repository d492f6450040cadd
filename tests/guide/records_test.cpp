/*
 * Fixes the JSON form of the guide's records: what is read, what is written back and which message
 * a wrong input gives. Results are compared as whole texts, so the order of the fields and the
 * presence of empty ones count as well. A change to a record's fields, their order or their
 * defaults therefore shows up here first.
 */
#include <gtest/gtest.h>

#include "guide_progress.h"
#include "leveling_pack.h"
#include "sample_steps.h"

namespace tallowick {
namespace {

// Reads the text into a plain JSON value first and the record from that, so the messages are about
// values and fields. Only a JsonError becomes text; any other exception makes the test fail.
template <class T>
std::string error_of(std::string_view json) {
    try {
        read_json<T>(read_json<JsonValue>(json));
    } catch (const JsonError& error) {
        return error.what();
    }
    return "no error";
}

TEST(GuideRecords, KeepNoListApartFromAnEmptyOne) {
    const auto step =
        sample_step("a", "'audience':{'races':[],'classes':null,'anyOf':[{}]},'essential':false");
    // The empty list of races stays, while classes, given as null, is left out like a field that
    // was never set. "essential" is written because false is a value here and not the same as
    // unset.
    EXPECT_EQ(write_json(step),
        R"({"id":"a","text":"note","section":"note","category":"note","secondaryCategories":[],"conditions":[],)"
        R"("noteLabel":"","audience":{"races":[],"anyOf":[{}]},"essential":false})");
}

TEST(GuideRecords, WriteWhatTheyRead) {
    const std::string pack =
        R"({"format":"other","formatVersion":2,"pack":{"id":"a","name":"A","tagline":"","description":"",)"
        R"("flavor":"forever","faction":"horde","version":"1.0.0","tags":["x"],"author":"","updatedAt":7},)"
        R"("dataset":{"id":"d","title":"D","paths":[{"id":"p","title":"P","description":""}],)"
        R"("chapters":[{"id":"c","title":"C","status":""}],"classGuides":[{"class":"druid","defaultSpec":"feral",)"
        R"("specs":[]}],"steps":[{"id":"s","text":"t","section":"","category":"travel","secondaryCategories":[],)"
        R"("conditions":[],"noteLabel":"","locations":[{"name":"n","zone":"z","coordinates":[30.0,66.5]}]}]}})";
    // The unknown format "other" passes, so reading alone does not prove that a file is a leveling
    // pack. The coordinate 30.0 has to keep its fraction for the texts to be equal.
    EXPECT_EQ(write_json(read_json<LevelingPackFile>(pack)), pack);
    // A record may also come as an array, with its fields by position. Here two elements give id
    // and name, and defaults fill the rest.
    EXPECT_EQ(write_json(read_json<LevelingPackMeta>(R"(["a","A"])")),
        R"({"id":"a","name":"A","tagline":"","description":"","flavor":"forever","faction":"horde",)"
        R"("version":"1.0.0","tags":[],"author":"","updatedAt":0})");
}

TEST(GuideRecords, SayWhatIsWrong) {
    EXPECT_EQ(error_of<GuideStep>(R"({"id":"a","text":"t","section":"s"})"), "missing field `category`");
    // The length in the message is not the number of elements given. It is the position, counted
    // from zero, of the first field that neither the array nor a default fills: two elements here
    // lead to 5, and an empty array below to 0.
    EXPECT_EQ(
        error_of<GuideStep>(R"(["a","t"])"), "invalid length 5, expected struct GuideStep with 31 elements");
    EXPECT_EQ(error_of<GuideQuestTracking>("[]"),
        "invalid length 0, expected struct GuideQuestTracking with 1 element");
    EXPECT_EQ(error_of<GuideDataset>(R"(["a","t"])"),
        "invalid length 6, expected struct GuideDataset with 7 elements");
    EXPECT_EQ(
        error_of<GuideClassPlan>(R"({"class":"druid","defaultSpec":"feral"})"), "missing field `specs`");
    EXPECT_EQ(error_of<GuidePersistedState>(R"([1,"g"])"),
        "invalid length 3, expected struct GuidePersistedState with 7 elements");
    EXPECT_EQ(error_of<GuideRouteSettings>(R"({"race":null})"), "invalid type: null, expected a string");
    EXPECT_EQ(error_of<GuideCharacterRecord>(R"({"id":"a","name":"A","progress":{"s":null}})"),
        "invalid type: null, expected a string");
}

TEST(GuideRecords, OfACharacterReadWithDefaults) {
    const auto character = read_json<GuideCharacterRecord>(
        R"({"id":"a","name":"A","history":[{"s":"done"},{"s":"x","s":"y"}]})");
    // If a key comes twice in one object, the last value wins, so "x" is lost.
    EXPECT_EQ(character.history[1].statuses(), (StepStatuses{{"s", "y"}}));
    // Settings that are not set are written as null, unlike the unset fields of a step, which are
    // left out.
    EXPECT_EQ(write_json(character),
        R"({"id":"a","name":"A","settings":null,"progress":{},"stepNotes":{},)"
        R"("history":[{"s":"done"},{"s":"y"}],"redoHistory":[],"updatedAt":0})");
    EXPECT_EQ(write_json(GuideRouteSettings{"orc", "mage", "durotar"}),
        R"({"race":"orc","class":"mage","start":"durotar"})");
}

}  // namespace
}  // namespace tallowick
