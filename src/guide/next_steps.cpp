#include "next_steps.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <span>
#include <unordered_map>

#include "official_guide.h"
#include "quest_chains.h"
#include "quest_log.h"
#include "step_progress.h"
#include "step_text.h"
#include "travels.h"

namespace tallowick {
namespace {

using QuestId = std::uint32_t;
using Positions = std::vector<std::size_t>;  // on the route

void move_to_front(Positions& positions, std::size_t index) {
    std::rotate(positions.begin(), positions.begin() + index, positions.begin() + index + 1);
}

// The game's last data about a character, updated with the steps that the player has marked since: while the
// game runs, it writes nothing. Steps before the position `firstNew` are not counted as news.
class LatestNews {
public:
    LatestNews(const GuideRoute& route, const GuideRouteSettings& settings, const LeftOut& leftOut,
        const GuideCompanionLive& live, const StepStatuses& told, std::size_t firstNew)
        : news_(live) {
        const GuideStep* last = nullptr;
        bool isLastNew = false;
        for (std::size_t position = 0; position != route.size(); ++position) {
            if (!leftOut.is_done(position)) continue;
            const auto& step = *route[position];
            const bool isNew = position >= firstNew && effective_step_status(told, step) != "done";
            for (const auto id : leftOut.wanted_quests(position)) {
                const bool hasMoreWork = is_brief(step, settings) || leftOut.has_open_work(id);
                auto& highest = isNew && note(step, id, hasMoreWork) ? marked_ : told_;
                highest = std::max(highest, step.targetLevel.value_or(0));
            }
            if (each(step.locations).empty()) continue;
            last = &step;
            isLastNew = isNew;
        }
        const bool hasLeft = isLastNew && last->category == "travel" && !is_here(*last, live);
        if (marked_ != 0 || hasLeft) news_.zone.reset();
        // Characters may be below the level of the steps that they do. If the player has finished steps for
        // two more levels, the character has gained about two levels.
        const auto before = std::max(told_, live.level);
        if (marked_ > before) news_.level += marked_ - before;
        std::ranges::sort(news_.completedQuestIds);
    }

    const GuideCompanionLive& get() const { return news_; }

private:
    // Whether a finished step tells something about its quest that the game's data do not show yet. If so,
    // adds it.
    bool note(const GuideStep& step, std::uint32_t id, bool hasMoreWork) {
        if (std::ranges::find(news_.completedQuestIds, id) != news_.completedQuestIds.end()) return false;
        const auto logged = std::ranges::find(news_.activeQuests, id, &GuideActiveQuestLive::questId);
        const bool isLogged = logged != news_.activeQuests.end();
        if (step.category == "accept" && !isLogged) {
            news_.activeQuests.push_back({id});
        } else if (step.category == "objectives" && isLogged && !logged->complete && !hasMoreWork) {
            logged->complete = true;
        } else if (step.category == "turn-in") {
            if (isLogged) news_.activeQuests.erase(logged);
            news_.completedQuestIds.push_back(id);
        } else {
            return false;
        }
        return true;
    }

    GuideCompanionLive news_;
    // The highest level of finished steps: when the game last wrote its data, and now.
    std::uint32_t told_ = 0, marked_ = 0;
};

class Outlook {
public:
    Outlook(const GuideRoute& route, const GuideRouteSettings& settings, const LeftOut& leftOut,
        const GuideCompanionLive& live)
        : route_(route), settings_(settings), leftOut_(leftOut), live_(live) {
        for (std::size_t position = 0; position != route.size(); ++position) {
            for (const auto id : leftOut.quests_of(position)) positionsOfQuests_[id].push_back(position);
            // Steps inside a dungeon have no locations, but its name.
            knowsZone_ |= is_here(*route[position], live) || route[position]->section == live.zone;
        }
    }

