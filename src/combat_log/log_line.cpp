/*
 * Takes a log line apart: header and event, the time in milliseconds, names and GUIDs, and the
 * places of values whose field index differs between games. split_log_line comes first, and its
 * header goes to parse_log_timestamp or LogClock, which can both carry the year past New Year.
 * LogClock keeps state from line to line, so it needs the headers in the order of the log. The
 * other functions work on field indexes: find_amount_index steps over the unit state, and its
 * result is the amountIndex that the functions after it expect.
 */
#include "log_line.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "calendar.h"
#include "log_text.h"

namespace tallowick {
namespace {

constexpr std::string_view nullGuid = "0000000000000000";

bool is_whole(LogFields& fields, std::size_t index) {
    return fields.has(index) && read_whole_number<std::int64_t>(fields[index]).has_value();
}

// Accepts an optional minus, digits, a point and digits again. "-12.5" passes, while "12", "12."
// and ".5" do not.
bool has_point(std::string_view field) {
    if (field.starts_with('-')) field.remove_prefix(1);
    const auto after_digits = [&](std::size_t begin) {
        auto end = begin;
        while (end != field.size() && is_digit(field[end])) ++end;
        return end;
    };
    const auto point = after_digits(0);
    if (point == 0 || point + 1 >= field.size() || field[point] != '.') return false;
    return after_digits(point + 1) == field.size();
}

// The unit state always ends with x, y, map, facing and level. The values before these are more in newer
// games.
constexpr std::size_t shortestWayToPosition = 11;

// The mix of forms identifies the place: x, y and facing must have a point, map and level must be
// whole numbers.
bool is_position(LogFields& fields, std::size_t x) {
    return has_point(fields[x]) && has_point(fields[x + 1]) && is_whole(fields, x + 2) &&
           has_point(fields[x + 3]) && is_whole(fields, x + 4);
}

constexpr std::int64_t dayMs = 86'400'000;
constexpr std::int64_t halfYearMs = 180 * dayMs;

// Returns the parts between separators, one after the other, and nothing after the last one.
std::optional<std::string_view> next_piece(std::optional<std::string_view>& rest, char separator) {
    if (!rest) return std::nullopt;
    const auto whole = *rest;
    const auto end = whole.find(separator);
    // An empty rest and no rest are different: "4/" gives "4", then an empty piece, then nullopt.
    rest = end == whole.npos ? std::nullopt : std::optional(whole.substr(end + 1));
    return whole.substr(0, end);
}

std::optional<std::int64_t> next_number(std::optional<std::string_view>& rest, char separator) {
    const auto piece = next_piece(rest, separator);
    return piece ? read_whole_number<std::int64_t>(*piece) : std::nullopt;
}

std::optional<std::int64_t> date_days(std::string_view text, std::int64_t defaultYear) {
    std::optional rest(text);
    const auto month = next_number(rest, '/');
    const auto day = next_number(rest, '/');
    if (!month || !day) return std::nullopt;

    // A missing or unreadable year becomes defaultYear, and a short one is moved to this century:
    // "4/21/24" is in 2024.
    auto year = next_number(rest, '/').value_or(defaultYear);
    if (year < 100) year += 2000;
    return days_from_civil(year, *month, *day);
}

// Milliseconds from the digits after a point: "5" is 500, and "1239-4" is 123. A number that does not fit
// into 64 bits counts as 0.
std::int64_t fraction_ms(std::string_view text) {
    std::int64_t ms = 0;
    std::size_t count = 0;
    for (; count < 3 && count < text.size() && is_digit(text[count]); ++count)
        ms = 10 * ms + (text[count] - '0');
    for (; count < 3; ++count) ms *= 10;
    // Numbers of up to 18 digits fit into 64 bits, so only longer texts need the check below.
    if (text.size() <= 18) return ms;
    const auto digits = text.substr(0, text.find_first_not_of("0123456789"));
    return digits.size() <= 18 || read_whole_number<std::int64_t>(digits) ? ms : 0;
}

// The difference to UTC, so "-6" gives -21,600,000. Hours outside -12 to 14 count as no
// difference.
std::int64_t ahead_ms(std::string_view text) {
    const auto hours = read_whole_number<std::int64_t>(text);
    return hours && *hours >= -12 && *hours <= 14 ? *hours * 3'600'000 : 0;
}

// "20:00:05.112" gives 72,000,000 + 5,000 + 112 = 72,005,112. The parts are not checked for their
// range, so 61 minutes are simply added up.
std::optional<Wrapping> clock_ms(std::string_view text) {
    const auto point = text.find('.');
    std::optional rest(text.substr(0, point));
    const auto hours = next_number(rest, ':');
    const auto minutes = next_number(rest, ':');
    const auto seconds = next_number(rest, ':');
    if (!hours || !minutes || !seconds) return std::nullopt;

    const auto time = Wrapping{*hours} * Wrapping{3'600'000} + Wrapping{*minutes} * Wrapping{60'000} +
                      Wrapping{*seconds} * Wrapping{1'000};
    // If a fourth part follows the seconds, rest is still set and the fraction is left out.
    if (point == text.npos || rest) return time;
    return time + Wrapping{fraction_ms(text.substr(point + 1))};
}

std::optional<std::int64_t> written_time(std::string_view header, std::int64_t defaultYear) {
    const auto tokens = split_words(header);
    if (tokens.size() < 2) return std::nullopt;
    const auto days = date_days(tokens[0], defaultYear);
    const auto time = clock_ms(tokens[1]);
    if (!days || !time) return std::nullopt;
    return (Wrapping{*days} * Wrapping{dayMs} + *time).value;
}

// Moves a time into the next year if it lies far before the previous one. The previous time has
// already been moved, so the later lines of the new year are moved as well: 2 January is again
// about a year before 1 January of the next year.
std::int64_t rolled(std::int64_t time, std::int64_t previous, std::int64_t defaultYear) {
    if (!passes_new_year(previous, time)) return time;
    // In a leap year, January is one day farther away from the next January.
    const auto februaryEnd = days_from_civil(defaultYear, 2, 29);
    // Without a 29 February both calls give the same day, which shows that defaultYear is no leap
    // year. Dates from 29 February on are 365 days from their next occurrence even in a leap year.
    const bool leapDayAhead = februaryEnd != days_from_civil(defaultYear, 3, 1) && time / dayMs < februaryEnd;
    return (Wrapping{time} + Wrapping{(leapDayAhead ? 366 : 365) * dayMs}).value;
}

}  // namespace

std::optional<LogLine> split_log_line(std::string_view line) {
    line = trimmed(line);
    // Two spaces end the header, which itself contains a single space between date and time.
    if (const auto gap = line.find("  "); gap != line.npos)
        return LogLine{line.substr(0, gap), line.substr(gap + 2)};

    // Without a double space, the second single space ends the header. If there is no space at
    // all, npos + 1 is 0 and the search fails again, so the check below covers both cases.
    const auto gap = line.find(' ', line.find(' ') + 1);
    if (line.find(' ') == line.npos || gap == line.npos) return std::nullopt;
    return LogLine{line.substr(0, gap), trimmed(line.substr(gap))};
}

std::optional<std::int64_t> parse_log_timestamp(
    std::string_view header, std::int64_t defaultYear, bool rollEnabled, std::int64_t previousMs) {
    const auto time = written_time(header, defaultYear);
    return time && rollEnabled ? rolled(*time, previousMs, defaultYear) : time;
}

// Only a step back of more than 180 days counts, so lines that are slightly out of order do not
// change the year.
bool passes_new_year(std::int64_t previous, std::int64_t time) {
    return (Wrapping{time} + Wrapping{halfYearMs}).value < previous;
}

std::optional<std::int64_t> LogClock::read(std::string_view header) {
    // The kept text ends with the point. If the header "4/21 20:00:05.112-6" starts with it, only
    // "112-6" is left to read, and the date and clock need no parsing.
    const std::string_view second(secondText_, secondSize_);
    const bool sameSecond = !second.empty() && header.starts_with(second);
    const auto fraction = header.substr(sameSecond ? second.size() : header.find('.') + 1);
    const auto written =
        sameSecond ? (Wrapping{secondMs_} + Wrapping{fraction_ms(fraction)}).value : read_anew(header);
    // A header that cannot be read leaves previousMs_ and the difference to UTC as they were.
    if (!written) return std::nullopt;

    // Newer clients write the difference to UTC in hours right after the milliseconds, which have three
    // digits: "20:00:05.112-6". If a damaged line has fewer digits, the difference from earlier lines is
    // kept.
    const bool differ = fraction.size() >= 3 && fraction.substr(3) != hoursAhead_;
    if (differ && std::ranges::all_of(fraction.substr(0, 3), is_digit)) {
        hoursAhead_ = fraction.substr(3);
        aheadMs_ = ahead_ms(hoursAhead_);
    }
    // The log has local time, so the difference is subtracted: 20:00 with "-6" becomes 02:00 UTC
    // on the next day.
    auto time = (Wrapping{*written} - Wrapping{aheadMs_}).value;
    // The first time has no earlier one to compare with. Therefore firstAheadMs_ is set only after
    // this check, and previousMs_ takes the rolled time.
    if (firstAheadMs_) time = rolled(time, previousMs_, defaultYear_);
    if (!firstAheadMs_) firstAheadMs_ = aheadMs_;
    previousMs_ = time;
    return time;
}

std::optional<std::int64_t> LogClock::read_anew(std::string_view header) {
    const auto time = written_time(header, defaultYear_);
    const auto second = header.substr(0, header.find('.') + 1);
    // Only a plain date and clock are kept. With another number of colons, clock_ms could fail or
    // ignore the fraction, and adding the fraction to the kept second would give a different time.
    const bool usualForm = second.size() < sizeof secondText_ &&
                           second.find_first_not_of("0123456789/: .") == second.npos &&
                           std::ranges::count(second, ' ') == 1 && std::ranges::count(second, ':') == 2;
    secondSize_ = time && usualForm ? second.copy(secondText_, second.size()) : 0;
    // This text ends with the point, so its fraction is 0 and secondMs_ is the start of the
    // second.
    if (secondSize_ != 0) secondMs_ = *written_time(second, defaultYear_);
    return time;
}

NameRealm split_name_realm(std::string_view playerName) {
    auto name = trimmed(playerName);
    name.remove_prefix(std::min(name.find_first_not_of('"'), name.size()));
    // If the name has only quotes, it is already empty here, and npos + 1 is 0, so nothing more is
    // removed.
    name.remove_suffix(name.size() - (name.find_last_not_of('"') + 1));
    auto dash = name.find('-');
    if (dash == name.npos) return {name, {}};
    // With three or more dashes, the realm is taken to have one itself: "A-B-C-D" becomes "A-B"
    // and "C-D". With fewer, the first dash divides, so "A-B-C" becomes "A" and "B-C".
    if (std::ranges::count(name, '-') >= 3) dash = name.rfind('-', name.rfind('-') - 1);
    return {name.substr(0, dash), name.substr(dash + 1)};
}

// Only players have a realm after the dash. Other units keep their whole name, even with dashes.
NameRealm name_of_unit(std::string_view guid, std::string_view unitName) {
    return is_player_guid(guid) ? split_name_realm(unitName) : NameRealm{unitName, {}};
}

std::string shown_name(std::string_view playerName) {
    std::string name(playerName);
    std::ranges::replace(name, '-', ' ');
    return name;
}

// The null GUID counts too, so that an event without a second unit is still recognized by its
// layout.
bool looks_like_guid(std::string_view field) {
    static constexpr std::string_view beginnings[] = {
        "Player-", "Creature-", "Pet-", "Vehicle-", "GameObject-", "0x"};
    return field == nullGuid ||
           std::ranges::any_of(beginnings, [&](auto beginning) { return field.starts_with(beginning); });
}

bool is_player_guid(std::string_view guid) {
    return guid.starts_with("Player-") || guid.starts_with("0x0000");
}

bool is_npc_guid(std::string_view guid) {
    return guid.starts_with("Creature-") || guid.starts_with("Vehicle-") || guid.starts_with("Pet-") ||
           guid.starts_with("0xF");
}

// The id is the sixth part: "Creature-0-1-2-3-4567-00AB" gives 4567. Other kinds of GUID give 0,
// also pets, although is_npc_guid accepts them.
std::uint32_t npc_id_from_guid(std::string_view guid) {
    if (!guid.starts_with("Creature-") && !guid.starts_with("Vehicle-")) return 0;
    std::optional rest(guid);
    for (int part = 0; part < 5; ++part) next_piece(rest, '-');
    return read_whole_number<std::uint32_t>(next_piece(rest, '-').value_or("")).value_or(0);
}

std::optional<UnitBlock> find_unit_block(LogFields& fields) {
    if (!fields.has(6)) return std::nullopt;
    // Field 0 is the event's name. With three fields for each unit, the second unit begins at 1 +
    // 3 = 4 and the rest at 7. With four, these are 5 and 9, and only then is field 5 a GUID.
    if (!looks_like_guid(fields[5])) return UnitBlock{4, 7};
    if (!fields.has(8)) return std::nullopt;
    return UnitBlock{5, 9};
}

std::size_t find_amount_index(LogFields& fields, std::size_t start) {
    // The unit state begins with a GUID. If there is no unit, that consists of digits only.
    const auto first = trimmed(fields[start]);
    // The null GUID would also read as a whole number and be mistaken for the amount.
    const bool mayBeGuid = fields[start].size() == nullGuid.size() || first.starts_with('-');
    if (!mayBeGuid && read_whole_number<std::int64_t>(first)) return start;

    // Looks for the end of the unit state, since its length varies. With start 9, the first x
    // tried is field 20, and the amount would then be field 25.
    for (auto index = start + shortestWayToPosition; fields.has(index + 4); ++index) {
        if (is_position(fields, index)) return index + 5;
    }
    // Without a recognizable position, the usual lengths of the state are tried in this order. Two
    // whole numbers in a row are required, because one alone could easily be part of the state.
    for (const std::size_t block : {17, 16, 15, 18}) {
        if (is_whole(fields, start + block) && is_whole(fields, start + block + 1)) return start + block;
    }
    return start;
}

// Some games write a second amount after the first, which moves the overkill from +1 to +2. A
// minus right after the amount speaks against that, because the field is then taken as the
// overkill itself.
std::size_t find_overkill_index(LogFields& fields, std::size_t amountIndex) {
    const bool repeated = fields.has(amountIndex + 9) && is_whole(fields, amountIndex + 6) &&
                          !fields[amountIndex + 1].starts_with('-');
    return amountIndex + (repeated ? 2 : 1);
}

std::size_t find_overheal_index(LogFields& fields, std::size_t amountIndex) {
    const bool repeated = fields.has(amountIndex + 4) && is_whole(fields, amountIndex + 3);
    return amountIndex + (repeated ? 2 : 1);
}

std::optional<AdvancedUnitState> read_advanced_unit_state(
    LogFields& fields, std::size_t start, std::size_t amountIndex) {
    // If there is no unit state, amountIndex is start itself. The states that find_amount_index
    // steps over have at least 15 fields, so they pass.
    if (amountIndex < start + 14 || !fields.has(start + 3)) return std::nullopt;
    const auto current = read_real_number<double>(trimmed(fields[start + 2]));
    const auto maximum = read_real_number<double>(trimmed(fields[start + 3]));
    // Values that cannot be health show that these fields mean something else. Somewhat more than
    // the maximum is allowed, and the share is then cut to 100.
    if (!current || !maximum || *current < 0 || *maximum <= 0 || *current > 1.5 * *maximum)
        return std::nullopt;

    const auto share = std::clamp(std::round(*current / *maximum * 100), 0.0, 100.0);
    const auto is_coordinate = [](std::optional<float> value) {
        return value && std::fabs(*value) > 0.01f && std::fabs(*value) < 25'000;
    };
    // The position begins five fields before the amount if facing and level follow the map, or
    // four if only one field does.
    for (const std::size_t distance : {5, 4}) {
        const auto index = amountIndex - distance;
        if (!fields.has(index + 2)) continue;
        const auto x = read_real_number<float>(trimmed(fields[index]));
        const auto y = read_real_number<float>(trimmed(fields[index + 1]));
        const auto map = parse_int_field(fields[index + 2]);
        // A map of 0 may also come from a field that is no number, so the text itself must be a
        // whole number.
        const bool isMap = map == 0 ? is_whole(fields, index + 2) : map <= 9'999;
        if (!is_coordinate(x) || !is_coordinate(y) || !isMap) continue;
        // NaN gets through the comparisons and std::clamp, and converting it to an integer would
        // be undefined, so it becomes 0.
        return AdvancedUnitState{*x, *y, map, static_cast<std::uint8_t>(std::isnan(share) ? 0 : share)};
    }
    return std::nullopt;
}

}  // namespace tallowick
