/*
 * Turns a stored character into the form that a guide's rules read, asks them, and writes their
 * answer back to the record. learn_from_game and catch_up both pass through as_follower, the rules
 * and take_over; pass_new_steps applies its answer itself. Routes are pointers into the guide's
 * dataset, so they hold only while that dataset stays unchanged. prepare replaces the dataset and
 * therefore has to run before such pointers are taken.
 */
#include "guidance.h"

#include <algorithm>
#include <unordered_map>

#include "guide_characters.h"
#include "joined_marks.h"
#include "known_steps.h"
#include "normalize_dataset.h"
#include "step_progress.h"

namespace tallowick {
namespace {

// Returns how many steps were marked.
std::size_t take_over(GuideCharacterRecord& character, GuideConclusions conclusions) {
    // An empty status takes the mark away. Either way the step is noted, so that as_follower can
    // tell a concluded skip from a manual one.
    for (const auto& [step, status] : conclusions.marks) {
        if (status.empty()) {
            character.progress.erase(step);
        } else {
            character.progress[step] = status;
        }
        note_concluded_mark(character, step);
    }
    // An answer that marked nothing leaves the former keptOpen in place.
    if (conclusions.count != 0) character.keptOpen = std::move(conclusions.keptOpen);
    remember_difference(character, std::move(conclusions.undo));
    return conclusions.count;
}

}  // namespace

void prepare(ActiveGuide& guide) {
    // The condition reads the dataset's id, which works because it is evaluated before either
    // branch moves the dataset away.
    guide.dataset = is_in_order(guide) ? normalize_pack_steps(std::move(guide.dataset))
                                       : normalize_dataset_steps(std::move(guide.dataset));
}

// A pack without a faction is stored as one for "horde". So "horde" only excludes the Alliance if the steps
// name races of the Horde.
bool is_for_side(const ActiveGuide& guide, std::string_view side) {
    const bool isWritten = is_in_order(guide) && (guide.faction == "all" || guide.faction == side);
    return isWritten || is_guide_for_side(guide.dataset.steps, side);
}

bool belongs_to(const CompanionGuideCharacter& seen, const ActiveGuide& guide) {
    if (!are_alike(seen.likeness, guide.likeness)) return false;
    // A missing packId counts as this guide's. A different id passes only if both likenesses are
    // filled in and guide.copies does not list it.
    const auto id = seen.packId.value_or(guide.packId);
    const bool areKnown = !seen.likeness.empty() && !guide.likeness.empty();
    return id == guide.packId || (areKnown && !guide.copies.contains(id));
}

GuideFollower as_follower(
    const GuideCharacterRecord& character, const CompanionGuideCharacter* seen, const ActiveGuide& guide) {
    GuideFollower follower{.id = character.id,
        .settings = character.settings,
        .progress = character.progress,
        .keptOpen = character.keptOpen,
        .chosen = character.chosen,
        .hasUndo = !character.undo.empty()};
    for (const auto& [step, status] : character.progress) {
        if (status == "skipped" && !is_concluded(character, step)) follower.manualSkips.insert(step);
    }
    if (seen) follower.live = seen->live;
    // told is left alone when the game was seen at or after the record's last change. With
    // updatedAt 100, a lastSeen of 100 returns here; 99 goes on and hands over the game's marks,
    // or empty ones if they are for another guide.
    if (seen && character.updatedAt <= seen->live.lastSeen) return follower;
    follower.told = seen && belongs_to(*seen, guide) ? seen->progress : StepStatuses();
    return follower;
}

GuideRoute find_steps(const ActiveGuide& guide, const std::vector<std::string>& ids) {
    std::unordered_map<std::string_view, const GuideStep*> steps;
    for (const auto& step : guide.dataset.steps) steps.emplace(step.id, &step);
    GuideRoute found;
    for (const auto& id : ids) found.push_back(steps.at(id));
    return found;
}

GuideRoute find_route(const ActiveGuide& guide, const std::optional<GuideRouteSettings>& settings) {
    GuideRoute route;
    // The rules count steps from 1, so number 1 is the element at 0; at() throws for a number
    // outside the dataset.
    for (const auto& step : guide.rules.find_route(guide, {.settings = settings}).steps)
        route.push_back(&guide.dataset.steps.at(step.number - 1));
    return route;
}

std::size_t learn_from_game(GuideCharacterRecord& character, const CompanionGuideCharacter& seen,
    const ActiveGuide& guide, bool catchUp) {
    auto follower = as_follower(character, &seen, guide);
    follower.told.reset();  // marks that were made here prove nothing
    return take_over(character, guide.rules.learn_from_game(guide, follower, catchUp));
}

std::size_t catch_up(GuideCharacterRecord& character, const CompanionGuideCharacter* seen,
    const ActiveGuide& guide, std::uint32_t level) {
    return take_over(character, guide.rules.catch_up(guide, as_follower(character, seen, guide), level));
}

bool pass_new_steps(
    GuideCharacterRecord& character, const CompanionGuideCharacter* seen, const ActiveGuide& guide) {
    if (guide.newSteps.empty()) return false;
    auto follower = as_follower(character, seen, guide);
    follower.told.reset();
    const auto news = guide.rules.judge_new_steps(guide, follower);
    // touch_lightly adds one second, where touch would move updatedAt up to now. Game data seen
    // well after the last change therefore still counts as newer in as_follower.
    if (!news.reopened.empty()) {
        open_steps(character, find_steps(guide, news.reopened));
        touch_lightly(character);
    }
    for (const auto& step : news.passed) mark_step(character, step, "done");
    return !news.reopened.empty() || !news.passed.empty();
}

}  // namespace tallowick
