#include "addon_details.h"

#include <algorithm>
#include <functional>
#include <set>

#include "bbcode.h"
#include "curseforge_search.h"
#include "failure.h"
#include "github.h"
#include "tukui.h"

namespace tallowick {
namespace {

std::string curseforge_description(const CurseForgeAccess& access, const CfMod& mod) {
    try {
        return fetch_curseforge_description(access, mod.id);
    } catch (const Failure&) {
        return mod.summary;
    }
}

ReleaseChannel channel_of(std::uint32_t releaseType) {
    return releaseType == 2   ? ReleaseChannel::beta
           : releaseType == 3 ? ReleaseChannel::alpha
                              : ReleaseChannel::release;
}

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
    if (files.empty()) std::for_each(indexes.begin(), indexes.end(), add);
    return files;
}

// What has one current file, called by its version.
void set_only_file(
    AddonDetails& details, const std::string& version, std::string name, std::string_view gameVersion) {
    details.latestVersion = version;
    details.latestFileId = version;
    details.files = {{version, std::move(name), std::string(gameVersion), ReleaseChannel::release}};
}

AddonDetails curseforge_addon_details(
    Catalogues& catalogues, const WowClient& client, const std::string& externalId) {
    const auto modId = parse_optional_u32(externalId);
    if (!modId) throw Failure("Could not look up that CurseForge addon.");
    const auto access = configured_curseforge_key(catalogues);
    auto mod = fetch_curseforge_mod(access, *modId);
    const auto versionType = curseforge_version_type_id(access, client.flavor);
    const auto channel = catalogues.store.read_config().defaultChannel;
    const auto* file =
        pick_file_index_for_flavor(mod.latestFilesIndexes, versionType, client.flavor, channel);

    AddonDetails details;
    details.provider = Provider::curse_forge;
    details.externalId = std::to_string(mod.id);
    details.description = curseforge_description(access, mod);
    details.name = std::move(mod.name);
    if (!mod.authors.empty()) details.author = std::move(mod.authors.front().name);
    details.summary = std::move(mod.summary);
    details.downloadCount = whole_count(mod.downloadCount);
    if (mod.logo) details.thumbnailUrl = std::move(mod.logo->thumbnailUrl);
    if (mod.links) details.websiteUrl = std::move(mod.links->websiteUrl);
    if (mod.links) details.sourceUrl = std::move(mod.links->sourceUrl);
    details.lastUpdated = std::move(mod.dateModified);
    details.allowModDistribution = mod.allowModDistribution.value_or(true);
    for (auto& category : mod.categories) details.categories.push_back(std::move(category.name));
    std::set<std::string> versions;
    for (const auto& index : mod.latestFilesIndexes) versions.insert(index.gameVersion);
    details.gameVersions.assign(versions.begin(), versions.end());
    details.screenshots = curseforge_screenshots(mod.screenshots);
    details.files = curseforge_details_files(mod.latestFilesIndexes, versionType);
    if (file == nullptr) return details;

    details.latestVersion = file->filename;
    details.latestFileId = std::to_string(file->fileId);
    if (!details.allowModDistribution) {
        details.manualDownloadUrl = curseforge_download_page_url(mod.slug, file->fileId);
    }
    return details;
}

AddonDetails wowinterface_addon_details(Catalogues& catalogues, const std::string& externalId) {
    const auto addon = fetch_wowinterface_file_details(catalogues.http, catalogues.wowinterface, externalId);
    AddonDetails details;
    details.provider = Provider::wow_interface;
    details.externalId = std::to_string(addon.id);
    details.name = addon.title;
    details.author = addon.author;
    details.summary = wowinterface_summary(addon.version);
    details.description = bbcode_to_html(addon.description);
    details.websiteUrl = "https://www.wowinterface.com/downloads/info" + details.externalId + ".html";
    details.lastUpdated = wowinterface_date(addon.lastUpdate);
    details.screenshots = wowinterface_screenshots(addon.images);
    set_only_file(details, addon.version, "v" + addon.version, "");
    return details;
}

std::string tukui_description(const TukuiEntry& addon) {
    return addon.desc.value_or(addon.small_desc.value_or(""));
}

AddonDetails tukui_addon_details(HttpClient& http, const std::string& externalId) {
    auto addon = fetch_tukui_addon(http, externalId);
    AddonDetails details;
    details.provider = Provider::tuk_ui;
    details.externalId = externalId;
    details.name = addon.name;
    details.author = addon.author.value_or("Tukui");
    details.summary = addon.small_desc.value_or("");
    details.description = tukui_description(addon);
    details.websiteUrl = addon.web_url.value_or(tukui_page(externalId));
    details.lastUpdated = addon.last_update;
    details.categories = {"UI Suite"};
    details.gameVersions = std::move(addon.patch);
    set_only_file(details, addon.version, "v" + addon.version, "");
    return details;
}

AddonDetails github_addon_details(HttpClient& http, const std::string& externalId, Flavor flavor) {
    const auto release = github_latest_release_asset(http, externalId, flavor);
    AddonDetails details;
    details.provider = Provider::git_hub;
    details.externalId = externalId;
    details.name = externalId.substr(externalId.rfind('/') + 1);
    details.author = externalId.substr(0, externalId.find('/'));
    details.summary = release.title;
    details.description = release.title;
    details.websiteUrl = release.release_url;
    details.sourceUrl = github_page(externalId);
    details.categories = {"GitHub"};
    set_only_file(details, release.version, release.version, traits_of(flavor).label);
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
        catalogues.store.read_config().defaultChannel);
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
            return github_addon_details(catalogues.http, externalId, client.flavor);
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
            return wowinterface_addon_details(catalogues, externalId).description;
        case Provider::tuk_ui:
            return tukui_description(fetch_tukui_addon(catalogues.http, externalId));
        case Provider::git_hub:
            return github_latest_release_asset(catalogues.http, externalId, client.flavor).title;
        case Provider::local:
            break;
    }
    return "";
}

}  // namespace tallowick
