/*
 * Works out once what follows from the text of an event name, a spell or a unit, so that later
 * code reads finished values instead of the text. The constructors take the text as the log writes
 * it, split it where it has several fields, and store flags, ids and names. A buff's name and use
 * come from the spells that the log has named, or else from the table of consumables.
 */
#include "log_names.h"

#include "consumables.h"
#include "log_line.h"

namespace tallowick {
namespace {

struct NamedKind {
    std::string_view name;
    EventKind kind;
};

// Names must match exactly. An event that is not listed becomes `other`, and then it adds nothing
// to a pull's totals.
constexpr NamedKind eventKinds[] = {
    {"COMBATANT_INFO", EventKind::combatant},
    {"COMBAT_LOG_VERSION", EventKind::version},
    {"MAP_CHANGE", EventKind::heading},
    {"ZONE_CHANGE", EventKind::zone_change},
    {"ENCOUNTER_START", EventKind::encounter_start},
    {"ENCOUNTER_END", EventKind::encounter_end},
    {"SWING_DAMAGE", EventKind::damage},
    {"RANGE_DAMAGE", EventKind::damage},
    {"SPELL_DAMAGE", EventKind::damage},
    {"SPELL_PERIODIC_DAMAGE", EventKind::damage},
    {"DAMAGE_SHIELD", EventKind::damage},
    {"ENVIRONMENTAL_DAMAGE", EventKind::environment},
    {"SWING_MISSED", EventKind::miss},
    {"RANGE_MISSED", EventKind::miss},
    {"SPELL_MISSED", EventKind::miss},
    {"SPELL_PERIODIC_MISSED", EventKind::miss},
    {"SPELL_HEAL", EventKind::heal},
    {"SPELL_PERIODIC_HEAL", EventKind::heal},
    {"SPELL_CAST_START", EventKind::cast_start},
    {"SPELL_CAST_SUCCESS", EventKind::cast},
    {"SPELL_INTERRUPT", EventKind::interrupt},
    {"SPELL_DISPEL", EventKind::dispel},
    {"SPELL_STOLEN", EventKind::dispel},
    {"UNIT_DIED", EventKind::unit_died},
    {"PARTY_KILL", EventKind::party_kill},
    {"SPELL_AURA_APPLIED", EventKind::aura},
    {"SPELL_AURA_APPLIED_DOSE", EventKind::aura},
    {"SPELL_AURA_REFRESH", EventKind::aura},
    {"SPELL_AURA_REMOVED", EventKind::aura_removed},
    {"SPELL_SUMMON", EventKind::summon},
};

EventKind kind_of(std::string_view event) {
    for (const auto& [name, kind] : eventKinds) {
        if (name == event) return kind;
    }
    return EventKind::other;
}

}  // namespace

// The flags depend on the text alone, not on the kind. So SPELL_PERIODIC_DAMAGE has a spell, is
// combat and goes on, while DAMAGE_SHIELD is damage but not combat, because it ends with neither
// suffix.
EventName::EventName(std::string_view text, std::uint32_t)
    : text(text),
      kind(kind_of(text)),
      swing(text.starts_with("SWING_")),
      has_spell(text.starts_with("SPELL_") || text.starts_with("RANGE_")),
      combat(text.ends_with("_DAMAGE") || text.ends_with("_MISSED")),
      goesOn(text.starts_with("SPELL_PERIODIC_") || text == "DAMAGE_SHIELD"),
      isThorns(text == "DAMAGE_SHIELD") {}

Spell::Spell(std::string_view text, std::uint32_t number, std::optional<Game> game)
    : text(text), number(number) {
    LogFields fields;
    split_log_fields(text, fields);
    // The id and the name must be set first, because the calls below take them. "1,Melee" gives id
    // 1 and the name Melee; an id that is no number becomes 0.
    id = parse_int_field(fields.find(0));
    name = fields[1];
    tells = who_casts(game, id, name);
    use = classify_spell(game, id, name);
    channelMs = length_of_channel(id);
}

Unit::Unit(std::string_view guid, std::uint32_t number)
    : text(guid),
      number(number),
      npc_id(npc_id_from_guid(guid)),
      player(is_player_guid(guid)),
      npc(is_npc_guid(guid)),
      pet(guid.starts_with("Pet-")) {}

UnitMention::UnitMention(std::string_view text, std::uint32_t) : text(text) {
    LogFields fields;
    split_log_fields(text, fields);
    guid = fields[0];
    named = !fields[1].empty() && fields[1] != "nil";
    // Without a name there is nothing to split, so the name and realm stay empty and only the GUID
    // is set.
    if (!named) return;
    const auto split = name_of_unit(guid, fields[1]);
    name = split.name;
    realm = split.realm;
}

Buff LogNames::buff(std::uint32_t spellId) const {
    // What the log itself says comes first. The table only helps with spells that no event has
    // named.
    if (const auto named = buffs.find(spellId); named != buffs.end()) return named->second;
    const auto* known = find_consumable(game, spellId);
    return known ? Buff{known->name, classify_spell(game, spellId, known->name)} : Buff();
}

}  // namespace tallowick
