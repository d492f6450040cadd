#pragma once

#include <string_view>

namespace tallowick {

// The content of a file of data/guide, such as "quest_chains.json". The program carries these files inside.
std::string_view bundled_guide_file(std::string_view name);

}  // namespace tallowick
