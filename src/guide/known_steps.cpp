#include "known_steps.h"

#include <algorithm>

#include "digest.h"
#include "guide_characters.h"
#include "quest_log.h"
#include "reopened.h"
#include "route.h"
#include "step_progress.h"
#include "text.h"

namespace tallowick {
namespace {

// The position after the last finished step. Single finished steps far ahead on the route are ignored. New
// steps do not count for the distance: there can be any number of them between two finished ones.
std::size_t find_front(
    const GuideRoute& route, const StepStatuses& progress, const std::set<std::string>& newSteps) {
    constexpr std::size_t opening = 26, near = 41;
    std::size_t front = 0, last = 0, known = 0;
    for (std::size_t position = 0; position != route.size(); ++position) {
        if (newSteps.contains(route[position]->id)) continue;
        ++known;
        const auto status = effective_step_status(progress, *route[position]);
        if (status.empty() || status == "deferred") continue;
        if (known <= opening || known - last < near) front = position + 1;
        last = known;
    }
    return front;
}

bool is_known(const GuideCompanionLive& live, std::uint32_t quest) {
    return is_completed(live, quest) || find_active_quest(live, quest);
}

// A newer guide may add a quest to steps that the character has done for other quests. They are opened again
// with all that follows from the quest, unless the character is too high for it.
bool reopen_grown_steps(GuideCharacterRecord& character, const GuideRoute& route,
    const std::set<std::string>& newSteps, const GuideCompanionLive& live) {
    constexpr std::uint32_t instructive = 4;
    const auto quests_of = [&](const GuideStep* step) {
        return collect_step_quest_ids(*step, *character.settings);
    };
    std::set<std::uint32_t> added, grown;  // quests with a new step; those that were added to old steps, too
    for (const auto* step : route) {
        if (!newSteps.contains(step->id) || step->targetLevel.value_or(0) + instructive < live.level)
            continue;
        std::ranges::copy_if(quests_of(step), std::inserter(added, added.end()), [&](std::uint32_t id) {
            return !is_known(live, id);
        });
    }
    for (const auto* step : route) {
        const auto quests = quests_of(step);
        const bool isDone = status_in(character.progress, step->id) == "done";
        if (!isDone || std::ranges::none_of(quests, [&](auto id) { return is_known(live, id); })) continue;
        std::ranges::copy_if(
            quests, std::inserter(grown, grown.end()), [&](std::uint32_t id) { return added.contains(id); });
    }
    if (grown.empty()) return false;
    add_followers(grown, route, *character.settings);
    GuideRoute returning;
    std::ranges::copy_if(route, std::back_inserter(returning), [&](const GuideStep* step) {
        return std::ranges::any_of(
            quests_of(step), [&](auto id) { return grown.contains(id) && !is_known(live, id); });
    });
    open_steps(character, returning);
    touch_lightly(character);
    return true;
}

}  // namespace

KnownSteps list_steps(const std::vector<GuideStep>& steps, const KnownSteps& former) {
    if (std::ranges::equal(steps, former, {}, &GuideStep::id, &KnownStep::id)) return former;
    std::set<std::string_view> known;
    for (const auto& step : former) known.insert(step.id);
    KnownSteps today;
    for (const auto& step : steps) {
        const bool isNew = !known.empty() && !known.contains(step.id);
        today.push_back({step.id, isNew ? std::optional(true) : std::nullopt});
    }
    return today;
}

// Older programs had one list for all games.
KnownStepsFile::KnownStepsFile(const fs::path& folder, const std::string& packId, std::optional<Game> game)
    : path_(folder / "guide_steps.json"), guide_(packId + (game ? " " + std::string(text_of(*game)) : "")) {
    const auto all = try_read_json<Content>(read_file(path_).value_or("")).value_or(Content());
    auto known = all.find(guide_);
    if (known == all.end()) known = all.find(packId);
    if (known != all.end()) steps_ = known->second;
}

void KnownStepsFile::replace(KnownSteps steps) {
    auto all = try_read_json<Content>(read_file(path_).value_or("")).value_or(Content());
    all[guide_] = steps_ = std::move(steps);
    replace_file(path_, write_json(all));
}

std::string edition_of(const std::vector<GuideStep>& steps) {
    std::string names;
    for (const auto& step : steps) names += step.id + " ";
    return fnv1a_hex(names);
}

// Digests of all texts. Of a sample, a pack that has grown would hardly have any in common with its former
// version.
std::string likeness_of(const std::vector<GuideStep>& steps) {
    constexpr std::size_t length = 8;
    std::set<std::string> digests;
    for (const auto& step : steps) digests.insert(fnv1a_hex(step.text).substr(0, length));
    return join({digests.begin(), digests.end()}, " ");
}

// Older versions wrote the 16 smallest digests. Those of the same pack are among all digests.
bool are_alike(std::string_view one, std::string_view other) {
    const auto words = split_words(one), others = split_words(other);
    const std::set<std::string_view> known(others.begin(), others.end());
    const auto shared = std::ranges::count_if(words, [&](auto digest) { return known.contains(digest); });
    return 3 * static_cast<std::size_t>(shared) >= std::min(words.size(), known.size());
}

bool pass_new_steps(
    GuideCharacterRecord& character, const ActiveGuide& guide, const GuideCompanionLive* live) {
    if (guide.newSteps.empty()) return false;
    const auto route = build_character_route(character.settings, guide.dataset.steps);
    bool isTold = false;               // whether the game knows a quest from here on
    std::set<std::uint32_t> turnedIn;  // the quests that are marked as such from here on
    bool hasPassed = live && reopen_grown_steps(character, route, guide.newSteps, *live);
    for (auto position = find_front(route, character.progress, guide.newSteps); position-- != 0;) {
        const auto& step = *route[position];
        const auto quests = collect_step_quest_ids(step, *character.settings);
        const auto isOver = [&](std::uint32_t id) { return turnedIn.contains(id); };
        isTold |= live && std::ranges::any_of(quests, [&](auto id) { return is_known(*live, id); });
        const auto status = effective_step_status(character.progress, step);
        if (status == "done" && step.category == "turn-in") turnedIn.insert(quests.begin(), quests.end());
        if (!status.empty() || !guide.newSteps.contains(step.id)) continue;
        // If the game does not know the last quests, they were done without the companion.
        const bool doesGameTell = live && !quests.empty() && (isTold || turnedIn.empty());
        if (doesGameTell && !std::ranges::all_of(quests, isOver)) continue;
        mark_step(character, step.id, "done");
        hasPassed = true;
    }
    return hasPassed;
}

}  // namespace tallowick
