#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// What raiders prepare with.
namespace tallowick {

// Whether an aura of this name comes from a flask, an elixir, a potion or food.
bool is_consumable(std::string_view aura);

// The item that gives such an aura, as the auction house calls it. Nothing where none is known.
std::optional<std::string> consumable_display_name(std::string_view aura);

// The name that a client in English writes for the aura of a consumable or for a world buff. Empty for any
// other spell.
std::string_view name_of_preparation(std::uint32_t spellId);

}  // namespace tallowick
