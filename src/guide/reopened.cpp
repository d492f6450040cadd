#include "reopened.h"

#include <algorithm>

#include "joined_marks.h"
#include "left_out.h"
#include "quest_chains.h"
#include "quest_log.h"
#include "step_progress.h"
#include "step_text.h"

namespace tallowick {
namespace {

using Quests = std::set<std::uint32_t>;

bool has_any(const std::vector<std::uint32_t>& ids, const Quests& quests) {
    return std::ranges::any_of(ids, [&](std::uint32_t id) { return quests.contains(id); });
}

// Adds the left-out quests without which these are not offered, and `withOpen` also those that the character
// has not taken yet. A prerequisite comes earlier on the route.
void add_prerequisites(
    Quests& quests, const GuideRoute& route, const LeftOut& leftOut, bool withOpen = false) {
    for (auto position = route.size(); position-- != 0;) {
        for (const auto id : leftOut.quests_of(position)) {
            const auto chain = quest_chains().find(id);
            if (!quests.contains(id) || chain == quest_chains().end()) continue;
            for (const auto& either : chain->second) {
                const auto is = [&](bool forgone) {
                    return [&, forgone](auto before) { return leftOut.is_forgone(before) == forgone; };
                };
                const auto isTaken = [&](auto before) { return leftOut.is_taken(before); };
                const bool isWanted = std::ranges::any_of(either, is(false));
                if (isWanted && (!withOpen || std::ranges::any_of(either, isTaken))) continue;
                std::ranges::copy_if(either, std::inserter(quests, quests.end()), is(!isWanted));
            }
        }
    }
}

// The steps of a dungeon that were skipped together with this one: without an earlier visit all of them, else
// those from the skipped entrance on.
GuideRoute find_visit(const GuideStep& step, const GuideRoute& route, const StepStatuses& progress) {
    if (!step.path) return {&step};
    const auto status_of = [&](const GuideStep* it) { return effective_step_status(progress, *it); };
    GuideRoute visit;
    bool hasEntered = false, isBefore = true;  // whether the loop has not reached the step yet
    const GuideStep* entrance = nullptr;       // the last one before the step
    for (const auto* it : route) {
        if (it->path != step.path) continue;
        visit.push_back(it);
        if (is_entrance(*it) && isBefore) entrance = it;
        hasEntered |= is_entrance(*it) && status_of(it) == "done";
        isBefore &= it->id != step.id;
    }
    if (hasEntered && !(entrance && status_of(entrance) == "skipped")) return {&step};
    if (hasEntered) visit.erase(visit.begin(), std::ranges::find(visit, entrance));
    std::erase_if(visit, [&](const GuideStep* it) { return status_of(it) == "done"; });
    return visit;
}

}  // namespace

void add_followers(Quests& quests, const GuideRoute& route, const GuideRouteSettings& settings) {
    for (const auto* step : route) {
        for (const auto id : collect_step_quest_ids(*step, settings)) {
            const auto chain = quest_chains().find(id);
            if (quests.contains(id) || chain == quest_chains().end()) continue;
            if (std::ranges::any_of(
                    chain->second, [&](const auto& either) { return has_any(either, quests); }))
                quests.insert(id);
        }
    }
}

GuideRoute find_reopened_with(
    const GuideRoute& reopened, const std::vector<GuideStep>& steps, const GuideCharacterRecord& character) {
    const auto route = build_character_route(character.settings, steps);
    if (route.empty()) return reopened;
    const auto* live = character.live ? &*character.live : nullptr;
    const LeftOut leftOut(route, *character.settings, character.progress, live);

    auto returning = reopened;
    Quests asked, parts;  // the quests that the player wants back, and those of which this reopens a part
    for (const auto* step : reopened) {
        const auto status = effective_step_status(character.progress, *step);
        if (status != "skipped" && status != "deferred") continue;
        for (const auto* it : find_visit(*step, route, character.progress)) {
            if (it != step) returning.push_back(it);
            const auto quests = collect_step_quest_ids(*it, *character.settings);
            asked.insert(quests.begin(), quests.end());
            if (it->category == "objectives") parts.insert(quests.begin(), quests.end());
        }
    }
    add_prerequisites(asked, route, leftOut);
    auto quests = asked;
    add_followers(quests, route, *character.settings);
    add_prerequisites(quests, route, leftOut, true);  // the guide must not skip them later

    Quests interrupted;  // the later steps that these share with other quests were only done for the others
    const auto is_returning = [&](const GuideStep& step, const std::vector<std::uint32_t>& ids) {
        const auto status = effective_step_status(character.progress, step);
        if (status.empty()) return has_any(ids, quests);
        if (status == "done") return ids.size() > 1 && has_any(ids, interrupted);
        if (status == "deferred") return false;
        if (is_concluded(character, step.id)) return has_any(ids, quests);
        return has_any(ids, asked) && !(step.category == "objectives" && has_any(ids, parts));
    };
    for (std::size_t position = 0; position != route.size(); ++position) {
        const auto* step = route[position];
        const auto& ids = leftOut.quests_of(position);
        const bool isKnown = is_among(returning, step);
        if (!isKnown && !is_returning(*step, ids)) continue;
        if (!isKnown) returning.push_back(step);
        if (!leftOut.is_open(position)) {
            std::ranges::copy_if(ids, std::inserter(interrupted, interrupted.end()), [&](std::uint32_t id) {
                return asked.contains(id);
            });
        }
    }
    return returning;
}

}  // namespace tallowick
