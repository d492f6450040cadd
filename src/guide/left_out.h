#pragma once

#include <set>
#include <unordered_map>

#include "guide_progress.h"
#include "route.h"

// The steps that a character leaves out because the player does not want to do their quests. The companion in
// the game uses the same rules.
namespace tallowick {

class LeftOut {
public:
    // `live` is what the game last said of the character; nullptr if it has said nothing.
    LeftOut(const GuideRoute& route, const GuideRouteSettings& settings, const StepStatuses& progress,
        const GuideCompanionLive* live);

    // The open steps that are left out, and those that have to wait.
    std::vector<std::string> steps() const;
    std::vector<std::string> waiting() const;

    // `is_open`: neither finished, nor skipped, nor left out.
    bool is_done(std::size_t position) const { return statuses_[position] == "done"; }
    bool is_open(std::size_t position) const { return statuses_[position].empty() && !is_left_out(position); }
    bool is_postponed(std::size_t position) const { return statuses_[position] == "deferred"; }

    // Whether a step has to wait for something that the player has postponed, or for a part of its quest that
    // the player skips. A step for several quests can be done as soon as one of them allows it.
    bool is_put_off(std::size_t position) const { return waiting_[position]; }
    // Whether at least one of a step's quests has to wait. Such steps are never skipped as left behind.
    bool is_kept(std::size_t position) const { return waiting_[position] || !held_[position].empty(); }

    // Whether the game shows that all of the quest's work is done, but for that of the step at `except`. The
    // log may not call the quest complete then: some things are only put together where it is turned in.
    bool is_work_proved(std::uint32_t quest, std::size_t except = -1) const;
    // Whether a part of the quest's work is not marked as done.
    bool has_open_work(std::uint32_t quest) const;

    // The quests that a step is about, and those of them that the character does not leave out.
    const std::vector<std::uint32_t>& quests_of(std::size_t position) const {
        return questsOfSteps_[position];
    }
    std::vector<std::uint32_t> wanted_quests(std::size_t position) const;
    // The wanted quests without those that have to wait.
    std::vector<std::uint32_t> current_quests(std::size_t position) const;

    // The names of left-out quests in the quest log. The player can abandon them.
    std::vector<std::string> quests_in_log() const;

    // Whether the character leaves the quest out. Returns nullopt if the route reaches the quest later or
    // never.
    std::optional<bool> is_forgone(std::uint32_t quest) const;
    // Whether the character has the quest in its log or has completed it.
    bool is_taken(std::uint32_t quest) const;

private:
    using QuestId = std::uint32_t;

    // What the steps of a quest and their statuses say of it.
    struct Quest {
        std::string name;
        // From the marks of steps. If the game has data about the quest, those are used instead.
        bool isTaken = false, isCompleted = false;
        bool skipsTaking = false, skipsEnd = false;
        std::vector<std::size_t> work;  // the positions of its "objectives" steps
        // Whether an earlier step of the quest was put off, so that the later ones have to wait. Parts of its
        // work do not wait for each other.
        bool isHalted = false, lacksWork = false;
        std::optional<bool> isForgone;  // empty until the route's steps were read up to this quest
    };

    void note_step(std::size_t position, QuestId id);
    void decide_quest(QuestId id);
    bool decide_waiting(std::size_t position);
    bool is_held(std::size_t position, QuestId id) const;
    bool is_in_shut_dungeon(const GuideStep& step) const;
    bool is_proved(std::size_t position, QuestId id) const;
    bool skips_work(const Quest& quest) const;
    bool is_left_out(std::size_t position) const;
    bool is_given_up(QuestId id, const Quest& quest) const;
    bool is_barred(QuestId id) const;
    bool waits_for_quest(QuestId id) const;

    const GuideRoute& route_;
    const GuideRouteSettings& settings_;
    const GuideCompanionLive& live_;
    const bool isSeen_;                                // whether the game has data about the character
    std::vector<std::string_view> statuses_;           // by the step's position on the route
    std::vector<std::vector<QuestId>> questsOfSteps_;  // by the step's position on the route
    std::vector<bool> waiting_;                        // by the step's position on the route
    std::vector<std::vector<QuestId>> held_;           // the quests of each step that have to wait
    std::set<std::string> shutDungeons_;               // paths whose visit was postponed so far
    std::unordered_map<QuestId, Quest> quests_;
};

// The open steps that are skipped together with `step`. Before the entrance of a dungeon these are all of its
// steps; inside it, only the step itself.
std::vector<const GuideStep*> find_skipped_with(
    const GuideStep& step, const std::vector<GuideStep>& steps, const GuideCharacterRecord& character);

}  // namespace tallowick
