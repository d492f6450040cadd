#include "release.h"

#include <algorithm>
#include <future>
#include <set>

#include "addon_archive.h"
#include "addon_names.h"
#include "app_config.h"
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
    return {.provider = found.provider,
        .externalId = found.externalId,
        .name = found.name,
        .author = found.author,
        .installedVersion = found.latestVersion.value_or(""),
        .installedFileId = found.latestFileId,
        .websiteUrl = found.websiteUrl,
        .thumbnailUrl = found.thumbnailUrl};
}

// Whether all of these folders are installed.
bool has_folders(const ReleaseSource& source, const std::vector<std::string>& folders) {
    return !folders.empty() && std::ranges::all_of(folders, [&](const std::string& name) {
        return child_ignoring_case(source.client.addonsPath, name).has_value();
    });
}

Release curseforge_release(
    CfMod mod, const CfFile& file, ReleaseChannel channel, Flavor flavor, Archive archive) {
    constexpr std::uint32_t required = 3;
    const auto found = curseforge_addon(mod, nullptr);
    Release release{.addon = record_of(found), .archive = std::move(archive), .summary = found.summary};
    if (!file.gameVersions.empty()) release.gameVersion = versions_to_show(file.gameVersions, flavor).front();
    for (const auto& [project, relation] : file.dependencies) {
        auto& needed = release.needed;
        const bool isNamedTwice = std::find(needed.begin(), needed.end(), project) != needed.end();
        if (relation == required && project != mod.id && !isNamedTwice) needed.push_back(project);
    }
    release.addon.installedVersion = file.displayName;
    release.addon.installedFileId = std::to_string(file.id);
    release.addon.releaseChannel = channel;
    return release;
}

CurseForgeAccess curseforge(const ReleaseSource& source) {
    return configured_curseforge_key(source.catalogues);
}

Archive download(const ReleaseSource& source, const std::string& address) {
    const auto& catalogues = source.catalogues;
    return download_addon_archive(
        catalogues.http, catalogues.store.app_data_dir(), address, &source.reporter);
}

// The add-on's page on CurseForge may have another file, which can only be downloaded with a browser.
std::string only_for_others(const ReleaseSource& source, const std::string& addon) {
    const auto& game = traits_of(source.client.flavor);
    return "WoWInterface's file of " + addon +
           (game.loadsOldAddons ? " is for another game than " : " is not for today's ") +
           std::string(game.label) + ". CurseForge may have the right one" +
           (has_curseforge_key(source.catalogues) ? "." : ": it opens with a free API key, see Settings.");
}

// Uses the first archive that is for the client's game. If an add-on has a file for each game, some services
// always send the one for Retail.
Release download_release(
    const ReleaseSource& source, const Catalogue& catalogue, const DownloadableRelease& found) {
    const auto flavor = source.client.flavor;
    const auto record = record_of(found.addon);
    bool isDamaged = false;
    for (const auto& address : found.archives) {
        const bool isLast = &address == &found.archives.back();
        try {
            auto archive = download(source, address);
            const auto addon = look_into_archive(archive, record);
            if (addon ? addon->suits(flavor) : isLast) return {record, std::move(archive), found.summary};
        } catch (const DamagedDownload&) {
            isDamaged = true;
        } catch (const Failure&) {  // the release may have been replaced since the answer
            if (catalogue.provider == Provider::git_hub)
                source.catalogues.github.forget(found.addon.externalId);
            throw;
        }
    }
    if (isDamaged) throw DamagedDownload();  // it may have been the one for this game
    const auto sentence = catalogue.provider == Provider::wow_interface ? only_for_others(source, found.title)
                                                                        : no_build(found.title, flavor);
    throw ForeignRelease(Failure(sentence, Failure::Kind::missing), found.addon.latestFileId.value_or(""));
}

std::uint32_t version_type(ReleaseSource& source) {
    if (!source.versionType)
        source.versionType = curseforge_version_type_id(curseforge(source), source.client.flavor);
    return *source.versionType;
}

