#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace tallowick {

// One line of `.build.info`, where the launcher lists what it has installed.
struct InstalledBuild {
    std::string product;
    std::string version;
};

// Reads the file beside a flavor folder. Empty when there is none or it names no products.
std::vector<InstalledBuild> read_build_info(const std::filesystem::path& flavorFolder);

}  // namespace tallowick
