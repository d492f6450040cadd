/*
 * Swaps and merges the marks that characters have in different packs. The active pack's marks lie
 * in the character's own fields, so change_pack moves them to `packs` and brings the others back.
 * For a pack in the background, show_marks fills a copy of the character, and keep_marks stores
 * what was changed in it. has_late_marks and keep_late_marks join data from the game into such a
 * pack.
 */
#include "pack_marks.h"

#include <utility>

#include "guide_characters.h"
#include "joined_marks.h"
#include "leveling_packs.h"
#include "step_progress.h"

namespace tallowick {
namespace {

PackMarks read_marks(const GuideCharacterRecord& character) {
    return {character.progress,
        character.stepNotes,
        character.keptOpen,
        character.markTimes.value_or(MarkTimes{character.updatedAt, {}}),
        character.updatedAt};
}

// Leaves updatedAt alone; callers that need another time set it themselves.
void write_marks(GuideCharacterRecord& character, PackMarks marks) {
    character.progress = std::move(marks.progress);
    character.stepNotes = std::move(marks.stepNotes);
    character.keptOpen = std::move(marks.keptOpen);
    character.markTimes = std::move(marks.markTimes);
}

void change_pack(GuideCharacterRecord& character, const std::string& from, const std::string& to) {
    // Copies the returning marks before their entry is erased. The current ones are put aside
    // before touch and write_marks change the character.
    auto returning = marks_in(character, to);
    character.packs.erase(to);
    character.packs[from] = read_marks(character);
    forget_history(character);
    character.chosen.reset();
    // Makes the marks newer than the game's file, which still has those of the other pack.
    if (character.progress != returning.progress) touch(character);
    write_marks(character, std::move(returning));
}

}  // namespace

void change_pack(GuidePersistedState& state, const std::string& packId) {
    const auto former = state.activePackId.value_or(std::string(builtInPack));
    state.activePackId = packId;
    // Without this return, the marks of the same pack would be put aside and replaced by empty
    // ones.
    if (former == packId) return;
    for (auto& character : state.characters) change_pack(character, former, packId);
}

PackMarks marks_in(const GuideCharacterRecord& character, std::string_view pack) {
    const auto marks = character.packs.find(std::string(pack));
    return marks == character.packs.end() ? PackMarks() : marks->second;
}

void show_marks(GuideCharacterRecord& copy, std::string_view pack) {
    write_marks(copy, marks_in(copy, pack));
}

void keep_marks(GuideCharacterRecord& character, std::string_view pack, const GuideCharacterRecord& copy) {
    const auto former = marks_in(character, pack);
    auto marks = read_marks(copy);
    // Without a new mark, the game may still bring newer ones.
    if (marks.markTimes == former.markTimes) marks.updatedAt = former.updatedAt;
    // A change in the notes alone is stored too, with the former time from above.
    if (marks.markTimes != former.markTimes || marks.stepNotes != former.stepNotes)
        character.packs[std::string(pack)] = std::move(marks);
}

bool has_late_marks(const GuideCharacterRecord& character, const CompanionGuideCharacter& seen) {
    const auto kept = character.packs.find(seen.packId.value_or(""));
    return kept != character.packs.end() &&
           credible_time(seen.updatedAt) > credible_time(kept->second.updatedAt);
}

// Call this only if has_late_marks returned true: at() throws for a pack without an entry, and
// value() without a pack id.
void keep_late_marks(GuideCharacterRecord& character, const CompanionGuideCharacter& seen) {
    auto& marks = character.packs.at(seen.packId.value());
    GuideCharacterRecord inPack{.updatedAt = marks.updatedAt};
    write_marks(inPack, std::move(marks));
    join_marks(inPack, seen);
    marks = read_marks(inPack);
    // This is the time that has_late_marks compares with when the game sends marks again.
    marks.updatedAt = seen.updatedAt;
}

std::set<std::string> packs_with_marks(const GuidePersistedState& state) {
    std::set<std::string> ids;
    for (const auto& character : state.characters) {
        for (const auto& [id, marks] : character.packs) ids.insert(id);
    }
    return ids;
}

}  // namespace tallowick
