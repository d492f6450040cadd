#include "release.h"

#include <algorithm>
#include <future>

#include "addon_archive.h"
#include "addon_names.h"
#include "browser_download.h"
#include "catalogue_check.h"
#include "curated_addons.h"
#include "curseforge_search.h"
#include "files.h"
#include "github.h"
#include "text.h"
#include "version.h"

namespace tallowick {
namespace {

TrackedAddon record_of(const CatalogueAddon& found) {
    TrackedAddon addon;
    addon.provider = found.provider;
    addon.externalId = found.externalId;
    addon.name = found.name;
    addon.author = found.author;
    addon.installedVersion = found.latestVersion.value_or("");
    addon.installedFileId = found.latestFileId;
    addon.websiteUrl = found.websiteUrl;
    addon.thumbnailUrl = found.thumbnailUrl;
    return addon;
}

// Whether these folders are there, or an add-on that they would replace: what another catalogue brought may
// have a folder less, and stays the player's choice.
bool has_addon(const AppStore& store, const WowClient& client, const std::vector<std::string>& folders) {
    const auto isThere = [&](const std::string& name) {
        return child_ignoring_case(client.addonsPath, name).has_value();
    };
    if (folders.empty()) return false;
    if (std::ranges::all_of(folders, isThere)) return true;
    const auto tracked = store.tracked_addons_for_client(client.addonsPath);
    return std::ranges::any_of(tracked, [&](const TrackedAddon& addon) {
        return replaces({.folders = folders}, addon) && std::ranges::any_of(addon.folders, isThere);
    });
}

Release curseforge_release(CfMod mod, const CfFile& file, ReleaseChannel channel, std::string archive) {
    constexpr std::uint32_t required = 3;
    Release release;
    release.archive = std::move(archive);
    release.summary = mod.summary;
    if (!file.gameVersions.empty()) release.gameVersion = file.gameVersions.front();
    for (const auto& [project, relation] : file.dependencies) {
        auto& needed = release.needed;
        const bool isNamedTwice = std::find(needed.begin(), needed.end(), project) != needed.end();
        if (relation == required && project != mod.id && !isNamedTwice) needed.push_back(project);
    }
    release.addon = record_of(curseforge_addon(mod, nullptr));
    release.addon.installedVersion = file.displayName;
    release.addon.installedFileId = std::to_string(file.id);
    release.addon.releaseChannel = channel;
    return release;
}

}  // namespace

Release ReleaseFinder::fetch(Provider provider, const std::string& externalId,
    const std::optional<std::string>& fileId, bool isChoice, const std::optional<TrackedAddon>& installed) {
    const auto* catalogue = catalogue_of(provider);
    if (catalogue == nullptr) throw Failure("Local-only addons cannot be updated online.");
    const bool isPinned = installed && installed->pinned && !fileId;
    if (isPinned) return fetch_again(*catalogue, *installed);
    if (catalogue->release == nullptr) return from_curseforge(externalId, fileId, isChoice, installed);
    return download_release(*catalogue, catalogue->release(catalogues_, client_.flavor, externalId, ""));
}

Release ReleaseFinder::fetch_again(const Catalogue& catalogue, const TrackedAddon& addon) {
    const Failure gone(addon.name +
                       " is pinned to a version that can't be downloaded. Unpin it to install the "
                       "newest one.");
    if (catalogue.release == nullptr) {
        if (!addon.installedFileId) throw gone;
        auto release = from_curseforge(addon.externalId, addon.installedFileId, false, addon);
        release.addon.releaseChannel = addon.releaseChannel;
        return release;
    }
    try {
        const auto& version = addon.installedVersion;
        const auto found = catalogue.release(catalogues_, client_.flavor, addon.externalId, version);
        const auto offered = found.addon.latestVersion.value_or("");
        if (strip_version_mark(offered) != strip_version_mark(version)) throw gone;
        return download_release(catalogue, found);
    } catch (const NoGithubRelease&) {
        throw gone;
    }
}

Release ReleaseFinder::download_release(const Catalogue& catalogue, const DownloadableRelease& found) {
    const auto& id = found.addon.externalId;
    try {
        return {record_of(found.addon), download_build(catalogue, found), found.summary};
    } catch (const ForeignRelease&) {
        throw;
    } catch (const Failure&) {  // its archive may have made room for another one since the answer
        if (catalogue.provider == Provider::git_hub) catalogues_.github.forget(id);
        throw;
    }
}

// Where an add-on has an archive for each game, a service may give the one for Retail to everybody.
std::string ReleaseFinder::download_build(const Catalogue& catalogue, const DownloadableRelease& found) {
    for (const auto& address : found.archives) {
        auto bytes = download(address);
        const auto archive = look_into_archive(bytes);
        const bool isLast = &address == &found.archives.back();
        if (archive ? archive->suits(client_.flavor) : isLast) return bytes;
    }
    const auto sentence = catalogue.provider == Provider::wow_interface
                              ? only_for_others(found.title)
                              : no_build(found.title, client_.flavor);
    throw ForeignRelease(Failure(sentence, Failure::Kind::missing), found.addon.latestVersion.value_or(""));
}

// The add-on's page there may have another file, which only browsers get.
std::string ReleaseFinder::only_for_others(const std::string& addon) const {
    return "WoWInterface's file of " + addon + " is for another game than " +
           std::string(traits_of(client_.flavor).label) + ". CurseForge may have the right one" +
           (has_curseforge_key(catalogues_) ? "." : ": it opens with a free API key, see Settings.");
}

Release ReleaseFinder::from_curseforge(const std::string& externalId,
    const std::optional<std::string>& fileId, bool isChoice, const std::optional<TrackedAddon>& installed) {
    const auto project = parse_whole<std::uint32_t>(externalId);
    if (!project) throw Failure("Could not look up that CurseForge addon.");
    auto channel = installed ? installed->releaseChannel : defaultChannel_;
    const auto [mod, file] = find_file(*project, parse_optional_u32(fileId), channel);
    // A player who picks another file than the one on offer gets its channel, too: else the next update would
    // undo the choice. A release on offer may be an update for somebody who follows the betas.
    const auto own = channel_of(file.releaseType);
    const bool leavesChannel = isChoice && own < channel;
    if (leavesChannel ||
        (own != channel && !is_offered(mod, file.id, version_type(), client_.flavor, channel)))
        channel = own;
    auto archive = file.downloadUrl ? download_file(file, &reporter_) : download_elsewhere(mod, file);
    auto release = curseforge_release(mod, file, channel, std::move(archive));
    // In the browser the player may have downloaded another version than the one that was asked for.
    const bool isCertain =
        file.downloadUrl || file.modules.empty() || holds_modules(release.archive, file.modules);
    if (!isCertain) release.addon.installedFileId.reset();
    return release;
}

std::optional<Release> ReleaseFinder::fetch_needed(std::uint32_t project) {
    const auto [mod, file] = find_file(project, std::nullopt, defaultChannel_);
    if (has_addon(catalogues_.store, client_, file.folders())) return std::nullopt;
    if (!file.downloadUrl) throw Failure("Could not find that addon version on CurseForge.");
    auto archive = download_file(file, nullptr);
    const auto found = look_into_archive(archive);  // some files do not name their folders
    if (found && has_addon(catalogues_.store, client_, found->folders)) return std::nullopt;
    return curseforge_release(mod, file, defaultChannel_, std::move(archive));
}

std::pair<CfMod, CfFile> ReleaseFinder::find_file(
    std::uint32_t project, std::optional<std::uint32_t> id, ReleaseChannel channel) {
    const auto wanted = [&](const CfMod& mod) { return id ? *id : newest_file(mod, channel); };
    const auto checked = catalogues_.curseforgeProjects.find(project);
    if (const auto* file = checked ? checked->file(wanted(checked->mod)) : nullptr)
        return {checked->mod, *file};

    const auto fetch = [this, project](
                           std::uint32_t id) { return fetch_curseforge_file(curseforge(), project, id); };
    // A known file is asked for beside its project, whose failure is told first.
    std::future<CfFile> known;
    if (id) known = std::async(std::launch::async, fetch, *id);
    auto mod = fetch_curseforge_mod(curseforge(), project);
    auto file = known.valid() ? known.get() : fetch(wanted(mod));
    return {std::move(mod), std::move(file)};
}

std::uint32_t ReleaseFinder::version_type() {
    if (!versionType_) versionType_ = curseforge_version_type_id(curseforge(), client_.flavor);
    return *versionType_;
}

std::uint32_t ReleaseFinder::newest_file(const CfMod& mod, ReleaseChannel channel) {
    const auto* file =
        pick_file_index_for_flavor(mod.latestFilesIndexes, version_type(), client_.flavor, channel);
    if (file == nullptr) throw Failure(no_build(mod.name, client_.flavor));
    return file->fileId;
}

std::string ReleaseFinder::download_file(const CfFile& file, const AddonProgressReporter* reporter) {
    try {
        return download_curseforge_archive(curseforge(), *file.downloadUrl, reporter);
    } catch (const Failure&) {  // it may have been withdrawn since the check
        catalogues_.curseforgeProjects.forget(file.modId);
        throw;
    }
}

std::string ReleaseFinder::download_elsewhere(const CfMod& mod, const CfFile& file) {
    if (auto archive = download_from_github(mod, file)) return std::move(*archive);
    if (auto archive = download_from_wowinterface(mod, file)) return std::move(*archive);
    const auto page = curseforge_download_page_url(mod.slug, file.id);
    auto archive =
        read_file(download_in_browser({mod.name, mod.slug, file.fileName, page, file.folders()}, reporter_));
    if (!archive) throw Failure("Could not read the selected .zip file.");
    return std::move(*archive);
}

std::optional<std::string> ReleaseFinder::download_if_wanted(
    const std::string& address, const std::string& version, const CfFile& file) {
    const bool isKnown = !file.modules.empty();
    const bool isNamed = names_version(version, file.displayName) || names_version(version, file.fileName);
    if (!isKnown && !isNamed) return std::nullopt;
    auto bytes = download(address);
    const auto archive = look_into_archive(bytes);
    const bool isWanted =
        archive && archive->suits(client_.flavor) && (!isKnown || holds_modules(bytes, file.modules));
    return isWanted ? std::optional(std::move(bytes)) : std::nullopt;
}

std::optional<std::string> ReleaseFinder::download_from_github(const CfMod& mod, const CfFile& file) {
    std::vector<std::string> repositories;
    const auto source = mod.links ? mod.links->sourceUrl : std::nullopt;
    for (const auto& repository : {source ? parse_github_repo_url(*source) : std::nullopt,
             curated_github_entry(mod.name, client_.flavor)}) {
        const auto same = [&](const std::string& other) { return equal_ignoring_case(other, *repository); };
        if (!repository || std::any_of(repositories.begin(), repositories.end(), same)) continue;
        repositories.push_back(*repository);
    }
    for (const auto& repository : repositories) {
        try {
            const auto release = githubCatalogue.release(catalogues_, client_.flavor, repository, "");
            for (const auto& address : release.archives) {
                if (auto archive = download_if_wanted(address, *release.addon.latestVersion, file))
                    return archive;
            }
            catalogues_.github.forget(repository);  // the wanted one may be out since it was asked
        } catch (const Failure&) {
            // The next source may have it.
        }
    }
    return std::nullopt;
}

std::optional<std::string> ReleaseFinder::download_from_wowinterface(const CfMod& mod, const CfFile& file) {
    const auto key = strip_flavor_suffix(mod.name);
    const auto fits = [&](const std::string& version) {
        return flavor_accepts_version(client_.flavor, version);
    };
    try {
        const auto entries = fetch_wowinterface_catalog(catalogues_.http, catalogues_.wowinterface);
        const auto found = std::find_if(entries->begin(), entries->end(), [&](const WowiEntry& entry) {
            return !key.empty() && strip_flavor_suffix(entry.title) == key &&
                   (client_.flavor == Flavor::unknown ||
                       std::any_of(entry.gameVersions.begin(), entry.gameVersions.end(), fits));
        });
        if (found == entries->end()) return std::nullopt;
        const auto id = std::to_string(found->id);
        const auto details = fetch_wowinterface_file_details(catalogues_.http, catalogues_.wowinterface, id);
        return download_if_wanted(details.downloadUri, details.version, file);
    } catch (const Failure&) {
        return std::nullopt;
    }
}

}  // namespace tallowick
