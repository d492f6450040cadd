#pragma once

#include <memory>
#include <mutex>

#include "guide_progress.h"

// The rules by which a guide leads a character: its route, what it leaves out, what comes next. They are
// written once, in Lua, for the companion in the game. The program runs the same sources, and what stands in
// for the game there is in the folder `rules`.
namespace tallowick {

struct ActiveGuide;

// A character as the rules see it.
struct GuideFollower {
    // The guide's id of the character. A second question about the same one costs less.
    std::optional<std::string> id;
    std::optional<GuideRouteSettings> settings;
    StepStatuses progress;
    std::set<std::string> keptOpen, manualSkips;  // the latter were skipped by the player, not by the guide
    std::optional<std::string> chosen;
    bool hasUndo = false;                    // the player has changed marks before
    std::optional<GuideCompanionLive> live;  // missing if the game has said nothing of the character
    // The marks at the time of the game's data, if some are newer. These tell what the character has done
    // since.
    std::optional<StepStatuses> told;
};

constexpr auto describe(Type<GuideFollower>) {
    return record(field<&GuideFollower::id>(left_out),
        field<&GuideFollower::settings>(left_out),
        field<&GuideFollower::progress>,
        field<&GuideFollower::keptOpen>,
        field<&GuideFollower::manualSkips>,
        field<&GuideFollower::chosen>(left_out),
        field<&GuideFollower::hasUndo>,
        field<&GuideFollower::live>(left_out),
        field<&GuideFollower::told>(left_out));
}

// A step of a character's route, with the quests that it is about for the character.
struct GuideRouteStep {
    std::uint32_t number = 0;  // its place in the guide, counted from 1
    std::vector<std::uint32_t> quests;
    // Set if it depends on the place where the character is.
    std::optional<std::string> text;
    // Set if somebody who is close by can do the same: the number of a step and of its place.
    std::optional<std::uint32_t> stepThere, placeThere;
};

constexpr auto describe(Type<GuideRouteStep>) {
    return record(field<&GuideRouteStep::number>,
        field<&GuideRouteStep::quests>(or_default),
        field<&GuideRouteStep::text>,
        field<&GuideRouteStep::stepThere>,
        field<&GuideRouteStep::placeThere>);
}

// A character's route; without steps if the guide cannot lead the character.
struct FollowerRoute {
    std::vector<GuideRouteStep> steps;
};

constexpr auto describe(Type<FollowerRoute>) { return record(field<&FollowerRoute::steps>(or_default)); }

// The steps that a character leaves out, and those that it can do next.
struct GuideOutlook {
    std::vector<std::string> leftOut, waiting;  // see GuideLeftOut
    std::vector<std::uint32_t> questsInLog;     // quests in the quest log that the character leaves out
    std::vector<std::string> next;              // see GuideUpNext
    std::optional<std::uint32_t> level;
    bool canCatchUp = false;  // to the level that the character has in the game
};

constexpr auto describe(Type<GuideOutlook>) {
    return record(field<&GuideOutlook::leftOut>(or_default),
        field<&GuideOutlook::waiting>(or_default),
        field<&GuideOutlook::questsInLog>(or_default),
        field<&GuideOutlook::next>(or_default),
        field<&GuideOutlook::level>,
        field<&GuideOutlook::canCatchUp>(or_default));
}

// What the guide concludes about a character's steps.
struct GuideConclusions {
    std::size_t count = 0;           // how many steps it marked
    StepChange marks;                // the new statuses
    std::set<std::string> keptOpen;  // all steps that stay open from now on
    StepChange undo;                 // the former statuses of those that the player can take back together
};

constexpr auto describe(Type<GuideConclusions>) {
    return record(field<&GuideConclusions::count>(or_default),
        field<&GuideConclusions::marks>(or_default),
        field<&GuideConclusions::keptOpen>(or_default),
        field<&GuideConclusions::undo>(or_default));
}

struct GuideStepNames {
    std::vector<std::string> steps;
};

constexpr auto describe(Type<GuideStepNames>) { return record(field<&GuideStepNames::steps>(or_default)); }

// What the new steps of a newer guide mean for a character.
struct GuideNews {
    std::vector<std::string> reopened, passed;
};

constexpr auto describe(Type<GuideNews>) {
    return record(field<&GuideNews::reopened>(or_default), field<&GuideNews::passed>(or_default));
}

struct GuideStart {
    std::string start;
};

constexpr auto describe(Type<GuideStart>) { return record(field<&GuideStart::start>); }

// By step id, the highest level that characters have at a step.
struct GuideReachedLevels {
    std::map<std::string, std::uint32_t> levels;
};

constexpr auto describe(Type<GuideReachedLevels>) {
    return record(field<&GuideReachedLevels::levels>(or_default));
}

// The rules with one guide. They are loaded for the first question. Copies load them anew, because the copy
// of a guide is made to be changed.
class GuideRules {
public:
    GuideRules();
    ~GuideRules();
    GuideRules(const GuideRules&);
    GuideRules& operator=(const GuideRules&);

    FollowerRoute find_route(const ActiveGuide& guide, const GuideFollower& follower) const;
    GuideOutlook look_ahead(const ActiveGuide& guide, const GuideFollower& follower) const;

    // Marks the steps that the game's data prove for a character, and those that must be over because of
    // these. With `catchUp` it marks more of them.
    GuideConclusions learn_from_game(
        const ActiveGuide& guide, const GuideFollower& follower, bool catchUp) const;
    // Marks the steps that are too easy for a character of this level.
    GuideConclusions catch_up(
        const ActiveGuide& guide, const GuideFollower& follower, std::uint32_t level) const;

    // The open steps that are skipped together with this one.
    GuideStepNames find_skipped_with(
        const ActiveGuide& guide, const GuideFollower& follower, const std::string& step) const;
    // The steps that are reopened together with these, and the steps themselves.
    GuideStepNames find_reopened_with(
        const ActiveGuide& guide, const GuideFollower& follower, const std::vector<std::string>& steps) const;

    // Which new steps the character has passed, and which of its steps have got new quests.
    GuideNews judge_new_steps(const ActiveGuide& guide, const GuideFollower& follower) const;

    // Where the character begins its route: at the chosen place if it can, else where its race or its quests
    // suggest.
    GuideStart find_start(const ActiveGuide& guide, const GuideFollower& follower) const;

    GuideReachedLevels find_reached_levels(
        const ActiveGuide& guide, const std::vector<GuideRouteSettings>& routes) const;

private:
    // Asks the function of this name in rules/answers.lua.
    template <class Answer, class... Arguments>
    Answer ask(const ActiveGuide& guide, std::string_view function, const Arguments&... arguments) const;

    struct Loaded;
    mutable std::mutex lock_;  // the page asks for the steps while others use the same guide
    mutable std::unique_ptr<Loaded> loaded_;
    mutable std::set<std::size_t> settled_;  // digests of questions from which nothing was concluded
};

}  // namespace tallowick
