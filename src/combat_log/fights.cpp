#include "fights.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

#include "combatant.h"
#include "failure.h"
#include "fight_end.h"
#include "log_line.h"
#include "log_text.h"
#include "pull.h"

namespace tallowick {
namespace {

constexpr std::int64_t trashGapMs = 26'001;

std::vector<Participant> merge_players(const std::vector<FightDetail>& fights) {
    std::vector<Participant> participants;
    std::unordered_map<std::string_view, std::size_t> places;
    for (const auto& fight : fights) {
        for (const auto& player : fight.players) {
            const auto [place, is_new] = places.try_emplace(player.name, participants.size());
            if (is_new) participants.push_back({player.name, player.className, player.specName, player.role});
            auto& participant = participants[place->second];
            participant.totalDamage += player.damageDone;
            participant.totalHealing += player.healingDone;
            participant.deaths += player.deaths;
        }
    }
    std::ranges::stable_sort(participants, std::ranges::greater(), &Participant::totalDamage);
    return participants;
}

std::string zone_by_boss(const std::vector<FightDetail>& fights) {
    const auto boss = std::ranges::find_if(fights, [](const auto& fight) { return fight.summary.isBoss; });
    return boss == fights.end() ? "Azeroth Raid / Dungeon" : std::string(boss->summary.name);
}

std::string make_title(std::string_view wish, const CombatLogAnalysis& analysis) {
    if (!trim(wish).empty()) return std::string(trim(wish));
    if (analysis.bossKills == 0) return analysis.zoneName + " Combat Log";
    return analysis.zoneName + " (" + std::to_string(analysis.bossKills) + " Boss Kills)";
}

struct LogEvent {
    std::uint64_t line;
    std::int64_t time;
    LogFields fields;
};

// Reads a log from its first line to its last. At most one pull is open at a time.
class Analysis {
public:
    explicit Analysis(const LogOrigin& origin)
        : flavor_(origin.flavor), facts_{names_->store.keep(trim(origin.realm))} {}

    void read(LogEvent& event);
    CombatLogAnalysis finish(const LogOrigin& origin);

private:
    void start_encounter(LogEvent& event);
    void end_encounter(LogEvent& event);
    void describe(const Combatant& combatant, std::int64_t time);
    void read_units(LogEvent& line, const EventName& name);
    const UnitMention& meet(std::string_view guidAndName);
    UnitInfo& info_of(Unit& player);
    void learn_owner(const EventName& name, LogFields& fields, std::size_t base);
    void learn(const UnitEvent& event);
    void follow_buff(const UnitEvent& event);
    void keep_fighting(const UnitEvent& event);
    void open(std::int64_t time, std::uint64_t line, std::uint32_t encounterId, std::string_view name,
        bool isEncounter);
    void close();

