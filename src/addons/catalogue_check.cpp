#include "catalogue_check.h"

#include <algorithm>
#include <functional>
#include <mutex>
#include <set>

#include "curated_addons.h"
#include "curseforge_search.h"
#include "failure.h"
#include "files.h"
#include "github.h"
#include "sort.h"
#include "text.h"
#include "tukui.h"
#include "version.h"
#include "workers.h"

namespace tallowick {
namespace {

using Answers = CatalogueAnswers;

// All questions about one client's add-ons.
class Questions {
public:
    Questions(
        Catalogues& catalogues, KnownFingerprints& known, const WowClient& client, const Findings& findings)
        : catalogues_(catalogues), known_(known), client_(client), findings_(findings) {}

    Answers ask() {
        find_fingerprints();
        plan_fingerprints();
        plan([this] {
            answers_.versionType =
                curseforge_version_type_id(configured_curseforge_key(catalogues_), client_.flavor);
        });
        plan_other_catalogues();
        constexpr std::size_t mostAtOnce = 8;
        in_parallel(
            questions_.size(), [this](std::size_t i) { questions_[i](); }, mostAtOnce);
        take_matches();
        ask_for_mods();
        return std::move(answers_);
    }

private:
    // A catalogue that fails only leaves its rows as they are.
    void plan(std::function<void()> question) {
        questions_.push_back([question = std::move(question)] {
            try {
                question();
            } catch (const std::runtime_error&) {
            }
        });
    }

    void find_fingerprints() {
        const auto& folders = findings_.unidentified();
        std::vector<std::vector<std::uint32_t>> found(folders.size());
        in_parallel(folders.size(),
            [&](std::size_t i) { found[i] = known_.of(fs::path(client_.addonsPath) / folders[i]->folder); });
        for (std::size_t i = 0; i != folders.size(); ++i) {
            for (const auto number : found[i]) {
                auto& same = foldersOf_[number];
                if (same.empty()) fingerprints_.push_back(number);
                same.push_back(folders[i]);
            }
        }
    }

    void plan_fingerprints() {
        constexpr std::size_t mostInOne = 40;
        matches_.resize((fingerprints_.size() + mostInOne - 1) / mostInOne);
        for (std::size_t part = 0; part != matches_.size(); ++part) {
            plan([this, part] {
                const auto begin = fingerprints_.begin() + part * mostInOne;
                const std::vector some(begin, std::min(begin + mostInOne, fingerprints_.end()));
                matches_[part] = ask_curseforge<CfFingerprintResult>([&](const std::string& key) {
                    return post_curseforge_fingerprints(some, key);
                }).exactMatches;
            });
        }
    }

    // A folder that did not change is in several versions. The one that has most of what is there counts.
    void take_matches() {
        std::vector<const CfFingerprintMatch*> all;
        for (const auto& matches : matches_) {
            for (const auto& match : matches) all.push_back(&match);
        }
        sort_by(all, [&](const CfFingerprintMatch* match) {
            return std::ranges::count_if(match->file.modules, [&](const CfModule& module) {
                return foldersOf_.contains(static_cast<std::uint32_t>(module.fingerprint));
            });
        });
        for (const auto* match : all) take(*match);
    }

    // Two projects may hold the same folder: then it belongs to the one that it names itself.
    void take(const CfFingerprintMatch& match) {
        for (const auto& module : match.file.modules) {
            const auto folders = foldersOf_.find(static_cast<std::uint32_t>(module.fingerprint));
            if (folders == foldersOf_.end()) continue;
            for (const auto* folder : folders->second) {
                const auto& own = folder->curseProjectId;
                const auto [known, isNew] = answers_.matches.try_emplace(ascii_lower(folder->folder));
                if (!isNew && own == known->second.projectId && own != match.id) continue;
                known->second = {match.id, match.file.id, match.file.displayName, match.file.releaseType};
            }
        }
    }

    void plan_other_catalogues() {
        std::set<std::pair<Provider, std::string>> wanted;
        for (const auto& addon : findings_.tracked()) wanted.emplace(addon.provider, addon.externalId);
        for (const auto* folder : findings_.unclaimed()) {
            if (folder->wowiId) wanted.emplace(Provider::wow_interface, *folder->wowiId);
            if (has_ignoring_case(tukuiAddons, folder->folder))
                wanted.emplace(Provider::tuk_ui, ascii_lower(folder->folder));
        }
        bool wowinterface = false;
        for (const auto& [provider, id] : wanted) {
            if (provider == Provider::wow_interface) wowinterface = true;
            if (provider == Provider::tuk_ui) {
                plan([this, id] {
                    put(Provider::tuk_ui, id, {fetch_tukui_addon(catalogues_.http, id).version});
                });
            }
            if (provider == Provider::git_hub) {
                plan([this, id] {
                    const auto release =
                        github_latest_release_asset(catalogues_.http, catalogues_.github, id, client_.flavor);
                    put(Provider::git_hub, id, {release.version});
                });
            }
        }
        if (!wowinterface) return;
        plan([this, wanted] {
            const auto entries = fetch_wowinterface_catalog(catalogues_.http, catalogues_.wowinterface);
            for (const auto& entry : *entries) {
                const auto id = std::to_string(entry.id);
                if (!wanted.contains({Provider::wow_interface, id})) continue;
                put(Provider::wow_interface, id, {entry.version, entry.fileInfoUri});
            }
        });
    }

