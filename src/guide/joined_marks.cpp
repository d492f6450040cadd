/*
 * Merges the step marks of a saved character with those seen from the game. A `MarkTimes` holds
 * one time in `others` for the steps that have no entry of their own in `steps`. `join_marks`
 * compares step by step when both sides have times, and otherwise keeps or takes one side whole.
 * The two note functions move a step's time forward, which lets its mark win a later join.
 */
#include "joined_marks.h"

#include <algorithm>
#include <set>
#include <utility>

#include "clock.h"
#include "guide_characters.h"
#include "step_progress.h"

namespace tallowick {
namespace {

std::uint64_t time_of(const MarkTimes& times, const std::string& step) {
    const auto own = times.steps.find(step);
    return own == times.steps.end() ? times.others : own->second;
}

std::uint64_t last_of(const MarkTimes& times) {
    auto latest = times.others;
    for (const auto& [step, time] : times.steps) latest = std::max(latest, time);
    return latest;
}

// The times of both sides. Each step gets its later one.
MarkTimes join_times(const MarkTimes& some, const MarkTimes& others) {
    MarkTimes joined{std::max(some.others, others.others), {}};
    for (const auto* times : {&some, &others}) {
        for (const auto& [step, time] : times->steps) {
            // A time up to the joined `others` needs no entry. With `others` at 10 and 20, a step
            // at 15 is dropped and reads as 20, while one at 25 keeps its entry.
            if (time <= joined.others) continue;
            auto& latest = joined.steps[step];
            latest = std::max(latest, time);
        }
    }
    return joined;
}

// Both sides may change a mark in the same second. Then they must agree on one of them.
std::size_t rank_of(std::string_view status) {
    // The lower rank wins. An open step ranks behind every listed status, so at equal times a
    // "done" beats an open mark, whichever side has it.
    return status.empty() ? std::size(stepStatuses) : std::ranges::find(stepStatuses, status) - stepStatuses;
}

template <class Entries>
void copy_entry(const Entries& from, Entries& to, const std::string& step) {
    // `insert` does not overwrite an existing entry, and a step that is missing in the source has
    // to go missing here too.
    to.erase(step);
    if (const auto entry = from.find(step); entry != from.end()) to.insert(*entry);
}

bool take_later_marks(GuideCharacterRecord& character, const CompanionGuideCharacter& seen) {
    // This is a copy because the loop still needs the old times after the next line has replaced
    // them.
    const auto own = *character.markTimes;
    character.markTimes = join_times(own, *seen.markTimes);
    bool hasTaken = character.markTimes != own;
    std::set<std::string> steps(seen.keptOpen);
    steps.insert(character.keptOpen.begin(), character.keptOpen.end());
    for (const auto* progress : {&std::as_const(character.progress), &seen.progress}) {
        for (const auto& [step, status] : *progress) steps.insert(step);
    }
    for (const auto& step : steps) {
        const auto here = time_of(own, step), there = time_of(*seen.markTimes, step);
        const auto mark = status_in(character.progress, step), other = status_in(seen.progress, step);
        const bool isLater = here == there ? rank_of(other) < rank_of(mark) : here < there;
        if (!isLater) continue;
        copy_entry(seen.progress, character.progress, step);
        copy_entry(seen.keptOpen, character.keptOpen, step);
        hasTaken = true;
    }
    return hasTaken;
}

bool take_newer_side(GuideCharacterRecord& character, const CompanionGuideCharacter& seen) {
    const auto here = character.markTimes ? last_of(*character.markTimes) : character.updatedAt;
    const auto there = seen.markTimes ? last_of(*seen.markTimes) : seen.updatedAt;
    if (credible_time(there) <= credible_time(here)) return false;
    character.progress = seen.progress;
    character.keptOpen = seen.keptOpen;
    character.markTimes = seen.markTimes.value_or(MarkTimes{there, {}});
    return true;
}

}  // namespace

void note_changed_mark(GuideCharacterRecord& character, const std::string& step) {
    note_concluded_mark(character, step);
    auto& time = character.markTimes->steps[step];
    // With an old time of 500, a clock at 400 gives 501 and a clock at 900 gives 900.
    time = std::max(time, unix_time_secs());
}

void note_concluded_mark(GuideCharacterRecord& character, const std::string& step) {
    if (!character.markTimes) character.markTimes = MarkTimes{character.updatedAt, {}};
    auto& times = *character.markTimes;
    // The right side is evaluated first, so a step without an entry starts from `others` and not
    // from the zero that `operator[]` inserts: 1000 becomes 1001.
    times.steps[step] = time_of(times, step) + 1;
}

bool is_concluded(const GuideCharacterRecord& character, const std::string& step) {
    constexpr std::uint64_t early = 2;  // the page and the game may each have set it once
    const auto& times = character.markTimes;
    // With `others` at 1000, a time of 1002 still counts and 1003 does not.
    return !times || time_of(*times, step) <= times->others + early;
}

bool join_marks(GuideCharacterRecord& character, const CompanionGuideCharacter& seen) {
    const bool areTimesKnown = character.markTimes && seen.markTimes;
    return areTimesKnown ? take_later_marks(character, seen) : take_newer_side(character, seen);
}

}  // namespace tallowick
