#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "log_fields.h"
#include "log_text.h"

namespace tallowick {

// One line of the game's combat log: the time, two spaces, and the event as fields with commas between them.
struct LogLine {
    std::string_view header;
    std::string_view event;
};

std::optional<LogLine> split_log_line(std::string_view line);

// Milliseconds since 1970, by the log's own clock. Logs of older games have no year. With `rollEnabled`, a
// time that is more than 180 days before the previous one belongs to the next year.
std::optional<std::int64_t> parse_log_timestamp(
    std::string_view header, std::int64_t defaultYear, bool rollEnabled, std::int64_t previousMs);

// The times in a damaged log can be any numbers. So the difference is calculated without an overflow.
inline std::int64_t milliseconds_between(std::int64_t earlier, std::int64_t later) {
    return static_cast<std::int64_t>(static_cast<std::uint64_t>(later) - static_cast<std::uint64_t>(earlier));
}

// Whether a time is so long before the previous one that the year must have changed.
bool passes_new_year(std::int64_t previous, std::int64_t time);

// Reads the times of a log's lines, in order. If the lines contain the difference to UTC, the times are in
// UTC. So there is no missing or double hour when the clocks change.
class LogClock {
public:
    explicit LogClock(std::int64_t defaultYear) : defaultYear_(defaultYear) {}

    std::optional<std::int64_t> read(std::string_view header);

    // The difference between the clock and UTC in the first line.
    std::int64_t ahead() const { return firstAheadMs_.value_or(0); }

    // Whether the latest line contained that difference. If not, its time is that of the player's clock.
    bool knows_utc() const { return !hoursAhead_.empty(); }

private:
    std::optional<std::int64_t> read_anew(std::string_view header);

    std::int64_t defaultYear_;
    std::int64_t previousMs_ = 0;
    std::optional<std::int64_t> firstAheadMs_;  // set after the first line

    // In most logs this text is the same in all lines.
    std::string hoursAhead_;
    std::int64_t aheadMs_ = 0;

    // Many lines have the same second, so its text is only read once.
    char secondText_[32] = {};
    std::size_t secondSize_ = 0;
    std::int64_t secondMs_ = 0;
};

// The event and the time of a line.
struct LogEvent {
    std::uint64_t line;  // its number
    std::int64_t time;
    LogFields fields;
};

struct NameRealm {
    std::string_view name;
    std::string_view realm;
};

// Players appear as "Name-Realm", "Name-Realm-Region" or "First-Last-Realm-Region". All others only have a
// name.
NameRealm split_name_realm(std::string_view playerName);
NameRealm name_of_unit(std::string_view guid, std::string_view unitName);

// The game shows a player's two names with a blank between them.
std::string shown_name(std::string_view playerName);

bool looks_like_guid(std::string_view field);
bool is_player_guid(std::string_view guid);
bool is_npc_guid(std::string_view guid);
std::uint32_t npc_id_from_guid(std::string_view guid);  // 0 for anything but creatures and vehicles

// The positions of an event's two units, and of the first field after them.
struct UnitBlock {
    std::size_t target;
    std::size_t base;
};

std::optional<UnitBlock> find_unit_block(LogFields& fields);

// The field with the amount. Most logs have the unit state before it, whose length is different in each
// client.
std::size_t find_amount_index(LogFields& fields, std::size_t start);

// The field with the overkill or overhealing. Since 2019, logs have another amount before it: the one before
// armour and resistances.
std::size_t find_overkill_index(LogFields& fields, std::size_t amountIndex);
std::size_t find_overheal_index(LogFields& fields, std::size_t amountIndex);

struct AdvancedUnitState {
    float x;
    float y;
    std::uint32_t uiMapId;  // the game often writes 0 in dungeons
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
