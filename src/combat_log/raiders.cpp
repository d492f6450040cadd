#include "raiders.h"

#include <algorithm>
#include <unordered_map>

#include "counts.h"

namespace tallowick {
namespace {

constexpr std::uint32_t leastBlows = 5;  // if no player was attacked so often, the fight has no tank
constexpr std::uint32_t leastTankSpells = 5;
constexpr std::uint64_t leastHealing = 2'001;
constexpr std::uint64_t usualPauseMs = 3'000;  // between two uses of a spell

// The common data of a fight, for all players in it.
struct Scene {
    std::uint64_t durationMs;
    std::uint64_t raidDamage;
    std::size_t raidSize;
    std::uint32_t mostBlows;  // the most attacks that a single player faced
};

// A player in one fight, with class, specialization and role. Texts are empty as long as nothing tells them.
struct Appearance {
    PlayerTotals& player;
    const Scene& scene;
    ClassSpecRole spec = {};
    std::string_view role = {};  // the role that the player's actions show
};

using Appearances = std::vector<Appearance>;

std::string_view class_of(const Appearances& night) {
    Counts<std::string_view> classes;
    for (const auto& fight : night) {
        if (const auto* who = fight.player.described.who) return who->className;
        for (const auto& [of, uses] : fight.player.signs) {
            if (!of->className.empty()) classes.add(of->className, uses);
        }
    }
    if (const auto known = classes.most().first; !known.empty()) return known;
    const auto* info = night.front().player.unit->info;
    return info && info->casts ? info->casts->className : "";
}

std::uint64_t count_uses(const PlayerTotals& player, std::string_view role) {
    std::uint64_t uses = 0;
    for (const auto& sign : player.signs) uses += sign.of->role == role ? sign.uses : 0;
    return uses;
}

// The player whom the enemies attack is the tank, whatever the specialization. If several players take turns,
// each gets a part of the attacks. A few attacks also hit others.
bool is_tanking(const Appearance& fight, const std::vector<ClassSpecRole>& callings) {
    const auto& [player, scene, spec, role] = fight;
    const auto tankSpells = count_uses(player, "tank");
    if (scene.raidSize == 1 || scene.mostBlows < leastBlows)
        return tankSpells >= leastTankSpells && player.summary.damageTaken > scene.raidDamage / 20;
    const auto is_for_tanks = [](const auto& calling) {
        return calling.role == "tank" && !calling.specName.empty();
    };
    const bool isTrained = tankSpells > 0 || callings.empty() || std::ranges::any_of(callings, is_for_tanks);
    return player.blowsFaced * (isTrained ? 4 : 2) >= scene.mostBlows;
}

std::string_view role_by_deeds(const Appearance& fight, const std::vector<ClassSpecRole>& callings) {
    const auto can_be = [&](std::string_view role) {
        return callings.empty() || std::ranges::find(callings, role, &ClassSpecRole::role) != callings.end();
    };
    const auto damage = fight.player.summary.damageDone, healing = fight.player.summary.healingDone;
    if (can_be("tank") && is_tanking(fight, callings)) return "tank";
    if (can_be("healer") && healing >= leastHealing && (healing - 1) / 2 >= damage) return "healer";
    const auto fairShare = fight.scene.raidDamage / fight.scene.raidSize;
    return damage != 0 && damage / 2 >= healing && damage >= fairShare / 3 ? "dps" : "";
}

// Whether a player of this specialization can have this role in a fight. A healer may do damage for once, but
// nobody can heal a raid without a specialization for it.
bool suits(const ClassSpecRole& spec, std::string_view role) {
    return !spec.specName.empty() && (role != "healer" || spec.role == "healer");
}

ClassSpecRole spec_by_talents(const Description& described, std::string_view className) {
    return described.who && !described.who->specName.empty() ? *described.who
                                                             : spec_of_points(className, described.points);
}

// In newer games, the specialization decides what a player can do.
bool is_bound_to_spec(std::optional<Game> game) {
    constexpr ByGame<bool> isBound{
        .retail = true, .mists = true, .burning_crusade = false, .era = false, .forever = false};
    return game && isBound[*game];
}

ClassSpecRole spec_by_spells(const Appearance& fight, std::string_view className, std::optional<Game> game) {
    Counts<ClassSpecRole> specs;
    std::uint64_t all = 0;
    const auto note = [&](const ClassSpecRole* of, std::uint64_t uses) {
        if (of == nullptr || of->className != className) return;
        all += uses;
        if (suits(*of, fight.role)) specs.add(*of, uses);
    };
    for (const auto& [of, uses] : fight.player.signs) note(of, uses);
    for (const auto& buff : fight.player.buffs) {
        if (buff.isOwn)
            note(who_casts(game, buff.spellId), buff.uptime_in(fight.scene.durationMs) / usualPauseMs);
    }
    const auto& [spec, uses] = specs.most();
    // In games where druids have no fixed form, each of them uses the cat or bear form at times.
    const bool isMerelyAtTimes = !is_bound_to_spec(game) && spec.specName == "Feral" && uses < all / 20;
    return isMerelyAtTimes ? ClassSpecRole() : spec;
}

// The value from the nearest fight that has one. An earlier fight is preferred to a later one.
template <class Known>
const Appearance* find_nearest(const Appearances& night, std::size_t at, Known known) {
    for (auto earlier = at; earlier-- != 0;) {
        if (known(night[earlier])) return &night[earlier];
    }
    const auto later = std::find_if(night.begin() + at, night.end(), known);
    return later == night.end() ? nullptr : &*later;
}

// If a class has only one specialization for a role, the role tells the specialization.
ClassSpecRole only_spec_for(std::string_view role, const std::vector<ClassSpecRole>& callings) {
    const auto known = std::ranges::find_if(callings,
        [&](const ClassSpecRole& calling) { return calling.role == role && !calling.specName.empty(); });
    return known != callings.end() && is_only_one_for_role(*known) ? *known : ClassSpecRole();
}

ClassSpecRole spec_in(const Appearances& night, std::size_t at, const std::vector<ClassSpecRole>& callings) {
    const auto& fight = night[at];
    if (!fight.spec.specName.empty()) return fight.spec;
    const auto* nearest =
        find_nearest(night, at, [&](const Appearance& other) { return suits(other.spec, fight.role); });
    return nearest ? nearest->spec : only_spec_for(fight.role, callings);
}

std::string_view role_in(
    const Appearances& night, std::size_t at, const ClassSpecRole& spec, std::optional<Game> game) {
    const auto& fight = night[at];
    if (!spec.role.empty() && (is_bound_to_spec(game) || (spec.role == "tank" && fight.role == "dps")))
        return spec.role;
    if (!fight.role.empty()) return fight.role;
    if (const auto* nearest = find_nearest(night, at, [](const auto& other) { return !other.role.empty(); }))
        return nearest->role;
    Counts<std::string_view> roles;
    for (const auto& [of, uses] : fight.player.signs) {
        if (!of->role.empty()) roles.add(of->role, uses);
    }
    if (const auto usual = roles.most().first; !usual.empty()) return usual;
    return spec.role.empty() ? "dps" : spec.role;
}

void tell_who(Appearances& night, std::optional<Game> game) {
    const auto className = class_of(night);
    const auto callings = callings_of(game, className);
    for (auto& fight : night) {
        fight.role = role_by_deeds(fight, callings);
        fight.spec = spec_by_talents(fight.player.described, className);
    }
    if (std::ranges::all_of(night, [](const auto& fight) { return fight.spec.specName.empty(); })) {
        for (auto& fight : night) fight.spec = spec_by_spells(fight, className, game);
    }
    for (std::size_t at = 0; at != night.size(); ++at) {
        const auto spec = spec_in(night, at, callings);
        auto& told = night[at].player.summary;
        told.role = role_in(night, at, spec, game);
        told.className = className.empty() ? "Unknown" : className;
        told.specName = spec.specName.empty() ? told.className : spec.specName;
        if (told.specName == "Feral" && told.role == "tank") told.specName = "Feral (Tank)";
    }
}

}  // namespace

void tell_who_is_who(std::vector<Pull>& pulls, std::optional<Game> game) {
    std::vector<Scene> scenes;
    std::unordered_map<const Unit*, std::vector<std::pair<std::size_t, std::size_t>>> seenIn;  // pull, player
    for (std::size_t at = 0; at != pulls.size(); ++at) {
        const auto& fight = pulls[at].fight.summary;
        const auto& players = pulls[at].players;
        auto& scene = scenes.emplace_back(Scene{fight.durationMs, fight.totalDamage, players.size(), 0});
        for (std::size_t player = 0; player != players.size(); ++player) {
            scene.mostBlows = std::max(scene.mostBlows, players[player].blowsFaced);
            seenIn[players[player].unit].push_back({at, player});
        }
    }
    for (const auto& [unit, appearances] : seenIn) {
        Appearances night;
        for (const auto& [pull, player] : appearances)
            night.push_back({pulls[pull].players[player], scenes[pull]});
        tell_who(night, game);
        for (auto& fight : night) fight.player.signs = {};
        if (unit->info == nullptr) continue;
        unit->info->className = night.back().player.summary.className;
        unit->info->role = night.back().player.summary.role;
    }
}

}  // namespace tallowick
