#pragma once

#include <cstdint>
#include <filesystem>
#include <string_view>
#include <vector>

// CurseForge recognises the content of an add-on folder by a number, which does not depend on white space and
// line ends. This must calculate exactly the same number as the catalogue.
namespace tallowick {

// MurmurHash2 with seed 1 over all bytes except tabs, line ends and blanks.
std::uint32_t curseforge_file_hash(std::string_view bytes);

// The files that an XML file of the game loads: the `file` attribute of each Include and Script tag, exactly
// as it is written.
std::vector<std::string_view> referenced_files(std::string_view xml);

struct FolderFingerprint {
    // Empty if no file could be read. There are two numbers if the catalogue may have left out some of the
    // files.
    std::vector<std::uint32_t> numbers;
    std::vector<std::filesystem::path> sources;  // the files and folders from which they were calculated
};

// Includes the folder's `.toc` files, its Bindings.xml and every file that these load, directly or through
// others.
FolderFingerprint compute_folder_fingerprint(const std::filesystem::path& folder);

}  // namespace tallowick
