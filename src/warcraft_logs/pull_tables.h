#pragma once

#include <vector>

#include "report_answers.h"
#include "report_records.h"

// Reads the tables of one player in one fight. The player and the top log get the same values, so that they
// can be compared.
namespace tallowick {

// The table with this name, or an empty one.
report_answers::Rows table_of(report_answers::Tables& tables, const std::string& name);

// Sorted by damage, the highest first.
std::vector<WclAbilityBreakdown> break_down_abilities(
    const report_answers::Rows& damage, const report_answers::Rows& casts, double seconds);

std::uint32_t count_casts(const report_answers::Rows& casts);

// The share of the damage that did not hit the main target, in percent.
double off_target_percent(const report_answers::Rows& damage);

// Sorted by uptime, the longest first.
std::vector<WclAuraUptime> list_uptimes(const report_answers::Rows& buffs, double milliseconds);

}  // namespace tallowick
