#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "flavors.h"

// Reads `.toc` files. Every add-on folder has one that describes it, or one for each flavor of the game.
namespace tallowick {

// Real `.toc` files have a few kilobytes. A much larger file is not read.
constexpr std::size_t largestToc = 1 << 20;

struct TocInfo {
    std::string folder;
    std::string title;  // never empty
    std::string version;
    std::string author;
    std::string notes;
    std::optional<std::string> interface;
    std::optional<std::string> wowiId;
    std::optional<std::string> partOf;
    std::optional<std::uint32_t> curseProjectId;
    std::optional<std::string> group;  // the folder name under which the game lists the add-on
    std::vector<std::string> needs;    // the folders that the game has to load first
    // All folders of the same add-on; Tukui's `.toc` files list them.
    std::vector<std::string> projectFolders;
    // The name that the folder should have. Set if the game does not find the `.toc` file because the folder
    // has another name.
    std::optional<std::string> rightName = {};
};

// All add-on folders, sorted by title, with the data for this flavor. Folders that cannot be read are left
// out. If the flavor's own `.toc` file has no version or identifiers, they are taken from the folder's other
// `.toc` files.
std::vector<TocInfo> scan_addon_folders(const std::filesystem::path& addonsFolder, Flavor flavor);

// The data of one add-on folder for this flavor. Returns nothing if the folder has no `.toc` file.
std::optional<TocInfo> read_addon_folder(const std::filesystem::path& folder, Flavor flavor);

// Whether the game would load a `.toc` file of this name: "MyAddon.toc" or "MyAddon_Vanilla.toc".
bool is_toc_of(std::string_view folder, std::string_view file);

// The name that the folder of these `.toc` files should have, if the game does not find them in the present
// one. For example, an archive of source code unpacks as "MyAddon-main".
std::optional<std::string> right_name(const std::string& folder, const std::vector<std::string>& tocFiles);

// Which of a folder's `.toc` files is meant for the flavor.
std::string choose_toc(const std::vector<std::string>& tocFiles, std::string_view folder, Flavor flavor);

TocInfo parse_toc(std::string_view bytes, std::string_view folder);

// The text without the game's codes for textures and colours.
std::string clean_toc_text(std::string_view text);

}  // namespace tallowick
