#pragma once

#include "catalogue_records.h"
#include "curseforge.h"

// Searches CurseForge, and turns its projects into hits and its file lists into the file for a flavor.
namespace tallowick {

// The newest file for the flavor that the channel admits, else the newest one of any channel. Nothing when no
// file is for the flavor. `versionType` comes from curseforge_version_type_id.
const CfFileIndex* pick_file_index_for_flavor(
    const std::vector<CfFileIndex>& files, std::uint32_t versionType, Flavor flavor, ReleaseChannel channel);

// The versions of the game that the files are for, each once, those of the flavor first. Its older versions
// are only known by the files' `versionType`.
std::vector<std::string> versions_of(
    std::vector<CfFileIndex> files, std::uint32_t versionType, Flavor flavor);

ReleaseChannel channel_of(std::uint32_t releaseType);

// Whether the file is the one that pick_file_index_for_flavor gives.
bool is_offered(
    const CfMod& mod, std::uint32_t fileId, std::uint32_t versionType, Flavor flavor, ReleaseChannel channel);

// The release channel that an add-on follows if this file of it was found installed. If `channel` would not
// offer the file, it is raised to the file's own: else the next update would bring an older version.
ReleaseChannel channel_with_file(const CfMod& mod, std::uint32_t fileId, std::uint32_t releaseType,
    std::uint32_t versionType, Flavor flavor, ReleaseChannel channel);

// Where a player downloads the file by hand.
std::string curseforge_download_page_url(std::string_view slug, std::uint32_t fileId);

// The project with `file` as its newest, if it has one. Takes the texts out of `mod`, not its file list.
CatalogueAddon curseforge_addon(CfMod& mod, const CfFileIndex* file);

// One page of hits. Throws a Failure with the sentence for the player.
std::vector<AddonSearchResult> search_curseforge(const CurseForgeAccess& access, const AddonSearch& search);

}  // namespace tallowick
