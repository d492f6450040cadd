#pragma once

#include "shell.h"

namespace tallowick {

// The one window of the program, its tray icon and the rules of its page.
ShellSettings main_window();

}  // namespace tallowick
