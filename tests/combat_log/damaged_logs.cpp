// Damages a log in every small way, then in random ways until the time is over, and reads it. Nothing may
// crash or hang. This program is always built with the sanitisers. If something fails, the damaged log is in
// damaged-log.txt.
//
//     damaged-logs [seconds] [seed]

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <random>
#include <set>

#include "event_query.h"
#include "failure.h"
#include "fights.h"
#include "log_line.h"
#include "log_samples.h"

// These functions belong to the sanitisers. Editors cannot find their header, so they are declared here.
extern "C" void __sanitizer_set_death_callback(void (*callback)());

using namespace tallowick;

namespace {

// The log that is being read. It is global because keep_current_log gets no arguments when a
// sanitiser calls it, and because read_in_parts uses what read left here.
std::string current;

// Runs from expect and, once main has registered it, when a sanitiser ends the program. Binary
// mode keeps the damaged bytes and line ends as they were.
void keep_current_log() { std::ofstream("damaged-log.txt", std::ios::binary) << current; }

void expect(bool right, const char* what) {
    if (right) return;
    std::fprintf(stderr, "%s; see damaged-log.txt\n", what);
    keep_current_log();
    std::exit(1);
}

// One event of every kind.
std::string sample_log() {
    const auto state = [](const std::string& unit) {
        return unit.substr(0, unit.find(',')) +
               ",0000000000000000,50,100,0,0,0,0,0,1,900,1000,0,-12.50,840.25,409,1.5000,60,";
    };
    std::string log =
        at(0, "COMBAT_LOG_VERSION,9,ADVANCED_LOG_ENABLED,1") + at(0, "ZONE_CHANGE,409,\"Molten Core\",0");
    // The counter ms lives in the lambda and grows by 700 before each event, so the first event
    // comes at 700 and the fourteenth, the last of the first round, at 9'800.
    auto add = [&, ms = 0](const char* event,
                   const std::string& from,
                   const std::string& to,
                   const std::string& rest) mutable {
        log += at(ms += 700, std::string(event) + "," + from + "," + to + "," + rest);
    };
    for (const bool encounter : {false, true}) {
        if (encounter)
            log += at(20'000, "ENCOUNTER_START,672,\"Ragnaros\",9,40,409") +
                   at(20'000, "COMBATANT_INFO,Player-1-0A,0,(1,2),[(3,4,())]");
        add("SPELL_SUMMON", anna, wolf, "883,\"Call Pet\",0x1");
        add("SPELL_DAMAGE",
            anna,
            ragnaros,
            "116,\"Frostbolt\",0x10," + state(ragnaros) + "50000,56000,200,16,0,0,0,1,nil,nil,ST");
        add("SWING_DAMAGE", ragnaros, anna, state(ragnaros) + "600,900,-1,1,0,0,0,nil,nil,1");
        add("SWING_DAMAGE", wolf, ragnaros, state(ragnaros) + "60,80,-1,1,0,0,0,nil,nil,nil");
        add("SWING_MISSED", anna, ragnaros, "DODGE,nil");
        add("SPELL_HEAL", bert, anna, "10917,\"Flash Heal\",0x2," + state(anna) + "5000,5000,3000,500,1");
        add("ENVIRONMENTAL_DAMAGE", nobody, anna, state(anna) + "Falling,752,752,0,1,0,0,0,nil,nil,nil");
        add("SPELL_ABSORBED", ragnaros, anna, bert + ",10901,\"Power Word: Shield\",0x2,570,1593");
        add("SPELL_CAST_SUCCESS", anna, nobody, "17534,\"Major Healing Potion\",0x1");
        add("SPELL_INTERRUPT", anna, ragnaros, "2139,\"Counterspell\",0x40,19698,\"Inferno\",4");
        add("SPELL_AURA_APPLIED", bert, anna, "25315,\"Renew\",0x2,BUFF");
        add("SPELL_AURA_REMOVED", bert, anna, "25315,\"Renew\",0x2,BUFF");
        add("UNIT_DIED", nobody, anna, "0");
        add("PARTY_KILL", anna, ragnaros, "0");
    }
    return log + at(40'000, "ENCOUNTER_END,672,\"Ragnaros\",9,40,1");
}

// Splits a line into fields by the same rules as the program, but in simple code that reads one character
// after another.
std::vector<std::string> plainly_split(std::string_view text) {
    std::vector<std::string> fields;
    for (std::size_t at = 0;; ++at) {
        const bool quoted = at < text.size() && text[at] == '"';
        std::string field;
        if (quoted) {
            // A doubled quote does not end the field, and both quotes are kept: "a""b"x becomes
            // a""b. What stands between the closing quote and the next comma is dropped by the
            // loop below.
            for (++at; at < text.size(); field += text[at++]) {
                if (text[at] != '"') continue;
                if (at + 1 == text.size() || text[at + 1] != '"') break;
                field += text[at++];
            }
            while (at < text.size() && text[at] != ',') ++at;
        }
        // After a quoted field this loop is already at a comma or the end and adds nothing. A
        // stray closing bracket leaves depth at 0, so )(1,2) remains one field; at -1 the comma
        // inside would split it.
        for (int depth = 0; at < text.size() && (text[at] != ',' || depth > 0); field += text[at++]) {
            if (text[at] == '(' || text[at] == '[') ++depth;
            if ((text[at] == ')' || text[at] == ']') && depth > 0) --depth;
        }
        fields.emplace_back(quoted ? field : trim(field));
        if (at >= text.size()) return fields;
    }
}

// Turns both outcomes into text, so a log without a fight can also be compared between the whole
// and its parts. Other exceptions are not caught and end the program.
std::string tell(const std::string& log, const std::vector<std::uint64_t>& cuts) {
    try {
        return told(analyze(log, {Game::forever, "", "", 2026}, cuts));
    } catch (const Failure& failure) {  // the damaged log has no fight
        return failure.what();
    }
}

// Damaged text may look like a time that contains the difference to UTC.
bool differs_by_hours(std::optional<std::int64_t> time, std::optional<std::int64_t> written) {
    if (!time || !written) return time == written;
    // The subtraction is unsigned because damaged times may be so far apart that a signed one
    // would overflow. 3'600'000 ms are one hour, so 1'000 and 3'601'000 agree.
    return static_cast<std::int64_t>(std::uint64_t(*written) - std::uint64_t(*time)) % 3'600'000 == 0;
}

// Reads one log line by line against simpler code, then as fights, then as events. The text goes
// into current first, so that it can be written out whatever fails.
void read(std::string log) {
    current = std::move(log);
    LogFields fields;
    LogClock clock(2026);
    std::optional<std::int64_t> previous;
    auto lines = lines_of(current);
    for (std::string_view text; lines.next(text);) {
        const auto line = split_log_line(text);
        if (!line) continue;
        const auto time = parse_log_timestamp(line->header, 2026, previous.has_value(), previous.value_or(0));
        expect(
            differs_by_hours(clock.read(line->header), time), "the clock differs from the time as written");
        // A line with a broken time leaves the last readable one in place for the next line.
        if (time) previous = time;

        split_log_fields(line->event, fields);
        const auto plain = plainly_split(line->event);
        for (std::size_t i = 0; i != plain.size(); ++i)
            expect(fields.find(i) == plain[i], "a field is split wrongly");
        expect(!fields.has(plain.size()), "there are too many fields");
    }
    tell(current, {});
    for (const char* filter : {"", "ann"}) {
        // The loop above and each query use up their reader, so a query begins with a new one.
        lines = lines_of(current);
        write_json(query_combat_log_events(lines, {.actor = filter, .text = filter, .limit = 5}));
    }
}

// Must follow a call of read, which sets current. One to six cuts are drawn from byte 1 to 9 bytes
// past the end; the set sorts them and drops duplicates. Cuts within a line or behind the log must
// not change the result.
void read_in_parts(std::mt19937_64& random) {
    std::set<std::uint64_t> cuts;
    for (auto count = 1 + random() % 6; count != 0; --count) cuts.insert(1 + random() % (current.size() + 9));
    expect(tell(current, {cuts.begin(), cuts.end()}) == tell(current, {}),
        "the parts tell something else than the whole");
}

void damage_everywhere(const std::string& log) {
    for (std::size_t i = 0; i != log.size(); ++i) {
        read(log.substr(0, i));
        read(std::string(log).erase(i, 1));
        read(std::string(log).insert(i, 1, log[i]));
        // One flipped bit can change the shape of a line: a comma becomes - with 1 and ( with 4,
        // while 128 takes a character out of ASCII.
        for (const int bit : {1, 4, 128}) {
            auto flipped = log;
            flipped[i] = static_cast<char>(flipped[i] ^ bit);
            read(flipped);
        }
    }
}

std::string damage_at_random(std::string log, std::mt19937_64& random) {
    static const std::string pieces[] = {",",
        "\"",
        "\"\"",
        "(",
        "[",
        ")",
        "]",
        " ",
        "  ",
        "\n",
        "\r\n",
        "\u3000",
        "\xFF",
        "-",
        "+",
        "nan",
        "inf",
        "1e999",
        "18446744073709551615",
        "-9223372036854775808",
        "Player-",
        "Creature-",
        "Pet-",
        "0x",
        "0000000000000000",
        "nil",
        "1/1 0:0:0.0",
        "ENCOUNTER_END,1",
        std::string(300, '7'),
        std::string(70, ',')};
    // Each change works on the result of the one before. The + 1 lets a change fall at the very
    // end and keeps the divisor from being 0 when everything was erased.
    for (auto changes = 1 + random() % 6; changes != 0; --changes) {
        const auto place = random() % (log.size() + 1), size = random() % 40;
        switch (random() % 4) {
            case 0:
                log.insert(place, pieces[random() % std::size(pieces)]);
                break;
            case 1:
                log.erase(place, size);
                break;
            case 2:
                // Copies up to 390 bytes from one place to another, so whole lines can come twice
                // or out of order.
                log.insert(place, log.substr(random() % (log.size() + 1), size * 10));
                break;
            case 3:
                log.replace(place, std::min(size, log.size() - place), pieces[random() % std::size(pieces)]);
                break;
        }
    }
    return log;
}

}  // namespace

int main(int count, char** values) {
    __sanitizer_set_death_callback(keep_current_log);
    // The time starts before the systematic pass, which runs to its end however long it takes; the
    // random logs get what is left.
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::seconds(count > 1 ? std::atoi(values[1]) : 60);
    std::mt19937_64 random(count > 2 ? std::strtoull(values[2], nullptr, 10) : std::random_device()());

    const auto log = sample_log();
    damage_everywhere(log);
    std::size_t logs = 0;
    for (; std::chrono::steady_clock::now() < end; ++logs) {
        // Halfway through the doubled log the times jump back to the start. read has to come
        // first, as read_in_parts cuts the log that it left in current.
        read(damage_at_random(log + log, random));
        read_in_parts(random);
    }
    std::printf("%zu bytes damaged in six ways each, and %zu logs at random\n", log.size(), logs);
}
