#pragma once

#include <span>

#include "embedded_file.h"
#include "shell.h"

namespace tallowick {

// The one window of the program, its tray icon and the rules of its page.
ShellSettings main_window(std::span<const EmbeddedFile> pageFiles);

}  // namespace tallowick
