/*
 * Checks the query that turns log lines into a page of rows. The tests build a log as text, ask
 * wraps it in a line reader and runs the query, and line_numbers reduces a page to the numbers of
 * its rows. They go through what a row says about different kinds of lines, which lines the
 * filters keep, how pages and totals are limited, and how a long raw line is cut.
 */
#include "event_query.h"

#include <gmock/gmock.h>

#include "log_samples.h"

namespace tallowick {
namespace {

using testing::ElementsAre;

EventPage ask(const std::string& log, const EventQuery& query = {}) {
    auto lines = lines_of(log);
    return query_combat_log_events(lines, query);
}

std::vector<std::uint64_t> line_numbers(const EventPage& page) {
    std::vector<std::uint64_t> numbers;
    for (const auto& row : page.events) numbers.push_back(row.lineNo);
    return numbers;
}

std::string spell(const char* event, const std::string& rest) {
    return at(0, std::string(event) + "," + anna + "," + boar + "," + rest);
}

TEST(EventQuery, DescribesEveryKindOfLine) {
    // A target without a name gives an empty destName. A swing has no spell in its line and is
    // given spell 1 with the name Melee.
    const auto row = ask(swing(1'250, anna, nobody, 700, "200,1,0,0,0,1")).events.at(0);
    EXPECT_EQ(write_json(row),
        R"-({"lineNo":1,"timestamp":"4/21 20:00:01.250","subevent":"SWING_DAMAGE","sourceName":"Anna","destName":"",)-"
        R"-("spellId":1,"spellName":"Melee","amount":700,"detail":"700 (Crit)",)-"
        R"-("rawLine":"4/21 20:00:01.250  SWING_DAMAGE,Player-1-0A,\"Anna-Emberfall\",0x511,0x0,)-"
        R"-(0000000000000000,nil,0x80000000,0x80000000,700,200,1,0,0,0,1"})-");

    // The heal of 5'000 with 3'000 overheal amounts to 2'000. SPELL_MISSED with nothing but a
    // number falls back to Attack and MISS. DAMAGE_SHIELD gives neither amount nor spell, and a
    // damage line with too few fields still gives a row, with amount 0.
    struct {
        std::string line;
        std::optional<std::uint64_t> amount;
        std::uint32_t id;
        std::string_view name, detail;
    } cases[] = {
        {spell("SPELL_DAMAGE", "116,\"Frostbolt\",0x10,700,200,16,0,0,0,nil"),
            700,
            116,
            "Frostbolt",
            "700 [200 overkill]"},
        {spell("SPELL_HEAL", "331,\"Heal\",0x10,5000,3000,500,1"),
            2'000,
            331,
            "Heal",
            "+2000 (Crit) (3000 overheal)"},
        {spell("SWING_MISSED", "DODGE"), std::nullopt, 1, "Melee", "DODGE"},
        {spell("SPELL_MISSED", "116"), std::nullopt, 116, "Attack", "MISS"},
        {spell("SPELL_CAST_SUCCESS", "116,\"Frostbolt\",0x10"), std::nullopt, 116, "Frostbolt", ""},
        {spell("SPELL_AURA_APPLIED", "116,\"Chilled\",0x10,DEBUFF"), std::nullopt, 116, "Chilled", "DEBUFF"},
        {at(0, "ENCOUNTER_START,672,\"Ragnaros\",9"), std::nullopt, 672, "Ragnaros", "ENCOUNTER_START"},
        {spell("DAMAGE_SHIELD", "116,\"Thorns\",0x10,5,0"), std::nullopt, 0, "", ""},
        {at(0, "SPELL_DAMAGE,7,Few"), 0, 7, "Few", "0"},
    };
    for (const auto& [line, amount, id, name, detail] : cases) {
        const auto row = ask(line).events.at(0);
        EXPECT_EQ(row.amount, amount) << line;
        EXPECT_EQ(row.spellId, id) << line;
        EXPECT_EQ(row.spellName, name) << line;
        EXPECT_EQ(row.detail, detail) << line;
    }
}

TEST(EventQuery, KeepsWhatTheFiltersAskFor) {
    const auto log = at(0, "COMBAT_LOG_VERSION,9") + at(0, "ENCOUNTER_START,672,\"Ragnaros\"") +
                     swing(1, anna, boar, 5) + spell("SWING_MISSED", "MISS") + "\n" +
                     spell("SPELL_HEAL", "331,\"Heal\",0x10,50,0") +
                     spell("SPELL_CAST_START", "116,\"Frostbolt\",0x10") +
                     spell("SPELL_AURA_REMOVED", "116,\"Chilled\",0x10,DEBUFF") + spell("PARTY_KILL", "0") +
                     spell("SPELL_STOLEN", "1,\"Steal\",0x10") + swing(2, boar, bert, 5) +
                     spell("SPELL_CAST_START", "133,\"Огненный шар\",0x10");
    struct {
        std::string type, actor, q;
        std::vector<std::uint64_t> lines;
    } cases[] = {
        {"all", "", "", {2, 3, 4, 6, 7, 8, 9, 10, 11, 12}},
        {"swing", "", "", {2, 3, 4, 6, 7, 8, 9, 10, 11, 12}},
        {" DAMAGE ", "", "", {3, 4, 11}},
        {"heal", "", "", {6}},
        {"cast", "", "", {7, 12}},
        {"aura", "", "", {8}},
        {"death", "", "", {2, 9}},
        {"interrupt", "", "", {10}},
        {"", "BERT", "", {11}},
        {"", "emberfall", "", {}},  // this text is a realm, not a name
        {"", "Bert-Emberfall", "", {11}},
        {"", "Bert-Stormwatch", "", {}},
        {"", "ragnaros", "", {2}},
        {"", "Ber", "", {}},  // another player
        {"damage", "anna", "miss", {4}},
        {"", "", "FROSTbolt\",0X10", {7}},
        {"", "", "00.002  swing", {11}},
        {"", "", "огненный ШАР", {12}},
    };
    for (const auto& [type, actor, q, lines] : cases) {
        const auto page = ask(log, {.eventType = type, .actor = actor, .text = q});
        EXPECT_EQ(line_numbers(page), lines) << type << actor << q;
        EXPECT_EQ(page.totalMatched, lines.size());
    }
}

TEST(EventQuery, TurnsPages) {
    std::string log;
    for (int i = 0; i != 7'000; ++i) log += swing(i, anna, boar, i);
    // The limit is held between 1 and 400, and is 150 if none is given. Counting stops 5'000
    // matches after the page: 0 + 150 + 5'000 = 5'150, but from offset 6'800 the log ends first,
    // at 7'000. An offset of UINT64_MAX must not wrap round in that sum. An end line before the
    // start is no bound, so 6'990 to 50 gives the last 11 lines.
    struct {
        EventQuery query;
        std::uint64_t rows, first, matched, limit;
    } cases[] = {
        {{}, 150, 1, 5'150, 150},
        {{.offset = 6'800}, 150, 6'801, 7'000, 150},
        {{.offset = 9'000}, 0, 0, 7'000, 150},
        {{.offset = UINT64_MAX}, 0, 0, 7'000, 150},
        {{.limit = 0}, 1, 1, 5'001, 1},
        {{.limit = 1'000}, 400, 1, 5'400, 400},
        {{.startLine = 10, .endLine = 20}, 11, 10, 11, 150},
        {{.startLine = 6'990, .endLine = 50}, 11, 6'990, 11, 150},
        {{.startLine = 0, .endLine = 0}, 150, 1, 5'150, 150},
    };
    for (const auto& [query, rows, first, matched, limit] : cases) {
        const auto page = ask(log, query);
        EXPECT_EQ(page.events.size(), rows);
        if (rows != 0) EXPECT_EQ(page.events[0].lineNo, first);
        EXPECT_EQ(page.totalMatched, matched);
        EXPECT_EQ(page.limit, limit);
    }
}

TEST(EventQuery, CutsLongLinesAtACharacter) {
    std::string name;
    for (int i = 0; i != 500; ++i) name += "é";
    const auto row = ask(at(0, name)).events.at(0);
    // The row keeps 360 characters, not bytes. The time and two spaces take 19, so 341 letters of
    // two bytes follow: 19 + 682 = 701 bytes.
    EXPECT_EQ(row.rawLine.size(), 19 + 2 * (360 - 19));
}

}  // namespace
}  // namespace tallowick
