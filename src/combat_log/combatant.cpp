#include "combatant.h"

#include "log_line.h"

namespace tallowick {

namespace {

// Older games have three numbers in the first list, one for each tree.
TalentPoints read_points(LogFields& talents) {
    TalentPoints points{};
    if (talents.has(points.size())) return points;
    for (std::size_t tree = 0; tree != points.size(); ++tree) points[tree] = parse_int_field(talents[tree]);
    return points;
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
        split_log_fields(fields[at].substr(1, fields[at].size() - 2), list);
        if (at == first && fields[at].front() == '(') combatant.points = read_points(list);
        for (std::size_t caster = 0; list.has(caster + 1); ++caster) {
            if (!looks_like_guid(list[caster])) continue;
            combatant.buffs.push_back({parse_int_field(list[caster + 1]), list[caster] == combatant.guid});
        }
    }
    return combatant;
}

}  // namespace tallowick
