#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "flavor.h"

namespace tallowick {

// One line of `.build.info`, where the launcher lists what it has installed.
struct InstalledBuild {
    std::string product;
    std::string version;
    std::string branch;  // the region that it is updated from, such as "eu"
};

// The file beside a flavor folder.
std::filesystem::path build_info_file(const std::filesystem::path& flavorFolder);
// Reads it. Empty when there is none or it names no products.
std::vector<InstalledBuild> read_build_info(const std::filesystem::path& flavorFolder);

// Whether the text is a product's code, which reaches command lines and addresses.
bool is_product_code(std::string_view text);

// What the client's own folder says that it was installed as; empty when it does not tell.
std::string installed_product(const std::filesystem::path& flavorFolder);

// The line of the client in this folder.
std::optional<InstalledBuild> installed_build(const std::filesystem::path& flavorFolder, Flavor flavor);

// The number that the installed version has for add-ons: 16001 for 1.60.1.
std::optional<std::string> installed_interface(const std::filesystem::path& flavorFolder, Flavor flavor);

}  // namespace tallowick
