#pragma once

#include <cstdint>
#include <filesystem>
#include <string_view>
#include <vector>

// The number by which CurseForge knows the contents of an add-on folder, however its white space and line
// ends came out. Every bit has to match the catalogue's own computation.
namespace tallowick {

// MurmurHash2 with seed 1 over the bytes that are no tab, line end or blank.
std::uint32_t curseforge_file_hash(std::string_view bytes);

// The files that an XML file of the game loads: the `file` of each Include and Script tag, as written.
std::vector<std::string_view> referenced_files(std::string_view xml);

struct FolderFingerprint {
    // None when no file could be read. Two where the catalogue may leave out a part of what the game loads.
    std::vector<std::uint32_t> numbers;
    std::vector<std::filesystem::path> sources;  // the files and folders that they depend on
};

// Over the folder's `.toc` files, its Bindings.xml and every file that they load, directly or through others.
FolderFingerprint compute_folder_fingerprint(const std::filesystem::path& folder);

}  // namespace tallowick
