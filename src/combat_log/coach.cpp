#include "coach.h"

#include <algorithm>
#include <numeric>

#include "rounding.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::size_t deathsExamined = 4;
constexpr int mostConsumableTips = 3;

// Adds up a figure over a list.
template <class Rows, class Figure>
std::uint32_t sum(const Rows& rows, Figure figure) {
    return std::accumulate(
        rows.begin(), rows.end(), 0u, [&](auto total, const auto& row) { return total + figure(row); });
}

std::uint32_t lost_attacks(const std::vector<AbilityRow>& abilities) {
    return sum(
        abilities, [](const auto& row) { return row.isPet ? 0 : row.misses + row.dodges + row.parries; });
}

std::uint32_t count_melee_hits(const std::vector<AbilityRow>& abilities) {
    return sum(abilities, [](const auto& row) { return row.name == "Melee" ? row.hits : 0; });
}

std::uint32_t count_attack_attempts(const std::vector<AbilityRow>& abilities) {
    return lost_attacks(abilities) + sum(abilities, [](const auto& row) { return row.isPet ? 0 : row.hits; });
}

bool is_defensive(std::string_view consumable) {
    constexpr std::string_view words[] = {
        "healing potion", "healthstone", "protection potion", "invulnerability"};
    const auto name = ascii_lower(consumable);
    return std::ranges::any_of(words, [&](auto word) { return contains(name, word); });
}

void warn_of_deaths(std::vector<CoachTip>& tips, const std::vector<PlayerSummary>& players,
    const std::vector<DeathRecord>& deaths) {
    for (std::size_t i = 0; i != std::min(deaths.size(), deathsExamined); ++i) {
        const auto& death = deaths[i];
        const auto player = std::ranges::find(players, death.playerName, &PlayerSummary::name);
        if (player != players.end() && std::ranges::any_of(player->consumables, is_defensive)) continue;

        const std::string name(death.playerName), ability(death.killingAbility), source(death.killingSource);
        tips.push_back({"high",
            "Survival",
            death.playerName,
            name + " died to " + ability + " (" + source +
                ") without using a Healing/Protection Potion or Healthstone",
            "Died at " + in_decimals(death.offsetMs / 1'000.0, 1) + "s to " + ability + " (" +
                std::to_string(death.killingAmount) +
                " dmg). Pre-potting an elemental Protection Potion or popping Major Healing Potion / "
                "Healthstone prevents lethal spikes.",
            "Major Healing Potion"});
    }
}

void warn_of_crushing_blows(std::vector<CoachTip>& tips, const PlayerSummary& player) {
    if (player.role != "tank") return;
    const auto crushing = sum(player.damageTakenAbilities, [](const auto& row) { return row.crushing; });
    const auto meleeHits = count_melee_hits(player.damageTakenAbilities);
    if (crushing < 3 || meleeHits == 0) return;
    const double share = static_cast<double>(crushing) / meleeHits * 100;
    if (share < 15) return;

    const std::string ability = player.className == "Paladin" ? "Holy Shield" : "Shield Block";
    tips.push_back({"high",
        "Mitigation",
        player.name,
        std::string(player.name) + " took " + std::to_string(crushing) + " Crushing Blows (" +
            in_decimals(share, 0) + "% of boss melee swings)",
        "Keep " + ability +
            " active on cooldown to push Crushing Blows off the combat table, and pair with Greater "
            "Stoneshield Potion on hard-hitting bosses.",
        "Greater Stoneshield Potion"});
}

std::string_view fitting_elixir(const PlayerSummary& player) {
    const bool casts = player.className == "Warlock" || player.className == "Priest" ||
                       player.className == "Mage" || player.specName == "Elemental" ||
                       player.specName == "Balance";
    return casts ? "Greater Arcane Elixir" : "Elixir of the Mongoose";
}

void suggest_consumables(std::vector<CoachTip>& tips, const std::vector<PlayerSummary>& players) {
    int made = 0;
    for (const auto& player : players) {
        if (player.role != "dps" || !player.consumables.empty()) continue;
        if (made++ == mostConsumableTips) return;
        const auto elixir = fitting_elixir(player);
        tips.push_back({"medium",
            "Consumables",
            player.name,
            std::string(player.name) + " had 0 active combat consumables recorded",
            "Popping " + std::string(elixir) +
                " + food buff before pull typically adds 6–11% sustained DPS across raid encounters.",
            elixir});
    }
}

void suggest_throughput(std::vector<CoachTip>& tips, const PlayerSummary& player) {
    if (player.role != "dps" || player.deaths != 0) return;
    const std::string name(player.name);
    const auto attempts = count_attack_attempts(player.damageAbilities);
    const double lost =
        attempts == 0 ? 0 : static_cast<double>(lost_attacks(player.damageAbilities)) / attempts * 100;
    if (attempts >= 25 && lost >= 16) {
        tips.push_back({"medium",
            "Throughput",
            player.name,
            name + " lost " + in_decimals(lost, 1) + "% of attacks to Miss / Dodge / Parry",
            "Attacking from behind eliminates Boss Parries (14%), and reaching +305/+308 Weapon Skill + 6–9% "
            "Hit drastically reduces misses and glancing penalties."});
    }
    if (player.activePct < 68) {
        tips.push_back({"medium",
            "Throughput",
            player.name,
            name + " had " + in_decimals(player.activePct, 0) + "% active combat casting/attacking uptime (" +
                in_decimals(player.cpm, 1) + " CPM)",
            "Minimize movement downtime using instant-cast GCDs while repositioning and chain-queue spells "
            "(ABC: Always Be Casting)."});
    }
}

CoachTip praise(const std::vector<PlayerSummary>& players) {
    const auto interrupts = sum(players, [](const auto& player) { return player.interrupts; });
    const auto withInterrupts =
        interrupts == 0 ? "" : " with " + std::to_string(interrupts) + " successful interrupts";
    return {"good",
        "Survival",
        std::nullopt,
        "Deathless pull — 0 player deaths recorded!",
        "Clean survival execution across all " + std::to_string(players.size()) + " raid members" +
            withInterrupts + "."};
}

}  // namespace

std::vector<CoachTip> build_coach_tips(const std::vector<PlayerSummary>& players,
    const std::vector<DeathRecord>& deaths, std::uint64_t durationMs, bool isBoss) {
    std::vector<CoachTip> tips;
    warn_of_deaths(tips, players, deaths);
    for (const auto& player : players) warn_of_crushing_blows(tips, player);
    if (isBoss && durationMs >= 25'000) suggest_consumables(tips, players);
    if (durationMs >= 30'000) {
        for (const auto& player : players) suggest_throughput(tips, player);
    }
    if (isBoss && deaths.empty()) tips.push_back(praise(players));
    return tips;
}

}  // namespace tallowick