// Returns a file of a project; without a file number, the newest one. If the last check was only minutes ago,
// its answer is used.
std::pair<CfMod, CfFile> find_file(
    ReleaseSource& source, std::uint32_t project, std::optional<std::uint32_t> id, ReleaseChannel channel) {
    const auto wanted = [&](const CfMod& mod) {
        if (id) return *id;
        const auto* file = pick_file_index_for_flavor(
            mod.latestFilesIndexes, version_type(source), source.client.flavor, channel);
        if (file == nullptr) throw Failure(no_build(mod.name, source.client.flavor), Failure::Kind::missing);
        return file->fileId;
    };
    const auto checked = source.catalogues.curseforgeProjects.find(project);
    if (const auto* file = checked ? checked->file(wanted(checked->mod)) : nullptr)
        return {checked->mod, *file};

    const auto fetch = [&](std::uint32_t id) {
        return fetch_curseforge_file(curseforge(source), project, id);
    };
    // The file and its project are requested at the same time. If both fail, the project's failure is
    // reported.
    std::future<CfFile> known;
    if (id) known = std::async(std::launch::async, fetch, *id);
    auto mod = fetch_curseforge_mod(curseforge(source), project);
    auto file = known.valid() ? known.get() : fetch(wanted(mod));
    return {std::move(mod), std::move(file)};
}

Archive download_file(
    const ReleaseSource& source, const CfFile& file, const AddonProgressReporter* reporter) {
    const auto folder = source.catalogues.store.app_data_dir();
    try {
        return download_curseforge_archive(curseforge(source), folder, *file.downloadUrl, reporter);
    } catch (const Failure&) {  // the file may have been removed since the check
        source.catalogues.curseforgeProjects.forget(file.modId);
        throw;
    }
}

// On CurseForge, some files can only be downloaded with a browser, but their authors also publish them
// elsewhere. A file that is found there may be older, or belong to another add-on with a similar name.
std::optional<Archive> download_if_wanted(
    const ReleaseSource& source, const std::string& address, const std::string& version, const CfFile& file) {
    const bool isKnown = !file.modules.empty();
    const bool isNamed = names_version(version, file.displayName) || names_version(version, file.fileName);
    if (!isKnown && !isNamed) return std::nullopt;
    auto archive = download(source, address);
    const auto addon = look_into_archive(archive);
    const bool isWanted =
        addon && addon->suits(source.client.flavor) && (!isKnown || holds_modules(archive, file.modules));
    return isWanted ? std::optional(std::move(archive)) : std::nullopt;
}

std::optional<Archive> download_from_github(
    const ReleaseSource& source, const CfMod& mod, const CfFile& file) {
    const auto flavor = source.client.flavor;
    const auto home = mod.links ? mod.links->sourceUrl : std::nullopt;
    std::set<std::string> asked;
    for (const auto& repository :
        {home ? parse_github_repo_url(*home) : std::nullopt, curated_github_entry(mod.name, flavor)}) {
        if (!repository || !asked.insert(ascii_lower(*repository)).second) continue;
        try {
            const auto release = githubCatalogue.release(source.catalogues, flavor, *repository, "");
            for (const auto& address : release.archives) {
                if (auto archive = download_if_wanted(source, address, *release.addon.latestVersion, file))
                    return archive;
            }
            // The wanted version may have been published since the last request.
            source.catalogues.github.forget(*repository);
        } catch (const Failure&) {
            // If one archive cannot be downloaded, the next one is tried.
        }
    }
    return std::nullopt;
}

std::optional<Archive> download_from_wowinterface(
    const ReleaseSource& source, const CfMod& mod, const CfFile& file) {
    const auto key = strip_flavor_suffix(mod.name);
    auto& http = source.catalogues.http;
    auto& wowinterface = source.catalogues.wowinterface;
    try {
        const auto entries = fetch_wowinterface_catalog(http, wowinterface);
        const auto found = std::ranges::find_if(*entries, [&](const WowiEntry& entry) {
            return !key.empty() && strip_flavor_suffix(entry.title) == key &&
                   is_made_for(entry, source.client.flavor);
        });
        if (found == entries->end()) return std::nullopt;
        const auto details = fetch_wowinterface_file_details(http, wowinterface, std::to_string(found->id));
        return download_if_wanted(source, details.downloadUri, details.version, file);
    } catch (const Failure&) {
        return std::nullopt;
    }
}

Archive download_elsewhere(
    const ReleaseSource& source, const CfMod& mod, const CfFile& file, bool mayOpenBrowser) {
    if (auto archive = download_from_github(source, mod, file)) return std::move(*archive);
    if (auto archive = download_from_wowinterface(source, mod, file)) return std::move(*archive);
    if (!mayOpenBrowser) throw Failure(mod.name + " has to be downloaded in your browser.");
    const auto page = curseforge_download_page_url(mod.slug, file.id);
    const auto found =
        download_in_browser({mod.name, mod.slug, file.fileName, page, file.folders()}, source.reporter);
    try {
        return Archive::open(found);
    } catch (const std::runtime_error&) {
        throw Failure("Could not read the selected .zip file.");
    }
}

