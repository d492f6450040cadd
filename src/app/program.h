#pragma once

#include <span>
#include <string>
#include <vector>

#include "embedded_file.h"

namespace tallowick {

// Starts Tallowick with its window. If it is already running, gives the arguments to that process. Returns
// the exit status. The page is a parameter, so that only the program itself must be linked with it.
int run(const std::vector<std::string>& arguments, std::span<const EmbeddedFile> pageFiles);

}  // namespace tallowick
