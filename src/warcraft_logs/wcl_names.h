#pragma once

#include <optional>
#include <string>
#include <string_view>

// Names as players type them, and as the game and Warcraft Logs write them.
namespace tallowick {

// The name without the blanks around it. Nothing where no letter is left.
std::optional<std::string> filled(const std::optional<std::string>& name);

// A realm as Warcraft Logs writes it in addresses: "Kel'Thuzad" is "kelthuzad".
std::string wcl_slug(std::string_view realm);

// Whether two names may mean one realm. One that is not known may be any.
bool may_be_same_realm(std::string_view one, std::string_view other);

// Whether two names may mean one region of the game.
bool may_be_same_region(std::string_view one, std::string_view other);

// Only what a class, a specialisation or a report's code can have, so that nothing else gets into a query.
std::string plain_name(std::string_view name);
std::string plain_code(std::string_view code);

// Whether two names mean one character. WoW Forever's characters have two names, which the game and the
// services join in different ways.
bool is_same_character(std::string_view one, std::string_view other);
std::string character_key(std::string_view name);

}  // namespace tallowick
