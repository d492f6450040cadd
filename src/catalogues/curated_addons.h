#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "catalogue_records.h"
#include "flavors.h"

// Add-ons that are developed on GitHub. This list is a part of the program.
namespace tallowick {

// The add-ons of the list that fit, in its order. A category may be one of WoWInterface's or CurseForge's.
std::vector<AddonSearchResult> curated_github_search(const AddonSearch& search);

// Some add-ons have moved to another repository, but add-ons that were installed before, and lists that
// players have shared, still name the old one. Returns the present one.
std::string_view present_repository(std::string_view repository);

// The list's name and description for the add-on of a repository.
struct CuratedWords {
    std::string_view name, description;
};
std::optional<CuratedWords> curated_words(std::string_view repository);
// The same for the add-on that has this main folder.
std::optional<CuratedWords> curated_words_of_folder(std::string_view folder);

// Whether the list has the add-on of a repository, but only for other games, or for none any more.
bool is_for_other_games(std::string_view repository, Flavor flavor);

// The repository, "owner/name", of the listed add-on with this name, or of one that this add-on may be a
// module of.
std::optional<std::string> curated_github_entry(std::string_view addonName, Flavor flavor);

// Whether an add-on with exactly this name is in the list.
bool is_curated_github_addon(std::string_view addonName, Flavor flavor);

}  // namespace tallowick
