#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "catalogue_records.h"
#include "flavors.h"

// The add-ons that are developed on GitHub and that the program knows by itself.
namespace tallowick {

// The listed add-ons that fit, in the order of the list. A category may be WoWInterface's or CurseForge's.
std::vector<AddonSearchResult> curated_github_search(const AddonSearch& search);

// How the list calls and describes the add-on of a repository.
struct CuratedWords {
    std::string_view name, description;
};
std::optional<CuratedWords> curated_words(std::string_view repository);

// The listed repository, "owner/name", of the add-on with this name, or of the one that it may be a module
// of.
std::optional<std::string> curated_github_entry(std::string_view addonName, Flavor flavor);

// Whether the add-on with this name is a listed one itself.
bool is_curated_github_addon(std::string_view addonName, Flavor flavor);

}  // namespace tallowick