    Positions list_pending() const;
    void put_best_first(Positions& pending) const;
    bool waits_for_level(std::size_t position) const;
    std::optional<std::uint32_t> next_level() const;  // the next level at which more steps can be done
    std::optional<std::size_t> find_ahead(const GuideCompanionLive& told) const;
    void mind_the_log(Positions& pending, std::size_t size) const;

private:
    bool is_locked(std::size_t position) const { return unlock_level(*route_[position]) > live_.level; }
    bool is_logged(QuestId id) const { return find_active_quest(live_, id); }
    bool is_taken(QuestId id) const { return is_completed(live_, id) || is_logged(id); }
    bool is_ready_to_turn_in(QuestId id) const {
        const auto* logged = find_active_quest(live_, id);
        return logged && (logged->complete || leftOut_.is_work_proved(id));
    }
    // A quest without objectives is never complete in the log.
    bool can_turn_in(QuestId id) const {
        const auto* logged = find_active_quest(live_, id);
        return is_ready_to_turn_in(id) || (logged && logged->objectivesText.value_or("").empty());
    }

    std::optional<std::pair<std::size_t, std::size_t>> find_work(const Positions& pending) const;
    std::optional<std::size_t> find_work_ahead() const;
    std::optional<std::size_t> find_postponed_work(std::size_t end) const;
    bool is_elsewhere(const GuideStep& step) const;
    bool is_possible(std::size_t position) const;
    bool is_left_behind(std::size_t position, std::size_t later) const;
    bool loses_any(std::span<const std::size_t> pending, std::size_t position) const;
    bool can_come_first(const Positions& pending, std::size_t index) const;
    bool is_waiting(QuestId quest) const;
    bool is_too_early(std::size_t position) const;
    bool has_locked_step(QuestId quest) const;
    double score(std::size_t position) const;

