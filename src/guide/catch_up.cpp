#include "catch_up.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <set>

#include "joined_marks.h"
#include "official_guide.h"
#include "quest_chains.h"
#include "quest_log.h"
#include "reopened.h"
#include "route.h"
#include "step_progress.h"
#include "step_text.h"
#include "text.h"
#include "travels.h"

namespace tallowick {
namespace {

// The lowest level at which a character can do the step.
std::uint32_t unlock_level(const GuideStep& step) {
    constexpr std::uint32_t early = 2;
    const auto trained = step.category == "train" ? train_level_of_step(step) : std::nullopt;
    const auto suited = std::max(step.targetLevel.value_or(0), early) - early;
    return std::max({trained.value_or(0), suited, open_level(step).value_or(0)});
}

// Whether a step is not too easy yet for a character of this level.
bool is_still_due(const GuideStep& step, std::uint32_t level) {
    const auto trained = step.category == "train" ? train_level_of_step(step) : std::nullopt;
    return step.targetLevel.value_or(0) >= level && !(trained && *trained <= level);
}

// A character on its route, together with what the game says of the character.
class Journey {
public:
    Journey(GuideCharacterRecord& character, const GuideCompanionLive& live, const GuideDataset& dataset)
        : character_(character),
          live_(live),
          route_(build_character_route(character.settings, dataset.steps)),
          isForever_(std::ranges::any_of(
              route_, [](const auto* step) { return is_of_forever(step->questId.value_or(0)); })) {
        if (!route_.empty()) plan_ = find_class_spec_plan(dataset.classGuides, *character.settings);
    }

    std::size_t count() const { return marked_; }
    // The level of the next open step. Unless the player asks for the catch-up, steps that were reopened do
    // not show that the character is too high for the others, and neither do the journeys to them.
    std::optional<std::uint32_t> next_level(bool isAsked = false) const;

    void mark_proved_steps();
    void mark_steps_behind(std::size_t anchor, bool catchUp);
    std::optional<std::size_t> find_anchor() const;
    void skip_outleveled_steps(std::uint32_t level, bool isAsked = false);
    bool begin_at_entry();

private:
    std::string_view status_of(const GuideStep& step) const {
        return effective_step_status(character_.progress, step);
    }
    void mark(const GuideStep& step, std::string_view status) {
        mark_step(character_, step.id, status);
        ++marked_;
    }
    // Gives a step a status because it must be over, though no quest proves it. Steps that the player has
    // reopened stay open.
    void pass(const GuideStep& step, std::string_view status) {
        if (!character_.keptOpen.contains(step.id)) mark(step, status);
    }
    // Steps that the character skips together with a quest get no status, so that they return if the player
    // takes the quest after all.
    LeftOut left_out() const { return {route_, *character_.settings, character_.progress, &live_}; }
    std::vector<std::uint32_t> quests_of(const GuideStep& step) const {
        return collect_step_quest_ids(step, *character_.settings);
    }
    bool is_any_active(const std::vector<std::uint32_t>& quests) const {
        return std::ranges::any_of(quests, [&](std::uint32_t id) { return find_active_quest(live_, id); });
    }

    bool is_on_offer(std::uint32_t quest, const std::set<std::uint32_t>& doable) const;
    bool is_work_here(const GuideStep& step, const std::set<std::uint32_t>& doable) const;
    void keep_followers(std::set<std::uint32_t> quests);
    std::string_view training_priority(const GuideStep& step, std::uint32_t level) const;
    std::string_view personal_status(const GuideStep& step) const;
    const GuideStep* newest_training(std::size_t boundary, std::uint32_t level) const;
    std::optional<std::size_t> find_entry() const;
    std::optional<std::size_t> find_beginning() const;

