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
    std::optional<GuideRouteSettings> settings;
    StepStatuses progress;
    std::set<std::string> keptOpen;
    std::optional<std::string> chosen;
    std::optional<GuideCompanionLive> live;  // missing if the game has said nothing of the character
    // The marks at the time of the game's data. Newer marks tell what the character has done since.
    StepStatuses told;
};

constexpr auto describe(Type<GuideFollower>) {
    return record(field<&GuideFollower::settings>(left_out),
        field<&GuideFollower::progress>,
        field<&GuideFollower::keptOpen>,
        field<&GuideFollower::chosen>(left_out),
        field<&GuideFollower::live>(left_out),
        field<&GuideFollower::told>);
}

// The steps that a character leaves out, and those that it can do next.
struct GuideOutlook {
    std::vector<std::string> leftOut, waiting;  // see GuideLeftOut
    std::vector<std::uint32_t> questsInLog;     // quests in the quest log that the character leaves out
    std::vector<std::string> next;              // see GuideUpNext
    std::optional<std::uint32_t> level;
};

constexpr auto describe(Type<GuideOutlook>) {
    return record(field<&GuideOutlook::leftOut>(or_default),
        field<&GuideOutlook::waiting>(or_default),
        field<&GuideOutlook::questsInLog>(or_default),
        field<&GuideOutlook::next>(or_default),
        field<&GuideOutlook::level>);
}

// A step whose text depends on the place where the character is.
struct GuideLocalText {
    std::string step, text;
    // Set if somebody who is close by can do the same: a place of another step, counted from 1.
    std::optional<std::string> stepThere;
    std::uint32_t placeThere = 0;
};

constexpr auto describe(Type<GuideLocalText>) {
    return record(field<&GuideLocalText::step>,
        field<&GuideLocalText::text>,
        field<&GuideLocalText::stepThere>,
        field<&GuideLocalText::placeThere>(or_default));
}

struct GuideLocalTexts {
    std::vector<GuideLocalText> texts;
};

constexpr auto describe(Type<GuideLocalTexts>) { return record(field<&GuideLocalTexts::texts>(or_default)); }

// The rules with one guide. They are loaded for the first question. Copies load them anew, because the copy
// of a guide is made to be changed.
class GuideRules {
public:
    GuideRules();
    ~GuideRules();
    GuideRules(const GuideRules&);
    GuideRules& operator=(const GuideRules&);

    GuideOutlook look_ahead(const ActiveGuide& guide, const GuideFollower& follower) const;
    GuideLocalTexts find_local_texts(const ActiveGuide& guide, const GuideFollower& follower) const;

private:
    // Asks the function of this name in rules/answers.lua.
    template <class Answer>
    Answer ask(const ActiveGuide& guide, std::string_view function, const GuideFollower& follower) const;

    struct Loaded;
    mutable std::mutex lock_;  // the page asks for the steps while others use the same guide
    mutable std::unique_ptr<Loaded> loaded_;
};

}  // namespace tallowick
