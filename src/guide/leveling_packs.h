#pragma once

#include <set>
#include <string>
#include <string_view>

#include "files.h"
#include "json_file.h"
#include "leveling_pack.h"

namespace tallowick {

inline constexpr std::string_view builtInPack = "builtin-forever-1-60";  // the id of the official guide
inline constexpr std::string_view builtInPackName = "Official WoW Forever Horde 1–60";

// Where a pack comes from. Only packs from some of these places can replace one that is there.
enum class PackOrigin { file, shareCode, server, ownOnServer };

// The folder with the player's packs: one file for each, and an index with their summaries.
class LevelingPacks {
public:
    explicit LevelingPacks(const fs::path& folder) : folder_(folder), index_(folder / "index.json") {}

    // All packs with a readable file, the newest first. The index only makes this faster.
    std::vector<LevelingPackSummary> list();

    // Throws a Failure if the pack does not exist or cannot be read.
    LevelingPackFile read(std::string_view id) const;

    // The pack's likeness, see known_steps.h. Empty if there is no such pack.
    std::string likeness_in(std::string_view id) const;

    // `marked` in both functions: the ids of packs in which characters have marks. Some may be deleted.

    // The ids of all packs that may have the same steps as this one. Deleted packs are among them, because
    // nobody knows their steps any more.
    std::set<std::string> find_copies(const ActiveGuide& guide, std::set<std::string> marked);
    // Stores the pack. If it is a new version of one that is there, it replaces that one. Sets the pack's id
    // and other fields that are missing; a pack that names no game gets `flavorHere`.
    LevelingPackSummary store(LevelingPackFile& file, PackOrigin origin, const std::string& flavorHere,
        const std::set<std::string>& marked);

    // Replaces the metadata of a stored pack.
    void change_meta(std::string_view id, const LevelingPackMeta& meta);
    void remove(std::string_view id);

private:
    using Index = std::vector<LevelingPackSummary>;

    fs::path file_of(std::string_view id) const;
    void change_index(const std::function<void(Index&)>& change);
    void save(const LevelingPackFile& file);
    Index summarize_files_beside(const Index& listed) const;
    std::optional<LevelingPackMeta> find_renewed(
        const LevelingPackFile& file, PackOrigin origin, const Index& listed) const;
    std::string choose_id(std::string_view seed, const std::set<std::string>& marked) const;

    fs::path folder_;
    JsonFile<Index> index_;
};

}  // namespace tallowick
