#include "left_out.h"

#include <algorithm>

#include "quest_chains.h"
#include "quest_log.h"
#include "step_progress.h"
#include "step_text.h"

namespace tallowick {
namespace {

const GuideCompanionLive unseen;

// Whether a step is a part of a quest's work that does not need the other parts.
bool is_plain_work(const GuideStep& step) { return step.category == "objectives" && !comes_last(step); }

}  // namespace

LeftOut::LeftOut(const GuideRoute& route, const GuideRouteSettings& settings, const StepStatuses& progress,
    const GuideCompanionLive* live)
    : route_(route), settings_(settings), live_(live ? *live : unseen), isSeen_(live) {
    for (std::size_t position = 0; position != route.size(); ++position) {
        statuses_.push_back(effective_step_status(progress, *route[position]));
        questsOfSteps_.push_back(collect_step_quest_ids(*route[position], settings));
        for (const auto id : questsOfSteps_.back()) note_step(position, id);
        for (const auto* objective : deciding_objectives(*route[position], settings)) {
            if (objective->questId) quests_[*objective->questId].name = objective->quest;
        }
    }
    // A quest's prerequisites only count if the route has them before the quest. So the quests are decided in
    // the route's order.
    for (std::size_t position = 0; position != route.size(); ++position) {
        for (const auto id : questsOfSteps_[position]) decide_quest(id);
        waiting_.push_back(decide_waiting(position));
    }
}

void LeftOut::decide_quest(QuestId id) {
    auto& quest = quests_[id];
    if (quest.isForgone) return;
    quest.isForgone = is_given_up(id, quest) || is_barred(id);
    quest.isHalted = !is_taken(id) && waits_for_quest(id);
}

// Whether the player postponed the visit to a dungeon in which a step is done, or an earlier visit.
bool LeftOut::is_in_shut_dungeon(const GuideStep& step) const {
    return step.path && shutDungeons_.contains(*step.path) && step.category != "turn-in";
}

// Whether a step has to wait for an earlier one, as far as it is about this quest.
bool LeftOut::is_held(std::size_t position, QuestId id) const {
    const auto& quest = quests_.at(id);
    return quest.isHalted || (quest.lacksWork && !is_plain_work(*route_[position]));
}

// Whether a step has to wait for an earlier one. A step for several quests waits if nothing is left to do for
// the others.
bool LeftOut::decide_waiting(std::size_t position) {
    const auto& step = *route_[position];
    const auto status = statuses_[position];
    const auto wanted = wanted_quests(position);
    auto& held = held_.emplace_back();
    std::ranges::copy_if(wanted, std::back_inserter(held), [&](QuestId id) { return is_held(position, id); });
    const bool isWaiting =
        is_in_shut_dungeon(step) || (!held.empty() && std::ranges::all_of(wanted, [&](QuestId id) {
            return is_among(held, id) || is_proved(position, id);
        }));
    if (is_entrance(step) && status == "deferred") shutDungeons_.insert(*step.path);
    if (is_entrance(step) && (status == "done" || status == "skipped")) shutDungeons_.erase(*step.path);
    if (status == "done" || (status.empty() && !isWaiting)) return isWaiting;
    for (const auto id : wanted) {
        auto& quest = quests_.at(id);
        if (!quest.isCompleted && !is_proved(position, id))
            (is_plain_work(step) ? quest.lacksWork : quest.isHalted) = true;
    }
    return isWaiting;
}

void LeftOut::note_step(std::size_t position, QuestId id) {
    auto& quest = quests_[id];
    const auto& step = *route_[position];
    const auto status = statuses_[position];
    if (step.category == "objectives") quest.work.push_back(position);
    if (status == "done" && !isSeen_) {
        quest.isTaken |= step.category == "accept";
        quest.isCompleted |= step.category == "turn-in";
    } else if (status == "skipped") {
        quest.skipsTaking |= step.category == "accept";
        quest.skipsEnd |= step.category == "turn-in";
    }
}

// Whether the game proves that a step is done, as far as it is about this quest.
bool LeftOut::is_proved(std::size_t position, QuestId id) const {
    return is_proved_done(*route_[position], settings_, {id}, live_);
}

// A player who skips a part of a quest still does the others.
bool LeftOut::skips_work(const Quest& quest) const {
    const auto isSkipped = [&](std::size_t position) { return statuses_[position] == "skipped"; };
    return std::ranges::any_of(quest.work, isSkipped) &&
           std::ranges::all_of(quest.work,
               [&](std::size_t position) { return isSkipped(position) || is_only_made(*route_[position]); });
}

bool LeftOut::is_work_proved(QuestId id, std::size_t except) const {
    const auto& work = quests_.at(id).work;
    return !work.empty() && std::ranges::all_of(work, [&](std::size_t position) {
        return position == except || is_proved(position, id);
    });
}

bool LeftOut::has_open_work(QuestId id) const {
    return !std::ranges::all_of(quests_.at(id).work, [&](std::size_t position) { return is_done(position); });
}

bool LeftOut::is_taken(QuestId id) const {
    const auto quest = quests_.find(id);
    const bool isMarked = quest != quests_.end() && (quest->second.isTaken || quest->second.isCompleted);
    return isMarked || is_completed(live_, id) || find_active_quest(live_, id);
}

// If the player does a skipped quest after all, its turn-in and its follow-up quests return to the route.
bool LeftOut::is_given_up(QuestId id, const Quest& quest) const {
    if (quest.isCompleted || is_completed(live_, id)) return false;
    const auto* logged = find_active_quest(live_, id);
    return quest.skipsEnd || (skips_work(quest) && !(logged && logged->complete)) ||
           (quest.skipsTaking && !is_taken(id));
}

// Whether the quest can no longer be had: the character took another quest that excludes it, or gave up or
// lost one of its prerequisites.
bool LeftOut::is_barred(QuestId id) const {
    if (is_taken(id)) return false;
    const auto closings = quest_closings().find(id);
    if (closings != quest_closings().end() &&
        std::ranges::any_of(closings->second, [&](QuestId other) { return is_taken(other); }))
        return true;
    const auto chain = quest_chains().find(id);
    if (chain == quest_chains().end()) return false;
    return std::ranges::any_of(chain->second, [&](const auto& either) {
        const auto isKnown = [&](bool forgone) {
            return std::ranges::any_of(either, [&](QuestId before) { return is_forgone(before) == forgone; });
        };
        return isKnown(true) && !isKnown(false);
    });
}

std::optional<bool> LeftOut::is_forgone(QuestId id) const {
    const auto quest = quests_.find(id);
    if (quest == quests_.end()) return is_completed(live_, id) ? std::optional(false) : std::nullopt;
    if (quest->second.isForgone) return quest->second.isForgone;
    return is_taken(id) ? std::optional(false) : std::nullopt;
}

// Whether a prerequisite of the quest has to wait and the route has no other quest that could replace it.
bool LeftOut::waits_for_quest(QuestId id) const {
    const auto chain = quest_chains().find(id);
    return chain != quest_chains().end() && std::ranges::any_of(chain->second, [&](const auto& either) {
        const auto isWaiting = [&](QuestId before) {
            return quests_.contains(before) && (quests_.at(before).isHalted || quests_.at(before).lacksWork);
        };
        const auto serves = [&](QuestId before) {
            return is_completed(live_, before) ||
                   (quests_.contains(before) && is_forgone(before) != true && !isWaiting(before));
        };
        return std::ranges::any_of(either, isWaiting) && std::ranges::none_of(either, serves);
    });
}

std::vector<std::uint32_t> LeftOut::wanted_quests(std::size_t position) const {
    auto wanted = questsOfSteps_[position];
    std::erase_if(wanted, [&](QuestId id) { return is_forgone(id) == true; });
    return wanted;
}

std::vector<std::uint32_t> LeftOut::current_quests(std::size_t position) const {
    auto current = wanted_quests(position);
    std::erase_if(current, [&](QuestId id) { return is_among(held_[position], id); });
    return current;
}

bool LeftOut::is_left_out(std::size_t position) const {
    return !questsOfSteps_[position].empty() && wanted_quests(position).empty();
}

std::vector<std::string> LeftOut::steps() const {
    std::vector<std::string> steps;
    for (std::size_t position = 0; position != route_.size(); ++position) {
        if (statuses_[position].empty() && is_left_out(position)) steps.push_back(route_[position]->id);
    }
    return steps;
}

std::vector<std::string> LeftOut::waiting() const {
    std::vector<std::string> steps;
    for (std::size_t position = 0; position != route_.size(); ++position) {
        if (is_open(position) && is_put_off(position)) steps.push_back(route_[position]->id);
    }
    return steps;
}

std::vector<std::string> LeftOut::quests_in_log() const {
    std::vector<std::string> names;
    for (const auto& logged : live_.activeQuests) {
        const auto quest = quests_.find(logged.questId);
        if (quest != quests_.end() && quest->second.isForgone == true && !quest->second.name.empty())
            names.push_back(quest->second.name);
    }
    return names;
}

std::vector<const GuideStep*> find_skipped_with(
    const GuideStep& step, const std::vector<GuideStep>& steps, const GuideCharacterRecord& character) {
    const auto isFinished = [&](const GuideStep* it) {
        const auto status = effective_step_status(character.progress, *it);
        return status == "done" || status == "skipped";
    };
    GuideRoute visit;
    bool hasEntered = false;
    for (const auto* it : build_character_route(character.settings, steps)) {
        if (it->path != step.path) continue;
        visit.push_back(it);
        hasEntered |= is_entrance(*it) && effective_step_status(character.progress, *it) == "done";
    }
    if (!step.path || visit.empty() || (hasEntered && !is_entrance(step))) return {&step};

    // The character was in the dungeon before. Quests that it finished there are still turned in.
    if (hasEntered) visit.erase(visit.begin(), std::ranges::find(visit, step.id, &GuideStep::id));
    std::erase_if(visit, isFinished);
    std::set<std::uint32_t> left;
    for (const auto* it : visit) {
        const auto quests = collect_step_quest_ids(*it, *character.settings);
        if (it->category != "turn-in") left.insert(quests.begin(), quests.end());
    }
    GuideRoute skipped;
    bool isWanted = false;  // the step leads to a turn-in that is not skipped
    for (auto position = visit.size(); position-- != 0;) {
        const auto& it = *visit[position];
        const auto quests = collect_step_quest_ids(it, *character.settings);
        if (!quests.empty())
            isWanted = hasEntered && it.category == "turn-in" && !left.contains(quests.front());
        if (!isWanted || is_entrance(it)) skipped.push_back(&it);
    }
    return skipped;
}

}  // namespace tallowick
