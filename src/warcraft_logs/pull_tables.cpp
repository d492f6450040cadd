/*
 * Turns the tables of one player in one fight into figures: a row for each damaging ability, the
 * number of casts, the damage off the main target and the uptimes of auras. `table_of` takes a
 * table out of the answer; the other functions only read such rows and keep nothing between calls.
 * Numbers that the answer leaves out count as 0.
 */
#include "pull_tables.h"

#include <algorithm>
#include <map>
#include <unordered_map>

#include "fill.h"
#include "rounding.h"
#include "sort.h"

namespace tallowick {
namespace {

// A whole of 0 gives 0, so that an empty table does not lead to a division by zero.
double percent(double part, double whole) { return whole > 0 ? part / whole * 100 : 0; }

std::string summarize_targets(const report_answers::Row& row) {
    auto targets = row.targets;
    // For integers, `~` turns the order round: the highest total comes first and a missing one
    // last.
    sort_by(targets, [](const report_answers::Target& target) { return ~target.total.value_or(0); });
    std::vector<std::string> shares;
    for (const auto& [name, total] : targets) {
        const auto share = percent(double(total.value_or(0)), double(row.total.value_or(0)));
        shares.push_back(fill("{}: {}%", name.value_or("Target"), in_decimals(share, 0)));
    }
    return join(shares, ", ");
}

}  // namespace

report_answers::Rows table_of(report_answers::Tables& tables, const std::string& name) {
    // Asking for an unknown name adds an empty entry. The rows are moved out, so each table can be
    // taken once.
    auto& table = tables[name];
    return table && table->data ? std::move(*table->data) : report_answers::Rows();
}

std::vector<WclAbilityBreakdown> break_down_abilities(
    const report_answers::Rows& damage, const report_answers::Rows& casts, double seconds) {
    std::unordered_map<std::uint32_t, std::uint32_t> castsOf;
    for (const auto& row : casts.entries)
        castsOf[row.guid.value_or(0)] += static_cast<std::uint32_t>(row.total.value_or(0));
    double sum = 0;
    for (const auto& row : damage.entries) sum += double(row.total.value_or(0));

    std::vector<WclAbilityBreakdown> abilities;
    for (const auto& row : damage.entries) {
        WclAbilityBreakdown ability;
        ability.abilityId = row.guid.value_or(0);
        ability.name = row.name.value_or("Unknown");
        ability.total = row.total.value_or(0);
        ability.sharePct = percent(double(ability.total), sum);
        const auto cast = castsOf.find(ability.abilityId);
        // The table of casts goes first. The damage table's own count is for abilities that have
        // no row there.
        ability.casts = cast == castsOf.end() ? row.uses.value_or(0) : cast->second;
        // 20 casts in 120 seconds make 10 per minute. `seconds` must not be 0.
        ability.cpm = ability.casts / (seconds / 60);
        ability.hits = row.hitCount.value_or(0);
        ability.ticks = row.tickCount.value_or(0);
        if (ability.ticks != 0 && ability.casts != 0)
            ability.ticksPerCast = double(ability.ticks) / ability.casts;
        // Direct hits and ticks count together: 30 and 10 crits among 60 hits and 40 ticks make
        // 40%.
        ability.critPct = percent(double(row.critHitCount.value_or(0)) + row.critTickCount.value_or(0),
            double(ability.hits) + ability.ticks);
        ability.targetsSummary = summarize_targets(row);
        abilities.push_back(std::move(ability));
    }
    sort_by(abilities, [](const WclAbilityBreakdown& ability) { return ~ability.total; });
    return abilities;
}

std::uint32_t count_casts(const report_answers::Rows& casts) {
    std::uint64_t count = 0;
    for (const auto& row : casts.entries) count += row.total.value_or(0);
    return static_cast<std::uint32_t>(count);
}

double off_target_percent(const report_answers::Rows& damage) {
    std::map<std::string, double> targets;
    double sum = 0, most = 0;
    for (const auto& row : damage.entries) {
        for (const auto& [name, total] : row.targets) {
            sum += double(total.value_or(0));
            // Adds up each target over all abilities, by name, and keeps the highest sum so far.
            // With 600 and 200 on one target and 200 on another, `most` is 800 and the result 20%.
            most = std::max(most, targets[name.value_or("Target")] += double(total.value_or(0)));
        }
    }
    return percent(sum - most, sum);
}

std::vector<WclAuraUptime> list_uptimes(const report_answers::Rows& buffs, double milliseconds) {
    std::vector<WclAuraUptime> uptimes;
    for (const auto& aura : buffs.auras) {
        const auto share = percent(aura.totalUptime.value_or(0), milliseconds);
        uptimes.push_back({aura.guid.value_or(0),
            aura.name.value_or("Buff"),
            std::clamp(share, 0.0, 100.0),
            aura.totalUses.value_or(0)});
    }
    sort_by(uptimes, [](const WclAuraUptime& aura) { return -aura.uptimePct; });
    return uptimes;
}

}  // namespace tallowick
