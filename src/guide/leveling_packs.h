#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>

#include "companion_characters.h"
#include "files.h"
#include "guide_progress.h"
#include "json_file.h"
#include "leveling_pack.h"

namespace tallowick {

inline constexpr std::string_view builtInPack = "builtin-forever-1-60";  // the id of the official guide
inline constexpr std::string_view builtInPackName = "Official WoW Forever Horde 1–60";

// Where a pack comes from. Only packs from some of these places can replace one that is there.
enum class PackOrigin { file, shareCode, server, ownOnServer };

// The folder with the player's packs: one file for each, an index with their summaries, and the characters'
// progress in packs that are not active.
class LevelingPacks {
public:
    explicit LevelingPacks(const fs::path& folder)
        : folder_(folder), index_(folder / "index.json"), parked_(folder / "pack_progress.json") {}

    // All packs with a readable file, the newest first. The index only makes this faster.
    std::vector<LevelingPackSummary> list();

    // Throws a Failure if the pack does not exist or cannot be read.
    LevelingPackFile read(std::string_view id) const;

    // The ids of all packs that may have the same steps as this one. Deleted packs are among them, because
    // nobody knows their steps any more.
    std::set<std::string> find_copies(const ActiveGuide& guide);

    // Stores the pack. If it is a new version of one that is there, it replaces that one. Sets the pack's id
    // and other fields that are missing; a pack that names no game gets `flavorHere`.
    LevelingPackSummary store(LevelingPackFile& file, PackOrigin origin, const std::string& flavorHere);

    // Replaces the metadata of a stored pack.
    void change_meta(std::string_view id, const LevelingPackMeta& meta);
    void remove(std::string_view id);

    // Stores the characters' progress in the pack `from` and gives them their progress in the pack `to`.
    // Throws a Failure, and changes nothing, if it cannot be stored.
    void exchange_progress(
        std::vector<GuideCharacterRecord>& characters, const std::string& from, const std::string& to);
    // The characters with their marks and notes from a pack that is not active.
    std::vector<GuideCharacterRecord> characters_in(
        const std::string& packId, std::vector<GuideCharacterRecord> characters);
    // Stores what `inPack` has for this pack, which is not active. Both lists have the same characters.
    void keep_progress(const std::string& packId, std::vector<GuideCharacterRecord> inPack,
        std::vector<GuideCharacterRecord>& characters);
    void forget_progress(const std::string& characterId);
    void copy_progress(const std::string& characterId, const std::string& copyId);

    // The game may send progress for a pack that is no longer active. Stores it if it is newer than the
    // stored progress, and returns whether it was.
    bool keep_late_progress(GuideCharacterRecord& character, const CompanionGuideCharacter& seen);

private:
    using Index = std::vector<LevelingPackSummary>;
    using ParkedProgress =
        std::map<std::string, std::map<std::string, StepStatuses>>;  // by character and pack

    fs::path file_of(std::string_view id) const;
    std::string likeness_in(const fs::path& file) const;
    void change_index(const std::function<void(Index&)>& change);
    void save(const LevelingPackFile& file);
    Index summarize_files_beside(const Index& listed) const;
    std::optional<LevelingPackMeta> find_renewed(
        const LevelingPackFile& file, PackOrigin origin, const Index& listed) const;
    std::string choose_id(std::string_view seed);

    fs::path folder_;
    JsonFile<Index> index_;
    JsonFile<ParkedProgress> parked_;
};

}  // namespace tallowick
