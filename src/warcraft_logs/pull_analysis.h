#pragma once

#include <cstdint>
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

// Who is advised, and in which game.
struct Raider {
    const WclReportPlayer& player;
    Game game;

    // The gains were measured at level 60, and there alone a warlock's spells are known.
    bool isOfLevel60() const { return game == Game::era || game == Game::forever; }
    bool isKnownWarlock() const { return isOfLevel60() && player.className == "Warlock"; }

    // Whom the first wording of each fix is for: it names spells and enchants that no other game has.
    bool isWarlockOfForever() const { return game == Game::forever && player.className == "Warlock"; }
};

// How often each of some names came up, in the order in which they first did.
struct Tally : std::vector<std::pair<std::string, std::uint32_t>> {
    void add(const std::string& name, std::uint32_t times = 1);
    Tally sorted() const;  // the most frequent first
};

// What the player did and what befell them, in the order of time.
class PlayerEvents {
public:
    using Events = std::vector<report_answers::Event>;

    explicit PlayerEvents(report_answers::PlayerEvents answer);

    // Those of a list that fall into the pull.
    static std::span<const report_answers::Event> within(const Events& events, const BossPull& pull);

    // What the player wore in the pull. Nothing where the log does not tell.
    const report_answers::Combatant* combatant_in(const BossPull& pull) const;

    Events deaths, casts, damage, buffs;
    std::vector<report_answers::Combatant> combatants;
};

// One pull with all that the advice is made from.
struct AnalysedPull {
    WclFightAnalysis fight;
    const TopLog* top = nullptr;
    const report_answers::Combatant* combatant = nullptr;
    bool isDeathCostly = false;  // to the raid
    std::span<const report_answers::Event> casts, buffs;
    Tally misses;                     // by ability
    std::set<std::string> usedNames;  // of abilities
    std::set<std::string> auraNames;  // in lower case
    std::set<std::uint32_t> auraIds;
};

// The tables of the pull lie in `tables` under names that begin with its id.
AnalysedPull analyse_pull(const RaidReport& report, const WclReportPlayer& player, const BossPull& pull,
    const PlayerEvents& events, report_answers::Tables& tables, const TopLog* top);

// Whether the event is a cast that was finished, or one of the buff's coming or going.
bool is_event(const report_answers::Event& event, std::uint32_t ability, std::string_view type);

}  // namespace tallowick
