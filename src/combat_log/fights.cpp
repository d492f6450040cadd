#include "fights.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <unordered_map>

#include "failure.h"
#include "fight_end.h"
#include "knowledge.h"
#include "log_line.h"
#include "log_text.h"
#include "workers.h"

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

// Reads a log, or a part of one, from its first line to its last. At most one pull is open at a time.
class Analysis {
public:
    explicit Analysis(const LogOrigin& origin)
        : knowledge_(origin.flavor, trim(origin.realm)), clock_(origin.year) {}

    void read(LogLines lines);
    void take_over(const Knowledge& before) { knowledge_.take_over(before); }
    const Knowledge& knowledge() const { return knowledge_; }

    // Whether nothing of the part before reaches into this one but what it taught: a boss is pulled here, and
    // no New Year lies between them.
    bool begins_anew_after(const Analysis& before) const;

    friend CombatLogAnalysis finish(std::vector<Analysis> parts, const LogOrigin& origin);

private:
    void read(LogEvent& event);
    void start_encounter(LogEvent& event);
    void end_encounter(LogEvent& event);
    void keep_fighting(const UnitEvent& event);
    void open(std::int64_t time, std::uint64_t line, std::uint32_t encounterId, std::string_view name,
        bool isEncounter);
    void close();

    Knowledge knowledge_;
    LogClock clock_;
    std::vector<LinePlace> places_;
    bool beginsWithBoss_ = false;
    bool namesBosses_ = false;
    bool playersFought_ = false;  // each other
    std::optional<std::int64_t> first_;
    std::int64_t last_ = 0;
    std::optional<Pull> open_;
    std::vector<Pull> closed_;
};

// `linesBefore` is how many lines the log has before these.
template <class Read>
void read_events(LogLines& lines, LogClock& clock, std::uint64_t linesBefore, Read read) {
    LogEvent event;
    for (std::string_view text; lines.next(text);) {
        const auto line = split_log_line(text);
        const auto time = line ? clock.read(line->header) : std::nullopt;
        if (!time) continue;
        event.line = linesBefore + lines.number();
        event.time = *time;
        split_log_fields(line->event, event.fields);
        read(event);
    }
}

void Analysis::read(LogLines lines) {
    const auto before = knowledge_.lines;
    read_events(lines, clock_, before, [&](LogEvent& event) { read(event); });
    knowledge_.lines += lines.number();
    for (const auto& place : lines.places()) places_.push_back({before + place.lines, place.bytes});
}

void Analysis::read(LogEvent& event) {
    const auto& name = knowledge_.names->events[event.fields[0]];
    if (!first_) {
        first_ = event.time;
        beginsWithBoss_ = name.kind == EventKind::encounter_start;
    }
    last_ = event.time;
    if (name.kind == EventKind::encounter_start) return start_encounter(event);
    if (name.kind == EventKind::encounter_end) return end_encounter(event);

    auto deed = knowledge_.read(event, name);
    if (!deed) return;
    if (deed->is_combat()) keep_fighting(*deed);
    playersFought_ = playersFought_ || deed->is_duel();
    if (open_) add_event(*open_, *deed, *knowledge_.names);
    knowledge_.follow_buff(*deed);
}

