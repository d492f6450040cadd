#include "fights.h"

#include <algorithm>
#include <future>
#include <iterator>
#include <optional>
#include <set>
#include <unordered_map>

#include "calendar.h"
#include "counts.h"
#include "failure.h"
#include "fight_end.h"
#include "knowledge.h"
#include "log_game.h"
#include "log_line.h"
#include "log_text.h"
#include "raiders.h"
#include "workers.h"

namespace tallowick {
namespace {

constexpr std::size_t fieldsAhead = 16;  // this value gave the best results
constexpr std::int64_t trashGapMs = 26'001;
constexpr std::int64_t bossGapMs = 180'000;     // a boss is never out of reach for so long
constexpr std::int64_t longestPauseMs = 1'000;  // the longest pause between attacks while a fight is going on

// Each player's role is the one that they had for most of the time.
std::vector<Participant> merge_players(const std::vector<FightDetail>& fights) {
    std::vector<Participant> participants;
    std::vector<Counts<ClassSpecRole>> callings;
    std::unordered_map<std::string_view, std::size_t> indexes;
    for (const auto& fight : fights) {
        for (const auto& player : fight.players) {
            const auto [index, is_new] = indexes.try_emplace(player.name, participants.size());
            if (is_new) {
                participants.push_back({player.name});
                callings.emplace_back();
            }
            callings[index->second].add(
                {player.className, player.specName, player.role}, fight.summary.durationMs);
            auto& participant = participants[index->second];
            participant.totalDamage += player.damageDone;
            participant.totalHealing += player.healingDone;
            participant.deaths += player.deaths;
        }
    }
    for (std::size_t i = 0; i != participants.size(); ++i) {
        const auto& [className, specName, role] = callings[i].most().first;
        participants[i].className = className;
        participants[i].specName = specName;
        participants[i].role = role;
    }
    std::ranges::stable_sort(participants, std::ranges::greater(), &Participant::totalDamage);
    return participants;
}

// If two players have the same name, the realm is added, as in the game.
void tell_namesakes_apart(const std::vector<Pull>& pulls, TextStore& store) {
    std::unordered_map<std::string_view, std::set<UnitInfo*>> players;
    for (const auto& pull : pulls) {
        for (const auto& player : pull.players) {
            if (auto* info = player.unit->info) players[info->name].insert(info);
        }
    }
    for (const auto& [name, namesakes] : players) {
        const auto is_at_home = [&](const UnitInfo* info) {
            return info->realm == (*namesakes.begin())->realm;
        };
        if (std::ranges::all_of(namesakes, is_at_home)) continue;
        for (auto* info : namesakes) {
            if (!info->realm.empty())
                info->name = store.keep(std::string(name) + "-" + std::string(info->realm));
        }
    }
}

// The players behind the units in one part of the log, from the data of the whole log.
Players find_players(const LogNames& part, LogNames& whole) {
    Players players;
    for (const auto& unit : part.units) {
        auto& info = players.emplace_back();
        if (unit.info == nullptr) continue;
        auto* known = whole.units[unit.text].info;
        if (known != nullptr && known->casts == nullptr) known->casts = unit.info->casts;
        info = known;
    }
    return players;
}

std::string zone_by_boss(const std::vector<FightDetail>& fights) {
    const auto boss = std::ranges::find_if(fights, [](const auto& fight) { return fight.summary.isBoss; });
    return boss == fights.end() ? "Azeroth Raid / Dungeon" : std::string(boss->summary.name);
}

// `raids` are the places where bosses were killed.
std::string make_title(
    std::string_view wish, const CombatLogAnalysis& analysis, const std::vector<std::string>& raids) {
    if (!trim(wish).empty()) return std::string(trim(wish));
    if (analysis.bossKills == 0) return analysis.zoneName + " Combat Log";
    const auto where = raids.empty() ? analysis.zoneName : join(raids, " & ");
    return where + " (" + std::to_string(analysis.bossKills) + " Boss Kills)";
}

constexpr std::uint64_t wholeLog = UINT64_MAX;
constexpr std::int64_t anyLeapYear = 2024;  // used if only the time between two lines matters

// What happened after the last attack of a fight against weak enemies. It only belongs to the fight if
// another attack follows soon.
struct Pause {
    struct Event {
        UnitEvent event;
        std::size_t size;  // of its text
    };
    std::vector<Event> events;
    std::string texts;  // of the events, one behind the other
};

// Reads a log, or a part of one, from its first to its last line. Only one pull can be open at a time.
class Analysis {
public:
    Analysis(const LogOrigin& origin, std::optional<Game> game)
        : knowledge_(game, trim(origin.realm)), clock_(origin.year) {}

