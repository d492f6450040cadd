#pragma once

#include <map>
#include <string>
#include <string_view>

#include "companion_characters.h"
#include "files.h"
#include "guide_progress.h"
#include "json_file.h"
#include "leveling_pack.h"

namespace tallowick {

inline constexpr std::string_view builtInPack = "builtin-forever-1-60";  // stands for the official guide
inline constexpr std::string_view builtInPackName = "Official WoW Forever Horde 1–60";

// Where a pack comes from. Only some can renew one that is there.
enum class PackOrigin { file, shareCode, server, ownOnServer };

// The folder of the player's packs: a file for each, an index of their summaries, and what characters have
// done in the packs that they do not follow at the moment.
class LevelingPacks {
public:
    explicit LevelingPacks(const fs::path& folder)
        : folder_(folder), index_(folder / "index.json"), parked_(folder / "pack_progress.json") {}

    // Those whose file is there and reads, the newest first. The index only saves reading them.
    std::vector<LevelingPackSummary> list();

    // Throws a Failure when the pack is not there or does not read.
    LevelingPackFile read(std::string_view id) const;

    // Puts the pack into the folder, in the place of the one that it renews, if there is one. Its id and the
    // other fields that a pack needs are set as it is stored; `flavorHere` is for one that names no game.
    LevelingPackSummary store(LevelingPackFile& file, PackOrigin origin, const std::string& flavorHere);

    // Writes a pack that is there already with other metadata.
    void change_meta(std::string_view id, const LevelingPackMeta& meta);
    void remove(std::string_view id);

    // Keeps the characters' progress for the pack `from` and gives them what they had in the pack `to`.
    // Throws a Failure, and changes nothing, when it cannot be kept.
    void exchange_progress(
        std::vector<GuideCharacterRecord>& characters, const std::string& from, const std::string& to);
    // The characters with the marks and notes that they have in a pack which is not active now.
    std::vector<GuideCharacterRecord> characters_in(
        const std::string& packId, std::vector<GuideCharacterRecord> characters);
    void keep_progress(const std::string& packId, const std::vector<GuideCharacterRecord>& characters);
    void forget_progress(const std::string& characterId);
    void copy_progress(const std::string& characterId, const std::string& copyId);

    // Keeps what was done in the game for a pack that is not active any more, if it is newer than what is
    // kept for it. Gives whether it was.
    bool keep_late_progress(GuideCharacterRecord& character, const CompanionGuideCharacter& seen);

private:
    using Index = std::vector<LevelingPackSummary>;
    using ParkedProgress =
        std::map<std::string, std::map<std::string, StepStatuses>>;  // by character and pack

    fs::path file_of(std::string_view id) const;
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
