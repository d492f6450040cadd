#include "older_pack_marks.h"

#include <algorithm>

#include "leveling_packs.h"

namespace tallowick {
namespace {

std::string active_pack(const GuidePersistedState& state) {
    return state.activePackId.value_or(std::string(builtInPack));
}

// Older programs restore a backup also for the official guide if another pack is active, but do not note
// when.
void date_restored_marks(GuideCharacterRecord& character, const std::map<std::string, StepStatuses>& packs) {
    const auto official = packs.find(std::string(builtInPack));
    if (official != packs.end() && std::ranges::includes(character.progress, official->second))
        character.keptAt.try_emplace(official->first, character.updatedAt);
}

template <class Value>
Value value_in(const std::map<std::string, Value>& values, const std::string& key, Value otherwise = {}) {
    const auto value = values.find(key);
    return value == values.end() ? otherwise : value->second;
}

}  // namespace

// Marks in pack_progress.json that are missing in `keptAt` are those of a deleted character that had the same
// id. The first programs had one list with the notes of all packs. Nobody can tell them apart, so each pack
// gets all of them.
void OlderPackMarks::take_over(GuidePersistedState& state) {
    written_ = file_.read();
    for (auto& it : state.characters) {
        if (it.packs.empty()) {
            const auto progress = value_in(written_, it.id);
            date_restored_marks(it, progress);
            it.keptAt.erase(active_pack(state));
            for (const auto& [pack, updatedAt] : it.keptAt) {
                it.packs[pack] = {value_in(progress, pack),
                    value_in(it.stepNotesIn, pack, it.stepNotes),
                    value_in(it.keptOpenIn, pack),
                    value_in(it.markTimesIn, pack, MarkTimes{updatedAt, {}}),
                    updatedAt};
            }
        }
        it.keptAt.clear();
        it.stepNotesIn.clear();
        it.keptOpenIn.clear();
        it.markTimesIn.clear();
    }
}

void OlderPackMarks::add_to(GuidePersistedState& state) {
    Progress progress;
    for (auto& it : state.characters) {
        // The former marks of the active pack stay in the file, because saving the state may fail.
        const auto former = value_in(written_, it.id);
        if (const auto active = former.find(active_pack(state)); active != former.end())
            progress[it.id].insert(*active);
        for (const auto& [pack, marks] : it.packs) {
            progress[it.id][pack] = marks.progress;
            it.keptAt[pack] = marks.updatedAt;
            it.stepNotesIn[pack] = marks.stepNotes;
            it.keptOpenIn[pack] = marks.keptOpen;
            it.markTimesIn[pack] = marks.markTimes;
        }
    }
    if (progress == written_) return;
    // If this fails, it is tried again when the state is saved next.
    if (!file_.change([&](Progress& kept) { kept = progress; })) written_ = std::move(progress);
}

}  // namespace tallowick
