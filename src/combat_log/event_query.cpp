/*
 * Searches the raw lines of a log for events of a type, an actor or a text, and turns the matches
 * of one page into rows. Cheap text checks come first, so that only promising lines are split into
 * fields. Each match is then described by its event's name and by the index of the first field
 * after its two units. For a log with known places, the query is cut into ranges of lines that are
 * searched in parallel, and their pages are joined in order. Both ways stop counting at the same
 * limit, so the total of matches may be less than the log has.
 */
#include "event_query.h"

#include <algorithm>
#include <atomic>
#include <iterator>
#include <numeric>
#include <span>

#include "folded_search.h"
#include "log_fields.h"
#include "log_line.h"
#include "log_text.h"
#include "workers.h"

namespace tallowick {
namespace {

constexpr std::uint64_t largestPage = 400;
// Counting goes on so far after a full page, then the search ends. With a limit of 150 and no
// offset, the total is at most 5,150.
constexpr std::uint64_t countedBeyondPage = 5'000;
constexpr std::size_t longestRawLine = 360;  // characters
// Rows for swings get this id, as swings have no spell in the log. describe_blow also tells them
// by it.
constexpr std::uint32_t meleeId = 1;

struct TypeFilter {
    std::string_view keyword;
    bool (*keeps)(std::string_view event);
};

// The entry with the empty keyword must stay the last one: it takes every event, and filter_for
// relies on it to find something.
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

// The result is read without a check, because the last filter fits any text, such as "all" or an
// empty one.
const TypeFilter& filter_for(std::string_view eventType) {
    const auto keyword = ascii_lower(trim(eventType));
    return *std::ranges::find_if(
        typeFilters, [&](const auto& filter) { return filter.keyword == keyword || filter.keyword.empty(); });
}

struct Units {
    std::string source;
    std::string target;
    std::size_t base;  // the first field after the two units
};

// The unit whose GUID is in this place. If two have the same name, the realm is added.
std::string unit_name(LogFields& fields, std::size_t guid, bool withRealm = false) {
    const auto [name, realm] = name_of_unit(fields[guid], fields[guid + 1]);
    if (!is_player_guid(fields[guid])) return std::string(name);
    return withRealm ? shown_name(name).append("-").append(realm) : shown_name(name);
}

Units read_units(std::string_view event, LogFields& fields) {
    // These events have no units. The name in field 2 goes in the target's place, so that a search
    // for an actor also finds it.
    if (event.starts_with("ENCOUNTER_") || event == "ZONE_CHANGE" || event == "MAP_CHANGE")
        return {"", std::string(fields[2]), 1};
    if (!fields.has(6)) return {"", "", 1};
    // Without a block that can be recognized, the target is taken to begin at field 4 and the
    // event's own values at field 7.
    const auto block = find_unit_block(fields).value_or(UnitBlock{4, 7});
    return {unit_name(fields, 1), unit_name(fields, block.target), block.base};
}

struct EventDescription {
    // Empty if the event has no amount of its own, which is not the same as an amount of 0.
    std::optional<std::uint64_t> amount;
    std::string_view spellName;
    std::uint32_t spellId = 0;
    std::string detail;
};

std::string amount_mark(std::string_view opening, std::uint64_t amount, std::string_view closing) {
    return amount == 0 ? "" : std::string(opening) + std::to_string(amount) + std::string(closing);
}

std::string describe_amount(std::uint64_t amount, LogFields& fields, std::size_t crit) {
    return std::to_string(amount) + (fields.find(crit) == "1" ? " (Crit)" : "");
}

// `index` is the place of the amount. A critical hit for 1200 with 300 overkill becomes "1200
// (Crit) [300 overkill]". The mark for a critical hit is looked up five fields after the overkill,
// so both depend on find_overkill_index. Swings are shown without overkill.
EventDescription describe_blow(
    LogFields& fields, std::size_t index, std::string_view name, std::uint32_t spellId) {
    const auto amount = parse_amount_field(fields.find(index));
    const auto rest = find_overkill_index(fields, index);
    const auto overkill = spellId == meleeId ? 0 : parse_amount_field(fields.find(rest));
    return {amount,
        name,
        spellId,
        describe_amount(amount, fields, rest + 5) + amount_mark(" [", overkill, " overkill]")};
}

EventDescription describe_damage(std::string_view event, LogFields& fields, std::size_t base) {
    if (event == "SWING_DAMAGE")
        return describe_blow(fields, find_amount_index(fields, base), "Melee", meleeId);
    // For damage from the surroundings, a word such as "Falling" comes before the amount.
    if (event == "ENVIRONMENTAL_DAMAGE") {
        // Here the search stops at the word, so the amount is one field further.
        const auto kind = find_amount_index(fields, base);
        return describe_blow(fields, kind + 1, fields[kind], 0);
    }
    // The spell takes three fields, with its id at `base` and its name after it, so the search for
    // the amount begins behind them.
    const auto index = find_amount_index(fields, base + 3);
    return describe_blow(
        fields, index, fields.find(base + 1).value_or("Attack"), parse_int_field(fields.find(base)));
}

EventDescription describe_heal(LogFields& fields, std::size_t base) {
    const auto index = find_amount_index(fields, base + 3);
    const auto raw = parse_amount_field(fields.find(index));
    const auto rest = find_overheal_index(fields, index);
    const auto overheal = parse_amount_field(fields.find(rest));
    // The row's amount is what the heal really restored: 1000 raw with 300 overheal gives 700,
    // shown as "+700 (300 overheal)". The minimum keeps the unsigned difference from wrapping if
    // the overheal is larger than the raw amount.
    const auto effective = raw - std::min(overheal, raw);
    return {effective,
        fields.find(base + 1).value_or("Heal"),
        parse_int_field(fields.find(base)),
        "+" + describe_amount(effective, fields, rest + 2) + amount_mark(" (", overheal, " overheal)")};
}

// An attack that a shield absorbed. First comes the attack's spell, if it has one, then the caster of the
// shield and the shield itself.
EventDescription describe_absorbed(LogFields& fields, std::size_t base) {
    // A swing has no spell, so the caster's GUID is already at `base` instead of three fields
    // later.
    const bool swing = looks_like_guid(fields[base]);
    const auto caster = swing ? base : base + 3;
    // With "500" in the one field and "Power Word: Shield" in the other, this gives "500 absorbed
    // (Power Word: Shield)". The number is only in this text, as the row's amount stays empty.
    const auto detail =
        std::string(fields[caster + 7]) + " absorbed (" + std::string(fields[caster + 5]) + ")";
    if (swing) return {std::nullopt, "Melee", meleeId, detail};
    return {std::nullopt, fields[base + 1], parse_int_field(fields.find(base)), detail};
}

EventDescription describe_spell(
    LogFields& fields, std::size_t base, std::string_view unnamed, std::string_view detail) {
    return {std::nullopt,
        fields.find(base + 1).value_or(unnamed),
        parse_int_field(fields.find(base)),
        std::string(detail)};
}

// Other details of an event: how an attack missed, the kind of an aura, or why a cast failed. GUIDs are left
// out.
std::string_view spell_detail(LogFields& fields, std::size_t base) {
    return looks_like_guid(fields[base + 3]) ? "" : fields[base + 3];
}

// The order of these tests matters. SPELL_DAMAGE and SPELL_HEAL also begin with "SPELL_", so the
// endings are tested first. SWING_MISSED comes before the other misses, because it has no spell
// and its kind of miss is already at `base`.
EventDescription describe_event_row(std::string_view event, LogFields& fields, std::size_t base) {
    if (event.ends_with("_DAMAGE")) return describe_damage(event, fields, base);
    if (event.ends_with("_HEAL")) return describe_heal(fields, base);
    if (event == "SWING_MISSED")
        return {std::nullopt, "Melee", meleeId, std::string(fields.find(base).value_or("MISS"))};
    if (event.ends_with("_MISSED"))
        return describe_spell(fields, base, "Attack", fields.find(base + 3).value_or("MISS"));
    if (event == "SPELL_ABSORBED") return describe_absorbed(fields, base);
    // These have a second spell after their own, the one that was interrupted or removed. Its name
    // is at `base + 4`.
    if (event == "SPELL_INTERRUPT" || event == "SPELL_DISPEL" || event == "SPELL_STOLEN")
        return describe_spell(fields, base, "", fields[base + 4]);
    if (event.starts_with("SPELL_") || event.starts_with("RANGE_"))
        return describe_spell(fields, base, "", spell_detail(fields, base));
    if (event.starts_with("ENCOUNTER_")) {
        return {
            std::nullopt, fields.find(2).value_or(""), parse_int_field(fields.find(1)), std::string(event)};
    }
    // Others, such as UNIT_DIED, get a row with their units but without a spell, an amount or a
    // detail.
    return {};
}

// The whole name must match: Anakin is not Ana.
bool names_actor(const FoldedSearch& actor, bool withRealm, std::string_view event, LogFields& fields) {
    const auto units = read_units(event, fields);
    if (actor.is_all_of(units.source) || actor.is_all_of(units.target)) return true;
    // The names with realms are only put together if the wanted name has a hyphen, since others
    // cannot need them.
    const auto block = withRealm ? find_unit_block(fields) : std::nullopt;
    return block && (actor.is_all_of(unit_name(fields, 1, true)) ||
                        actor.is_all_of(unit_name(fields, block->target, true)));
}

std::uint64_t page_size(const EventQuery& query) {
    // A limit of 0 becomes 1, and one of 1000 becomes 400.
    return std::clamp<std::uint64_t>(query.limit, 1, largestPage);
}

struct LineRange {
    std::uint64_t first, last;
};

LineRange range_of(const EventQuery& query) {
    const auto first = std::max<std::uint64_t>(query.startLine, 1);
    return {first, query.endLine.value_or(0) < first ? UINT64_MAX : *query.endLine};
}

EventRow make_row(std::uint64_t number, std::string_view line, std::string_view header, LogFields& fields) {
    const auto event = fields[0];
    const auto units = read_units(event, fields);
    // The spell's name may point into the line, so the row copies it before the next line is read.
    auto description = describe_event_row(event, fields, units.base);
    return {
        .lineNo = number,
        .timestamp = std::string(trim(header)),
        .subevent = std::string(event),
        .sourceName = units.source == "nil" ? "" : units.source,
        .destName = units.target == "nil" ? "" : units.target,
        .spellId = description.spellId,
        .spellName = std::string(description.spellName),
        .amount = description.amount,
        .detail = std::move(description.detail),
        .rawLine = std::string(first_characters(line, longestRawLine)),
    };
}

// A later page can only be found after all earlier matches were counted. So only a first page can be put
// together from parts that were searched at the same time.
std::vector<EventQuery> parts_of(const EventQuery& query, const std::vector<LinePlace>& places) {
    std::vector<EventQuery> parts{query};
    const auto [first, last] = range_of(query);
    for (const auto& [before, bytes] : places) {
        // A place at or after the last line must be left out. Otherwise a part would start after
        // its end, and range_of would take that for no end.
        if (query.offset != 0 || before < first || before >= last) continue;
        parts.back().endLine = before;
        parts.push_back(query);
        parts.back().startLine = before + 1;
    }
    return parts;
}

EventPage join_pages(std::vector<EventPage> pages) {
    auto whole = std::move(pages.front());
    for (auto& page : std::span(pages).subspan(1)) {
        // The same cap as for a search in one piece, so that the total does not depend on how the
        // log was cut.
        whole.totalMatched =
            std::min(whole.totalMatched + page.totalMatched, whole.limit + countedBeyondPage);
        // Each part may bring a full page. With a limit of 150, parts with 100 and 80 events give
        // 100 and then 50.
        const auto room = std::min<std::size_t>(whole.limit - whole.events.size(), page.events.size());
        std::move(page.events.begin(), page.events.begin() + room, std::back_inserter(whole.events));
    }
    return whole;
}

}  // namespace

EventPage query_combat_log_events(LogLines& lines, const EventQuery& query) {
    const FoldedSearch text(trim(query.text));
    const auto wantedActor = trim(query.actor);
    const FoldedSearch actor(wantedActor);
    const bool withRealm = contains(wantedActor, "-");
    // A quick test on the raw line, before it is split. It lets through lines with this word
    // anywhere, so names_actor still has to decide.
    const FoldedSearch actorsFirstName(wantedActor.substr(0, wantedActor.find(' ')));
    const auto& type = filter_for(query.eventType);
    const auto [first, last] = range_of(query);

    EventPage page{.hasRawLog = true, .offset = query.offset, .limit = page_size(query)};
    // The minimum keeps the sum from overflowing with a huge offset. An offset of 300 and a limit
    // of 150 give 5,450.
    const auto enough = query.offset + std::min(page.limit + countedBeyondPage, UINT64_MAX - query.offset);
    LogFields fields;
    for (std::string_view raw; lines.next(raw) && lines.number() <= last;) {
        // The lines may begin before the wanted range, as `open` is allowed to add some.
        if (lines.number() < first) continue;
        const auto line = trimmed(raw);
        if (!text.is_empty() && !text.found_in(line)) continue;
        // So it cannot be a part of a name.
        if (!actor.is_empty() && !actorsFirstName.found_in(line)) continue;
        const auto parts = split_log_line(line);
        if (!parts) continue;

        split_log_fields(parts->event, fields);
        const auto event = fields[0];
        // These two are left out even if all events are wanted.
        if (event == "COMBATANT_INFO" || event == "COMBAT_LOG_VERSION" || !type.keeps(event)) continue;
        if (!actor.is_empty() && !names_actor(actor, withRealm, event, fields)) continue;

        ++page.totalMatched;
        // Matches before the offset are only counted. With an offset of 300 and a limit of 150,
        // the matches 301 to 450 become rows, and later ones are counted until there are enough.
        if (page.totalMatched > query.offset && page.events.size() < page.limit) {
            page.events.push_back(make_row(lines.number(), line, parts->header, fields));
        } else if (page.totalMatched >= enough) {
            break;
        }
    }
    return page;
}

EventPage query_combat_log_events(const std::vector<LinePlace>& places,
    const std::function<LogLines(std::uint64_t line)>& open, const EventQuery& query) {
    const auto parts = parts_of(query, places);
    std::vector<EventPage> pages(parts.size());
    // How many matches each finished part has. It is shared by the workers, while each of them
    // writes only its own page.
    std::vector<std::atomic<std::uint64_t>> matched(parts.size());
    in_parallel(parts.size(), [&](std::size_t at) {
        // Parts that are still being searched count as 0, so the sum is never too high. If the
        // earlier parts already reach the cap, this one could add neither rows nor matches and is
        // skipped. The first part always runs, and join_pages takes the limit from its page.
        const auto before = std::accumulate(matched.begin(), matched.begin() + at, std::uint64_t{0});
        if (before >= page_size(query) + countedBeyondPage) return;
        // This is called from several workers at the same time, so `open` must allow that.
        auto lines = open(parts[at].startLine);
        pages[at] = query_combat_log_events(lines, parts[at]);
        matched[at] = pages[at].totalMatched;
    });
    return join_pages(std::move(pages));
}

}  // namespace tallowick
