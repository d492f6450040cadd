#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace tallowick {

// Whether an aura of this name comes from a flask, an elixir, a potion or food.
bool is_consumable(std::string_view aura);

// The item that gives such an aura, as the auction house calls it. Nothing where none is known.
std::optional<std::string> consumable_display_name(std::string_view aura);

}  // namespace tallowick