    GuideCharacterRecord& character_;
    const GuideCompanionLive& live_;
    const GuideRoute route_;
    const bool isForever_;
    const GuideSpecPlan* plan_ = nullptr;
    std::vector<std::size_t> proved_;  // positions on the route, in ascending order
    std::size_t marked_ = 0;
};

std::optional<std::uint32_t> Journey::next_level(bool isAsked) const {
    const auto leftOut = left_out();
    std::uint32_t highest = 1;
    for (std::size_t position = 0; position != route_.size(); ++position) {
        const auto& step = *route_[position];
        if (!leftOut.is_open(position) || leftOut.is_put_off(position) || (!isAsked && is_way(step)))
            continue;
        highest = std::max(highest, step.targetLevel.value_or(1));
        if (isAsked || !character_.keptOpen.contains(step.id)) return highest;
    }
    return std::nullopt;
}

// The priority that the class plan gives to a training step. Empty if the character's level is too low for
// that training.
std::string_view Journey::training_priority(const GuideStep& step, std::uint32_t level) const {
    const auto trained = train_level_of_step(step);
    if (!plan_ || step.category != "train" || !trained || *trained > level) return {};
    const auto row = std::ranges::find(plan_->training, *trained, &GuideLevelTraining::level);
    return row == plan_->training.end() ? std::string_view() : row->priority;
}

// The status of a step without quests, as the character's level and hearthstone prove it.
std::string_view Journey::personal_status(const GuideStep& step) const {
    if (step.category == "train")
        return training_priority(step, live_.level) == "skip-visit" ? "skipped" : "";
    if (const auto level = reach_level_of_step(step)) return live_.level >= *level ? "done" : "";
    // Routes come back to some inns. If the hearthstone is set to an inn now, a step for the same inn at a
    // much higher level is still open.
    constexpr std::uint32_t soon = 2;
    const auto inn = hearthstone_of_step(step);
    const bool isSet = !inn.empty() && contains(lower(live_.bindLocation.value_or("")), inn);
    return isSet && step.targetLevel.value_or(0) <= live_.level + soon ? "done" : "";
}

// The player has postponed these quests and does one of them now. What follows lies far behind the others and
// must not be skipped because of that.
void Journey::keep_followers(std::set<std::uint32_t> quests) {
    add_followers(quests, route_, *character_.settings);
    for (const auto* step : route_) {
        const auto isKept = [&](std::uint32_t id) { return quests.contains(id); };
        if (!status_of(*step).empty() || std::ranges::none_of(quests_of(*step), isKept)) continue;
        if (character_.keptOpen.insert(step->id).second) note_concluded_mark(character_, step->id);
    }
}

void Journey::mark_proved_steps() {
    const auto leftOut = left_out();
    for (std::size_t position = 0; position != route_.size(); ++position) {
        const auto& step = *route_[position];
        const auto status = status_of(step);
        if (status == "skipped") continue;
        const auto quests = leftOut.wanted_quests(position);
        const bool proved = !quests.empty() && is_proved_done(step, *character_.settings, quests, live_);
        if (proved && !step.path) proved_.push_back(position);
        if (status == "done") continue;
        if (proved) {
            if (status == "deferred") keep_followers({quests.begin(), quests.end()});
            mark(step, "done");
        } else if (status.empty() && leftOut.quests_of(position).empty()) {
            const auto earned = personal_status(step);
            if (!earned.empty()) pass(step, earned);
        }
    }
}

// The last proved step. Single proofs far ahead on the route are ignored.
std::optional<std::size_t> Journey::find_anchor() const {
    constexpr std::size_t opening = 26, near = 41;
    for (auto i = proved_.size(); i-- != 0;) {
        const auto position = proved_[i];
        const bool followsOne = i != 0 && position - proved_[i - 1] < near;
        const bool leadsToOne = i + 1 != proved_.size() && proved_[i + 1] - position < near;
        if (position < opening || followsOne || leadsToOne) return position;
    }
    return std::nullopt;
}

void Journey::mark_steps_behind(std::size_t anchor, bool catchUp) {
    constexpr std::size_t farBehind = 25, behind = 6;
    const auto leftOut = left_out();
    const Travels travels(route_, leftOut, live_.zone);
    for (std::size_t position = 0; position != anchor; ++position) {
        const auto& step = *route_[position];
        if (!leftOut.is_open(position)) continue;
        // Steps for the character's own level stay open: the player may have postponed a journey or a lesson.
        const bool isOver = live_.level == 0 || step.targetLevel.value_or(0) < live_.level;
        if (step.path || (!isOver && step.category != "note")) {
            if (travels.is_past(position, anchor)) pass(step, "done");
            continue;
        }
        const bool sameSection = step.section == route_[anchor]->section;
        const auto quests = quests_of(step);
        const auto distance = anchor - position;
        if (quests.empty()) {
            const bool isAhead = sameSection && reach_level_of_step(step).value_or(0) > live_.level;
            // Once the character has moved on, notes and journeys behind it are over, even if they were
            // reopened together with other steps.
            const bool isGone = step.category == "note" || (is_way(step) && character_.chosen != step.id);
            if (isGone) character_.keptOpen.erase(step.id);
            if (!isAhead) pass(step, "done");
        } else if (is_brief(step, *character_.settings)) {
            pass(step, "done");
        } else if (!leftOut.is_kept(position) && !is_any_active(quests) && !is_worth_staying(step, live_) &&
                   (distance > farBehind || (catchUp && distance >= behind && !sameSection))) {
            pass(step, "skipped");
        }
    }
}

// The last important training of the class before the boundary.
const GuideStep* Journey::newest_training(std::size_t boundary, std::uint32_t level) const {
    for (auto position = boundary; position-- != 0;) {
        const auto& step = *route_[position];
        if (training_priority(step, level) == "essential" && status_of(step).empty()) return &step;
    }
    return nullptr;
}

// If the player asks for the catch-up, the character will go on somewhere else. So it also skips reopened
// steps, those that could still be done here, and dungeons on the way.
void Journey::skip_outleveled_steps(std::uint32_t level, bool isAsked) {
    const auto next = next_level(isAsked);
    if (level < 3 || !next || level < *next + 2) return;
    const auto ahead = std::ranges::find_if(
        route_, [&](auto* step) { return !step->path && step->targetLevel.value_or(1) + 1 >= level; });
    const std::size_t boundary = ahead - route_.begin();

    if (isAsked) character_.keptOpen.clear();
    const auto* kept = newest_training(boundary, level);
    const auto leftOut = left_out();
    for (std::size_t position = 0; position != boundary; ++position) {
        const auto& step = *route_[position];
        if (&step == kept || !leftOut.is_open(position)) continue;
        const auto quests = quests_of(step);
        const auto completed = [&](std::uint32_t id) { return is_completed(live_, id); };
        if (!quests.empty() && std::ranges::all_of(quests, completed)) {
            mark(step, "done");
        } else if (leftOut.is_kept(position) || is_any_active(quests) ||
                   (!isAsked && !quests.empty() && is_worth_staying(step, live_))) {
            continue;
        } else if (step.essential != true) {
            if (isAsked || !is_still_due(step, level)) pass(step, "skipped");
        } else if (level > step.targetLevel.value_or(1) + 8 && mentions_flight_path(step)) {
            pass(step, "deferred");
        }
    }
}

// Whether a quest is offered to the character: each prerequisite is completed or one of the `doable` quests.
bool Journey::is_on_offer(std::uint32_t quest, const std::set<std::uint32_t>& doable) const {
    const auto isTaken = [&](std::uint32_t id) {
        return is_completed(live_, id) || find_active_quest(live_, id);
    };
    const auto closings = quest_closings().find(quest);
    const bool isClosed =
        closings != quest_closings().end() && std::ranges::any_of(closings->second, isTaken);
    if (isTaken(quest) || isClosed) return false;
    const auto isOpen = [&](std::uint32_t id) { return doable.contains(id) || is_completed(live_, id); };
    const auto exists = [&](std::uint32_t id) { return isForever_ || !is_of_forever(id); };
    const auto chain = quest_chains().find(quest);
    return chain == quest_chains().end() || std::ranges::all_of(chain->second, [&](const auto& either) {
        return std::ranges::any_of(either, isOpen) || std::ranges::none_of(either, exists);
    });
}

// Whether a step offers a quest that the character can start in its zone, or continues a quest of its log.
bool Journey::is_work_here(const GuideStep& step, const std::set<std::uint32_t>& doable) const {
    if (unlock_level(step) > live_.level || !is_worth_staying(step, live_)) return false;
    const auto quests = quests_of(step);
    if (step.category != "accept") {
        return std::ranges::any_of(quests, [&](std::uint32_t id) {
            const auto* logged = find_active_quest(live_, id);
            return logged && (logged->complete || step.category != "turn-in");
        });
    }
    return !step.path && step.conditions.empty() &&
           std::ranges::any_of(quests, [&](std::uint32_t id) { return is_on_offer(id, doable); });
}

// The best first step for a character that has not followed the guide: one for its level, in its own zone if
// possible. The companion in the game uses the same rules.
std::optional<std::size_t> Journey::find_entry() const {
    constexpr int elsewhere = 6, outgrown = 20;
    const int level = live_.level;
    std::optional<std::size_t> best;
    int least = std::numeric_limits<int>::max();
    for (std::size_t position = 0; position != route_.size(); ++position) {
        const auto& step = *route_[position];
        const int apart = level - static_cast<int>(step.targetLevel.value_or(0));
        const bool isNear = is_work_here(step, {});
        const int detour = std::abs(apart) + (isNear ? 0 : elsewhere + (apart > 1 ? outgrown : 0));
        if (detour >= least || (!isNear && !is_entry(step)) || unlock_level(step) > live_.level) continue;
        best = position;
        least = detour;
    }
    return best;
}

// The position where the character continues: behind the last thing it has done if that fits its level, else
// at a good step to start with.
std::optional<std::size_t> Journey::find_beginning() const {
    const auto anchor = find_anchor(), entry = find_entry();
    const bool isOnTheWay = anchor && route_[*anchor]->targetLevel.value_or(0) + 2 >= live_.level;
    return isOnTheWay && !(entry && is_here(*route_[*entry], live_)) ? *anchor + 1 : entry;
}

// Marks everything before the character's starting point as passed, except for quests in its log and quests
// that it can do in its zone.
bool Journey::begin_at_entry() {
    constexpr std::uint32_t opening = 5;
    const auto beginning = live_.level <= opening ? std::nullopt : find_beginning();
    std::set<std::uint32_t> doable;
    for (std::size_t position = 0; position != beginning.value_or(0); ++position) {
        const auto& step = *route_[position];
        const auto quests = quests_of(step);
        if (is_work_here(step, doable)) doable.insert(quests.begin(), quests.end());
        const bool isDoable = is_quest_step(step) &&
                              (is_any_active(quests) || std::ranges::any_of(quests, [&](std::uint32_t id) {
                                  return doable.contains(id);
                              }));
        const bool isRead = quests.empty() || !is_quest_step(step);
        if (status_of(step).empty() && !isDoable) mark(step, isRead ? "done" : "skipped");
    }
    return beginning.has_value();
}

}  // namespace

std::size_t compute_level_catch_up(GuideCharacterRecord& character, std::uint32_t level,
    const GuideCompanionLive* live, const GuideDataset& dataset) {
    static const GuideCompanionLive unseen;
    Journey journey(character, live ? *live : unseen, dataset);
    journey.skip_outleveled_steps(level, true);
    return journey.count();
}

std::size_t sync_progress_from_quest_log(GuideCharacterRecord& character, const GuideCompanionLive& live,
    const GuideDataset& dataset, bool catchUp) {
    const bool knowsNothing =
        live.completedQuestIds.empty() && live.activeQuests.empty() && !live.bindLocation && live.level < 2;
    if (knowsNothing) return 0;
    const bool isFirst = character.progress.empty() && character.undo.empty() && character.keptOpen.empty();
    Journey journey(character, live, dataset);
    journey.mark_proved_steps();
    if (isFirst && journey.begin_at_entry()) catchUp = false;
    if (const auto anchor = journey.find_anchor()) journey.mark_steps_behind(*anchor, catchUp);

    const auto next = journey.next_level();
    if (live.level <= 11 || !next || live.level < *next + (catchUp ? 2 : 3)) return journey.count();
    const auto former = character.progress;
    const auto synced = journey.count();
    journey.skip_outleveled_steps(live.level);
    if (journey.count() != synced && !former.empty() && !isFirst) remember_for_undo(character, former);
    return journey.count();
}

}  // namespace tallowick
