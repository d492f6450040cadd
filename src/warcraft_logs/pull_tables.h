#pragma once

#include <vector>

#include "report_answers.h"
#include "report_records.h"

// What the tables of one player in one fight mean. The same figures are made for the player and the top log.
namespace tallowick {

// The table of that name, or an empty one.
report_answers::Rows table_of(report_answers::Tables& tables, const std::string& name);

// The most damage first.
std::vector<WclAbilityBreakdown> break_down_abilities(
    const report_answers::Rows& damage, const report_answers::Rows& casts, double seconds);

std::uint32_t count_casts(const report_answers::Rows& casts);

// The share of the damage that did not go to the target with the most of it, in percent.
double off_target_percent(const report_answers::Rows& damage);

// The longest uptime first.
std::vector<WclAuraUptime> list_uptimes(const report_answers::Rows& buffs, double milliseconds);

}  // namespace tallowick
