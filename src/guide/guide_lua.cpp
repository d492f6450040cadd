#include "guide_lua.h"

#include <algorithm>
#include <charconv>

#include "build_settings.h"
#include "bundled_files.h"
#include "guidance.h"
#include "known_steps.h"
#include "leveling_packs.h"
#include "lua.h"
#include "official_guide.h"
#include "playable.h"
#include "quest_chains.h"
#include "quest_ids.h"
#include "route.h"
#include "step_text.h"
#include "text.h"

namespace tallowick {
namespace {

// Writes a Lua table without blanks: `{id="a",qids={7,8}}`. Each function that adds something writes the
// comma before it if one is needed.
class LuaWriter {
public:
    LuaWriter& raw(std::string_view text) {
        text_ += text;
        return *this;
    }
    LuaWriter& line(std::string_view text) { return raw(text).raw("\n"); }
    LuaWriter& value(std::string_view text) { return raw(escape_lua_string(text)); }
    LuaWriter& value(const std::string& text) { return value(std::string_view(text)); }
    LuaWriter& value(std::uint32_t number) { return raw(std::to_string(number)); }
    template <class Element>
    LuaWriter& value(const std::vector<Element>& elements) {
        return list(elements, [this](const auto& element) { value(element); });
    }

    LuaWriter& value(const JsonValue& json) {
        if (const auto* text = json.text()) return value(*text);
        if (const auto* number = std::get_if<std::uint64_t>(&json.held)) return raw(std::to_string(*number));
        if (const auto* elements = json.list()) return list(*elements, [this](const auto& it) { value(it); });
        raw("{");
        for (const auto& [key, member] : *json.object()) comma().raw("[").value(key).raw("]=").value(member);
        return raw("}");
    }

    // Writes the comma before a member, unless the member is the first in its table.
    LuaWriter& comma() { return text_.ends_with('{') ? *this : raw(","); }
    LuaWriter& key(std::string_view key) { return comma().raw(key).raw("="); }

    template <class Value>
    LuaWriter& member(std::string_view name, const Value& value) {
        return key(name).value(value);
    }
    template <class Value>
    LuaWriter& present(std::string_view name, const std::optional<Value>& value) {
        return value ? member(name, *value) : *this;
    }
    template <class Texts>  // a text or a list of texts
    LuaWriter& filled(std::string_view name, const Texts& value) {
        return value.empty() ? *this : member(name, value);
    }
    LuaWriter& filled(std::string_view name, const std::optional<std::string>& value) {
        return filled(name, value.value_or(""));
    }

    template <class List, class Write>
    LuaWriter& list(const List& elements, Write write) {
        raw("{");
        for (const auto& element : elements) {
            comma();
            write(element);
        }
        return raw("}");
    }
    template <class List, class Write>
    LuaWriter& filled(std::string_view name, const List& elements, Write write) {
        return elements.empty() ? *this : key(name).list(elements, write);
    }

