#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Catalogues write the titles of add-ons differently. These functions bring them into forms that can be
// compared.
namespace tallowick {

// The letters and digits of a name in any alphabet, without letter case and accents: "Deadly Boss Mods (DBM)"
// becomes "deadlybossmodsdbm".
std::string addon_name_key(std::string_view name);

// The words of a name in the same form.
std::vector<std::string> search_tokens(std::string_view text);

// The letters and digits of a name without additions for a flavor or kind of add-on: "ElvUI - Retail" becomes
// "elvui". By this form, the add-ons of one catalogue are found in the others.
std::string strip_flavor_suffix(std::string_view name);

// The title without subtitle, notes in brackets, "for …" and "by …".
std::string normalize_addon_title(std::string_view title);

// If the text is the address of a CurseForge page, the part of it that identifies the add-on.
std::optional<std::string> parse_curseforge_slug_input(std::string_view text);

// The identifier that CurseForge would make from this name.
std::optional<std::string> slugify_query(std::string_view query);

}  // namespace tallowick
