#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "flavor.h"

namespace tallowick {

// One line of `.build.info`, the launcher's list of what it has installed.
struct InstalledBuild {
    std::string product;
    std::string version;
    std::string branch;  // the region that it is updated from, such as "eu"
};

// The `.build.info` that belongs to a flavor folder. It lies beside that folder.
std::filesystem::path build_info_file(const std::filesystem::path& flavorFolder);
// Reads it. Empty when there is none or it names no products. After a change of region, the launcher keeps
// the former line of a product as an inactive one. Such lines are left out.
std::vector<InstalledBuild> read_build_info(const std::filesystem::path& flavorFolder);

// Whether the text is a valid product code. Such codes become part of command lines and addresses.
bool is_product_code(std::string_view text);

// The product that the client's own folder names; empty if it names none.
std::string installed_product(const std::filesystem::path& flavorFolder);

// The line of `.build.info` for the client in this folder.
std::optional<InstalledBuild> installed_build(const std::filesystem::path& flavorFolder, Flavor flavor);

// The number that the installed version has for add-ons: 16001 for 1.60.1.
std::optional<std::string> installed_interface(const std::filesystem::path& flavorFolder, Flavor flavor);

}  // namespace tallowick
