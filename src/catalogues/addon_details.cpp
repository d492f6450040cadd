#include "addon_details.h"

#include <algorithm>
#include <future>
#include <set>

#include "app_config.h"
#include "bbcode.h"
#include "curseforge_search.h"
#include "failure.h"
#include "github.h"
#include "tukui.h"

namespace tallowick {
namespace {

// The files for the client's kind of game, or all of them when it has none.
std::vector<AddonFileEntry> curseforge_details_files(
    const std::vector<CfFileIndex>& indexes, std::uint32_t versionType) {
    std::vector<AddonFileEntry> files;
    std::set<std::uint32_t> seen;
    const auto add = [&](const CfFileIndex& index) {
        if (!seen.insert(index.fileId).second) return;
        files.push_back(
            {std::to_string(index.fileId), index.filename, index.gameVersion, channel_of(index.releaseType)});
    };
    for (const auto& index : indexes) {
        if (index.gameVersionTypeId == versionType) add(index);
    }
    if (files.empty()) std::ranges::for_each(indexes, add);
    return files;
}

// An installed add-on has a channel of its own.
ReleaseChannel channel_in(
    const Catalogues& catalogues, const WowClient& client, const std::string& externalId) {
    for (const auto& addon : catalogues.store.tracked_addons_for_client(client.addonsPath)) {
        if (addon.is(Provider::curse_forge, externalId)) return addon.releaseChannel;
    }
    return catalogues.store.read_config().defaultChannel;
}

// The one file of what has no others, called by its version.
std::vector<AddonFileEntry> only_file(
    const std::string& version, std::string displayName, std::string_view gameVersion = {}) {
    return {{version, std::move(displayName), std::string(gameVersion), ReleaseChannel::release}};
}

AddonDetails curseforge_addon_details(
    Catalogues& catalogues, const WowClient& client, const std::string& externalId) {
    const auto modId = parse_optional_u32(externalId);
    if (!modId) throw Failure("Could not look up that CurseForge addon.");
    const auto access = configured_curseforge_key(catalogues);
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
    std::set<std::string> versions;
    for (const auto& file : files) versions.insert(file.gameVersion);
    details.gameVersions.assign(versions.begin(), versions.end());
    details.files = curseforge_details_files(files, versionType);
    return details;
}

AddonDetails wowinterface_addon_details(Catalogues& catalogues, const std::string& externalId) {
    const auto addon = fetch_wowinterface_file_details(catalogues.http, catalogues.wowinterface, externalId);
    AddonDetails details{wowinterface_addon(addon)};
    details.description = bbcode_to_html(addon.description);
    details.websiteUrl = wowinterface_page(addon.id);
    details.screenshots = wowinterface_screenshots(addon.images);
    details.files = only_file(addon.version, "v" + addon.version);
    return details;
}

AddonDetails tukui_addon_details(HttpClient& http, const std::string& externalId) {
    const auto entry = fetch_tukui_addon(http, externalId);
    AddonDetails details{tukui_addon(externalId, entry)};
    details.description = entry.desc.value_or(entry.small_desc.value_or(""));
    details.files = only_file(entry.version, "v" + entry.version);
    return details;
}

AddonDetails github_addon_details(Catalogues& catalogues, const std::string& externalId, Flavor flavor) {
    const auto release = github_latest_release_asset(catalogues.http, catalogues.github, externalId, flavor);
    AddonDetails details{github_addon(release)};
    details.description = release.title;
    details.files = only_file(release.version, release.version, traits_of(flavor).label);
    return details;
}

std::string curseforge_changelog(Catalogues& catalogues, const WowClient& client,
    const std::string& externalId, const std::optional<std::string>& wantedFile) {
    const auto modId = parse_optional_u32(externalId);
    if (!modId) throw Failure("Could not load release notes for that addon.");
    const auto access = configured_curseforge_key(catalogues);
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

}  // namespace

AddonDetails get_addon_details(
    Catalogues& catalogues, const WowClient& client, Provider provider, const std::string& externalId) {
    switch (provider) {
        case Provider::curse_forge:
            return curseforge_addon_details(catalogues, client, externalId);
        case Provider::wow_interface:
            return wowinterface_addon_details(catalogues, externalId);
        case Provider::tuk_ui:
            return tukui_addon_details(catalogues.http, externalId);
        case Provider::git_hub:
            return github_addon_details(catalogues, externalId, client.flavor);
        case Provider::local:
            break;
    }
    throw Failure("Details aren't available for local-only addons.");
}

std::string get_addon_changelog(Catalogues& catalogues, const WowClient& client, Provider provider,
    const std::string& externalId, const std::optional<std::string>& fileId) {
    switch (provider) {
        case Provider::curse_forge:
            return curseforge_changelog(catalogues, client, externalId, fileId);
        case Provider::wow_interface:
            return bbcode_to_html(
                fetch_wowinterface_file_details(catalogues.http, catalogues.wowinterface, externalId)
                    .changeLog);
        case Provider::tuk_ui:
            return fetch_tukui_changelog(catalogues.http, externalId);
        case Provider::git_hub:
            return github_latest_release_asset(catalogues.http, catalogues.github, externalId, client.flavor)
                .notes;
        case Provider::local:
            break;
    }
    return "";
}

}  // namespace tallowick