    std::string flavor_;
    std::shared_ptr<LogNames> names_ = std::make_shared<LogNames>();
    LogFacts facts_;              // its realm is for the players who have none of their own
    std::string_view zone_;       // kept with the names
    bool playersFought_ = false;  // each other
    std::optional<std::int64_t> first_;
    std::int64_t last_ = 0;
    std::optional<Pull> open_;
    std::vector<Pull> closed_;
};

void Analysis::read(LogEvent& event) {
    if (!first_) first_ = event.time;
    last_ = event.time;
    const auto& name = names_->events[event.fields[0]];
    switch (name.kind) {
        case EventKind::heading:
            return;
        case EventKind::zone_change:
            if (const auto zone = trimmed(event.fields[2]); !zone.empty()) zone_ = names_->store.keep(zone);
            return;
        case EventKind::combatant:
            return describe(read_combatant(event.fields), event.time);
        case EventKind::encounter_start:
            return start_encounter(event);
        case EventKind::encounter_end:
            return end_encounter(event);
        default:
            return read_units(event, name);
    }
}

void Analysis::start_encounter(LogEvent& event) {
    close();
    facts_.namesBosses = true;
    const auto id = parse_int_field(event.fields.find(1));
    auto name = std::string(event.fields[2]);
    if (name.empty()) name = "Encounter #" + std::to_string(id);
    open(event.time, event.line, id, names_->store.keep(name), true);
}

void Analysis::end_encounter(LogEvent& event) {
    if (!open_) return;
    open_->lastCombatMs = std::max(open_->lastCombatMs, event.time);
    auto& fight = open_->fight.summary;
    fight.rawEndLine = event.line;
    if (fight.encounterId == 0) fight.encounterId = parse_int_field(event.fields.find(1));
    fight.kill = parse_int_field(event.fields.find(5)) == 1;
    close();
}

void Analysis::open(std::int64_t time, std::uint64_t line, std::uint32_t encounterId, std::string_view name,
    bool isEncounter) {
    open_ = open_pull(time, line, encounterId, name, isEncounter);
    open_->zone = zone_;
}

void Analysis::close() {
    if (open_ && close_pull(*open_)) {
        if (zone_.empty()) zone_ = open_->zone;
        closed_.push_back(std::move(*open_));
    }
    open_.reset();
}

void Analysis::describe(const Combatant& combatant, std::int64_t time) {
    Unit& player = names_->units[combatant.guid];
    if (!player.player) return;
    if (const auto* spec = find_spec(combatant.spec, flavor_)) set_spec(info_of(player), *spec);
    for (const auto spellId : combatant.buffs) hold_buff(player, spellId, time);
}

// The unit that two fields name. The first mention tells who a player is.
const UnitMention& Analysis::meet(std::string_view guidAndName) {
    auto& mention = names_->mentions[guidAndName];
    if (mention.unit != nullptr) return mention;
    Unit& unit = names_->units[mention.guid];
    mention.unit = &unit;
    if (!unit.player || !mention.named) return mention;
    if (contains(mention.name, "-")) mention.name = names_->store.keep(shown_name(mention.name));

    if (facts_.realm.empty()) facts_.realm = mention.realm;
    auto& info = info_of(unit);
    if (info.name.empty()) info.name = mention.name, info.realm = mention.realm;
    return mention;
}

UnitInfo& Analysis::info_of(Unit& player) {
    if (player.info == nullptr) player.info = &names_->players.emplace_back();
    return *player.info;
}

void Analysis::read_units(LogEvent& line, const EventName& name) {
    const auto block = find_unit_block(line.fields);
    if (!block) return;
    const auto& source = meet(line.fields.pair(1));
    const auto& target = meet(line.fields.pair(block->target));
    learn_owner(name, line.fields, block->base);
    if (name.kind == EventKind::summon && source.unit->player && source.named && target.unit->npc) {
        target.unit->owner = source.unit;
    }
    Unit* owner = source.unit->player ? source.unit : source.unit->owner;
    UnitEvent event{name, line.fields, block->base, line.time, line.line, source, target, owner};
    event.buff = find_buff(event, *names_);
    learn(event);
    if (event.is_combat())
        keep_fighting(event);
    else if (event.is_duel())
        playersFought_ = true;
    if (open_) add_event(*open_, event, *names_);
    if (event.buff != nullptr) follow_buff(event);
}

// Pets that were called before the log began: the unit state has the owner behind the unit.
void Analysis::learn_owner(const EventName& name, LogFields& fields, std::size_t base) {
    const bool hasState =
        name.kind == EventKind::damage || name.kind == EventKind::heal || name.kind == EventKind::cast;
    if (!hasState) return;
    const auto state = name.swing ? base : base + 3;
    const auto owner = fields[state + 1];
    if (!is_player_guid(owner)) return;
    Unit& pet = names_->units[fields[state]];
    if (pet.npc && pet.owner == nullptr) pet.owner = &names_->units[owner];
}

void Analysis::follow_buff(const UnitEvent& event) {
    Spell& spell = *event.buff;
    if (!std::exchange(spell.buff, true))
        names_->buffs.insert_or_assign(spell.id, Buff{spell.name, spell.aura});
    Unit& player = *event.target.unit;
    if (event.name.kind == EventKind::aura_removed) {
        lose_buff(player, spell.id);
    } else {
        hold_buff(player, spell.id, event.time);
    }
}

void Analysis::learn(const UnitEvent& event) {
    const Unit& unit = *event.source.unit;
    if (!event.name.has_spell || !unit.player || unit.info == nullptr || unit.info->specLocked) return;
    if (!event.fields.has(event.base + 1)) return;
    note_signature_spell(*unit.info, names_->spells[event.fields.pair(event.base)].signature);
}

// A blow keeps the open fight going. After a pause it begins a new one.
void Analysis::keep_fighting(const UnitEvent& event) {
    const bool paused = open_ && milliseconds_between(open_->lastCombatMs, event.time) >= trashGapMs;
    if (paused && !open_->isEncounter) close();
    if (!open_) {
        const auto& hostile = event.on_hostile() ? event.target : event.source;
        const auto name = hostile.name.empty() ? "Combat Pull" : hostile.name;
        open(event.time, event.line, 0, name, false);
    }
    open_->lastCombatMs = event.time;
}

CombatLogAnalysis Analysis::finish(const LogOrigin& origin) {
    close();
    if (closed_.empty()) {
        throw Failure(
            playersFought_
                ? "This combat log only has fights between players, which are not analysed."
                : "No valid combat encounters or damage events were found in this WoWCombatLog file.");
    }
    CombatLogAnalysis analysis{.flavor = origin.flavor, .names = names_};
    analysis.startedAt = *first_ / 1'000;
    analysis.durationMs =
        static_cast<std::uint64_t>(std::max<std::int64_t>(milliseconds_between(*first_, last_), 0));
    for (auto& pull : closed_) {
        const auto zone = pull.zone;
        const auto startMs = pull.startMs;
        analysis.fights.push_back(finish_fight(std::move(pull), facts_, *names_));
        auto& fight = analysis.fights.back().summary;
        fight.fightId = static_cast<std::uint32_t>(analysis.fights.size());
        fight.startOffsetMs = std::max<std::int64_t>(milliseconds_between(*first_, startMs), 0);
        if (fight.isBoss) (fight.kill ? analysis.bossKills : analysis.wipes) += 1;
        if (fight.isBoss && !zone.empty()) zone_ = zone;  // and not where everybody went afterwards
    }
    analysis.participants = merge_players(analysis.fights);
    analysis.zoneName = zone_.empty() ? zone_by_boss(analysis.fights) : std::string(zone_);
    analysis.realm = !facts_.realm.empty()        ? std::string(facts_.realm)
                     : origin.flavor == "forever" ? "Forever"
                                                  : "Unknown";
    analysis.title = make_title(origin.title, analysis);
    return analysis;
}

}  // namespace

CombatLogAnalysis analyze_combat_log(LogLines& lines, const LogOrigin& origin) {
    Analysis analysis(origin);
    LogClock clock(origin.year);
    LogEvent event;
    for (std::string_view text; lines.next(text);) {
        const auto line = split_log_line(text);
        const auto time = line ? clock.read(line->header) : std::nullopt;
        if (!time) continue;
        event.line = lines.number();
        event.time = *time;
        split_log_fields(line->event, event.fields);
        analysis.read(event);
    }
    return analysis.finish(origin);
}

}  // namespace tallowick