    std::string take() { return std::move(text_); }

private:
    std::string text_;
};

void write_lua_audience(LuaWriter& lua, const GuideAudience& audience) {
    lua.raw("{");
    if (audience.anyOf) {
        lua.key("anyOf").list(*audience.anyOf, [&](const GuideAudience& it) { write_lua_audience(lua, it); });
    }
    // An empty list means nobody, a missing list means everybody. So empty lists are written, too.
    lua.present("starts", audience.starts).present("legs", audience.legs).present("races", audience.races);
    lua.present("classes", audience.classes).present("specs", audience.specs);
    lua.filled("exClasses", each(audience.excludeClasses));
    lua.raw("}");
}

void write_audience(LuaWriter& lua, const std::optional<GuideAudience>& audience) {
    if (audience) write_lua_audience(lua.key("aud"), *audience);
}

std::string one_decimal(double number) {
    char text[400];
    return {text, std::to_chars(text, std::end(text), number, std::chars_format::fixed, 1).ptr};
}

void write_point(LuaWriter& lua, const GuideLocation& location) {
    const auto &point = each(location.coordinates), &area = each(location.area);
    double x = 0, y = 0;
    if (point.size() >= 2) {
        x = point[0];
        y = point[1];
    } else if (!location.coordinates && area.size() >= 4) {
        x = (area[0] + area[2]) * 0.5;
        y = (area[1] + area[3]) * 0.5;
    } else {
        return;
    }
    lua.key("x").raw(one_decimal(x)).key("y").raw(one_decimal(y));
}

void write_objective(LuaWriter& lua, const GuideQuestObjective& objective) {
    lua.raw("{")
        .member("q", objective.quest)
        .member("act", objective.action)
        .present("qid", objective.questId);
    lua.filled("inst", objective.instruction).filled("req", objective.requirements);
    write_audience(lua, objective.audience);
    lua.raw("}");
}

void write_proof(LuaWriter& lua, std::optional<std::uint32_t> quest, const GuidePartProof& proof) {
    lua.raw("{").present("q", quest).present("item", proof.item);
    lua.present("n", proof.count).present("into", proof.madeInto).present("line", proof.line).raw("}");
}

// What proves the parts of quests that the step is about.
void write_parts(LuaWriter& lua, const GuideStep& step) {
    std::string parts;
    bool comesLast = false;
    for (const auto& objective : each(step.questObjectives)) {
        for (const auto& proof : each(objective.proof)) {
            LuaWriter part;
            write_proof(part, objective.questId, proof);
            parts += (parts.empty() ? "" : ",") + part.take();
        }
        comesLast |= objective.comesLast == true;
    }
    if (!parts.empty()) lua.key("parts").raw("{" + parts + "}");
    if (comesLast) lua.key("last").raw("true");
}

void write_location(LuaWriter& lua, const GuideLocation& location) {
    lua.raw("{").member("n", location.name).member("z", location.zone).present("p", location.purpose);
    write_point(lua, location);
    lua.filled("note", location.note);
    if (location.essential == true) lua.key("ess").raw("true");
    write_audience(lua, location.audience);
    lua.filled("parts", each(location.proof), [&](const auto& it) { write_proof(lua, it.questId, it); });
    lua.raw("}");
}

void write_tracker(LuaWriter& lua, const GuideTrackerVariant& variant) {
    lua.raw("{").key("q").list(variant.quests, [&](const GuideTrackerQuest& quest) {
        lua.raw("{").member("id", quest.id).member("n", quest.name).raw("}");
    });
    write_audience(lua, variant.audience);
    lua.raw("}");
}

std::vector<std::string> detail_lines(const GuideStep& step) {
    std::vector<std::string> lines;
    for (const auto& detail : each(step.cardDetails)) {
        const auto label = detail.label.value_or("");
        lines.push_back(label.empty() ? detail.text : label + ": " + detail.text);
    }
    return lines;
}

void write_step(LuaWriter& lua, const GuideStep& step, bool isNew) {
    lua.raw("{").member("id", step.id).member("cat", step.category).member("sec", step.section);
    lua.member("txt", step.text).present("lvl", step.targetLevel);
    if (!step.targetLevel) lua.present("upTo", highest_level_of_step(step));
    lua.present("min", open_level(step));
    if (step.essential == true) lua.key("ess").raw("true");
    if (is_entry(step)) lua.key("entry").raw("true");
    if (isNew) lua.key("new").raw("true");
    lua.present("title", step.cardTitle).present("path", step.path);
    lua.filled("badge", step.noteLabel).filled("conds", step.conditions);
    write_audience(lua, step.audience);
    lua.filled("vars", each(step.textVariants), [&](const GuideTextVariant& variant) {
        lua.raw("{").member("txt", variant.text);
        write_audience(lua, variant.audience);
        lua.raw("}");
    });
    lua.filled("after", each(step.orderAfter), [&](const GuideOrderRule& rule) {
        lua.raw("{").member("id", rule.stepId);
        write_audience(lua, rule.audience);
        lua.raw("}");
    });
    lua.present("before", step.orderBefore).filled("from", each(step.completionFrom));
    lua.filled("qids", own_quest_ids(step));
    if (step.showQuestObjectives != false) {
        lua.filled("objs", each(step.questObjectives), [&](const auto& it) { write_objective(lua, it); });
    }
    write_parts(lua, step);
    lua.filled("inc", step.incidentalText).filled("pnote", step.playerNote);
    lua.filled("details", detail_lines(step)).filled("locNote", step.locationNote);
    lua.filled("locs", each(step.locations), [&](const auto& it) { write_location(lua, it); });
    if (step.questTracking) {
        lua.filled("track", step.questTracking->variants, [&](const auto& it) { write_tracker(lua, it); });
    }
    lua.raw("}");
}

void write_training(LuaWriter& lua, const GuideLevelTraining& row) {
    lua.raw("[").value(row.level).raw("]={").member("p", row.priority);
    lua.member("tr", row.train).member("sk", row.skip).filled("tip", row.tip).raw("}");
}

void write_spec(LuaWriter& lua, const GuideSpecPlan& spec) {
    lua.raw("{").member("id", spec.id).member("name", spec.name).member("short", spec.shortName);
    lua.member("role", spec.roleTag).key("talents").list(spec.talents, [&](const GuideTalentBracket& talent) {
        lua.raw("{").member("s", talent.startLevel).member("e", talent.endLevel).member("tree", talent.tree);
        lua.member("t", talent.talent).member("pts", talent.points).member("note", talent.note).raw("}");
    });
    lua.key("training").list(spec.training, [&](const auto& row) { write_training(lua, row); }).raw("}");
}

void write_class_plan(LuaWriter& lua, const GuideClassPlan& plan) {
    lua.line("(function(CG)");
    lua.raw("CG[").value(plan.class_).raw("]={").member("defaultSpec", plan.defaultSpec);
    lua.key("specs").list(plan.specs, [&](const auto& spec) { write_spec(lua, spec); }).line("}");
    lua.line("end)(TallowickGuideData.classGuides);");
}

// Every quest that the guide names anywhere, ascending.
std::vector<std::uint32_t> all_quest_ids(const std::vector<GuideStep>& steps) {
    std::vector<std::uint32_t> ids;
    for (const auto& step : steps) {
        ids.push_back(step.questId.value_or(0));
        ids.insert(ids.end(), each(step.questIds).begin(), each(step.questIds).end());
        for (const auto& objective : each(step.questObjectives)) ids.push_back(objective.questId.value_or(0));
    }
    return sorted_quest_ids(std::move(ids));
}

// The rows of the quest tables for the quests that the guide names.
void write_by_quest(LuaWriter& lua, const std::vector<std::uint32_t>& quests, const auto& table) {
    lua.raw("{");
    for (const auto id : quests) {
        const auto row = table.find(id);
        if (row != table.end()) lua.comma().raw("[").value(id).raw("]=").value(row->second);
    }
    lua.raw("}");
}

// What must be done before quests, as far as the guide's game has it.
auto chains_among(const std::vector<std::uint32_t>& quests) {
    auto chains = quest_chains();
    if (std::ranges::any_of(quests, is_of_forever)) return chains;
    for (auto& [quest, before] : chains)
        std::erase_if(before, [](const auto& either) { return std::ranges::all_of(either, is_of_forever); });
    return chains;
}

JsonValue read_bundled(std::string_view name) { return read_json<JsonValue>(bundled_guide_file(name)); }

// A Lua function can only hold a limited number of constants, so the data are split into several functions.
constexpr std::size_t stepsInFunction = 120;

void write_steps(LuaWriter& lua, const ActiveGuide& guide) {
    const auto& steps = guide.dataset.steps;
    for (std::size_t i = 0; i != steps.size(); ++i) {
        if (i % stepsInFunction == 0) lua.line("(function(S)");
        lua.raw("S[" + std::to_string(i + 1) + "]=");
        write_step(lua, steps[i], guide.newSteps.contains(steps[i].id));
        lua.line("");
        const bool isLast = (i + 1) % stepsInFunction == 0 || i + 1 == steps.size();
        if (isLast) lua.line("end)(TallowickGuideData.steps);");
    }
}

void write_map(LuaWriter& lua, const std::map<std::string, std::string>& entries, auto isWritten) {
    lua.raw("{");
    for (const auto& [key, value] : entries) {
        if (isWritten(value)) lua.comma().raw("[").value(key).raw("]=").value(value);
    }
    lua.raw("}");
}

void write_mark_times(LuaWriter& lua, const MarkTimes& times) {
    lua.raw("      markTimes = { others = " + std::to_string(times.others) + ", steps = {");
    for (const auto& [step, time] : times.steps)
        lua.comma().raw("[").value(step).raw("]=" + std::to_string(time));
    lua.line("} },");
}

void write_character(LuaWriter& lua, const GuideCharacterRecord& character, std::string_view key) {
    lua.raw("    [").value(key).line("] = {");
    lua.raw("      name = ").value(character.name).line(",");
    lua.line("      updatedAt = " + std::to_string(character.updatedAt) + ",");
    if (character.guid) lua.raw("      guid = ").value(*character.guid).line(",");
    lua.line("      settingsAt = " + std::to_string(character.settingsAt.value_or(0)) + ",");
    if (character.chosen) lua.raw("      chosen = ").value(*character.chosen).line(",");
    if (character.markTimes) write_mark_times(lua, *character.markTimes);
    if (const auto& route = character.settings) {
        lua.raw("      settings = { race = ").value(route->race).raw(", class = ").value(route->class_);
        lua.raw(", start = ").value(route->start).raw(", spec = ");
        lua.value(normalize_spec_key(route->class_, route->spec)).line(" },");
    }
    lua.raw("      progress = ");
    write_map(lua, character.progress, [&](const auto& status) { return is_among(stepStatuses, status); });
    if (!character.keptOpen.empty()) {
        lua.line(",").raw("      keptOpen = {");
        for (const auto& step : character.keptOpen) lua.comma().raw("[").value(step).raw("]=true");
        lua.raw("}");
    }
    lua.line(",").raw("      stepNotes = ");
    write_map(lua, character.stepNotes, [](const auto& note) { return !note.empty(); });
    lua.line(",").line("    },");
}

}  // namespace

std::string pack_marker(std::string_view packId) {
    std::string id(packId);
    std::erase_if(id, [](unsigned char c) { return c < 0x20 || c == 0x7F; });
    return "-- TallowickPackMarker: " + id + ":" + std::string(programVersion);
}

std::string write_guide_data_lua(const ActiveGuide& guide) {
    const auto& dataset = guide.dataset;
    LuaWriter lua;
    lua.line("-- Auto-generated by Tallowick. Do not edit manually.").line(pack_marker(guide.packId));
    lua.line("TallowickGuideData = {");
    lua.raw("  id = ").value(dataset.id).line(",");
    lua.raw("  title = ").value(dataset.title).line(",");
    lua.raw("  revision = ").value(dataset.sourceRevision.value_or("")).line(",");
    lua.raw("  pack = ").value(guide.packId).line(",");
    if (!guide.likeness.empty()) lua.raw("  likeness = ").value(guide.likeness).line(",");
    lua.raw("  edition = ").value(edition_of(dataset.steps)).line(",");
    lua.raw("  questLogSize = ").value(guide.questLogSize).line(",");
    lua.raw("  paths = ").list(dataset.paths, [&](const GuidePath& path) {
        lua.raw("{").member("id", path.id).member("kind", path.kind.value_or("alternative"));
        lua.member("title", path.title).raw("}");
    });
    const auto quests = all_quest_ids(dataset.steps);
    lua.line(",").raw("  allQuests = ");
    lua.value(quests).line(",").raw("  questsBefore = ");
    write_by_quest(lua, quests, chains_among(quests));
    lua.line(",").raw("  questsClosing = ");
    write_by_quest(lua, quests, quest_closings());
    lua.line(",").raw("  questTwins = ");
    write_by_quest(lua, quests, quest_twins());
    lua.line(",").raw("  playable = ").value(read_bundled("playable.json"));
    lua.line(",").raw("  zones = ").value(read_bundled("zones.json")).line(",");
    lua.line("  classGuides = {},").line("  steps = {},").line("}");
    for (const auto& plan : dataset.classGuides) write_class_plan(lua, plan);
    write_steps(lua, guide);
    if (guide.madeFor) lua.line("TallowickGuideData.isForOtherGame = true");
    for (const auto side : {horde, alliance}) {
        if (!is_for_side(guide, side)) lua.raw("TallowickGuideData.strangers = ").value(side).line("");
    }
    return lua.take();
}

std::string write_guide_sync_lua(const GuidePersistedState& state, std::string_view clientId) {
    LuaWriter lua;
    lua.line("-- Auto-generated by Tallowick Desktop to sync route & progress into WoW.");
    lua.line("TallowickDesktopSync = {").line("  characters = {");
    for (const auto& character : state.characters) {
        const auto key = character.charKey ? *character.charKey : std::string(trim(character.name));
        const bool playsHere = !character.clientId || *character.clientId == clientId;
        if (playsHere && !key.empty()) write_character(lua, character, key);
    }
    return lua.line("  },").line("}").take();
}

}  // namespace tallowick
