#pragma once

#include <span>
#include <string>
#include <vector>

#include "embedded_file.h"

namespace tallowick {

// Starts Tallowick with its window, or hands the arguments to the running one. Returns the exit status.
// The page is handed in, so that nothing but the program itself waits until it is built.
int run(const std::vector<std::string>& arguments, std::span<const EmbeddedFile> pageFiles);

}  // namespace tallowick
