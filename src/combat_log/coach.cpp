#include "coach.h"

#include <algorithm>
#include <map>
#include <numeric>

#include "classes.h"
#include "game_facts.h"
#include "raid_kit.h"
#include "rounding.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::size_t deathsExamined = 4;
constexpr int mostConsumableTips = 3;  // for each role
constexpr std::uint32_t meleeSwing = 1;
constexpr std::uint64_t shortestFightMs = 25'000;  // unless the boss was killed
constexpr double leastActivity = 68;
// The shortest time, in seconds, in which a boss counts as out of reach.
constexpr std::uint64_t shortestWait = 10;

// So many levels before the last one, its consumables and enchants are already useful.
constexpr std::uint32_t lateLevels = 5;
constexpr std::uint32_t levelOfFlasks = 50;

// Flasks and elixirs for tanks in games where creatures can still do crushing blows.
constexpr ByGame<std::string_view> tankPotions{.retail = "",
    .mists = "",
    .burning_crusade = "Ironshield Potion",
    .era = "Greater Stoneshield Potion",
    .forever = ""};

// Adds up one value of all elements.
template <class Rows, class Figure>
std::uint32_t sum(const Rows& rows, Figure figure) {
    return std::accumulate(
        rows.begin(), rows.end(), 0u, [&](auto total, const auto& row) { return total + figure(row); });
}

struct Attacks {
    std::uint32_t made = 0, lost = 0, parried = 0;
};

// Attacks whose misses show whether the player needs more hit. Normal attacks with two weapons are left out:
// every fifth misses, however good the gear is. So are taunts, because they do no damage and the log only
// lists their misses.
Attacks count_attacks(const PlayerSummary& player) {
    Attacks attacks;
    for (const auto& row : player.damageAbilities) {
        const bool isOfTwoWeapons = player.conduct.dualWields && row.spellId == meleeSwing;
        const bool neverHurts = row.hits == 0 && row.spellId != meleeSwing;
        if (row.isPet || row.isMagic || isOfTwoWeapons || neverHurts) continue;
        attacks.made += row.hits + row.misses + row.dodges + row.parries;
        attacks.lost += row.misses - row.stopped + row.dodges + row.parries;
        attacks.parried += row.parries;
    }
    return attacks;
}

std::uint32_t count_melee_hits(const std::vector<AbilityRow>& abilities) {
    return sum(abilities, [](const auto& row) { return row.name == "Melee" ? row.hits : 0; });
}

// Whether a potion could have prevented the death. It could not after a fall, or if the log does not show the
// attack. A healthy player who dies of a single attack could only have reduced it, which a potion does for
// magic damage only.
bool could_be_prevented(const DeathRecord& death, bool atLevel60) {
    constexpr std::string_view hopeless[] = {"Falling", "Drowning", "Fatigue"};
    const bool byNobody = death.killingSource == "Environment";
    const bool isHopeless =
        byNobody && std::ranges::find(hopeless, death.killingAbility) != std::end(hopeless);
    const bool isTooSudden = death.killedAtOnce && !(atLevel60 && death.killedByMagic);
    return death.killingAmount != 0 && !isHopeless && !isTooSudden && !death.isHopeless;
}

