/*
 * Turns small structures into JSON and back to pin down what the field descriptions, the reader
 * and the writer promise. The `describe` functions tie each type to its JSON names, and the tests
 * send values and faulty texts through them, comparing whole texts or error messages. Numbers,
 * escapes and a packed list of texts are tried in the same way.
 */
#include "record.h"

#include <gmock/gmock.h>

#include "text_list.h"

namespace tallowick {

enum class Colour { red, dark_blue };
// The names stand in the same order as the enumerators.
constexpr auto describe(Type<Colour>) { return choices<Colour>("red", "dark_blue"); }

struct Inner {
    std::string name;
    std::optional<std::string> note;
};
constexpr auto describe(Type<Inner>) { return record(field<&Inner::name>, field<&Inner::note>(left_out)); }

struct Sample {
    std::string id;
    std::uint32_t level = 0;
    std::optional<std::string> title;
    Colour colour = Colour::dark_blue;
    std::vector<Inner> inners;
    double share = 0;
    std::optional<std::string> password;
};
// The order here is the order in which fields are written and the order of elements when a record
// is read from an array. `id` has no default and must be present, while `title` may be missing
// because it is optional. `password` may be missing from an object but not from an array.
constexpr auto describe(Type<Sample>) {
    return record(field<&Sample::id>,
        field<&Sample::level>,
        field<&Sample::title>,
        field<&Sample::colour>(or_default),
        field<&Sample::inners>(or_default | left_out),
        field<&Sample::share>(or_default | null_is_missing),
        field<&Sample::password>(needed_in_array | secret));
}

// Gives the message of the JsonError that reading causes and drops the value read. Another kind of
// exception is not caught and fails the test.
template <class T>
std::string error_of(std::string_view text) {
    try {
        read_json<T>(text);
    } catch (const JsonError& error) {
        return error.what();
    }
    return "no error";
}

TEST(Record, WritesFieldsInOrderAndLeavesOutWhatItsWordsSay) {
    Sample sample{"a", 7, std::nullopt, Colour::red, {}, 3, "key"};
    // The empty `inners` is left out, while the empty `title` is written as null. The share 3 gets
    // a decimal part.
    EXPECT_EQ(write_json(sample),
        R"({"id":"a","level":7,"title":null,"colour":"red","share":3.0,"password":"key"})");
    EXPECT_EQ(write_pretty_json(Inner{"x", "y"}), "{\n  \"name\": \"x\",\n  \"note\": \"y\"\n}");
    EXPECT_EQ(write_pretty_json(std::vector<int>{}), "[]");
}

TEST(Record, ReadsObjectsAndArraysWithDefaults) {
    // The unknown field `other` is skipped without converting its number, since 1e999 does not fit
    // a double and would be an error. The null for `share` counts as a missing field.
    const auto object = read_json<Sample>(R"( {"other":[{"x":1e999}],"id":"a","level":7,"share":null} )");
    EXPECT_EQ(object.colour, Colour::dark_blue);
    EXPECT_FALSE(object.title);
    // A choice may also be written as an object with its name and null. The first inner record is
    // an array that stops before the optional note, the second is an object.
    const auto array = read_json<Sample>(R"(["a", 7, null, {"red": null}, [["n"], {"name": "m"}], 2, null])");
    EXPECT_EQ(array.colour, Colour::red);
    EXPECT_EQ(array.inners[1].name, "m");
    EXPECT_EQ(array.share, 2);
}

TEST(Record, SaysWhatIsWrongAndWhere) {
    struct {
        std::string_view text, error;
    } cases[] = {
        {R"({"level":7})", "missing field `id` at line 1 column 11"},
        {R"({"id":"a","id":"a"})", "duplicate field `id` at line 1 column 15"},
        {R"({"id":"a","level":12.0})",
            "invalid type: floating point `12.0`, expected u32 at line 1 column 22"},
        {R"({"id":"a","level":-1})", "invalid value: integer `-1`, expected u32 at line 1 column 20"},
        {R"({"id":"a","level":4294967296})",
            "invalid value: integer `4294967296`, expected u32 at line 1 column 28"},
        {R"({"id":null,"level":1})", "invalid type: null, expected a string at line 1 column 10"},
        {R"({"id":"a","level":1,"colour":"green"})",
            "unknown variant `green`, expected one of `red`, `dark_blue` at line 1 column 36"},
        {R"("text")", "invalid type: string \"text\", expected struct Sample at line 1 column 6"},
        {R"(["a"])", "invalid length 1, expected struct Sample with 7 elements at line 1 column 5"},
        {R"(["a",1])", "invalid length 6, expected struct Sample with 7 elements at line 1 column 7"},
        {R"(["a",1,null,"red",[],1,null,5])", "trailing characters at line 1 column 27"},
        {"{\"id\":\"a\",\"level\":1}\nx", "trailing characters at line 2 column 0"},
        {"\xEF\xBB\xBF{}", "expected value at line 1 column 0"},
    };
    for (const auto& [text, error] : cases) EXPECT_EQ(error_of<Sample>(text), error) << text;
}

TEST(Record, TakesTheLastOfEqualKeysFromAParsedValue) {
    // A parsed value keeps the last of equal keys, so the 5 is gone before its wrong type could
    // matter. Read straight from text, the second `id` would be an error.
    const auto parsed = read_json<JsonValue>(R"({"id":5,"level":1,"id":"b"})");
    EXPECT_EQ(read_json<Sample>(parsed).id, "b");
    try {
        read_json<Sample>(read_json<JsonValue>("{}"));
        FAIL();
    } catch (const JsonError& error) {
        // A parsed value no longer knows lines and columns, so the message has no position.
        EXPECT_STREQ(error.what(), "missing field `id`");
    }
}

TEST(Record, WritesALongTextInPieces) {
    const std::map<std::string, std::vector<int>> numbers{{"a", std::vector<int>(300'000, 7)}, {"b", {1}}};
    std::string joined;
    int pieces = 0;
    JsonWriter writer(true, [&](std::string_view piece) { joined += piece, ++pieces; });
    write_value(writer, numbers);
    // What was written after the last piece is still in the writer and has to be added by the
    // caller.
    joined += writer.text();
    EXPECT_GT(pieces, 1);
    // Comparing inside EXPECT_TRUE keeps a failure from printing both long texts.
    EXPECT_TRUE(joined == write_pretty_json(numbers));
}

TEST(Record, PassesSecretsThroughTheGivenFunctions) {
    Secrets secrets{[](std::string_view plain) { return "kept:" + std::string(plain); },
        [](std::string_view kept, std::string& plain) {
            // Without a colon, `find` gives npos, which becomes 0 when 1 is added, so the whole
            // text is taken.
            plain = kept.substr(std::min(kept.size(), kept.find(':') + 1));
            // False means that the secret could not be recovered. The field then stays empty
            // although `plain` was filled, and the rest of the record is still read.
            return kept != "lost";
        }};
    Sample sample{"a", 1};
    sample.password = "open";
    const auto text = write_pretty_json(sample, &secrets);
    EXPECT_THAT(text, testing::HasSubstr("kept:open"));
    EXPECT_EQ(read_json<Sample>(text, &secrets).password, "open");
    EXPECT_EQ(
        read_json<Sample>(R"({"id":"a","level":1,"password":"lost"})", &secrets).password, std::nullopt);
}

TEST(Json, WritesNumbersInTheirShortestForm) {
    // 0.00001 and 1e15 are still written out, 0.000001 and 1e16 get an exponent. JSON has no NaN
    // or infinity, so these become null.
    struct {
        double value;
        std::string_view text;
    } cases[] = {{3, "3.0"},
        {0.1, "0.1"},
        {0.00001, "0.00001"},
        {0.000001, "1e-6"},
        {1e15, "1000000000000000.0"},
        {1e16, "1e+16"},
        {25e19, "2.5e+20"},
        {-0.0, "-0.0"},
        {12.375, "12.375"},
        {NAN, "null"},
        {-1.5e-7, "-1.5e-7"},
        {INFINITY, "null"}};
    for (const auto& [value, text] : cases) EXPECT_EQ(write_json(value), text);
    // A float needs its own shortest form: widened to double, 130.2f is about 130.199997.
    EXPECT_EQ(write_json(130.2f), "130.2");
}

TEST(Json, EscapesAndMendsTexts) {
    // The byte FF is not UTF-8 and is replaced by U+FFFD; the slash and 7F stay as they are.
    EXPECT_EQ(write_json(std::string("\x01/\x7f\"\\\n\xC3\xA9\xFFz")),
        "\"\\u0001/\x7f\\\"\\\\\\n\xC3\xA9\uFFFDz\"");
    EXPECT_EQ(read_json<std::string>(R"("\u00e9\ud83d\ude00\/")"), "\xC3\xA9\xF0\x9F\x98\x80/");
    // A number too small for a double becomes 0, but one too large is an error.
    EXPECT_EQ(read_json<double>("1e-400"), 0);
    EXPECT_EQ(error_of<double>("1e400").substr(0, 19), "number out of range");
}

TEST(Json, SurvivesATextThatEndsAnywhere) {
    const std::string text =
        R"({"id":"a\u0041\n","level":12,"inners":[{"name":"é","note":null}],"x":[1.5e3,true,{}]})";
    // The text is complete only with its last brace, so each shorter piece, even the empty one,
    // has to end in a JsonError.
    for (std::size_t size = 0; size != text.size(); ++size) {
        EXPECT_NE(error_of<Sample>(std::string_view(text).substr(0, size)), "no error") << size;
        EXPECT_NE(error_of<JsonValue>(std::string_view(text).substr(0, size)), "no error") << size;
    }
    // Deep nesting must be refused as well, before it can use up the stack.
    EXPECT_NE(error_of<JsonValue>(std::string(100000, '[')), "no error");
}

TEST(TextList, ReadsBackWhatItWrote) {
    // One text is empty and one ends in a null character, so neither can serve as the end mark of
    // a text.
    const std::string json = R"(["Binds when equipped","","two\nlines\u0000","é"])";
    EXPECT_EQ(write_json(read_json<TextList>(json)), json);
    EXPECT_TRUE(read_json<TextList>("[]").empty());
}

}  // namespace tallowick
