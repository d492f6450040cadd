#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "log_lines.h"
#include "record.h"

namespace tallowick {

struct EventRow {
    std::uint64_t lineNo = 0;
    std::string timestamp;
    std::string subevent;
    std::string sourceName;
    std::string destName;
    std::uint32_t spellId = 0;
    std::string spellName;
    std::optional<std::uint64_t> amount;
    std::string detail;
    std::string rawLine;
};

constexpr auto describe(Type<EventRow>) {
    return record(field<&EventRow::lineNo>,
        field<&EventRow::timestamp>,
        field<&EventRow::subevent>,
        field<&EventRow::sourceName>,
        field<&EventRow::destName>,
        field<&EventRow::spellId>,
        field<&EventRow::spellName>,
        field<&EventRow::amount>,
        field<&EventRow::detail>,
        field<&EventRow::rawLine>);
}

struct EventPage {
    bool hasRawLog = false;
    std::uint64_t totalMatched = 0;
    std::uint64_t offset = 0;
    std::uint64_t limit = 0;
    std::vector<EventRow> events;
};

constexpr auto describe(Type<EventPage>) {
    return record(field<&EventPage::hasRawLog>,
        field<&EventPage::totalMatched>,
        field<&EventPage::offset>,
        field<&EventPage::limit>,
        field<&EventPage::events>);
}

struct EventQuery {
    std::uint64_t startLine = 1;
    std::optional<std::uint64_t> endLine;
    // "damage", "heal", "cast", "aura", "death" or "interrupt". Any other text means all events.
    std::string eventType = "all";
    std::string actor;
    std::string text;
    std::uint64_t offset = 0;
    std::uint64_t limit = 150;
};

constexpr auto describe(Type<EventQuery>) {
    return record(field<&EventQuery::startLine>(mayBeNull),
        field<&EventQuery::endLine>,
        field<&EventQuery::eventType>(mayBeNull),
        field<&EventQuery::actor>(mayBeNull),
        field<&EventQuery::text>("q", mayBeNull),
        field<&EventQuery::offset>(mayBeNull),
        field<&EventQuery::limit>(mayBeNull));
}

// One page of a log's raw lines. The filters ignore the case of ASCII letters.
EventPage query_combat_log_events(LogLines& lines, const EventQuery& query);

// One page of the raw lines of a log that was read before. Its parts between these places are searched at the
// same time. `open` returns the lines from a place on, and may add some before it.
EventPage query_combat_log_events(const std::vector<LinePlace>& places,
    const std::function<LogLines(std::uint64_t line)>& open, const EventQuery& query);

}  // namespace tallowick