void Analysis::start_encounter(LogEvent& event) {
    close();
    namesBosses_ = true;
    const auto id = parse_int_field(event.fields.find(1));
    auto name = std::string(event.fields[2]);
    if (name.empty()) name = "Encounter #" + std::to_string(id);
    open(event.time, event.line, id, knowledge_.names->store.keep(name), true);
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

void Analysis::open(std::int64_t time, std::uint64_t line, std::uint32_t encounterId, std::string_view name,
    bool isEncounter) {
    open_ = open_pull(time, line, encounterId, name, isEncounter);
    open_->zone = knowledge_.zone();
}

void Analysis::close() {
    if (open_ && close_pull(*open_)) closed_.push_back(std::move(*open_));
    open_.reset();
}

bool Analysis::begins_anew_after(const Analysis& before) const {
    return beginsWithBoss_ && before.first_ && !passes_new_year(before.last_, *first_);
}

void add_fight(CombatLogAnalysis& analysis, Pull&& pull, std::int64_t logStartMs) {
    auto& fight = analysis.fights.emplace_back(std::move(pull.fight)).summary;
    fight.fightId = static_cast<std::uint32_t>(analysis.fights.size());
    fight.startOffsetMs = std::max<std::int64_t>(milliseconds_between(logStartMs, pull.startMs), 0);
    if (fight.isBoss) (fight.kill ? analysis.bossKills : analysis.wipes) += 1;
    // A log is named by where the raid was, and not by where everybody went afterwards.
    if (!pull.zone.empty() && (fight.isBoss || analysis.zoneName.empty())) analysis.zoneName = pull.zone;
}

CombatLogAnalysis finish(std::vector<Analysis> parts, const LogOrigin& origin) {
    const auto& knowledge = parts.back().knowledge_;
    auto& names = *knowledge.names;
    LogFacts facts{.realm = knowledge.realm(), .startMs = parts.front().first_.value_or(0)};
    bool playersFought = false;
    std::vector<Pull> pulls;
    for (auto& part : parts) {
        part.close();
        facts.namesBosses = facts.namesBosses || part.namesBosses_;
        playersFought = playersFought || part.playersFought_;
        std::ranges::move(part.closed_, std::back_inserter(pulls));
    }
    // The end of the log knows best who the players are.
    for (auto& pull : pulls) {
        for (auto& player : pull.players) player.unit = &names.units[player.unit->text];
    }
    in_parallel(pulls.size(), [&](std::size_t at) { finish_fight(pulls[at], facts, names); });

    CombatLogAnalysis analysis{.flavor = origin.flavor, .zoneName = std::string(knowledge.zone())};
    for (auto& pull : pulls) add_fight(analysis, std::move(pull), facts.startMs);
    for (const auto& part : parts) {
        analysis.names.push_back(part.knowledge_.names);
        analysis.places.insert(analysis.places.end(), part.places_.begin(), part.places_.end());
    }
    if (analysis.fights.empty()) {
        throw Failure(
            playersFought
                ? "This combat log only has fights between players, which are not analysed."
                : "No valid combat encounters or damage events were found in this WoWCombatLog file.");
    }
    const auto duration = milliseconds_between(facts.startMs, parts.back().last_);
    analysis.startedAt = facts.startMs / 1'000;
    analysis.durationMs = static_cast<std::uint64_t>(std::max<std::int64_t>(duration, 0));
    analysis.participants = merge_players(analysis.fights);
    if (analysis.zoneName.empty()) analysis.zoneName = zone_by_boss(analysis.fights);
    analysis.realm = !facts.realm.empty()         ? std::string(facts.realm)
                     : origin.flavor == "forever" ? "Forever"
                                                  : "Unknown";
    analysis.title = make_title(origin.title, analysis);
    return analysis;
}

void learn(Knowledge& knowledge, LogLines lines, std::int64_t year) {
    LogClock clock(year);
    read_events(lines, clock, 0, [&](LogEvent& event) {
        const auto deed = knowledge.read(event, knowledge.names->events[event.fields[0]]);
        if (deed) knowledge.follow_buff(*deed);
    });
    knowledge.lines = lines.number();
}

// Reads all parts at once: first for what they teach, which is half the work, then with what those before
// them taught. The first part knows enough, and nobody learns from the last.
std::vector<Analysis> read_at_once(const OpenPart& open, std::size_t count, const LogOrigin& origin) {
    std::vector<Analysis> parts;
    std::vector<Knowledge> taught;
    for (std::size_t part = 0; part != count; ++part) {
        parts.emplace_back(origin);
        taught.emplace_back(origin.flavor, trim(origin.realm));
    }
    in_parallel(count - 1, [&](std::size_t at) {
        if (at != 0) return learn(taught[at], open(at), origin.year);
        parts[0].read(open(0));
        taught[0] = parts[0].knowledge();
    });
    in_parallel(count - 1, [&](std::size_t before) {
        auto& part = parts[before + 1];
        for (std::size_t at = 0; at <= before; ++at) part.take_over(taught[at]);
        part.read(open(before + 1));
    });
    return parts;
}

}  // namespace

CombatLogAnalysis analyze_combat_log(const OpenPart& open, std::size_t count, const LogOrigin& origin) {
    if (count > 1) {
        auto parts = read_at_once(open, count, origin);
        const auto joint = std::ranges::adjacent_find(
            parts, [](const auto& before, const auto& part) { return !part.begins_anew_after(before); });
        if (joint == parts.end()) return finish(std::move(parts), origin);
    }
    std::vector<Analysis> whole;
    whole.emplace_back(origin);
    for (std::size_t part = 0; part != count; ++part) whole[0].read(open(part));
    return finish(std::move(whole), origin);
}

}  // namespace tallowick
