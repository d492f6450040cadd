#pragma once

#include <unordered_map>

#include "guide_progress.h"
#include "route.h"

// What a character leaves out with a quest that it does without. The companion in the game knows the same
// rules.
namespace tallowick {

class LeftOut {
public:
    // `live` is what the game last said of the character; nullptr when it has said nothing.
    LeftOut(const GuideRoute& route, const GuideRouteSettings& settings, const StepStatuses& progress,
        const GuideCompanionLive* live);

    // The steps that are still to be done, but only for quests that the character does without.
    std::vector<std::string> steps() const;

    // Whether a step is done, and whether it is still to be done.
    bool is_done(std::size_t place) const { return statuses_[place] == "done"; }
    bool is_open(std::size_t place) const { return statuses_[place].empty() && !is_left_out(place); }

    // Whether a step is for a quest that the player has put off, or for one that comes after such a quest.
    bool is_put_off(std::size_t place) const;

    // The quests that decide a step, and those of them that the character does not do without.
    const std::vector<std::uint32_t>& quests_of(std::size_t place) const { return questsOfSteps_[place]; }
    std::vector<std::uint32_t> wanted_quests(std::size_t place) const;

    // The names of such quests in the log, which can be abandoned.
    std::vector<std::string> quests_in_log() const;

private:
    using QuestId = std::uint32_t;

    // Where the route deals with a quest, and what the statuses say of it.
    struct Quest {
        std::size_t first = 0;
        std::string name;
        // As marked. Where the game tells of quests, it knows better.
        bool isTaken = false, isCompleted = false;
        bool skipsTaking = false, skipsWork = false, skipsEnd = false;
        bool isPutOff = false;
        std::optional<bool> isForgone;  // unknown until the route has come to it
    };

    void note_step(std::size_t place, QuestId id);
    bool is_left_out(std::size_t place) const;
    bool is_taken(QuestId id) const;
    bool is_given_up(QuestId id, const Quest& quest) const;
    bool is_barred(QuestId id) const;
    bool waits_for_quest(QuestId id) const;
    std::optional<bool> is_forgone(QuestId id) const;

    const GuideRoute& route_;
    const GuideCompanionLive& live_;
    const bool isSeen_;                                // in the game
    std::vector<std::string_view> statuses_;           // by place
    std::vector<std::vector<QuestId>> questsOfSteps_;  // by place
    std::unordered_map<QuestId, Quest> quests_;
};

// The open steps that are skipped together with one: before the entrance of a dungeon all of its steps,
// inside it only the step itself.
std::vector<const GuideStep*> find_skipped_with(
    const GuideStep& step, const std::vector<GuideStep>& steps, const GuideCharacterRecord& character);

}  // namespace tallowick
