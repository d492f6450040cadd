/*
 * Passes a request about one add-on to the functions in its catalogue's row. Local add-ons have no
 * row: for them, details throw a Failure, but the changelog is just empty.
 */
#include "addon_details.h"

#include "catalogue.h"
#include "failure.h"

namespace tallowick {

AddonDetails get_addon_details(
    Catalogues& catalogues, const WowClient& client, Provider provider, const std::string& externalId) {
    const auto* catalogue = catalogue_of(provider);
    if (catalogue == nullptr) throw Failure("Details aren't available for local-only addons.");
    return catalogue->details(catalogues, client, externalId);
}

std::string get_addon_changelog(Catalogues& catalogues, const WowClient& client, Provider provider,
    const std::string& externalId, const std::optional<std::string>& fileId) {
    const auto* catalogue = catalogue_of(provider);
    return catalogue ? catalogue->changelog(catalogues, client, externalId, fileId) : "";
}

}  // namespace tallowick
