/*
 * Converts each character's snapshots into single changes, then fills `packs` from the separate
 * file for characters that have neither mark times nor packs yet.
 */
#include "older_progress.h"

#include <utility>

#include "json_file.h"
#include "leveling_packs.h"
#include "step_progress.h"

namespace tallowick {
namespace {

// A snapshot is the state before a change, and the state after it is the next snapshot or, for the
// last one, the present progress. Snapshots A and B with progress C give the changes A to B and B
// to C.
std::vector<StepChange> changes_between(
    const std::vector<ProgressSnapshot>& snapshots, const StepStatuses& progress) {
    GuideCharacterRecord replayed;
    for (std::size_t i = 0; i != snapshots.size(); ++i) {
        const auto before = snapshots[i].statuses();
        replayed.progress = i + 1 == snapshots.size() ? progress : snapshots[i + 1].statuses();
        remember_for_undo(replayed, before);
    }
    return replayed.undo;
}

void take_over_history(GuideCharacterRecord& it) {
    if (!it.history.empty()) it.undo = changes_between(it.history, it.progress);
    if (!it.redoHistory.empty()) it.redo = changes_between(it.redoHistory, it.progress);
    it.history.clear();
    it.redoHistory.clear();
}

}  // namespace

void take_over_older_progress(GuidePersistedState& state, const fs::path& folder) {
    using MarksByPack = std::map<std::string, StepStatuses>;
    std::map<std::string, MarksByPack> parked;  // by character
    for (auto& it : state.characters) {
        take_over_history(it);
        if (it.markTimes || !it.packs.empty()) continue;
        // Read only when a character needs it, so states in today's form do not touch the file.
        if (parked.empty())
            parked = JsonFile<decltype(parked)>(folder / "leveling_packs" / "pack_progress.json").read();
        for (auto& [pack, progress] : parked[it.id]) {
            // The active pack's marks are already in the character's own progress.
            if (pack == state.activePackId.value_or(std::string(builtInPack))) continue;
            // One list had the notes of all packs. Nobody can tell them apart, so each pack gets all of them.
            it.packs[pack] = {std::move(progress), it.stepNotes, {}, {it.updatedAt, {}}, it.updatedAt};
        }
    }
}

}  // namespace tallowick
