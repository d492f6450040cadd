#pragma once

#include "catalogue_records.h"
#include "curseforge.h"

// Searches CurseForge. Turns its projects into search results, and chooses the right file of a project for a
// flavor.
namespace tallowick {

// The newest file for the flavor in this release channel, with the highest game version that it has. If there
// is none, the newest one in any channel. Returns nothing if no file is for the flavor. `versionType` comes
// from curseforge_version_type_id.
const CfFileIndex* pick_file_index_for_flavor(
    const std::vector<CfFileIndex>& files, std::uint32_t versionType, Flavor flavor, ReleaseChannel channel);

// The game versions for which the files are made, without duplicates. Those of the flavor come first, and the
// highest before the others. If the flavor's versions are old, only the files' `versionType` shows that they
// belong to it.
std::vector<std::string> versions_of(std::vector<CfFileIndex> files, std::uint32_t versionType, Flavor flavor,
    std::size_t most = std::string::npos);

ReleaseChannel channel_of(std::uint32_t releaseType);

// Whether pick_file_index_for_flavor() would choose this file.
bool is_offered(
    const CfMod& mod, std::uint32_t fileId, std::uint32_t versionType, Flavor flavor, ReleaseChannel channel);

// The release channel for an add-on if this file of it was found installed. If the file is not in `channel`,
// its own channel is used. Otherwise the next update would install an older version.
ReleaseChannel channel_with_file(const CfMod& mod, std::uint32_t fileId, std::uint32_t releaseType,
    std::uint32_t versionType, Flavor flavor, ReleaseChannel channel);

// The page on which a player can download the file manually.
std::string curseforge_download_page_url(std::string_view slug, std::uint32_t fileId);

// The search result for a project, with `file` as its newest one, if there is any. Moves the texts out of
// `mod`, but not its list of files.
CatalogueAddon curseforge_addon(CfMod& mod, const CfFileIndex* file);

// One page of results. Throws a Failure with a message for the player.
std::vector<AddonSearchResult> search_curseforge(const CurseForgeAccess& access, const AddonSearch& search);

}  // namespace tallowick
