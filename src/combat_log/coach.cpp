#include "coach.h"

#include <algorithm>
#include <numeric>

#include "rounding.h"

namespace tallowick {
namespace {

constexpr std::size_t deathsExamined = 4;
constexpr int mostConsumableTips = 3;
constexpr std::uint32_t meleeSwing = 1;

// Adds up a figure over a list.
template <class Rows, class Figure>
std::uint32_t sum(const Rows& rows, Figure figure) {
    return std::accumulate(
        rows.begin(), rows.end(), 0u, [&](auto total, const auto& row) { return total + figure(row); });
}

struct Attacks {
    std::uint32_t made = 0, lost = 0, parried = 0;
};

// Those that tell how well the player aims a weapon. Of two, every fifth swing misses, whatever one wears.
Attacks count_attacks(const PlayerSummary& player) {
    Attacks attacks;
    for (const auto& row : player.damageAbilities) {
        const bool isOfTwoWeapons = player.conduct.dualWields && row.spellId == meleeSwing;
        if (row.isPet || row.isMagic || isOfTwoWeapons) continue;
        attacks.made += row.hits + row.misses + row.dodges + row.parries;
        attacks.lost += row.misses - row.stopped + row.dodges + row.parries;
        attacks.parried += row.parries;
    }
    return attacks;
}

std::uint32_t count_melee_hits(const std::vector<AbilityRow>& abilities) {
    return sum(abilities, [](const auto& row) { return row.name == "Melee" ? row.hits : 0; });
}

// No potion helps against a fall, nor does anybody know what would have helped where the log names no blow.
bool could_be_prevented(const DeathRecord& death) {
    constexpr std::string_view hopeless[] = {"Falling", "Drowning", "Fatigue"};
    const bool byNobody = death.killingSource == "Environment";
    const bool isHopeless =
        byNobody && std::ranges::find(hopeless, death.killingAbility) != std::end(hopeless);
    return death.killingAmount != 0 && !isHopeless;
}

void warn_of_deaths(std::vector<CoachTip>& tips, const FightDetail& fight, bool atLevel60) {
    const auto& players = fight.players;
    const auto& deaths = fight.deaths;
    for (std::size_t i = 0; i != std::min(deaths.size(), deathsExamined); ++i) {
        const auto& death = deaths[i];
        if (!could_be_prevented(death)) continue;
        const auto player = std::ranges::find(players, death.playerName, &PlayerSummary::name);
        if (player != players.end() && player->conduct.savedItself) continue;

        const std::string name(death.playerName), ability(death.killingAbility), source(death.killingSource);
        tips.push_back({"high",
            "Survival",
            death.playerName,
            name + " died to " + ability + " (" + source +
                ") without using a Healing/Protection Potion or Healthstone",
            "Died at " + in_decimals(death.offsetMs / 1'000.0, 1) + "s to " + ability + " (" +
                std::to_string(death.killingAmount) + " dmg). " +
                (atLevel60 ? "Pre-potting an elemental Protection Potion or popping Major Healing Potion / "
                             "Healthstone prevents lethal spikes."
                           : "A healing potion or healthstone in time prevents lethal spikes."),
            "Major Healing Potion"});
    }
}

void warn_of_crushing_blows(std::vector<CoachTip>& tips, const PlayerSummary& player, bool atLevel60) {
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
        "Keep " + ability + " active on cooldown to push Crushing Blows off the combat table" +
            (atLevel60 ? ", and pair with Greater Stoneshield Potion on hard-hitting bosses." : "."),
        "Greater Stoneshield Potion"});
}

bool is_caster(const PlayerSummary& player) {
    return player.className == "Warlock" || player.className == "Priest" || player.className == "Mage" ||
           player.specName == "Elemental" || player.specName == "Balance";
}

void suggest_consumables(
    std::vector<CoachTip>& tips, const std::vector<PlayerSummary>& players, bool atLevel60) {
    int made = 0;
    for (const auto& player : players) {
        if (player.role != "dps" || !player.consumables.empty()) continue;
        if (made++ == mostConsumableTips) return;
        const std::string_view elixir =
            is_caster(player) ? "Greater Arcane Elixir" : "Elixir of the Mongoose";
        tips.push_back({"medium",
            "Consumables",
            player.name,
            std::string(player.name) + " had 0 active combat consumables recorded",
            atLevel60
                ? "Popping " + std::string(elixir) +
                      " + food buff before pull typically adds 6–11% sustained DPS across raid encounters."
                : "A flask and a food buff before the pull add damage in every raid encounter.",
            elixir});
    }
}

bool fights_from_afar(const PlayerSummary& player) {
    return is_caster(player) || player.className == "Hunter" || player.className == "Evoker";
}

bool deals_damage_to_the_end(const PlayerSummary& player) {
    return player.role == "dps" && player.deaths == 0;
}

bool is_idle(const PlayerSummary& player) { return player.activePct < 68; }

// Some bosses fly off or hide. Then nearly all who fight from afar, or all who do not, have to wait.
bool had_to_wait(const PlayerSummary& player, const std::vector<PlayerSummary>& players) {
    int alike = 0, idle = 0;
    for (const auto& other : players) {
        if (!deals_damage_to_the_end(other) || fights_from_afar(other) != fights_from_afar(player)) continue;
        alike += 1;
        idle += is_idle(other);
    }
    return alike >= 3 && 4 * idle > 3 * alike;
}

void suggest_throughput(std::vector<CoachTip>& tips, const PlayerSummary& player,
    const std::vector<PlayerSummary>& players, bool atLevel60) {
    if (!deals_damage_to_the_end(player)) return;
    const std::string name(player.name);
    const auto attacks = count_attacks(player);
    const double lost = attacks.made == 0 ? 0 : static_cast<double>(attacks.lost) / attacks.made * 100;
    const bool skillHelps = atLevel60 && player.className != "Druid";  // whose paws know none
    const bool standsInFront = 20 * attacks.parried >= attacks.made;
    if (attacks.made >= 25 && lost >= 16 && (skillHelps || standsInFront)) {
        tips.push_back({"medium",
            "Throughput",
            player.name,
            name + " lost " + in_decimals(lost, 1) + "% of attacks to Miss / Dodge / Parry",
            skillHelps ? "Attacking from behind eliminates Boss Parries (14%), and reaching +305/+308 Weapon "
                         "Skill + 6–9% Hit drastically reduces misses and glancing penalties."
                       : "Attacking from behind eliminates Boss Parries."});
    }
    if (is_idle(player) && !had_to_wait(player, players)) {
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

std::vector<CoachTip> build_coach_tips(const FightDetail& fight, bool atLevel60) {
    const auto& players = fight.players;
    const bool isBoss = fight.summary.isBoss;
    const auto durationMs = fight.summary.durationMs;
    std::vector<CoachTip> tips;
    warn_of_deaths(tips, fight, atLevel60);
    for (const auto& player : players) warn_of_crushing_blows(tips, player, atLevel60);
    if (isBoss && durationMs >= 25'000) suggest_consumables(tips, players, atLevel60);
    if (durationMs >= 30'000) {
        for (const auto& player : players) suggest_throughput(tips, player, players, atLevel60);
    }
    if (isBoss && fight.deaths.empty()) tips.push_back(praise(players));
    if (!atLevel60) {
        for (auto& tip : tips) tip.marketQuery.reset();
    }
    return tips;
}

}  // namespace tallowick