void warn_of_deaths(std::vector<CoachTip>& tips, const FightDetail& fight, bool atLevel60) {
    const auto& players = fight.players;
    const auto& deaths = fight.deaths;
    for (std::size_t i = 0; i != std::min(deaths.size(), deathsExamined); ++i) {
        const auto& death = deaths[i];
        if (!could_be_prevented(death, atLevel60)) continue;
        const auto player = std::ranges::find(players, death.playerName, &PlayerSummary::name);
        if (player != players.end() && player->conduct.savedItself) continue;

        const std::string name(death.playerName), ability(death.killingAbility), source(death.killingSource);
        auto& tip = tips.emplace_back(CoachTip{
            .severity = "high",
            .category = "Survival",
            .targetPlayer = death.playerName,
            .title = name + " died to " + ability + " (" + source +
                     ") without using a Healing/Protection Potion or Healthstone",
            .detail = "Died at " + in_decimals(death.offsetMs / 1'000.0, 1) + "s to " + ability + " (" +
                      std::to_string(death.killingAmount) + " dmg). ",
        });
        tip.detail += !atLevel60 ? "A healing potion or healthstone in time prevents lethal spikes."
                      : death.killedByMagic
                          ? "Pre-potting an elemental Protection Potion or popping Major Healing Potion / "
                            "Healthstone prevents lethal spikes."
                          : "Popping Major Healing Potion / Healthstone prevents lethal spikes.";
        if (atLevel60) tip.marketQuery = "Major Healing Potion";
    }
}

// Whether the tank can avoid crushing blows. That needs a shield.
std::string_view guard_of(const PlayerSummary& tank) {
    if (tank.className == "Paladin") return "Holy Shield";
    return tank.className == "Warrior" && !tank.conduct.dualWields ? "Shield Block" : "";
}

void warn_of_crushing_blows(
    std::vector<CoachTip>& tips, const PlayerSummary& player, std::string_view potion) {
    const auto guard = guard_of(player);
    if (player.role != "tank" || guard.empty()) return;
    const auto crushing = sum(player.damageTakenAbilities, [](const auto& row) { return row.crushing; });
    const auto meleeHits = count_melee_hits(player.damageTakenAbilities);
    if (crushing < 3 || meleeHits == 0) return;
    const double share = static_cast<double>(crushing) / meleeHits * 100;
    if (share < 15) return;

    auto& tip = tips.emplace_back(CoachTip{
        .severity = "high",
        .category = "Mitigation",
        .targetPlayer = player.name,
        .title = std::string(player.name) + " took " + std::to_string(crushing) + " Crushing Blows (" +
                 in_decimals(share, 0) + "% of boss melee swings)",
        .detail =
            "Keep " + std::string(guard) + " active on cooldown to push Crushing Blows off the combat table" +
            (potion.empty() ? "." : ", and pair with " + std::string(potion) + " on hard-hitting bosses."),
    });
    if (!potion.empty()) tip.marketQuery = potion;
}

std::string_view way_of_fighting(std::optional<Game> game, const PlayerSummary& player) {
    return way_of_fighting(game, player.className, player.specName);
}

// What the player should have brought. An oil or stone that was used before the log began is only known from
// the gear.
std::vector<KitItem> missing_kit(Game game, const PlayerSummary& player) {
    auto kit = usual_kit(game, player.role, player.className, player.specName);
    if (player.hasWeaponOil.value_or(true))
        std::erase_if(kit, [](const KitItem& item) { return item.kind == "weapon"; });
    return kit;
}

std::string why_to_prepare(const PlayerSummary& player, std::string_view elixir, bool haveFlasks) {
    const bool isDamageDealer = player.role == "dps";
    if (isDamageDealer && !elixir.empty())
        return "Popping " + std::string(elixir) +
               " + food buff before pull typically adds 6–11% sustained DPS across raid encounters.";
    const std::string help = isDamageDealer ? " before the pull add damage" : " before the pull help";
    return haveFlasks ? "A flask and a food buff" + help + " in every raid encounter."
                      : "An elixir and a food buff" + help + ".";
}

// In dungeons, only damage dealers get this advice, and not for everything that raiders bring.
void suggest_consumables(std::vector<CoachTip>& tips, const FightDetail& fight, std::optional<Game> game,
    bool atLastLevel, bool haveFlasks) {
    std::map<std::string_view, int> made;
    for (const auto& player : fight.players) {
        const bool isForPlayer = fight.needsFullKit || player.role == "dps";
        if (!isForPlayer || !player.consumables.empty() || made[player.role]++ >= mostConsumableTips)
            continue;
        const auto kit = atLastLevel ? missing_kit(*game, player) : std::vector<KitItem>();
        const auto elixir = std::ranges::find(kit, "elixir", &KitItem::kind);
        auto& tip = tips.emplace_back(CoachTip{
            .severity = "medium",
            .category = "Consumables",
            .targetPlayer = player.name,
            .title = std::string(player.name) + " had 0 active combat consumables recorded",
            .detail = why_to_prepare(player, elixir == kit.end() ? "" : elixir->name, haveFlasks),
        });
        if (kit.empty()) continue;
        tip.marketQuery = (elixir == kit.end() ? kit.begin() : elixir)->name;
        if (!fight.needsFullKit) continue;
        std::vector<std::string> names;
        for (const auto& item : kit) names.emplace_back(item.name);
        tip.detail += " Bring: " + join(names, ", ") + ".";
    }
}

bool fights_from_afar(std::optional<Game> game, const PlayerSummary& player) {
    const auto way = way_of_fighting(game, player);
    return way == "caster" || way == "ranged";
}

bool deals_damage_to_the_end(const PlayerSummary& player) {
    return player.role == "dps" && player.deaths == 0;
}

bool is_active(const PlayerSummary& player, std::size_t second) {
    const auto& active = player.conduct.activeSeconds;
    return second < active.size() && active[second];
}

// The players whose pauses show whether this player could reach the boss: all who fight from the same
// distance. If there are no others, all damage dealers.
std::vector<const PlayerSummary*> peers_of(
    const PlayerSummary& player, const std::vector<PlayerSummary>& players, std::optional<Game> game) {
    const bool fromAfar = fights_from_afar(game, player);
    std::vector<const PlayerSummary*> all, alike;
    for (const auto& other : players) {
        if (!deals_damage_to_the_end(other)) continue;
        all.push_back(&other);
        if (fights_from_afar(game, other) == fromAfar) alike.push_back(&other);
    }
    return alike.size() > 1 ? alike : all;
}

// Seconds in which the player waited and hardly any similar player did anything either.
std::uint64_t count_waits(
    const PlayerSummary& player, const std::vector<const PlayerSummary*>& peers, std::uint64_t durationMs) {
    std::uint64_t waited = 0, quiet = 0, idle = 0, seconds = durationMs / 1'000;
    const auto end_pause = [&] {
        if (quiet >= shortestWait) waited += idle;
        quiet = idle = 0;
    };
    std::uint64_t lastDeed = 0;
    for (const auto* peer : peers)
        lastDeed = std::max<std::uint64_t>(lastDeed, peer->conduct.activeSeconds.size());
    auto second = player.conduct.firstSecond;
    for (; second < std::min(seconds, lastDeed); ++second) {
        const auto busy =
            std::ranges::count_if(peers, [&](const auto* peer) { return is_active(*peer, second); });
        if (4 * static_cast<std::size_t>(busy) >= peers.size()) {
            end_pause();
            continue;
        }
        quiet += 1;
        idle += !is_active(player, second);
    }
    const auto rest = seconds - std::min(seconds, second);
    quiet += rest;
    idle += rest;
    end_pause();
    return waited;
}

// The share of the time that the player used, in percent. Some bosses fly away or hide, and nearly everybody
// has to wait. That time does not count.
double activity_of(const PlayerSummary& player, const std::vector<PlayerSummary>& players,
    std::optional<Game> game, std::uint64_t durationMs) {
    const auto peers = peers_of(player, players, game);
    const auto waited = peers.size() > 1 ? count_waits(player, peers, durationMs) : 0;
    if (waited == 0) return player.activePct;
    const auto busyMs = durationMs - 1'000 * (player.conduct.firstSecond + waited);
    return std::min(100.0, 100.0 * player.activeTimeMs / std::max<std::uint64_t>(busyMs, 1'000));
}

// How the player would lose fewer attacks. Empty if there is nothing to change.
std::string help_against_misses(
    const PlayerSummary& player, std::optional<Game> game, bool atLevel60, bool standsInFront) {
    const bool isForever = game == Game::forever;  // nothing raises weapon skill far there
    // In animal form, weapon skill does not help.
    const bool gearHelps = atLevel60 && (isForever || player.className != "Druid");
    if (!gearHelps) return standsInFront ? "Attacking from behind eliminates Boss Parries." : "";
    const auto begin =
        standsInFront ? "Attacking from behind eliminates Boss Parries (14%), and reaching " : "Reaching ";
    const auto gear = isForever ? "about 9% Hit (90 points) drastically reduces misses."
                                : "+305/+308 Weapon Skill + 6–9% Hit drastically reduces misses and "
                                  "glancing penalties.";
    return std::string(begin) + gear;
}

void suggest_throughput(std::vector<CoachTip>& tips, const PlayerSummary& player,
    const std::vector<PlayerSummary>& players, std::optional<Game> game, std::uint64_t durationMs,
    bool atLevel60) {
    if (!deals_damage_to_the_end(player)) return;
    const std::string name(player.name);
    const auto attacks = count_attacks(player);
    const double lost = attacks.made == 0 ? 0 : static_cast<double>(attacks.lost) / attacks.made * 100;
    const bool standsInFront = 20 * attacks.parried >= attacks.made;
    const auto help = help_against_misses(player, game, atLevel60, standsInFront);
    if (attacks.made >= 25 && lost >= 16 && !help.empty()) {
        tips.push_back({
            .severity = "medium",
            .category = "Throughput",
            .targetPlayer = player.name,
            .title = name + " lost " + in_decimals(lost, 1) + "% of attacks to Miss / Dodge / Parry",
            .detail = help,
        });
    }
    if (player.activePct >= leastActivity) return;
    const auto activity = activity_of(player, players, game, durationMs);
    if (activity < leastActivity) {
        tips.push_back({
            .severity = "medium",
            .category = "Throughput",
            .targetPlayer = player.name,
            .title = name + " had " + in_decimals(activity, 0) +
                     "% active combat casting/attacking uptime (" + in_decimals(player.cpm, 1) + " CPM)",
            .detail =
                fights_from_afar(game, player)
                    ? "Minimize movement downtime using instant-cast GCDs while repositioning and "
                      "chain-queue spells (ABC: Always Be Casting)."
                    : "Stay close to the target when it moves, and use each ability as soon as it is ready.",
        });
    }
}

CoachTip praise(const std::vector<PlayerSummary>& players) {
    const auto interrupts = sum(players, [](const auto& player) { return player.interrupts; });
    const auto withInterrupts =
        interrupts == 0 ? "" : " with " + std::to_string(interrupts) + " successful interrupts";
    return {
        .severity = "good",
        .category = "Survival",
        .title = "Deathless pull — 0 player deaths recorded!",
        .detail = "Clean survival execution across all " + std::to_string(players.size()) + " raid members" +
                  withInterrupts + ".",
    };
}

}  // namespace

bool is_at_last_level(std::optional<Game> game, std::uint32_t foeLevel) {
    return game && (foeLevel == 0 || foeLevel + lateLevels >= facts_of(*game).lastLevel);
}

std::vector<CoachTip> build_coach_tips(
    const FightDetail& fight, std::optional<Game> game, std::uint32_t foeLevel) {
    const auto& players = fight.players;
    const bool isBoss = fight.summary.isBoss;
    const auto durationMs = fight.summary.durationMs;
    const bool atLastLevel = is_at_last_level(game, foeLevel);
    const bool atLevel60 = atLastLevel && facts_of(*game).lastLevel == 60;
    const bool haveFlasks = foeLevel == 0 || foeLevel >= levelOfFlasks;
    const auto tankPotion = atLastLevel ? tankPotions[*game] : "";
    std::vector<CoachTip> tips;
    warn_of_deaths(tips, fight, atLevel60);
    for (const auto& player : players) warn_of_crushing_blows(tips, player, tankPotion);
    if (isBoss && durationMs >= shortestFightMs)
        suggest_consumables(tips, fight, game, atLastLevel, haveFlasks);
    if (durationMs >= 30'000) {
        for (const auto& player : players)
            suggest_throughput(tips, player, players, game, durationMs, atLevel60);
    }
    const bool wasReset = !fight.summary.kill && durationMs < shortestFightMs;
    const bool isOver = !fight.summary.unfinished.value_or(false);
    if (isBoss && isOver && !wasReset && fight.deaths.empty()) tips.push_back(praise(players));
    return tips;
}

}  // namespace tallowick
