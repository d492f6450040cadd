#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Add-on titles are written differently in every catalogue; these forms make them comparable.
namespace tallowick {

// The letters and digits of a name in any script, without case and accents: "Deadly Boss Mods (DBM)" gives
// "deadlybossmodsdbm".
std::string addon_name_key(std::string_view name);

// The runs of letters and digits in the same form.
std::vector<std::string> search_tokens(std::string_view text);

// The name key without what people append for a flavor or kind: "ElvUI - Retail" gives "elvui". Two hits with
// the same result are the same add-on.
std::string strip_flavor_suffix(std::string_view name);

// The title proper, without subtitle, bracketed notes, "for …" and "by …".
std::string normalize_addon_title(std::string_view title);

// The add-on's word in a pasted address of its CurseForge page, when there is one.
std::optional<std::string> parse_curseforge_slug_input(std::string_view text);

// The word that CurseForge would give a project of this name.
std::optional<std::string> slugify_query(std::string_view query);

}  // namespace tallowick
