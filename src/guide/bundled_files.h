#pragma once

#include <string_view>

namespace tallowick {

// A file of data/guide, which the program carries inside: "quest_chains.json".
std::string_view bundled_guide_file(std::string_view name);

}  // namespace tallowick
