/*
 * Answers questions about a character's way through a guide by running Lua sources. The question
 * methods go through ask, which builds the Lua program if none is kept, passes the arguments as
 * JSON and reads the answer back from JSON. They share that program and a set of digests, and take
 * one mutex before touching either.
 */
#include "guide_rules.h"

#include <algorithm>

#include "guide_lua.h"
#include "guide_rule_sources.h"
#include "guide_stand_ins.h"
#include "lua_program.h"
#include "text.h"

namespace tallowick {
namespace {

std::string_view find_source(std::span<const EmbeddedFile> files, std::string_view name) {
    // The first character of an embedded path is not compared: "/game.lua" matches the name
    // "game.lua".
    const auto isMeant = [&](const EmbeddedFile& file) { return file.path.substr(1) == name; };
    return std::ranges::find_if(files, isMeant)->bytes;
}

void run(LuaProgram& program, std::span<const EmbeddedFile> files, std::string_view name) {
    program.run(name, find_source(files, name));
}

}  // namespace

// Runs everything in one program and in a fixed order, so that a source can build on what earlier
// ones left there: game.lua, the guide's data, the rules, then the sources that answer questions.
struct GuideRules::Loaded {
    explicit Loaded(const ActiveGuide& guide) {
        run(program, guide_stand_ins(), "game.lua");
        program.run("TallowickGuideData.lua", write_guide_data_lua(guide));
        // The first source of the game's window.
        constexpr std::string_view window = "style.lua";
        // With an order of "a.lua b.lua style.lua c.lua", only a.lua and b.lua run.
        for (const auto name : split_words(find_source(guide_rule_sources(), "order.txt"))) {
            if (name == window) break;
            run(program, guide_rule_sources(), name);
        }
        for (const auto name : {"follower.lua", "answers.lua", "new_steps.lua"})
            run(program, guide_stand_ins(), name);
    }

    LuaProgram program;
};

GuideRules::GuideRules() = default;
GuideRules::~GuideRules() = default;
// The mutex and the loaded program cannot be copied, so a copy starts with fresh ones and without
// settled questions.
GuideRules::GuideRules(const GuideRules&) {}
GuideRules& GuideRules::operator=(const GuideRules&) {
    loaded_.reset();
    return *this;
}

// The guide is only used for loading. Later questions reuse the program whatever guide they pass,
// so one GuideRules must stay with one guide.
template <class Answer, class... Arguments>
Answer GuideRules::ask(
    const ActiveGuide& guide, std::string_view function, const Arguments&... arguments) const {
    const std::lock_guard guard(lock_);
    // A rule that fails leaves a character's journey half changed. Then the rules are loaded anew the next
    // time.
    auto loaded = loaded_ ? std::move(loaded_) : std::make_unique<Loaded>(guide);
    // During the call loaded_ is empty and the program belongs to the local pointer. An exception
    // here destroys it, and loaded_ stays empty.
    auto answer = read_json<Answer>(loaded->program.call(function, {write_json(arguments)...}));
    loaded_ = std::move(loaded);
    return answer;
}

FollowerRoute GuideRules::find_route(const ActiveGuide& guide, const GuideFollower& follower) const {
    return ask<FollowerRoute>(guide, "findRoute", follower);
}

GuideOutlook GuideRules::look_ahead(const ActiveGuide& guide, const GuideFollower& follower) const {
    return ask<GuideOutlook>(guide, "lookAhead", follower);
}

// The page asks for all characters whenever something has changed, but mostly only one of them has.
GuideConclusions GuideRules::learn_from_game(
    const ActiveGuide& guide, const GuideFollower& follower, bool catchUp) const {
    // The suffix gives the same follower a different digest with catchUp, since that may lead to
    // more marks.
    const auto question = std::hash<std::string>()(write_json(follower) + (catchUp ? "+" : ""));
    {
        // Released before ask, which locks the same mutex; that one is not recursive.
        const std::lock_guard guard(lock_);
        if (settled_.contains(question)) return {};
    }
    auto conclusions = ask<GuideConclusions>(guide, "learnFromGame", follower, catchUp);
    const std::lock_guard guard(lock_);
    constexpr std::size_t most = 1000;
    if (settled_.size() == most) settled_.clear();
    // A question that yielded marks is not remembered, or a repeat of it would get an empty answer
    // instead of them.
    if (conclusions.marks.empty()) settled_.insert(question);
    return conclusions;
}

GuideConclusions GuideRules::catch_up(
    const ActiveGuide& guide, const GuideFollower& follower, std::uint32_t level) const {
    return ask<GuideConclusions>(guide, "catchUpByLevel", follower, level);
}

GuideStepNames GuideRules::find_skipped_with(
    const ActiveGuide& guide, const GuideFollower& follower, const std::string& step) const {
    return ask<GuideStepNames>(guide, "listSkippedWith", follower, step);
}

GuideStepNames GuideRules::find_reopened_with(
    const ActiveGuide& guide, const GuideFollower& follower, const std::vector<std::string>& steps) const {
    return ask<GuideStepNames>(guide, "listReturningWith", follower, steps);
}

GuideNews GuideRules::judge_new_steps(const ActiveGuide& guide, const GuideFollower& follower) const {
    return ask<GuideNews>(guide, "judgeNewSteps", follower);
}

GuideStart GuideRules::find_start(const ActiveGuide& guide, const GuideFollower& follower) const {
    return ask<GuideStart>(guide, "findStart", follower);
}

GuideReachedLevels GuideRules::find_reached_levels(
    const ActiveGuide& guide, const std::vector<GuideRouteSettings>& routes) const {
    return ask<GuideReachedLevels>(guide, "findReachedLevels", routes);
}

}  // namespace tallowick
