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
    const auto isMeant = [&](const EmbeddedFile& file) { return file.path.substr(1) == name; };
    return std::ranges::find_if(files, isMeant)->bytes;
}

void run(LuaProgram& program, std::span<const EmbeddedFile> files, std::string_view name) {
    program.run(name, find_source(files, name));
}

}  // namespace

struct GuideRules::Loaded {
    explicit Loaded(const ActiveGuide& guide) {
        run(program, guide_stand_ins(), "game.lua");
        program.run("TallowickGuideData.lua", write_guide_data_lua(guide));
        // The first source of the game's window.
        constexpr std::string_view window = "style.lua";
        for (const auto name : split_words(find_source(guide_rule_sources(), "order.txt"))) {
            if (name == window) break;
            run(program, guide_rule_sources(), name);
        }
        for (const auto name : {"follower.lua", "answers.lua"}) run(program, guide_stand_ins(), name);
    }

    LuaProgram program;
};

GuideRules::GuideRules() = default;
GuideRules::~GuideRules() = default;
GuideRules::GuideRules(const GuideRules&) {}
GuideRules& GuideRules::operator=(const GuideRules&) {
    loaded_.reset();
    return *this;
}

template <class Answer>
Answer GuideRules::ask(
    const ActiveGuide& guide, std::string_view function, const GuideFollower& follower) const {
    const std::lock_guard guard(lock_);
    if (!loaded_) loaded_ = std::make_unique<Loaded>(guide);
    return read_json<Answer>(loaded_->program.call(function, write_json(follower)));
}

GuideOutlook GuideRules::look_ahead(const ActiveGuide& guide, const GuideFollower& follower) const {
    return ask<GuideOutlook>(guide, "lookAhead", follower);
}

GuideLocalTexts GuideRules::find_local_texts(const ActiveGuide& guide, const GuideFollower& follower) const {
    return ask<GuideLocalTexts>(guide, "findLocalTexts", follower);
}

}  // namespace tallowick
