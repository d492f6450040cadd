#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "games.h"
#include "raid_report.h"
#include "report_answers.h"
#include "top_logs.h"

namespace tallowick {

// The player who gets the advice, and the game.
struct Raider {
    const WclReportPlayer& player;
    Game game;

    // The improvements were measured at level 60. Only there does the program know a warlock's spells.
    bool isOfLevel60() const { return game == Game::era || game == Game::forever; }
    bool isKnownWarlock() const { return isOfLevel60() && player.className == "Warlock"; }

    // Whether the player is a warlock in WoW Forever. The first text of each advice names spells and enchants
    // that only exist there.
    bool isWarlockOfForever() const { return game == Game::forever && player.className == "Warlock"; }
};

// Counts names, in the order of their first appearance.
struct Tally : std::vector<std::pair<std::string, std::uint32_t>> {
    void add(const std::string& name, std::uint32_t times = 1);
    Tally sorted() const;  // the most frequent one first
};

// The player's actions and everything that happened to the player, in the order of time.
class PlayerEvents {
public:
    using Events = std::vector<report_answers::Event>;

    explicit PlayerEvents(report_answers::PlayerEvents answer);

    // The elements of a list that belong to the pull.
    static std::span<const report_answers::Event> within(const Events& events, const BossPull& pull);

    // The player's gear in the pull. Empty if the log does not contain it.
    const report_answers::Combatant* combatant_in(const BossPull& pull) const;

    Events deaths, casts, damage, buffs;
    std::vector<report_answers::Combatant> combatants;
};

// One pull with all data for the advice.
struct AnalysedPull {
    WclFightAnalysis fight;
    const TopLog* top = nullptr;
    const report_answers::Combatant* combatant = nullptr;
    bool isDeathCostly = false;  // whether a death mattered for the raid
    std::span<const report_answers::Event> casts, buffs;
    Tally misses;                                // by ability
    std::set<std::string> usedNames;             // of abilities
    std::map<std::uint32_t, std::string> auras;  // the names by id
};

// The tables of the pull are in `tables`. Their names begin with the pull's id.
AnalysedPull analyse_pull(const RaidReport& report, const WclReportPlayer& player, const BossPull& pull,
    const PlayerEvents& events, report_answers::Tables& tables, const TopLog* top);

// Whether the event is a finished cast, or the start or end of the buff.
bool is_event(const report_answers::Event& event, std::uint32_t ability, std::string_view type);

}  // namespace tallowick
