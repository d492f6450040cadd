#include "older_pack_marks.h"

#include "leveling_packs.h"

namespace tallowick {
namespace {

std::string active_pack(const GuidePersistedState& state) {
    return state.activePackId.value_or(std::string(builtInPack));
}

template <class Value>
Value value_in(const std::map<std::string, Value>& values, const std::string& key, Value otherwise = {}) {
    const auto value = values.find(key);
    return value == values.end() ? otherwise : value->second;
}

}  // namespace

// Some programs do not note in `keptAt` when a character left a pack, so every pack in pack_progress.json
// counts. The first programs had one list with the notes of all packs. Nobody can tell them apart, so each
// pack gets all of them.
void OlderPackMarks::take_over(GuidePersistedState& state) {
    written_ = file_.read();
    for (auto& it : state.characters) {
        if (it.packs.empty()) {
            const auto progress = value_in(written_, it.id);
            for (const auto& [pack, marks] : progress) it.keptAt.try_emplace(pack, it.updatedAt);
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
