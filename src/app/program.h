#pragma once

#include <string>
#include <vector>

namespace tallowick {

// Starts Tallowick with its window, or hands the arguments to the running one. Returns the exit status.
int run(const std::vector<std::string>& arguments);

}  // namespace tallowick
