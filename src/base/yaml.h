#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

namespace tallowick {

// One text of a settings file such as programs write for themselves: mappings in blocks, in them plain or
// quoted texts, which long lines may break. `path` names the keys from the outermost on. Nothing when there
// is none.
std::optional<std::string> yaml_text(std::string_view document, std::initializer_list<std::string_view> path);

}  // namespace tallowick