    const GuideRoute& route_;
    const GuideRouteSettings& settings_;
    const LeftOut& leftOut_;
    const GuideCompanionLive& live_;
    std::unordered_map<QuestId, Positions> positionsOfQuests_;
    bool knowsZone_ = false;  // the game writes zones in the player's language, so the zone may be unknown
};

bool Outlook::is_elsewhere(const GuideStep& step) const {
    return knowsZone_ && !each(step.locations).empty() && !is_here(step, live_);
}

// The first steps that can be done now. Lessons in another zone are only used if there is nothing else: the
// next trainer on the way also teaches what was missed.
Positions Outlook::list_pending() const {
    Travels travels(route_, leftOut_, live_.zone);
    Positions lessons;
    bool isWaiting = false;  // there are steps for a higher level
    for (std::size_t position = 0; position != route_.size() && !travels.is_full(); ++position) {
        if (!leftOut_.is_open(position) || leftOut_.is_put_off(position)) continue;
        if (is_locked(position)) {
            isWaiting = true;
            if (travels.is_deed(position)) travels.lead_to(position);
            continue;
        }
        const auto& step = *route_[position];
        const bool isLater = step.category == "train" && is_elsewhere(step) &&
                             !find_trainer_here(step, route_, settings_, live_);
        if (isLater) {
            lessons.push_back(position);
        } else {
            travels.add(position);
        }
    }
    auto pending = travels.take();
    return pending.empty() && !isWaiting ? lessons : pending;
}

// Whether a step is so far before a finished one that the program would skip it as left behind.
bool Outlook::is_left_behind(std::size_t position, std::size_t later) const {
    constexpr std::size_t farBehind = 25;
    const auto& step = *route_[position];
    const auto& quests = leftOut_.quests_of(position);
    return !step.path && !quests.empty() && later - position > farBehind && !is_brief(step, settings_) &&
           !leftOut_.is_kept(position) &&
           std::ranges::none_of(quests, [&](QuestId id) { return is_logged(id); }) &&
           !is_worth_staying(step, live_);
}

// Whether the quest log allows a step now.
bool Outlook::is_possible(std::size_t position) const {
    const auto& step = *route_[position];
    return std::ranges::all_of(leftOut_.current_quests(position), [&](QuestId id) {
        if (step.category == "turn-in") return is_completed(live_, id) || can_turn_in(id);
        if (step.category != "objectives") return true;
        return is_taken(id) && (!comes_last(step) || leftOut_.is_work_proved(id, position));
    });
}

// Whether one of these pending steps, which only wait, would be skipped if the character goes on to a step.
bool Outlook::loses_any(std::span<const std::size_t> pending, std::size_t position) const {
    return std::ranges::any_of(pending,
        [&](std::size_t earlier) { return earlier < position && is_left_behind(earlier, position); });
}

// Whether the character can do a step of the list before the steps in front of it.
bool Outlook::can_come_first(const Positions& pending, std::size_t index) const {
    return is_possible(pending[index]) && !loses_any({pending.data(), index}, pending[index]);
}

// Whether a quest is not offered yet, because a prerequisite is still open on the route or in the quest log.
bool Outlook::is_waiting(QuestId quest) const {
    const auto chain = quest_chains().find(quest);
    return chain != quest_chains().end() && std::ranges::any_of(chain->second, [&](const auto& either) {
        const auto isAhead = [&](QuestId id) { return positionsOfQuests_.contains(id) || is_logged(id); };
        const auto isCompleted = [&](QuestId id) { return is_completed(live_, id); };
        return std::ranges::any_of(either, isAhead) && std::ranges::none_of(either, isCompleted);
    });
}

// Whether a step takes a quest that is not offered yet.
bool Outlook::is_too_early(std::size_t position) const {
    return route_[position]->category == "accept" &&
           std::ranges::any_of(leftOut_.current_quests(position),
               [&](QuestId id) { return !is_taken(id) && is_waiting(id); });
}

bool Outlook::has_locked_step(QuestId quest) const {
    const auto positions = positionsOfQuests_.find(quest);
    return positions != positionsOfQuests_.end() &&
           std::ranges::any_of(positions->second,
               [&](std::size_t position) { return leftOut_.is_open(position) && is_locked(position); });
}

// Whether a step has to wait until the character has the level for its quest, or for the one before it.
bool Outlook::waits_for_level(std::size_t position) const {
    return std::ranges::any_of(leftOut_.current_quests(position), [&](QuestId quest) {
        if (is_taken(quest)) return false;
        if (route_[position]->category != "accept" && has_locked_step(quest)) return true;
        return is_waiting(quest) && std::ranges::any_of(quest_chains().at(quest), [&](const auto& either) {
            return std::ranges::any_of(either, [&](QuestId id) { return has_locked_step(id); });
        });
    });
}

double Outlook::score(std::size_t position) const {
    const auto& step = *route_[position];
    const auto& quests = leftOut_.quests_of(position);
    const bool isHere = is_here(step, live_);
    const auto isAny = [&](auto test) { return std::ranges::any_of(quests, test); };
    double score = is_too_early(position) ? -9999 : -0.05 * static_cast<double>(position + 1);
    if (step.category == "turn-in" && isAny([&](QuestId id) { return is_ready_to_turn_in(id); })) {
        score += 100;
    } else if (step.category == "objectives" && isHere && isAny([&](QuestId id) { return is_logged(id); })) {
        score += 65;
    } else if (isHere) {
        score += 40;
    }
    const auto trained = train_level_of_step(step);
    if (step.category == "train" && trained && *trained <= live_.level) score += 35;
    if (step.category == "accept" && isHere) score += 25;
    if (!step.targetLevel) return score;
    const auto apart = std::abs(static_cast<int>(*step.targetLevel) - static_cast<int>(live_.level));
    return score + (apart <= 1 ? 20 : apart <= 2 ? 10 : 0);
}

// Moves the step to do now to the front. Usually that is the first of the route that can be done. If it is in
// another zone, it only wins if it is a travel step or one of the first steps of a new character. Otherwise
// the step with the best score wins, if its score is clearly better.
void Outlook::put_best_first(Positions& pending) const {
    constexpr double clearly = 20;
    for (std::size_t index = 0; index != pending.size(); ++index) {
        const auto& step = *route_[pending[index]];
        if (is_too_early(pending[index]) || !can_come_first(pending, index)) continue;
        if (is_elsewhere(step) && !is_entry(step) && step.category != "travel") break;
        return move_to_front(pending, index);
    }
    std::size_t best = 0;
    double most = waits_for_level(pending[0]) ? -std::numeric_limits<double>::infinity() : score(pending[0]);
    for (std::size_t index = 1; index != pending.size(); ++index) {
        const auto own = score(pending[index]);
        if (own <= most + clearly || !can_come_first(pending, index)) continue;
        best = index;
        most = own;
    }
    move_to_front(pending, best);
}

// Finds the first possible step in the character's zone for a quest that it took earlier than the route says.
std::optional<std::size_t> Outlook::find_ahead(const GuideCompanionLive& told) const {
    for (std::size_t position = 0; position != route_.size(); ++position) {
        const auto& step = *route_[position];
        const auto open = open_level(step);
        if (!open || *open > live_.level || !leftOut_.is_open(position) || !is_locked(position)) continue;
        if (step.path || step.category == "accept" || !is_here(step, told)) continue;
        const auto isAhead = [&](QuestId id) {
            return is_logged(id) && is_locked(positionsOfQuests_.at(id).front());
        };
        const auto isReady = [&](QuestId id) {
            return step.category == "turn-in" ? is_ready_to_turn_in(id) : is_taken(id);
        };
        const auto quests = leftOut_.current_quests(position);
        if (std::ranges::any_of(quests, isAhead) && std::ranges::all_of(quests, isReady)) return position;
    }
    return std::nullopt;
}

// The first pending step that takes no quest and is possible. Returns its place in the list, or that of the
// journey that leads to it, and its position. Nobody travels only for notes and repairs.
std::optional<std::pair<std::size_t, std::size_t>> Outlook::find_work(const Positions& pending) const {
    std::optional<std::size_t> journey;
    for (std::size_t index = 0; index != pending.size(); ++index) {
        const auto& step = *route_[pending[index]];
        const bool goesOn = is_way(step) && (index == 0 || !is_way(*route_[pending[index - 1]]));
        if (goesOn) journey = index;
        const bool isByTheWay = step.category == "note" || step.category == "supplies";
        const bool isWork = !is_way(step) && !(journey && isByTheWay);
        if (isWork && step.category != "accept" && is_possible(pending[index]))
            return std::pair(journey.value_or(index), pending[index]);
    }
    return std::nullopt;
}

// The first possible step for a quest in the log, wherever it is on the route.
std::optional<std::size_t> Outlook::find_work_ahead() const {
    for (std::size_t position = 0; position != route_.size(); ++position) {
        const bool isWork = is_quest_step(*route_[position]) && route_[position]->category != "accept";
        const bool isFree = !is_locked(position) && !leftOut_.is_put_off(position);
        if (isWork && isFree && leftOut_.is_open(position) && is_possible(position)) return position;
    }
    return std::nullopt;
}

std::optional<std::size_t> Outlook::find_postponed_work(std::size_t end) const {
    for (std::size_t position = 0; position != end; ++position) {
        const auto& step = *route_[position];
        const bool hasWork = !leftOut_.quests_of(position).empty() || is_entrance(step);
        const bool isFree = !is_locked(position) && !leftOut_.is_put_off(position);
        if (!leftOut_.is_postponed(position) || !hasWork || !isFree) continue;
        if (step.category != "accept" && is_possible(position)) return position;
    }
    return std::nullopt;
}

// If the quest log has no room for the next quests, a step that takes no quest comes first, wherever it is on
// the route. If pending steps would get lost by it, one that the player has postponed is better.
void Outlook::mind_the_log(Positions& pending, std::size_t size) const {
    const auto quests = leftOut_.current_quests(pending[0]);
    const auto count = std::ranges::count_if(quests, [&](QuestId id) { return !is_taken(id); });
    if (route_[pending[0]]->category != "accept" || live_.activeQuests.size() + count <= size) return;
    const auto listed = find_work(pending);
    const auto work = listed ? std::optional(listed->second) : find_work_ahead();
    const bool isGood = work && !loses_any(pending, *work);
    const auto postponed = isGood ? std::nullopt : find_postponed_work(*std::ranges::max_element(pending));
    if (listed && !postponed) return move_to_front(pending, listed->first);
    if (const auto first = postponed ? postponed : work) pending.insert(pending.begin(), *first);
}

std::optional<std::uint32_t> Outlook::next_level() const {
    std::optional<std::uint32_t> lowest;
    for (std::size_t position = 0; position != route_.size(); ++position) {
        if (!leftOut_.is_open(position) || !is_locked(position) || leftOut_.is_put_off(position)) continue;
        const auto level = unlock_level(*route_[position]);
        lowest = std::min(lowest.value_or(level), level);
    }
    return lowest;
}

}  // namespace

std::uint32_t unlock_level(const GuideStep& step) {
    constexpr std::uint32_t early = 2;
    const auto trained = step.category == "train" ? train_level_of_step(step) : std::nullopt;
    const auto suited = std::max(step.targetLevel.value_or(0), early) - early;
    return std::max({trained.value_or(0), suited, open_level(step).value_or(0)});
}

const GuideLocation* find_trainer_here(const GuideStep& lesson, const GuideRoute& route,
    const GuideRouteSettings& settings, const GuideCompanionLive& live) {
    const auto level = lesson.category == "train" ? train_level_of_step(lesson) : std::nullopt;
    const bool isOfToday = level && *level <= live.level && live.level < *level + 2;
    if (!isOfToday || each(lesson.locations).empty() || is_here(lesson, live)) return nullptr;
    for (const auto* step : route) {
        if (step->category != "train" || !train_level_of_step(*step)) continue;
        for (const auto& location : each(step->locations)) {
            if (location.zone == live.zone && audience_matches(location.audience, settings)) return &location;
        }
    }
    return nullptr;
}

GuideUpNext find_next_steps(const GuideRoute& route, const GuideRouteSettings& settings,
    const LeftOut& leftOut, const GuideCompanionLive& live, const std::optional<std::string>& chosen,
    const StepStatuses& told, std::size_t questLogSize) {
    const std::size_t wanted = std::ranges::find(route, chosen, &GuideStep::id) - route.begin();
    // If the player goes back to a finished step, the open steps before it were marked, too. They do not
    // count as done now.
    const bool hasGoneBack = wanted != route.size() && effective_step_status(told, *route[wanted]) == "done";
    const LatestNews news(route, settings, leftOut, live, told, hasGoneBack ? wanted : 0);
    const Outlook outlook(route, settings, leftOut, news.get());
    auto pending = outlook.list_pending();
    if (wanted != route.size() && leftOut.is_open(wanted)) {
        std::erase(pending, wanted);
        pending.insert(pending.begin(), wanted);
    } else {
        if (!pending.empty()) outlook.put_best_first(pending);
        if (!pending.empty() && outlook.waits_for_level(pending[0])) pending.clear();
        // The next step is in another zone or needs a higher level. Before that, the character does quests
        // here that it took early.
        const bool leadsAway = pending.empty() || !is_here(*route[pending[0]], live);
        if (const auto ahead = leadsAway ? outlook.find_ahead(live) : std::nullopt)
            pending.insert(pending.begin(), *ahead);
        if (!pending.empty()) outlook.mind_the_log(pending, questLogSize);
    }
    GuideUpNext next;
    for (const auto position : pending) next.steps.push_back(route[position]->id);
    if (pending.empty()) next.level = outlook.next_level();
    return next;
}

}  // namespace tallowick
