#pragma once

#include <span>

#include "embedded_file.h"
#include "shell.h"

namespace tallowick {

// The program's only window, its tray icon, and the security rules for its page.
ShellSettings main_window(std::span<const EmbeddedFile> pageFiles);

}  // namespace tallowick
