#pragma once

#include <filesystem>
#include <string_view>

#include "shell.h"

namespace tallowick {

// Tells the desktop of this program: its name and icon in the menu, and that it opens links of our schemes. A
// desktop that refuses leaves the program without them.
void register_with_desktop(const ShellSettings& settings, const std::filesystem::path& program);

}  // namespace tallowick
