#include "combatant.h"

#include "log_line.h"

namespace tallowick {

namespace {

std::string_view without_brackets(std::string_view list) { return list.substr(1, list.size() - 2); }

// Older games have three numbers in the first list, one for each tree.
TalentPoints read_points(LogFields& talents) {
    TalentPoints points{};
    if (talents.has(points.size())) return points;
    for (std::size_t tree = 0; tree != points.size(); ++tree) points[tree] = parse_int_field(talents[tree]);
    return points;
}

// An item has its id, its level and a list of enchants: the permanent one, then the temporary one. Talents
// have no list in this place.
std::optional<bool> has_weapon_oil(LogFields& items) {
    constexpr std::size_t mainHand = 15, offHand = 16;
    LogFields item, enchants;
    std::optional<bool> hasOil;
    for (const auto slot : {mainHand, offHand}) {
        if (!items.has(slot) || !items[slot].starts_with('(')) continue;
        split_log_fields(without_brackets(items[slot]), item);
        if (!item[2].starts_with('(')) continue;
        split_log_fields(without_brackets(item[2]), enchants);
        hasOil = hasOil.value_or(false) || parse_int_field(enchants.find(1)) != 0;
    }
    return hasOil;
}

}  // namespace

// The values are numbers, the last of which may be the specialization; then lists of talents and gear, which
// are different in each client; then a list of the active buffs, each with its caster before it.
Combatant read_combatant(LogFields& fields) {
    Combatant combatant{fields[1]};
    std::size_t at = 2;
    const auto isList = [&] { return fields[at].starts_with('(') || fields[at].starts_with('['); };
    while (fields.has(at) && !isList()) ++at;
    combatant.spec = parse_int_field(fields[at - 1]);

    LogFields list;
    for (const auto first = at; fields.has(at); ++at) {
        if (!isList()) continue;
        split_log_fields(without_brackets(fields[at]), list);
        if (at == first && fields[at].front() == '(') combatant.points = read_points(list);
        if (!combatant.hasWeaponOil) combatant.hasWeaponOil = has_weapon_oil(list);
        for (std::size_t caster = 0; list.has(caster + 1); ++caster) {
            if (!looks_like_guid(list[caster])) continue;
            combatant.buffs.push_back({parse_int_field(list[caster + 1]), list[caster] == combatant.guid});
        }
    }
    return combatant;
}

}  // namespace tallowick
