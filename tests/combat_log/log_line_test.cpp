/*
 * Follows a combat log from raw text to values: text is cut into lines, a line into header and
 * event, the header is read as a time and the event is split into fields, which then yield units,
 * amounts and unit states. Many cases are malformed, to pin down whether damaged input gives
 * nothing, zero or the part that is still legible. LogClock is the one reader here that carries
 * state from line to line, so the order of its reads matters.
 */
#include "log_line.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "calendar.h"
#include "log_samples.h"

namespace tallowick {
namespace {

using testing::ElementsAreArray;

// Collects fields until has first says no. The views are used after the local LogFields is gone,
// so they must point into event, whose text the caller has to keep alive.
std::vector<std::string_view> fields_of(std::string_view event) {
    LogFields fields;
    split_log_fields(event, fields);
    std::vector<std::string_view> list;
    for (std::size_t i = 0; fields.has(i); ++i) list.push_back(fields[i]);
    return list;
}

// Two spaces divide header from event wherever they stand, which is why ",A" can end up in a
// header. Without them, the second single space divides. A third space stays with the event, as in
// " A,B".
TEST(LogLine, CutsHeaderAndEvent) {
    struct {
        std::string_view line, header, event;
    } cases[] = {
        {"4/21 20:05:33.123  ZONE_CHANGE,409\r", "4/21 20:05:33.123", "ZONE_CHANGE,409"},
        {"\u30004/21 20:05:33   A,B", "4/21 20:05:33", " A,B"},
        {"4/21 20:05:33 A,B C", "4/21 20:05:33", "A,B C"},
        {"4/21 20:05:33,A  B", "4/21 20:05:33,A", "B"},
    };
    for (const auto& [line, header, event] : cases) {
        const auto parts = split_log_line(line);
        ASSERT_TRUE(parts) << line;
        EXPECT_EQ(parts->header, header);
        EXPECT_EQ(parts->event, event);
    }
    // One space is not enough: "4/21 20:05:33" is only a date and a time, with no event after
    // them.
    for (const auto line : {"", " \t", "4/21", "4/21 20:05:33"}) EXPECT_FALSE(split_log_line(line)) << line;
}

TEST(LogLine, ReadsDatesAndTimesAsWritten) {
    constexpr std::int64_t noon = 1'767'355'200'000;  // January 2, 2026
    constexpr std::int64_t day = 86'400'000;
    // Numbers out of range carry over instead of failing: month 13 is January of the next year,
    // and 11:59:60 is noon. Short years count from 2000, so 26 is 2026 and -5 is 1995, while 100
    // stays 100.
    struct {
        std::string_view header;
        std::optional<std::int64_t> time;
    } cases[] = {
        {"1/2 12:00:00.000", noon},
        {"1/2/2026 12:00:00", noon},
        {"1/2/abc 12:00:00.000", noon},
        {" 1/2/26/7  12:00:00.0 more", noon},
        {"1/2/2024 12:00:00.000", noon - 731 * day},  // 2024 was a leap year
        {"1/2/-5 12:00:00", days_from_civil(1995, 1, 2) * day + day / 2},
        {"1/2/100 12:00:00", days_from_civil(100, 1, 2) * day + day / 2},
        {"13/2 12:00:00", days_from_civil(2027, 1, 2) * day + day / 2},
        {"1/2 11:59:60", noon},
        {"1/2 12:00:00.5", noon + 500},
        {"1/2 12:00:00.05", noon + 50},
        {"1/2 12:00:00.1239", noon + 123},
        {"1/2 12:00:00.1234-4", noon + 123},
        {"1/2 12:00:00.", noon},
        {"1/2 12:00:00:9.5", noon},
        {"1/ 12:00:00.000", std::nullopt},
        {"12:00:00.000", std::nullopt},
        {"1/2 12:00.5", std::nullopt},
        {"1/2 20:05:33-4", std::nullopt},
        {"+-1/2 12:00:00", std::nullopt},
    };
    for (const auto& [header, time] : cases) {
        // The year 2026 serves headers that have none or an unreadable one. The false and 0 say
        // that no line was read before, so there is no earlier time to fit the year to.
        EXPECT_EQ(parse_log_timestamp(header, 2026, false, 0), time) << header;
    }
    const auto zeros = "1/2 12:00:00." + std::string(70, '0');
    EXPECT_EQ(parse_log_timestamp(zeros, 2026, false, 0), noon);
    EXPECT_EQ(parse_log_timestamp(zeros + "1", 2026, false, 0), noon);
    // Twenty nines do not fit into 64 bits, so they count as no milliseconds at all and not as
    // 999. The zeros above stay small numbers however many there are.
    EXPECT_EQ(parse_log_timestamp("1/2 12:00:00." + std::string(20, '9'), 2026, false, 0), noon);
    // Only some result is demanded here, not a certain one. Signed overflow is undefined in C++,
    // so the arithmetic has to cope with such extremes.
    EXPECT_TRUE(parse_log_timestamp(
        "9223372036854775807/1/-9223372036854775808 9223372036854775807:0:0", 2026, true, 0));
}

TEST(LogLine, PassesNewYearOnceALineWasRead) {
    const auto december = *parse_log_timestamp("12/31 23:59:59.000", 2026, false, 0);
    // Within 2026, January 1 would lie almost a year before the last line, so it is moved to 2027,
    // one second after it.
    EXPECT_EQ(parse_log_timestamp("1/1 0:00:00.000", 2026, true, december), december + 1'000);
    // A step back of 180 days is not taken for a new year, so the line stays in 2026.
    EXPECT_EQ(parse_log_timestamp("12/31 23:59:59.000", 2026, true, december + 180 * 86'400'000LL), december);

    // 2028 has 366 days, so the next year has to come from the calendar; adding 365 days would be
    // a day short.
    const auto leap_december = *parse_log_timestamp("12/31 23:59:59.000", 2028, false, 0);
    EXPECT_EQ(parse_log_timestamp("1/1 0:00:00.000", 2028, true, leap_december), leap_december + 1'000);

    LogClock clock(2026);
    EXPECT_EQ(clock.read("12/31 23:59:59.250"), december + 250);
    EXPECT_EQ(clock.read("12/31 23:59:59.5"), december + 500);
    // An unreadable header gives nothing and must not disturb what the clock remembers, or the
    // next line would not land in 2027.
    EXPECT_EQ(clock.read("no time"), std::nullopt);
    EXPECT_EQ(clock.read("1/1 0:00:00.000"), december + 1'000);
    EXPECT_EQ(clock.read("1/1 0:00:00.7501-4"), december + 1'750);

    // At this second, the milliseconds no longer fit into 64 bits.
    LogClock last(2026);
    EXPECT_EQ(last.read("8/17/292278994 7:12:55.807"), INT64_MAX);
    // This shares its second with the line before, so merely adding 808 to a remembered second
    // would overflow. The clock has to give what the parser gives.
    EXPECT_EQ(last.read("8/17/292278994 7:12:55.808"),
        parse_log_timestamp("8/17/292278994 7:12:55.808", 2026, true, INT64_MAX));
}

// The -6 puts the result six hours ahead of the written time: 14:00 becomes 20:00. The second line
// has two digits instead of three and must keep those hours, or it would fall six hours behind its
// neighbours.
TEST(LogLine, KeepsTheHoursAheadWhereADigitIsLost) {
    const auto eight = *parse_log_timestamp("1/2/2026 20:00:00.000", 2026, false, 0);
    LogClock clock(2026);
    EXPECT_EQ(clock.read("1/2/2026 14:00:00.112-6"), eight + 112);
    EXPECT_EQ(clock.read("1/2/2026 14:00:00.12-6"), eight + 120);
    EXPECT_EQ(clock.read("1/2/2026 14:00:00.113-6"), eight + 113);
}

TEST(LogLines, LeaveOutWhatIsNoText) {
    // "(" cannot follow \xC3 in UTF-8, so that line is left out, and so is the one of 33 << 20 =
    // 34'603'008 characters. The empty line stays, and the last line needs no line break.
    auto lines = lines_of("one\r\n\xC3(\n\n" + std::string(33 << 20, 'x') + "\nthr\xC3\xA9\xC3\xA9");
    std::vector<std::string> texts;
    for (std::string_view line; lines.next(line);) texts.emplace_back(line);
    EXPECT_THAT(texts, ElementsAreArray({"one", "", "thréé"}));
    // Only lines handed out are counted: three of the five in the text.
    EXPECT_EQ(lines.number(), 3u);
}

// A quote only opens a field as its very first character; after a space or a letter it is plain
// text. Whatever follows the closing quote is dropped up to the comma, doubled quotes stay
// doubled, and an unclosed quote or bracket takes the rest. Spaces are trimmed outside quotes but
// kept inside.
TEST(LogFields, SplitAtCommasOutsideQuotesAndBrackets) {
    // The expected fields are views of these strings, so both must outlive cases.
    const std::string far(80, 'x'), farther = far + "," + far;
    struct {
        std::string event;
        std::vector<std::string_view> fields;
    } cases[] = {
        {"", {""}},
        {"a,", {"a", ""}},
        {"a,,b", {"a", "", "b"}},
        {" a ,\u3000b", {"a", "b"}},
        {"\"x,y\",z", {"x,y", "z"}},
        {"\" x \",\"\"", {" x ", ""}},
        {"\"ab\"cd,e", {"ab", "e"}},
        {"\"ab\"", {"ab"}},
        {"\"a\"\"b,c\",d", {"a\"\"b,c", "d"}},
        {"\"a,b", {"a,b"}},
        {" \"a,b\"", {"\"a", "b\""}},
        {"a\"b,c\"d", {"a\"b", "c\"d"}},
        {"f(1,2),g[3,4],h", {"f(1,2)", "g[3,4]", "h"}},
        {"x(a[b)c],d", {"x(a[b)c]", "d"}},
        {"a),b", {"a)", "b"}},
        {"a(b,c", {"a(b,c"}},
        {"\"a (Rank 1)\",b", {"a (Rank 1)", "b"}},
        // Quotes and brackets also count after the first 64 characters, where the text is divided.
        {far + ",\"" + farther + "\",c,(d,e),f", {far, farther, "c", "(d,e)", "f"}},
    };
    for (const auto& [event, fields] : cases)
        EXPECT_THAT(fields_of(event), ElementsAreArray(fields)) << event;
}

// The fields must be the same wherever quotes and commas are within the blocks of 64 characters.
TEST(LogFields, SplitTheSameAtEveryOffset) {
    // Sizes up to 129 move the quotes and commas across two block borders, at 64 and 128. Size 0
    // also makes the first field empty.
    for (std::size_t size = 0; size != 130; ++size) {
        const std::string first(size, 'x');
        const auto event = first + ",\"a,b\",,\"\",\"c\",d";
        EXPECT_THAT(
            fields_of(event), ElementsAreArray({std::string_view(first), {"a,b"}, {""}, {""}, {"c"}, {"d"}}))
            << size;
    }
}

TEST(LogUnits, AreToldByNameAndGuid) {
    struct {
        std::string_view unit, name, realm;
    } names[] = {{"\"Anna-Emberfall\"", "Anna", "Emberfall"},
        {"A-B-C", "A", "B-C"},
        {"-Realm", "", "Realm"},
        {" Bob ", "Bob", ""},
        {"\"\"", "", ""}};
    for (const auto& [unit, name, realm] : names) {
        EXPECT_EQ(split_name_realm(unit).name, name) << unit;
        EXPECT_EQ(split_name_realm(unit).realm, realm) << unit;
    }
    // The id is the sixth part between hyphens, and only creatures and vehicles have one here; a
    // missing or empty part gives 0.
    struct {
        std::string_view guid;
        std::uint32_t npc_id;
    } guids[] = {{"Creature-0-4391-531-10010-15264-00001A3F1C", 15264},
        {"Vehicle-0-1-2-3-4", 4},
        {"Creature-0-1-2-3-", 0},
        {"Creature-0-1-2", 0},
        {"Pet-0-1-2-3-4-5", 0},
        {"Player-1-2-3-4-5", 0}};
    for (const auto& [guid, npc_id] : guids) EXPECT_EQ(npc_id_from_guid(guid), npc_id) << guid;
    // These GUIDs have no word for their kind, so it has to be told from the digits.
    EXPECT_TRUE(is_player_guid("0x0000000001"));
    EXPECT_TRUE(is_npc_guid("0xF130001234"));
    EXPECT_FALSE(is_npc_guid("0000000000000000"));
}

// A GUID, a second GUID and numbers, as advanced logging writes them, with other text after them.
std::string unit_state(int size, std::string_view rest) {
    // The two GUIDs are fields 0 and 1, hence the loop starts at 2. With size 17, rest begins at
    // index 17.
    std::string state = "Player-1-0A,0000000000000000";
    for (int i = 2; i < size; ++i) state += ",0.5";
    return state + "," + std::string(rest);
}

TEST(LogAmount, StandsBehindTheUnitState) {
    struct {
        std::string event;
        std::size_t index;
    } cases[] = {
        {"500,-1,1", 0},
        {" \" 500 \",x", 0},
        {unit_state(17, "500,-1,1"), 17},
        {unit_state(16, "500,-1,nil"), 16},
        {unit_state(16, "500,-1,1"), 17},  // there are three numbers in a row; 17 is tried first
        {unit_state(15, "500,-1"), 15},
        {unit_state(18, "500,-1"), 18},
        {unit_state(14, "500,-1"), 0},
        {"0000000000000000,5", 0},
        {"nil", 0},
    };
    // Reused for all cases, so splitting has to clear old fields, or long events would leave some
    // behind for "nil".
    LogFields fields;
    for (const auto& [event, index] : cases) {
        split_log_fields(event, fields);
        EXPECT_EQ(find_amount_index(fields, 0), index) << event;
    }
}

std::optional<AdvancedUnitState> state_of(std::string_view health, std::string_view place) {
    // Health brings two fields and place three, which makes 17 in all before the amount 500, the
    // index passed below.
    const auto event = "Player-1-0A,0," + std::string(health) + ",0,0,0,0,0,0,0,0," + std::string(place) +
                       ",1.5708,60,500,-1";
    LogFields fields;
    split_log_fields(event, fields);
    return read_advanced_unit_state(fields, 0, 17);
}

TEST(LogUnitState, TellsPlaceAndHealth) {
    const auto state = state_of("101,200", "-4712.35,24999.9,1453");
    ASSERT_TRUE(state);
    EXPECT_EQ(state->x, -4712.35f);
    EXPECT_EQ(state->y, 24999.9f);
    EXPECT_EQ(state->uiMapId, 1453u);
    // 101 of 200 is 50.5 percent, which is rounded up.
    EXPECT_EQ(state->hpPct, 51);
    // Health somewhat above the maximum counts as full, but 151 of 100 is rejected below.
    EXPECT_EQ(state_of("150,100", "1,1,1")->hpPct, 100);
    EXPECT_EQ(state_of("nan,100", "1,1,1")->hpPct, 0);
    EXPECT_EQ(state_of("1,100", "1,1,0")->uiMapId, 0u);

    // Limits lie close to accepted values: y may be 24999.9 but not 25000. A maximum health of 0
    // would leave nothing to divide by.
    struct {
        std::string_view health, place;
    } rejected[] = {{"151,100", "1,1,1"},
        {"1,0", "1,1,1"},
        {"-1,100", "1,1,1"},
        {"x,100", "1,1,1"},
        {"nan(x),100", "1,1,1"},
        {"1,100", "1,1,10000"},
        {"1,100", "0.01,1,1"},
        {"1,100", "1,25000,1"},
        {"1,100", "inf,1,1"}};
    for (const auto& [health, place] : rejected)
        EXPECT_FALSE(state_of(health, place)) << health << " " << place;
}

TEST(LogNumbers, AreWholeFieldsOrNothing) {
    struct {
        std::optional<std::string_view> field;
        std::uint32_t id;
        std::uint64_t amount;
    } cases[] = {{std::nullopt, 0, 0},
        {"", 0, 0},
        {" 7 ", 7, 7},
        {"+7", 7, 7},
        {"-7", 0, 0},
        {"+-7", 0, 0},
        {"7x", 0, 0},
        {"0x7", 0, 0},
        {"4294967295", 4294967295, 4294967295},
        {"4294967296", 0, 4294967296},
        {"9223372036854775807", 0, 9223372036854775807u},
        {"9223372036854775808", 0, 0}};
    // What does not fit becomes 0 and is not cut to its lower bits: 9223372036854775807 as an id
    // would otherwise give 4294967295. Amounts end at the signed 64-bit maximum although their
    // type is unsigned.
    for (const auto& [field, id, amount] : cases) {
        EXPECT_EQ(parse_int_field(field), id) << field.value_or("absent");
        EXPECT_EQ(parse_amount_field(field), amount) << field.value_or("absent");
    }
    EXPECT_EQ(parse_flag_field("1"), true);
    EXPECT_EQ(parse_flag_field("TrUe"), true);
    EXPECT_EQ(parse_flag_field("nil"), false);
    // Flags are not trimmed, unlike numbers, where " 7 " is 7. An absent field stays distinct from
    // false.
    EXPECT_EQ(parse_flag_field(" 1"), false);
    EXPECT_EQ(parse_flag_field(std::nullopt), std::nullopt);
}

}  // namespace
}  // namespace tallowick