    void take_over(const Knowledge& before) { knowledge_.take_over(before); }

    // Stops at the first boss pull after this byte.
    void read(LogLines lines, std::uint64_t end = wholeLog);

    struct FightEnd {
        std::uint64_t place;
        bool lacksStart;  // of a boss fight
        std::int64_t startMs, lastCombatMs;
    };

    // Reads one line of a log that the game is still writing. Returns the end of the fight that it ends.
    std::optional<FightEnd> follow(LogEvent& event, const LogLines& lines);

    // Whether a fight ends with the log. One against weak enemies does, but a boss fight never does.
    bool ends_with_fight();

    // The fight at the end of the log, as if it ended there.
    std::optional<FightEnd> last_fight(const LogLines& lines) const;

    // Whether the year may have changed between the part before and this one.
    bool may_begin_a_year(const Analysis& before) const;

    friend CombatLogAnalysis finish(std::vector<Analysis> parts, const LogOrigin& origin);

private:
    void read(LogEvent& event, const EventName& name);
    void start_encounter(LogEvent& event);
    void end_encounter(LogEvent& event);
    void keep_fighting(const UnitEvent& event);
    std::int64_t pause_before(const UnitEvent& event) const;
    bool is_over_before(const UnitEvent& event) const;
    bool is_in_pause(const UnitEvent& event) const;
    void put_off(const UnitEvent& event);
    void end_pause(bool pullGoesOn);
    void open(std::int64_t time, std::uint64_t line, std::uint32_t encounterId, std::string_view name,
        bool isEncounter);
    void close();