    void put(Provider provider, const std::string& id, Answers::Release release) {
        const std::lock_guard guard(lock_);
        answers_.newest[{provider, id}] = std::move(release);
    }

    // All projects in one request, once it is known which folders belong to which.
    void ask_for_mods() {
        std::set<std::uint32_t> projects;
        for (const auto& addon : findings_.tracked()) {
            const auto id = parse_whole<std::uint32_t>(addon.externalId);
            if (addon.provider == Provider::curse_forge && id) projects.insert(*id);
        }
        for (const auto* folder : findings_.unclaimed()) {
            if (folder->curseProjectId) projects.insert(*folder->curseProjectId);
        }
        for (const auto& [folder, match] : answers_.matches) projects.insert(match.projectId);
        if (projects.empty()) return;
        try {
            auto mods = ask_curseforge<std::vector<CfMod>>([&](const std::string& key) {
                return post_curseforge_mods({projects.begin(), projects.end()}, key);
            });
            for (auto& mod : mods) answers_.mods.emplace(mod.id, std::move(mod));
        } catch (const std::runtime_error&) {
        }
    }

    template <class Data>
    Data ask_curseforge(const std::function<HttpRequest(const std::string& key)>& build) {
        const auto response = send_curseforge_request(configured_curseforge_key(catalogues_), build);
        if (!response.ok()) throw Failure("CurseForge refused the request");
        return read_json<ApiResponse<Data>>(response.body).data;
    }

    Catalogues& catalogues_;
    KnownFingerprints& known_;
    const WowClient& client_;
    const Findings& findings_;

    std::vector<std::uint32_t> fingerprints_;                                   // each once
    std::unordered_map<std::uint32_t, std::vector<const TocInfo*>> foldersOf_;  // by their fingerprint
    std::vector<std::vector<CfFingerprintMatch>> matches_;                      // for each request
    std::vector<std::function<void()>> questions_;
    std::mutex lock_;  // of answers_.newest, which many questions fill
    Answers answers_;
};

}  // namespace

CatalogueAnswers ask_catalogues(
    Catalogues& catalogues, KnownFingerprints& known, const WowClient& client, const Findings& findings) {
    return Questions(catalogues, known, client, findings).ask();
}

void check_curseforge(InstalledAddon& row, const std::optional<std::string>& installedFileId,
    ReleaseChannel channel, Flavor flavor, const CatalogueAnswers& answers) {
    const auto project = parse_whole<std::uint32_t>(row.externalId.value_or(""));
    const auto found = project ? answers.mods.find(*project) : answers.mods.end();
    if (found == answers.mods.end()) return;
    const auto& mod = found->second;
    row.summary = mod.summary;
    row.thumbnailUrl = mod.logo ? mod.logo->thumbnailUrl : std::nullopt;
    row.websiteUrl = mod.links ? mod.links->websiteUrl : std::nullopt;

    const auto* file =
        pick_file_index_for_flavor(mod.latestFilesIndexes, answers.versionType, flavor, channel);
    if (file == nullptr) return;
    row.latestVersion = file->filename;
    row.latestFileId = std::to_string(file->fileId);
    row.gameVersion = file->gameVersion;
    const bool installed = installedFileId ? installedFileId == row.latestFileId
                                           : matches_zip_asset(row.installedVersion, file->filename);
    row.status = installed ? AddonStatus::up_to_date : AddonStatus::update_available;
    if (installed || mod.allowModDistribution.value_or(true) || is_curated_github_addon(mod.name, flavor))
        return;
    row.manualDownloadUrl = curseforge_download_page_url(mod.slug, file->fileId);
}

void check_newest_version(InstalledAddon& row, const CatalogueAnswers& answers) {
    const auto newest = answers.newest.find({row.provider, row.externalId.value_or("")});
    if (newest == answers.newest.end()) return;
    row.latestVersion = row.latestFileId = newest->second.version;
    row.status =
        row.latestVersion == row.installedVersion ? AddonStatus::up_to_date : AddonStatus::update_available;
}

bool matches_zip_asset(std::string_view installedVersion, std::string_view fileName) {
    fileName = trim(fileName);
    while (fileName.ends_with(".zip")) fileName.remove_suffix(4);
    const auto installed = ascii_lower(installedVersion), file = ascii_lower(fileName);
    const auto version = strip_version_mark(installed);
    return !version.empty() && contains(strip_version_mark(file), version);
}

}  // namespace tallowick
