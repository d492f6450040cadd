#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "log_fields.h"
#include "log_text.h"

namespace tallowick {

// One line of the game's combat log: when it happened, two spaces, and the event as comma-separated fields.
struct LogLine {
    std::string_view header;
    std::string_view event;
};

std::optional<LogLine> split_log_line(std::string_view line);

// Milliseconds since 1970 by the log's own clock. Logs of older games leave the year out. With
// `rollEnabled`, a time more than 180 days before the previous one has passed New Year.
std::optional<std::int64_t> parse_log_timestamp(
    std::string_view header, std::int64_t defaultYear, bool rollEnabled, std::int64_t previousMs);

// Log times may be any number, so the time between two of them wraps.
inline std::int64_t milliseconds_between(std::int64_t earlier, std::int64_t later) {
    return static_cast<std::int64_t>(static_cast<std::uint64_t>(later) - static_cast<std::uint64_t>(earlier));
}

// Whether a time is so long before the previous one that New Year must lie between them.
bool passes_new_year(std::int64_t previous, std::int64_t time);

// Reads the headers of one log in their order. Where they tell how far the clock is from UTC, times are in
// UTC: so no hour is missing or comes twice when the clocks change.
class LogClock {
public:
    explicit LogClock(std::int64_t defaultYear) : defaultYear_(defaultYear) {}

    std::optional<std::int64_t> read(std::string_view header);

    // How far the clock was ahead of UTC in the first line.
    std::int64_t ahead() const { return firstAheadMs_.value_or(0); }

private:
    std::optional<std::int64_t> read_anew(std::string_view header);

    std::int64_t defaultYear_;
    std::int64_t previousMs_ = 0;
    std::optional<std::int64_t> firstAheadMs_;  // once a line was read

    // Most logs have one such text in all lines.
    std::string hoursAhead_;
    std::int64_t aheadMs_ = 0;

    // Many lines share a second, so its text is read once.
    char secondText_[32] = {};
    std::size_t secondSize_ = 0;
    std::int64_t secondMs_ = 0;
};

// What one line tells, and when.
struct LogEvent {
    std::uint64_t line;  // its number
    std::int64_t time;
    LogFields fields;
};

struct NameRealm {
    std::string_view name;
    std::string_view realm;
};

// Players are written "Name-Realm", "Name-Realm-Region" or "First-Last-Realm-Region", all others by their
// name.
NameRealm split_name_realm(std::string_view playerName);
NameRealm name_of_unit(std::string_view guid, std::string_view unitName);

// The game shows a player's two names with a blank between them.
std::string shown_name(std::string_view playerName);

bool looks_like_guid(std::string_view field);
bool is_player_guid(std::string_view guid);
bool is_npc_guid(std::string_view guid);
std::uint32_t npc_id_from_guid(std::string_view guid);  // 0 for anything but creatures and vehicles

// Where the two units of an event stand, and the first field behind them.
struct UnitBlock {
    std::size_t target;
    std::size_t base;
};

std::optional<UnitBlock> find_unit_block(LogFields& fields);

// The field with the amount; most logs put a block of unit state before it, whose size differs by client.
std::size_t find_amount_index(LogFields& fields, std::size_t start);

// The field with the overkill or the overhealing. Logs since 2019 repeat the amount before it, as it was
// before armour and resistances.
std::size_t find_overkill_index(LogFields& fields, std::size_t amountIndex);
std::size_t find_overheal_index(LogFields& fields, std::size_t amountIndex);

struct AdvancedUnitState {
    float x;
    float y;
    std::uint32_t uiMapId;  // in many instances the game writes 0
    std::uint8_t hpPct;
};

std::optional<AdvancedUnitState> read_advanced_unit_state(
    LogFields& fields, std::size_t start, std::size_t amountIndex);

// 0 when it is no such number.
inline std::uint32_t parse_int_field(std::optional<std::string_view> field) {
    return field ? read_whole_number<std::uint32_t>(trimmed(*field)).value_or(0) : 0;
}

// 0 when it is negative or no number.
inline std::uint64_t parse_amount_field(std::optional<std::string_view> field) {
    const auto amount = field ? read_whole_number<std::int64_t>(trimmed(*field)) : std::nullopt;
    return static_cast<std::uint64_t>(std::max<std::int64_t>(amount.value_or(0), 0));
}

inline std::optional<bool> parse_flag_field(std::optional<std::string_view> field) {
    if (!field) return std::nullopt;
    if (field->size() == 1) return field->front() == '1';
    return field->size() == 4 && equal_ignoring_case(*field, "true");
}

}  // namespace tallowick