    Knowledge knowledge_;
    LogClock clock_;
    std::vector<LinePlace> places_;
    bool namesBosses_ = false;
    bool playersFought_ = false;  // each other
    std::optional<std::int64_t> first_;
    std::int64_t last_ = 0;
    std::optional<Pull> open_;
    Pause pause_;  // what has happened since the last attack
    LogFields pausedFields_;
    std::vector<Pull> closed_;
};

// Reads the lines that begin before `end`, until `read` has enough. Returns their number. `linesBefore` is
// the number of lines before this part of the log.
template <class Read>
std::uint64_t read_events(
    LogLines& lines, LogClock& clock, std::uint64_t linesBefore, std::uint64_t end, Read read) {
    LogEvent event;
    std::uint64_t count = 0;
    for (std::string_view text; lines.next(text) && lines.place() < end; count = lines.number()) {
        const auto line = split_log_line(text);
        const auto time = line ? clock.read(line->header) : std::nullopt;
        if (!time) continue;
        event.line = linesBefore + lines.number();
        event.time = *time;
        split_log_fields(line->event, event.fields, fieldsAhead);
        if (!read(event)) break;
    }
    return count;
}

void Analysis::read(LogLines lines, std::uint64_t end) {
    const auto before = knowledge_.lines;
    read_events(lines, clock_, before, wholeLog, [&](LogEvent& event) {
        const auto& name = knowledge_.names->events[event.fields[0]];
        if (name.kind == EventKind::encounter_start && lines.place() >= end) return false;
        read(event, name);
        return true;
    });
    for (const auto& place : lines.places()) places_.push_back({before + place.lines, place.bytes});
}

std::optional<Analysis::FightEnd> Analysis::follow(LogEvent& event, const LogLines& lines) {
    const auto& name = knowledge_.names->events[event.fields[0]];
    read(event, name);
    if (closed_.empty()) return std::nullopt;
    const auto& fight = closed_.back();
    const bool isNamedAtEnd = name.kind == EventKind::encounter_end;
    const FightEnd end{isNamedAtEnd ? lines.next_place() : lines.place(),
        isNamedAtEnd && !fight.isEncounter,
        fight.startMs,
        fight.lastCombatMs};
    closed_.clear();
    return end;
}

bool Analysis::ends_with_fight() {
    if (!open_ || open_->isEncounter) return false;
    close();
    return !closed_.empty();
}

std::optional<Analysis::FightEnd> Analysis::last_fight(const LogLines& lines) const {
    if (!open_) return std::nullopt;
    return FightEnd{lines.next_place(), false, open_->startMs, open_->lastCombatMs};
}

void Analysis::read(LogEvent& event, const EventName& name) {
    if (!first_) first_ = event.time;
    last_ = event.time;
    if (name.kind == EventKind::encounter_start) return start_encounter(event);
    if (name.kind == EventKind::encounter_end) return end_encounter(event);

    auto deed = knowledge_.read(event, name);
    if (!deed) return;
    if (open_ && is_over_before(*deed)) close();
    if (deed->is_combat()) keep_fighting(*deed);
    playersFought_ = playersFought_ || deed->is_duel();
    if (is_in_pause(*deed)) return put_off(*deed);
    end_pause(true);
    if (open_)
        add_event(*open_, *deed, *knowledge_.names);
    else
        knowledge_.follow_cast(*deed);
    knowledge_.follow_buff(*deed);
}

std::int64_t Analysis::pause_before(const UnitEvent& event) const {
    return milliseconds_between(open_->lastCombatMs, event.time);
}

// The game writes the end of a boss fight, but not if the player has left the dungeon. After the player's
// return there is another fight.
bool Analysis::is_over_before(const UnitEvent& event) const {
    if (open_->isEncounter) return event.is_combat() && pause_before(event) >= bossGapMs;
    return pause_before(event) >= trashGapMs;
}

bool Analysis::is_in_pause(const UnitEvent& event) const {
    return open_ && !open_->isEncounter && pause_before(event) > longestPauseMs && !event.is_kill();
}

void Analysis::put_off(const UnitEvent& event) {
    if (event.name.kind == EventKind::other) return;  // these events do not matter for a pull
    const auto text = event.fields.text();
    pause_.events.push_back({event, text.size()});
    pause_.texts += text;
}

void Analysis::end_pause(bool pullGoesOn) {
    std::string_view texts = pause_.texts;
    for (const auto& [event, size] : pause_.events) {
        if (pullGoesOn) {
            split_log_fields(texts.substr(0, size), pausedFields_, fieldsAhead);
            auto again = event.in(pausedFields_);
            add_event(*open_, again, *knowledge_.names);
        }
        knowledge_.follow_buff(event);
        texts.remove_prefix(size);
    }
    pause_.events.clear();
    pause_.texts.clear();
}

void Analysis::start_encounter(LogEvent& event) {
    close();
    namesBosses_ = true;
    const auto id = parse_int_field(event.fields.find(1));
    auto name = std::string(event.fields[2]);
    if (name.empty()) name = "Encounter #" + std::to_string(id);
    open(event.time, event.line, id, knowledge_.names->store.keep(name), true);
    open_->groupSize = parse_int_field(event.fields.find(4));
}

void Analysis::end_encounter(LogEvent& event) {
    namesBosses_ = true;
    if (!open_) return;
    end_pause(true);
    open_->lastCombatMs = std::max(open_->lastCombatMs, event.time);
    auto& fight = open_->fight.summary;
    fight.rawEndLine = event.line;
    if (fight.encounterId == 0) fight.encounterId = parse_int_field(event.fields.find(1));
    // The log may lack the beginning, which would have told the name.
    const auto name = event.fields[2];
    if (!open_->isEncounter && !name.empty()) fight.name = knowledge_.names->store.keep(name);
    open_->groupSize = parse_int_field(event.fields.find(4));
    fight.kill = parse_int_field(event.fields.find(5)) == 1;
    close();
}

// An attack keeps the fight open or starts a new one.
void Analysis::keep_fighting(const UnitEvent& event) {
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
    end_pause(false);
    if (open_ && close_pull(*open_, knowledge_.names->game)) closed_.push_back(std::move(*open_));
    open_.reset();
}

bool Analysis::may_begin_a_year(const Analysis& before) const {
    return !first_ || !before.first_ || passes_new_year(before.last_, *first_);
}

void add_fight(CombatLogAnalysis& analysis, Pull&& pull, std::int64_t logStartMs) {
    auto& fight = analysis.fights.emplace_back(std::move(pull.fight)).summary;
    fight.fightId = static_cast<std::uint32_t>(analysis.fights.size());
    fight.startOffsetMs = std::max<std::int64_t>(milliseconds_between(logStartMs, pull.startMs), 0);
    if (fight.isBoss && !fight.unfinished) (fight.kill ? analysis.bossKills : analysis.wipes) += 1;
    // The log is named after the place of the raid, not after the places to which the players went later.
    if (!pull.zone.empty() && (fight.isBoss || analysis.zoneName.empty())) analysis.zoneName = pull.zone;
}

CombatLogAnalysis finish(std::vector<Analysis> parts, const LogOrigin& origin) {
    const auto& knowledge = parts.back().knowledge_;
    auto& names = *knowledge.names;
    LogFacts facts{.realm = knowledge.realm(),
        .startMs = parts.front().first_.value_or(0),
        .namesBosses = knowledge.names_bosses()};
    bool playersFought = false;
    std::vector<Pull> pulls;
    auto& cutOff = parts.back().open_;
    if (cutOff && cutOff->isEncounter) cutOff->fight.summary.unfinished = true;
    for (auto& part : parts) {
        part.close();
        facts.namesBosses = facts.namesBosses || part.namesBosses_;
        playersFought = playersFought || part.playersFought_;
        for (auto& pull : part.closed_) pull.part = &part - parts.data();
        std::ranges::move(part.closed_, std::back_inserter(pulls));
    }
    for (const auto& part : parts) facts.players.push_back(find_players(*part.knowledge_.names, names));
    for (auto& pull : pulls) {
        for (auto& player : pull.players) player.unit = &names.units[player.unit->text];
    }
    tell_namesakes_apart(pulls, names.store);
    tell_who_is_who(pulls, names.game);
    in_parallel(pulls.size(), [&](std::size_t at) { finish_fight(pulls[at], facts, names); });

    CombatLogAnalysis analysis{.game = names.game, .zoneName = std::string(knowledge.zone())};
    std::vector<std::string> raids;
    for (auto& pull : pulls) {
        const bool isKill = pull.fight.summary.isBoss && pull.fight.summary.kill && !pull.zone.empty();
        if (isKill && std::ranges::find(raids, pull.zone) == raids.end()) raids.emplace_back(pull.zone);
        add_fight(analysis, std::move(pull), facts.startMs);
    }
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
    analysis.startedAt = (Wrapping{facts.startMs} + Wrapping{parts.front().clock_.ahead()}).value / 1'000;
    analysis.durationMs = static_cast<std::uint64_t>(std::max<std::int64_t>(duration, 0));
    analysis.participants = merge_players(analysis.fights);
    if (analysis.zoneName.empty()) analysis.zoneName = zone_by_boss(analysis.fights);
    analysis.realm = !facts.realm.empty()          ? std::string(facts.realm)
                     : names.game == Game::forever ? "Forever"
                                                   : "Unknown";
    analysis.title = make_title(origin.title, analysis, raids);
    return analysis;
}

// What the lines between two places of the log tell about players, pets and buffs. Later lines need this. A
// part can be read alone from its first boss pull (`start`) on. The lines before that belong to the part
// before.
struct Lesson {
    Knowledge before, behind;
    std::optional<std::uint64_t> start = {};
};

Lesson learn(const OpenLog& open, std::uint64_t begin, std::uint64_t end, const LogOrigin& origin,
    std::optional<Game> game) {
    const auto realm = trim(origin.realm);
    Lesson lesson{{game, realm}, {game, realm}};
    auto lines = open(begin == 0 ? 0 : begin - 1);
    if (begin == 0)
        lesson.start = 0;
    else
        lines.skip_rest_of_line();
    auto* knowledge = lesson.start ? &lesson.behind : &lesson.before;
    LogClock clock(origin.year);
    const auto count = read_events(lines, clock, 0, end, [&](LogEvent& event) {
        const auto& name = knowledge->names->events[event.fields[0]];
        if (name.kind == EventKind::encounter_start && !lesson.start) {
            lesson.start = lines.place();
            lesson.before.lines = event.line - 1;
            knowledge = &lesson.behind;
            return end != wholeLog;  // nothing comes after the last part that would need this
        }
        if (const auto deed = knowledge->read(event, name)) knowledge->follow_buff(*deed);
        return true;
    });
    knowledge->lines = count - lesson.before.lines;
    return lesson;
}

// Reads all parts of a log at the same time. The first pass finds what later parts need to know, which takes
// half of the time. The second pass reads everything, with the results of the first one.
std::vector<Analysis> read_at_once(const OpenLog& open, const std::vector<std::uint64_t>& cuts,
    const LogOrigin& origin, std::optional<Game> game) {
    const auto count = cuts.size() + 1;
    const auto begin_of = [&](std::size_t at) { return at == 0 ? 0 : at == count ? wholeLog : cuts[at - 1]; };
    std::vector<std::shared_future<Lesson>> lessons;
    for (std::size_t at = 0; at != count; ++at) {
        lessons.push_back(std::async(std::launch::deferred,
            [&, at] { return learn(open, begin_of(at), begin_of(at + 1), origin, game); }));
    }
    std::vector<std::optional<Analysis>> read(count);
    const auto read_part = [&](std::size_t at) {
        const auto& lesson = lessons[at].get();
        if (!lesson.start) return;
        auto& part = read[at].emplace(origin, game);
        for (std::size_t earlier = 0; earlier != at; ++earlier) {
            part.take_over(lessons[earlier].get().before);
            part.take_over(lessons[earlier].get().behind);
        }
        part.take_over(lesson.before);
        part.read(open(*lesson.start), begin_of(at + 1));
    };
    // A part can only be read when the first pass has finished for all parts before it. So each thread first
    // does as many parts of the first pass as there are threads. By then the results are usually there, and
    // no thread has to wait. The two passes do not use the same queue, because the next part of a packed log
    // may not be unpacked yet when another one can be read.
    const auto ahead = std::min(worker_threads(), count);
    std::vector<std::function<void()>> turns;
    for (std::size_t at = 0; at != count + ahead; ++at) {
        if (at < count) turns.push_back([&, at] { lessons[at].wait(); });
        if (at >= ahead) turns.push_back([&, at] { read_part(at - ahead); });
    }
    in_parallel(turns.size(), [&](std::size_t turn) { turns[turn](); });
    std::vector<Analysis> parts;
    for (auto& part : read) {
        if (part) parts.push_back(std::move(*part));
    }
    return parts;
}

}  // namespace

std::vector<LogPart> find_evenings(LogLines lines, LogPart known, std::int64_t pauseMs, bool isOver) {
    const auto another = [] { return Analysis({.year = anyLeapYear}, std::nullopt); };
    auto evening = another();
    std::vector evenings{known};
    std::optional<std::int64_t> before;
    bool isUnsent = known.begin == known.end && known.begin != 0;
    bool mayBeginInFight = false;
    LogClock clock(anyLeapYear);
    read_events(lines, clock, 0, wholeLog, [&](LogEvent& event) {
        if (!lines.is_whole()) return false;
        const auto place = lines.place();
        const auto pause = milliseconds_between(before.value_or(event.time), event.time);
        before = event.time;
        if (place < known.end) return true;
        if (std::exchange(isUnsent, false)) {
            evenings.back() = {place, place};
            mayBeginInFight = pause < bossGapMs;
        } else if (pause > pauseMs) {
            if (evening.ends_with_fight()) evenings.back().end = place;
            evenings.push_back({place, place});
            evening = another();
            mayBeginInFight = false;
        }
        if (const auto end = evening.follow(event, lines)) {
            auto& last = evenings.back();
            const bool isOfOthers = mayBeginInFight && end->lacksStart && last.begin == last.end;
            last = {isOfOthers ? end->place : last.begin, end->place};
        }
        return true;
    });
    if (isOver && evening.ends_with_fight()) evenings.back().end = lines.next_place();
    return evenings;
}

RaidBegin find_raid_begin(LogLines lines, const RaidStart& start, std::int64_t pauseMs) {
    Analysis analysis({.year = start.year}, std::nullopt);
    LogClock clock(start.year);
    const auto before_start = [&](std::int64_t time) {
        return milliseconds_between(time, clock.knows_utc() ? start.utcMs : start.localMs);
    };
    RaidBegin begin{lines.next_place()};
    std::optional<Analysis::FightEnd> last;
    const auto is_of_another = [&] { return last && before_start(last->lastCombatMs) > pauseMs; };
    const auto go_on = [&](const Analysis::FightEnd& fight) {
        const bool isAfterPause = last && milliseconds_between(last->lastCombatMs, fight.startMs) > pauseMs;
        if (!last || (isAfterPause && is_of_another()))
            begin = {last ? last->place : begin.place, before_start(fight.startMs)};
        last = fight;
    };
    read_events(lines, clock, 0, wholeLog, [&](LogEvent& event) {
        if (!lines.is_whole()) return false;
        if (const auto fight = analysis.follow(event, lines)) go_on(*fight);
        return true;
    });
    if (const auto fight = analysis.last_fight(lines)) go_on(*fight);
    return is_of_another() ? RaidBegin{last->place} : begin;
}

CombatLogAnalysis analyze_combat_log(
    const OpenLog& open, const std::vector<std::uint64_t>& cuts, const LogOrigin& origin) {
    const auto game = game_of_log(open(0), origin.game);
    if (!cuts.empty()) {
        auto parts = read_at_once(open, cuts, origin, game);
        const auto newYear = std::ranges::adjacent_find(
            parts, [](const auto& before, const auto& part) { return part.may_begin_a_year(before); });
        if (newYear == parts.end()) return finish(std::move(parts), origin);
    }
    std::vector<Analysis> whole;
    whole.emplace_back(origin, game).read(open(0));
    return finish(std::move(whole), origin);
}

}  // namespace tallowick
