/*
 * Keeps the list of catalogues, in which a provider's number is the index of its row.
 * Provider::local equals the number of rows and so has none.
 */
#include "catalogue.h"

namespace tallowick {

const std::vector<const Catalogue*>& all_catalogues() {
    constexpr const Catalogue* rows[] = {
        &curseforgeCatalogue, &wowinterfaceCatalogue, &tukuiCatalogue, &githubCatalogue};
    // Checks only the number of rows; their order must match the providers too, as catalogue_of
    // relies on it.
    static_assert(std::size(rows) == static_cast<std::size_t>(Provider::local), "a provider has no row");
    static const std::vector all(std::begin(rows), std::end(rows));
    return all;
}

const Catalogue* catalogue_of(Provider provider) {
    return provider == Provider::local ? nullptr : all_catalogues()[static_cast<std::size_t>(provider)];
}

std::vector<AddonFileEntry> only_file(
    const std::string& version, std::string displayName, std::string_view gameVersion) {
    return {{version, std::move(displayName), std::string(gameVersion), ReleaseChannel::release}};
}

}  // namespace tallowick
