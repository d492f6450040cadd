/*
 * Turns parsed log lines into events between units and gathers what they tell about players,
 * owners, buffs, zone and realm. Lines about the log itself, a zone or a combatant only update
 * this state, or nothing, and return no event; other lines go through `meet`, which resolves both
 * units before it settles who owns the source. Casts and buffs are not followed by `read` itself:
 * `follow_cast` and `follow_buff` take a finished event. Units, players and buffs are in `names`,
 * and `buffs_` only finds a player's buff again. Parts read separately are joined by `take_over`,
 * which must be called in the order of the log, because later news replaces earlier news.
 */
#include "knowledge.h"

#include <utility>

namespace tallowick {
namespace {

// Some games write the number of a specialization here, others write talent points. In the remaining games,
// these fields have another meaning.
Description describe_player(std::optional<Game> game, const Combatant& combatant) {
    constexpr ByGame<bool> numbers{
        .retail = true, .mists = false, .burning_crusade = false, .era = false, .forever = true};
    constexpr ByGame<bool> countsPoints{
        .retail = false, .mists = false, .burning_crusade = true, .era = true, .forever = false};
    Description description{.hasWeaponOil = combatant.hasWeaponOil};
    // With an unknown game, both readings of these fields are kept, since nothing here can tell
    // which one is right.
    if (!game || numbers[*game]) description.who = find_spec(combatant.spec);
    if (!game || countsPoints[*game]) description.points = combatant.points;
    return description;
}

// Whether a unit is hostile, which the last digit but one of its flags tells. Some curses create enemies that
// count as the player's own.
bool is_enemy(std::string_view flags) { return flags.size() > 1 && flags[flags.size() - 2] == '4'; }

// Whether a name is the player's first real one, or the first with a realm. Until the client has loaded a
// name, it writes "Unknown" in its own language.
bool tells_more(const UnitInfo& player, std::string_view realm) {
    // A name without a realm is replaced only by one that has a realm; after that, the name stays.
    return player.name.empty() || (player.realm.empty() && !realm.empty());
}

}  // namespace

std::optional<UnitEvent> Knowledge::read(LogEvent& event, const EventName& name) {
    switch (name.kind) {
        case EventKind::heading:
        case EventKind::encounter_start:
        case EventKind::encounter_end:
            return std::nullopt;
        case EventKind::zone_change:
            // An empty zone name leaves the previous zone in place.
            if (const auto zone = trimmed(event.fields[2]); !zone.empty()) zone_ = names->store.keep(zone);
            return std::nullopt;
        case EventKind::version:
            project_ = parse_int_field(event.fields.find(7));
            return std::nullopt;
        case EventKind::combatant:
            learn_from(read_combatant(event.fields), event.time);
            return std::nullopt;
        default:
            const auto block = find_unit_block(event.fields);
            return block ? std::optional(meet(event, name, *block)) : std::nullopt;
    }
}

bool Knowledge::names_bosses() const {
    constexpr ByGame<bool> alwaysDid{
        .retail = true, .mists = true, .burning_crusade = true, .era = false, .forever = false};
    // A project number other than 0 is enough, whichever game it is; without one, only a known
    // game from the table counts.
    return project_ != 0 || (names->game && alwaysDid[*names->game]);
}

UnitEvent Knowledge::meet(LogEvent& line, const EventName& name, const UnitBlock& block) {
    // `source` is still used after the second `find_unit` may have added a mention, so `mentions`
    // must not move its elements when it grows.
    const auto& source = find_unit(line.fields.pair(1));
    const auto& target = find_unit(line.fields.pair(block.target));
    const bool hasState =
        name.kind == EventKind::damage || name.kind == EventKind::heal || name.kind == EventKind::cast;
    // The unit state follows the spell's three fields, which a swing does not have.
    if (hasState)
        learn_owner(line.fields, name.swing ? block.base : block.base + 3, *source.unit, *target.unit);
    // This has to come after `learn_owner`, which may just have set or removed the owner.
    Unit* owner = source.unit->player ? source.unit : source.unit->owner;
    if (name.kind == EventKind::summon && owner && source.named && target.unit->npc &&
        !is_enemy(line.fields[block.target + 2])) {
        // The owner is the summoner's own owner, not the summoner, so a chain of summons leads
        // straight to the player.
        target.unit->owner = owner;  // also creatures that a totem has summoned
        target.unit->called = true;
    }

    UnitEvent event{name, line.fields, block.base, line.time, line.line, source, target, owner};
    event.buff = find_buff(event, *names);
    return event;
}

// The unit that these two fields describe.
const UnitMention& Knowledge::find_unit(std::string_view guidAndName) {
    auto& mention = names->mentions[guidAndName];
    // The same pair of fields is resolved only once; later lines with it end here.
    if (mention.unit != nullptr) return mention;
    Unit& unit = names->units[mention.guid];
    mention.unit = &unit;
    if (!unit.player || !mention.named) return mention;
    if (contains(mention.name, "-")) mention.name = names->store.keep(shown_name(mention.name));

    if (realm_.empty()) realm_ = mention.realm;
    auto& info = info_of(unit);
    if (tells_more(info, mention.realm)) {
        info.name = mention.name;
        info.realm = mention.realm;
    }
    return mention;
}

UnitInfo& Knowledge::info_of(Unit& player) {
    // Units point at this element, so `players` must keep its elements in place when it grows.
    if (player.info == nullptr) player.info = &names->players.emplace_back();
    return *player.info;
}

// If a pet was called before the log began, its owner is in its unit state. A charmed player has an owner
// only as long as the charm lasts.
void Knowledge::learn_owner(LogFields& fields, std::size_t state, Unit& source, Unit& target) {
    const auto owner = fields[state + 1];
    if (is_player_guid(owner)) {
        Unit& pet = names->units[fields[state]];
        if (pet.npc) pet.owner = &names->units[owner];
        return;
    }
    // No player owns the unit of this state any more. The comparison finds which of the two units
    // the state describes; pets and summoned creatures keep their owner.
    for (auto* unit : {&source, &target}) {
        const bool mayBeCharmed = unit->owner && !unit->pet && !unit->called;
        if (mayBeCharmed && fields[state] == unit->text) unit->owner = nullptr;
    }
}

void Knowledge::learn_from(const Combatant& combatant, std::int64_t time) {
    Unit& player = names->units[combatant.guid];
    if (!player.player) return;
    info_of(player).described = describe_player(names->game, combatant);
    for (const auto& [spellId, isOwn] : combatant.buffs) note_buff(player, {spellId, time, false, isOwn});
}

void Knowledge::follow_cast(const UnitEvent& event) {
    // `info` is set once a player was met by name or in a combatant line. A spell that tells
    // nothing leaves the earlier finding as it is.
    const Unit& player = *event.source.unit;
    if (!event.name.has_spell || player.info == nullptr || !event.fields.has(event.base + 1)) return;
    if (const auto* who = names->spells[event.fields.pair(event.base)].tells) player.info->casts = who;
}

void Knowledge::follow_buff(const UnitEvent& event) {
    if (event.buff == nullptr) return;
    Spell& spell = *event.buff;
    // The flag is set at the first sight of the buff, so the table is only touched once for each
    // `Spell`.
    if (!std::exchange(spell.buff, true)) names->buffs.try_emplace(spell.id, spell.name, spell.use);
    Unit& player = *event.target.unit;
    const bool isLost = event.name.kind == EventKind::aura_removed;
    note_buff(player, {spell.id, event.time, isLost, event.source.unit == &player});
}

void Knowledge::note_buff(Unit& player, const BuffNews& buff) {
    // The key has the player's number in the upper 32 bits and the spell in the lower ones: player
    // 3 with spell 10 gives 12884901898. The number is widened before the shift, or it would be
    // lost. The value is the position in `player.buffs` plus one, so that 0 means a new buff: the
    // first one gets row 1 and is at index 0. Later news overwrites that entry, which leaves one
    // per spell.
    auto& row = buffs_[std::uint64_t{player.number} << 32 | buff.spellId];
    if (row == 0) {
        player.buffs.push_back(buff);
        row = static_cast<std::uint32_t>(player.buffs.size());
    }
    player.buffs[row - 1] = buff;
}

// Takes over what a later part of the log tells.
void Knowledge::learn_more(UnitInfo& player, const UnitInfo& later) {
    auto& store = names->store;
    if (tells_more(player, later.realm)) {
        player.name = store.keep(later.name);
        player.realm = store.keep(later.realm);
    }
    if (later.described) player.described = later.described;
    if (later.casts != nullptr) player.casts = later.casts;
}

void Knowledge::take_over(const Knowledge& part) {
    auto& store = names->store;
    lines += part.lines;
    // The first realm found stays, while a later zone or project number replaces the earlier one
    // if the part has any.
    if (realm_.empty()) realm_ = store.keep(part.realm_);
    if (!part.zone_.empty()) zone_ = store.keep(part.zone_);
    if (part.project_ != 0) project_ = part.project_;
    for (const auto& [id, buff] : part.names->buffs)
        names->buffs.try_emplace(id, store.keep(buff.name), buff.use);

    for (const Unit& met : part.names->units) {
        if (met.info == nullptr && met.owner == nullptr && met.buffs.empty()) continue;
        // The part has its own `Unit` objects, so units and their owners are matched by their text
        // and never by pointer.
        Unit& unit = names->units[met.text];
        if (met.owner != nullptr) {
            unit.owner = &names->units[met.owner->text];
            unit.called = met.called;
        }
        if (met.info != nullptr) learn_more(info_of(unit), *met.info);
        // Buffs are noted anew, because the part's rows count positions in its own lists.
        for (const auto& buff : met.buffs) note_buff(unit, buff);
    }
}

}  // namespace tallowick