Release fetch_from_curseforge(
    ReleaseSource& source, const WantedAddon& wanted, const std::optional<TrackedAddon>& installed) {
    const auto project = parse_whole<std::uint32_t>(wanted.externalId);
    if (!project) throw Failure("Could not look up that CurseForge addon.");
    auto channel =
        installed ? installed->releaseChannel : source.catalogues.store.read_config().defaultChannel;
    const auto [mod, file] = find_file(source, *project, parse_optional_u32(wanted.fileId), channel);
    // If the player chooses another file than the offered one, the add-on follows that file's release
    // channel. Otherwise, the next update would replace it. If the offered file is a release, a player who
    // uses betas may also have chosen it as a normal update.
    const auto own = channel_of(file.releaseType);
    const bool leavesChannel = wanted.isChoice && own < channel;
    if (leavesChannel ||
        (own != channel && !is_offered(mod, file.id, version_type(source), source.client.flavor, channel)))
        channel = own;
    auto archive = file.downloadUrl ? download_file(source, file, &source.reporter)
                                    : download_elsewhere(source, mod, file, !wanted.isUnasked);
    auto release = curseforge_release(mod, file, channel, source.client.flavor, std::move(archive));
    // In the browser, the player may have downloaded another version than the requested one.
    const bool isCertain =
        file.downloadUrl || file.modules.empty() || holds_modules(release.archive, file.modules);
    if (!isCertain) release.addon.installedFileId.reset();
    return release;
}

// A pinned add-on is only installed again in the same version.
Release fetch_again(ReleaseSource& source, const Catalogue& catalogue, const TrackedAddon& addon) {
    const Failure gone(addon.name +
                       " is pinned to a version that can't be downloaded. Unpin it to install the "
                       "newest one.");
    if (catalogue.release == nullptr) {
        if (!parse_optional_u32(addon.installedFileId)) throw gone;
        auto release = fetch_from_curseforge(
            source, {.externalId = addon.externalId, .fileId = addon.installedFileId}, addon);
        release.addon.releaseChannel = addon.releaseChannel;
        return release;
    }
    try {
        const auto version = addon.installedFileId.value_or(addon.installedVersion);
        const auto found =
            catalogue.release(source.catalogues, source.client.flavor, addon.externalId, version);
        const auto offered = found.addon.latestFileId.value_or("");
        if (strip_version_mark(offered) != strip_version_mark(version)) throw gone;
        return download_release(source, catalogue, found);
    } catch (const NoGithubRelease&) {
        throw gone;
    }
}

}  // namespace

Release fetch_release(
    ReleaseSource& source, const WantedAddon& wanted, const std::optional<TrackedAddon>& installed) {
    const auto* catalogue = catalogue_of(wanted.provider);
    if (catalogue == nullptr) throw Failure("Local-only addons cannot be updated online.");
    const bool isPinned = installed && installed->pinned && !wanted.fileId;
    if (isPinned) return fetch_again(source, *catalogue, *installed);
    if (catalogue->release == nullptr) return fetch_from_curseforge(source, wanted, installed);
    const auto found = catalogue->release(source.catalogues, source.client.flavor, wanted.externalId, "");
    return download_release(source, *catalogue, found);
}

std::optional<Release> fetch_needed(ReleaseSource& source, std::uint32_t project) {
    const auto tracked = source.catalogues.store.tracked_addons_for_client(source.client.addonsPath);
    const auto* known = find_addon(tracked, Provider::curse_forge, std::to_string(project));
    if (known != nullptr && has_folders(source, known->folders)) return std::nullopt;
    const auto channel = source.catalogues.store.read_config().defaultChannel;
    const auto [mod, file] = find_file(source, project, std::nullopt, channel);
    if (has_folders(source, file.folders())) return std::nullopt;
    if (!file.downloadUrl) throw Failure("Could not find that addon version on CurseForge.");
    auto archive = download_file(source, file, nullptr);
    const auto found = look_into_archive(archive);  // some files do not list their folders
    if (found && has_folders(source, {found->mainFolder})) return std::nullopt;
    return curseforge_release(mod, file, channel, source.client.flavor, std::move(archive));
}

}  // namespace tallowick
