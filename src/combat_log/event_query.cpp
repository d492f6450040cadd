#include "event_query.h"

#include <algorithm>

#include "folded_search.h"
#include "log_line.h"
#include "log_text.h"

namespace tallowick {
namespace {

constexpr std::uint64_t largestPage = 400;
constexpr std::uint64_t countedBeyondPage = 5'000;
constexpr std::size_t longestRawLine = 360;  // characters

struct TypeFilter {
    std::string_view keyword;
    bool (*keeps)(std::string_view event);
};

constexpr TypeFilter typeFilters[] = {
    {"damage",
        [](std::string_view event) { return event.ends_with("_DAMAGE") || event.ends_with("_MISSED"); }},
    {"heal", [](std::string_view event) { return event.ends_with("_HEAL"); }},
    {"cast", [](std::string_view event) { return event.starts_with("SPELL_CAST_"); }},
    {"aura", [](std::string_view event) { return event.starts_with("SPELL_AURA_"); }},
    {"death",
        [](std::string_view event) {
            return event == "UNIT_DIED" || event == "PARTY_KILL" || event.starts_with("ENCOUNTER_");
        }},
    {"interrupt",
        [](std::string_view event) {
            return event == "SPELL_INTERRUPT" || event == "SPELL_DISPEL" || event == "SPELL_STOLEN";
        }},
    {"", [](std::string_view) { return true; }},  // for any other keyword
};

const TypeFilter& filter_for(std::string_view eventType) {
    const auto keyword = ascii_lower(trim(eventType));
    return *std::ranges::find_if(
        typeFilters, [&](const auto& filter) { return filter.keyword == keyword || filter.keyword.empty(); });
}

struct Units {
    std::string_view source;
    std::string_view target;
    std::size_t base;  // the first field behind them
};

Units read_units(std::string_view event, LogFields& fields) {
    if (event.starts_with("ENCOUNTER_") || event == "ZONE_CHANGE")
        return {"", fields.find(2).value_or(""), 1};
    if (!fields.has(6)) return {"", "", 1};
    const auto block = find_unit_block(fields).value_or(UnitBlock{4, 7});
    return {split_name_realm(fields[2]).name, split_name_realm(fields[block.target + 1]).name, block.base};
}

std::string_view first_characters(std::string_view text, std::size_t most) {
    if (text.size() <= most) return text;
    std::size_t end = 0;
    for (; end != text.size(); ++end) {
        const bool beginsCharacter = (text[end] & 0xC0) != 0x80;
        if (beginsCharacter && most-- == 0) break;
    }
    return text.substr(0, end);
}

std::string shown_name(std::string_view name) { return name == "nil" ? "" : std::string(name); }

// The marks behind an amount.
std::string crit_mark(LogFields& fields, std::size_t index) {
    return fields.find(index) == "1" ? " (Crit)" : "";
}

std::string amount_mark(std::string_view opening, std::uint64_t amount, std::string_view closing) {
    return amount == 0 ? "" : std::string(opening) + std::to_string(amount) + std::string(closing);
}

EventDescription describe_damage(std::string_view event, LogFields& fields, std::size_t base) {
    const bool swing = event == "SWING_DAMAGE";
    const auto index = find_amount_index(fields, swing ? base : base + 3);
    const auto amount = parse_amount_field(fields.find(index));
    const auto detail = std::to_string(amount) + crit_mark(fields, index + 6);
    if (swing) return {amount, "Melee", 1, detail};
    const auto overkill = parse_amount_field(fields.find(index + 1));
    return {amount,
        fields.find(base + 1).value_or("Attack"),
        parse_int_field(fields.find(base)),
        detail + amount_mark(" [", overkill, " overkill]")};
}

EventDescription describe_heal(LogFields& fields, std::size_t base) {
    const auto index = find_amount_index(fields, base + 3);
    const auto raw = parse_amount_field(fields.find(index));
    const auto overheal = parse_amount_field(fields.find(index + 1));
    const auto effective = raw - std::min(overheal, raw);
    return {effective,
        fields.find(base + 1).value_or("Heal"),
        parse_int_field(fields.find(base)),
        "+" + std::to_string(effective) + crit_mark(fields, index + 3) +
            amount_mark(" (", overheal, " overheal)")};
}

EventDescription describe_spell(
    LogFields& fields, std::size_t base, std::string_view unnamed, std::string_view noDetail) {
    return {std::nullopt,
        fields.find(base + 1).value_or(unnamed),
        parse_int_field(fields.find(base)),
        std::string(fields.find(base + 3).value_or(noDetail))};
}

bool names_actor(const FoldedSearch& actor, std::string_view event, LogFields& fields) {
    const auto units = read_units(event, fields);
    return actor.found_in(units.source) || actor.found_in(units.target);
}

EventRow make_row(std::uint64_t number, std::string_view line, std::string_view header, LogFields& fields) {
    const auto event = fields[0];
    const auto units = read_units(event, fields);
    auto description = describe_event_row(event, fields, units.base);
    return {
        .lineNo = number,
        .timestamp = std::string(trim(header)),
        .subevent = std::string(event),
        .sourceName = shown_name(units.source),
        .destName = shown_name(units.target),
        .spellId = description.spellId,
        .spellName = std::string(description.spellName),
        .amount = description.amount,
        .detail = std::move(description.detail),
        .rawLine = std::string(first_characters(line, longestRawLine)),
    };
}

}  // namespace

EventDescription describe_event_row(std::string_view event, LogFields& fields, std::size_t base) {
    if (event.ends_with("_DAMAGE")) return describe_damage(event, fields, base);
    if (event.ends_with("_HEAL")) return describe_heal(fields, base);
    if (event == "SWING_MISSED")
        return {std::nullopt, "Melee", 1, std::string(fields.find(base).value_or("MISS"))};
    if (event.ends_with("_MISSED")) return describe_spell(fields, base, "Attack", "MISS");
    if (event.starts_with("SPELL_") || event.starts_with("RANGE_"))
        return describe_spell(fields, base, "", "");
    if (event.starts_with("ENCOUNTER_")) {
        return {
            std::nullopt, fields.find(2).value_or(""), parse_int_field(fields.find(1)), std::string(event)};
    }
    return {};
}

EventPage query_combat_log_events(LogLines& lines, const EventQuery& query) {
    const FoldedSearch text(ascii_lower(trim(query.q)));
    const FoldedSearch actor(ascii_lower(trim(query.actor)));
    const auto& type = filter_for(query.eventType);
    const auto first = std::max<std::uint64_t>(query.startLine, 1);
    const auto last = query.endLine.value_or(0) < first ? UINT64_MAX : *query.endLine;

    EventPage page{.hasRawLog = true,
        .offset = query.offset,
        .limit = std::clamp<std::uint64_t>(query.limit, 1, largestPage)};
    const auto enough = query.offset + std::min(page.limit + countedBeyondPage, UINT64_MAX - query.offset);
    LogFields fields;
    for (std::string_view raw; lines.next(raw) && lines.number() <= last;) {
        if (lines.number() < first) continue;
        const auto line = trimmed(raw);
        if (!text.is_empty() && !text.found_in(line)) continue;
        if (!actor.is_empty() && !actor.found_in(line)) continue;  // and thus in no name
        const auto parts = split_log_line(line);
        if (!parts) continue;

        split_log_fields(parts->event, fields);
        const auto event = fields[0];
        if (event == "COMBATANT_INFO" || event == "COMBAT_LOG_VERSION" || !type.keeps(event)) continue;
        if (!actor.is_empty() && !names_actor(actor, event, fields)) continue;

        ++page.totalMatched;
        if (page.totalMatched > query.offset && page.events.size() < page.limit) {
            page.events.push_back(make_row(lines.number(), line, parts->header, fields));
        } else if (page.totalMatched >= enough) {
            break;
        }
    }
    return page;
}

}  // namespace tallowick
