/*
 * Connects CurseForge to the program's general catalogue interface: the functions here are reached
 * through the curseforgeCatalogue record at the end. Each takes its key access from
 * configured_curseforge_key and leaves the requests to the CurseForge functions. Details and
 * changelogs first turn the external identifier into a number, then choose a file by the client's
 * version type, flavor and release channel. The channel comes from the store, so an installed
 * add-on can get another file than one that is not installed.
 */
#include <algorithm>
#include <future>

#include "app_config.h"
#include "catalogue.h"
#include "curseforge_search.h"
#include "failure.h"
#include "flavors.h"
#include "version.h"

namespace tallowick {
namespace {

std::vector<AddonSearchResult> curseforge_hits(Catalogues& catalogues, const AddonSearch& search) {
    return search_curseforge(configured_curseforge_key(catalogues), search);
}

// The files for the client's kind of game that it loads, or all files if there are none.
std::vector<AddonFileEntry> curseforge_details_files(
    const std::vector<CfFileIndex>& indexes, std::uint32_t versionType, Flavor flavor) {
    std::vector<AddonFileEntry> files;
    // CurseForge lists a file once for each game version. Two indexes with file 5001 therefore
    // give one entry, and the second can only change its gameVersion. Entries keep the order in
    // which their files first appear.
    const auto add = [&](const CfFileIndex& index) {
        const auto id = std::to_string(index.fileId);
        const auto known = std::ranges::find(files, id, &AddonFileEntry::fileId);
        if (known == files.end()) {
            files.push_back({id, index.filename, index.gameVersion, channel_of(index.releaseType)});
        } else if (is_newer_version(known->gameVersion, index.gameVersion)) {
            known->gameVersion = index.gameVersion;
        }
    };
    for (const auto& index : indexes) {
        if (index.gameVersionTypeId == versionType && !flavor_refuses_version(flavor, index.gameVersion))
            add(index);
    }
    // Merges repeated files in the same way, but without the checks of type and flavor.
    if (files.empty()) std::ranges::for_each(indexes, add);
    return files;
}

// An installed add-on has its own release channel.
ReleaseChannel channel_in(
    const Catalogues& catalogues, const WowClient& client, const std::string& externalId) {
    // Only add-ons in this client's own folder count, so the same add-on may have another channel
    // in another client.
    for (const auto& addon : catalogues.store.tracked_addons_for_client(client.addonsPath)) {
        if (addon.is(Provider::curse_forge, externalId)) return addon.releaseChannel;
    }
    return catalogues.store.read_config().defaultChannel;
}

AddonDetails curseforge_addon_details(
    Catalogues& catalogues, const WowClient& client, const std::string& externalId) {
    const auto modId = parse_optional_u32(externalId);
    if (!modId) throw Failure("Could not look up that CurseForge addon.");
    const auto access = configured_curseforge_key(catalogues);
    // The two small requests run while this thread loads the project. They use access and modId by
    // reference, so both must be declared before the futures: if the project fails to load, the
    // futures' destructors still wait for the requests to end.
    auto typeRequest =
        std::async(std::launch::async, [&] { return curseforge_version_type_id(access, client.flavor); });
    auto descriptionRequest =
        std::async(std::launch::async, [&] { return fetch_curseforge_description(access, *modId); });
    auto mod = fetch_curseforge_mod(access, *modId);
    const auto versionType = typeRequest.get();
    const auto& files = mod.latestFilesIndexes;
    const auto channel = channel_in(catalogues, client, externalId);

    AddonDetails details{
        curseforge_addon(mod, pick_file_index_for_flavor(files, versionType, client.flavor, channel))};
    details.description = descriptionRequest.get().value_or(details.summary);
    details.gameVersions = versions_of(files, versionType, client.flavor);
    details.files = curseforge_details_files(files, versionType, client.flavor);
    return details;
}

std::string curseforge_changelog(Catalogues& catalogues, const WowClient& client,
    const std::string& externalId, const std::optional<std::string>& wantedFile) {
    const auto modId = parse_optional_u32(externalId);
    if (!modId) throw Failure("Could not load release notes for that addon.");
    const auto access = configured_curseforge_key(catalogues);
    // With a file number, the project need not be loaded at all. A missing text, or one that is
    // not a number, leads to the file that suits the client.
    if (const auto fileId = parse_optional_u32(wantedFile)) {
        return fetch_curseforge_changelog(access, *modId, *fileId);
    }
    const auto mod = fetch_curseforge_mod(access, *modId);
    const auto* file = pick_file_index_for_flavor(mod.latestFilesIndexes,
        curseforge_version_type_id(access, client.flavor),
        client.flavor,
        channel_in(catalogues, client, externalId));
    if (file == nullptr) throw Failure("No release notes found for this WoW version.");
    return fetch_curseforge_changelog(access, *modId, file->fileId);
}

std::optional<std::string> curseforge_identifier(const TocInfo& folder) {
    return folder.curseProjectId ? std::optional(std::to_string(*folder.curseProjectId)) : std::nullopt;
}

}  // namespace

const Catalogue curseforgeCatalogue = {
    .provider = Provider::curse_forge,
    .name = "curseforge",
    .rowPrefix = "cf:",
    .rank = 1,
    .categories = {1000, 9999},
    .hasPages = true,
    .search = curseforge_hits,
    .details = curseforge_addon_details,
    .changelog = curseforge_changelog,
    .identifier = curseforge_identifier,
};

}  // namespace tallowick
