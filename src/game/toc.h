#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "flavors.h"

// Every add-on folder describes itself in a `.toc` file, perhaps in one for each flavor of the game.
namespace tallowick {

// Real ones have a few kilobytes; a larger file is none.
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
    std::optional<std::string> group;         // the folder under which the game lists it
    std::vector<std::string> needs;           // the folders without which it is not loaded
    std::vector<std::string> projectFolders;  // all of its add-on, as Tukui's say
    // What the folder would have to be called, where the game does not find its `.toc` file.
    std::optional<std::string> rightName = {};
};

// The add-on folders with their data for this flavor, sorted by title. What cannot be read is left out.
// Versions and identifiers that the flavor's own `.toc` file lacks come from the folder's other ones.
std::vector<TocInfo> scan_addon_folders(const std::filesystem::path& addonsFolder, Flavor flavor);

// One folder of them; nothing when it has no `.toc` file.
std::optional<TocInfo> read_addon_folder(const std::filesystem::path& folder, Flavor flavor);

// Whether the game looks for this `.toc` file: "MyAddon.toc" or "MyAddon_Vanilla.toc".
bool is_toc_of(std::string_view folder, std::string_view file);

// What the folder of these `.toc` files would have to be called, where the game does not find them: an
// archive of the source unpacks as "MyAddon-main".
std::optional<std::string> right_name(const std::string& folder, const std::vector<std::string>& tocFiles);

// Which of a folder's `.toc` files is meant for the flavor.
std::string choose_toc(const std::vector<std::string>& tocFiles, std::string_view folder, Flavor flavor);

TocInfo parse_toc(std::string_view bytes, std::string_view folder);

// Without the game's codes for textures and colours.
std::string clean_toc_text(std::string_view text);

}  // namespace tallowick
