/*
 * Works out the status of each step and changes a character's marks so that the changes can be
 * undone. A change to the marks starts from a copy of the former statuses; the difference between
 * the two is what goes to undo, and it also updates `keptOpen`, the set of steps that the player
 * wants open. Undo and redo apply such a difference and hand its inverse to the other list. An
 * absent entry means an open step, which a difference writes as an empty status.
 */
#include "step_progress.h"

#include <algorithm>
#include <set>
#include <utility>

#include "joined_marks.h"

namespace tallowick {
namespace {

// With 100 changes stored, the next one pushes out the oldest.
constexpr std::size_t longestHistory = 100;

std::string_view combined_status(const StepStatuses& progress, const std::vector<std::string>& sources) {
    std::string_view combined = sources.empty() ? "" : "done";
    // One open source leaves the whole step open. Otherwise deferred outweighs skipped, and
    // skipped outweighs done: done, skipped and deferred together give deferred, in whatever order
    // they come.
    for (const auto& source : sources) {
        const auto status = status_in(progress, source);
        if (status.empty()) return {};
        if (status == "deferred") combined = status;
        if (status != "done" && combined != "deferred") combined = "skipped";
    }
    return combined;
}

void reopen_step(StepStatuses& progress, const GuideStep& step) {
    progress.erase(step.id);
    // Without this the step would take its status from its sources again. Other steps that follow
    // from the same sources lose theirs too.
    for (const auto& source : each(step.completionFrom)) progress.erase(source);
}

void remember(std::vector<StepChange>& changes, StepChange change) {
    changes.push_back(std::move(change));
    if (changes.size() > longestHistory) changes.erase(changes.begin());
}

// The changes that turn the newer statuses back into the older ones.
StepChange difference(const StepStatuses& older, const StepStatuses& newer) {
    // From older {a: done, b: skipped} to newer {a: done, c: done} this gives {b: skipped, c:
    // empty}: b gets its mark back and c loses its own.
    StepChange change;
    for (const auto& [step, status] : older) {
        if (status_in(newer, step) != status) change.emplace(step, status);
    }
    for (const auto& [step, status] : newer) {
        if (!older.contains(step)) change.emplace(step, "");
    }
    return change;
}

// Returns the change that undoes this one.
StepChange apply_change(StepStatuses& progress, const StepChange& change) {
    StepChange former;
    for (const auto& [step, status] : change) {
        // The former status has to be read before the entry is overwritten or erased, or the
        // change could not be reversed.
        former.emplace(step, status_in(progress, step));
        if (status.empty()) {
            progress.erase(step);
        } else {
            progress[step] = status;
        }
    }
    return former;
}

// Called after the player has changed marks. `change` has the former ones.
void note_change(GuideCharacterRecord& character, const StepChange& change) {
    for (const auto& [step, former] : change) {
        // `character.progress` must already have the new statuses here, since they are compared
        // with the former ones.
        if (status_in(character.progress, step) != former) note_changed_mark(character, step);
        if (character.progress.contains(step)) {
            character.keptOpen.erase(step);
        } else {
            character.keptOpen.insert(step);
        }
    }
}

bool move_through_history(
    GuideCharacterRecord& character, std::vector<StepChange>& from, std::vector<StepChange>& to) {
    if (from.empty()) return false;
    character.chosen.reset();
    auto change = apply_change(character.progress, from.back());
    from.pop_back();
    note_change(character, change);
    // Goes straight to the other list, because remember_difference() would clear redo and so break
    // a series of undos.
    remember(to, std::move(change));
    return true;
}

}  // namespace

std::string_view status_in(const StepStatuses& progress, const std::string& stepId) {
    const auto own = progress.find(stepId);
    // The view points into `progress` and is only good until that entry changes or goes.
    return own == progress.end() ? std::string_view() : own->second;
}

std::string_view effective_step_status(const StepStatuses& progress, const GuideStep& step) {
    if (const auto own = progress.find(step.id); own != progress.end()) return own->second;
    // Only the own mark of the step before is read, not one that it derives itself. If that mark
    // is deferred, it does not carry over and the sources decide.
    if (step.questTracking && step.orderBefore) {
        const auto status = status_in(progress, *step.orderBefore);
        if (status == "done" || status == "skipped") return status;
    }
    return combined_status(progress, each(step.completionFrom));
}

void mark_step(GuideCharacterRecord& character, const std::string& stepId, std::string_view status) {
    // Comes before the comparison, so that a step which already has this status also stops being
    // kept open.
    character.keptOpen.erase(stepId);
    if (status_in(character.progress, stepId) == status) return;
    character.progress[stepId] = status;
    note_concluded_mark(character, stepId);
}

void open_steps(GuideCharacterRecord& character, const std::vector<const GuideStep*>& steps) {
    const auto former = character.progress;
    for (const auto* step : steps) reopen_step(character.progress, *step);
    note_change(character, difference(former, character.progress));
    for (const auto* step : steps) {
        // Steps whose status only followed from others have no entry in the difference, so they
        // are added here. The insertion fails for those that note_change() has handled, which
        // keeps them from being noted twice.
        if (character.keptOpen.insert(step->id).second) note_changed_mark(character, step->id);
    }
}

void remember_change(GuideCharacterRecord& character, const StepStatuses& former) {
    note_change(character, difference(former, character.progress));
    remember_for_undo(character, former);
}

void remember_for_undo(GuideCharacterRecord& character, const StepStatuses& former) {
    remember_difference(character, difference(former, character.progress));
}

void remember_difference(GuideCharacterRecord& character, StepChange change) {
    // Returning first matters: an action without effect leaves redo usable.
    if (change.empty()) return;
    character.redo.clear();
    remember(character.undo, std::move(change));
}

void forget_missing_steps(GuideCharacterRecord& character, const std::vector<GuideStep>& steps) {
    std::set<std::string_view> known;
    for (const auto& step : steps) known.insert(step.id);
    for (auto* changes : {&character.undo, &character.redo}) {
        for (auto& change : *changes)
            std::erase_if(change, [&](const auto& step) { return !known.contains(step.first); });
        // An emptied change would cost the player an undo that does nothing.
        std::erase_if(*changes, [](const StepChange& change) { return change.empty(); });
    }
}

void forget_history(GuideCharacterRecord& character) {
    character.undo.clear();
    character.redo.clear();
}

bool apply_step_status(GuideCharacterRecord& character, const GuideStep& step, const std::string& status) {
    // A status that already follows from other steps counts as well, so no own mark is written for
    // it.
    if (effective_step_status(character.progress, step) == status) return false;
    const auto former = character.progress;
    character.progress[step.id] = status;
    remember_change(character, former);
    if (character.chosen == step.id) character.chosen.reset();
    return true;
}

bool skip_steps(GuideCharacterRecord& character, const std::vector<const GuideStep*>& steps) {
    const auto former = character.progress;
    for (const auto* step : steps) {
        if (effective_step_status(former, *step) != "skipped") character.progress[step->id] = "skipped";
    }
    remember_change(character, former);
    return character.progress != former;
}

bool reopen_steps(GuideCharacterRecord& character, const std::vector<const GuideStep*>& steps) {
    const auto former = character.progress;
    open_steps(character, steps);
    // open_steps() has already noted the change, so only the undo entry is missing.
    remember_for_undo(character, former);
    return character.progress != former;
}

bool apply_active_step(GuideCharacterRecord& character, const GuideRoute& route, std::size_t active) {
    // Works on a copy, so that the loop reads the statuses as they were. `active` must be a valid
    // position in the route: with 2 of 5 steps, the first two are settled and the other three
    // reopened.
    auto progress = character.progress;
    for (std::size_t i = 0; i != active; ++i) {
        const auto status = effective_step_status(character.progress, *route[i]);
        if (status.empty()) progress[route[i]->id] = "done";
        // Written down as its own mark, because the reopening below may erase the sources that it
        // follows from.
        if (status == "deferred") progress[route[i]->id] = status;
    }
    for (auto i = active; i != route.size(); ++i) reopen_step(progress, *route[i]);
    const bool isChosenAnew = character.chosen != route[active]->id;
    character.chosen = route[active]->id;
    if (progress == character.progress) return isChosenAnew;
    // After the swap `progress` holds the former statuses, which remember_change() needs.
    std::swap(character.progress, progress);
    remember_change(character, progress);
    return true;
}

bool undo_character_progress(GuideCharacterRecord& character) {
    return move_through_history(character, character.undo, character.redo);
}

bool redo_character_progress(GuideCharacterRecord& character) {
    return move_through_history(character, character.redo, character.undo);
}

}  // namespace tallowick
