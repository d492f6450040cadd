/*
 * Asks the add-on catalogues about one client's folders and turns the answers into the status of a
 * row. ask_catalogues runs one Questions object: it computes fingerprints, sends three rounds of
 * questions, and then matches the collected files to folders on the calling thread. A later round
 * uses what an earlier one stored, so their order matters. The two check functions send no
 * requests; they read the finished CatalogueAnswers and compare by file identifier if the
 * installed one is known, otherwise by version text.
 */
#include "catalogue_check.h"

#include <algorithm>
#include <functional>
#include <mutex>
#include <set>

#include "curated_addons.h"
#include "curseforge_search.h"
#include "failure.h"
#include "files.h"
#include "sort.h"
#include "text.h"
#include "version.h"
#include "workers.h"

namespace tallowick {
namespace {

using Answers = CatalogueAnswers;

// The form in which versions are compared. For example, Details has the version "#Details.14012.161".
std::string bare_version(std::string_view text) {
    text = strip_version_mark(text);
    while (text.ends_with(".zip")) text.remove_suffix(4);
    // The mark is dropped and the case is levelled, so "#Details.14012.161" is compared as
    // "details.14012.161".
    return ascii_lower(text.substr(text.starts_with('#') ? 1 : 0));
}

// The numbers of a version that consists only of numbers, such as "9.6.1".
std::optional<std::vector<std::uint64_t>> plain_numbers(std::string_view version) {
    std::vector<std::uint64_t> numbers;
    for (const auto piece : split(version, '.')) {
        // front() must not be called on an empty piece, so '-' stands in for it and fails the
        // digit test. The test also rejects a piece that starts with a sign. One bad piece makes
        // the whole version unusable.
        const auto number =
            is_digit(piece.empty() ? '-' : piece.front()) ? parse_whole<std::uint64_t>(piece) : std::nullopt;
        if (!number) return std::nullopt;
        numbers.push_back(*number);
    }
    while (!numbers.empty() && numbers.back() == 0) numbers.pop_back();  // "9.6.0" is "9.6"
    // The numbers compare from left to right as a vector: "9.10" is {9, 10} and so newer than
    // "9.9", which is {9, 9}. A version of zeros alone gives an empty vector, which is still a
    // value and older than any other.
    return numbers;
}

// Whether the release in a catalogue is not newer than the installed version. Some authors publish there
// later or no longer. If the versions are not plain numbers, nobody can tell which is the newer one.
bool is_as_new(std::string_view installed, std::string_view release) {
    // Tukui's list has the version "15.24", while the add-on's own folder has "v15.24".
    installed = strip_version_mark(installed);
    release = strip_version_mark(release);
    // Equal text is enough, even for versions that are not plain numbers.
    if (installed == release) return true;
    const auto own = plain_numbers(installed), other = plain_numbers(release);
    // For "9.10" against "9.9.5", {9, 10} is greater than {9, 9, 5}, so the result is true. If
    // either side has no plain numbers the result is false, and a caller without other evidence
    // offers an update.
    return own && other && *own >= *other;
}

// The version in a file name: "11.2.1" for "Questie-v11.2.1.zip". Returns nothing if several parts of the
// name could be the version.
std::optional<std::string_view> version_in(std::string_view fileName) {
    std::optional<std::string_view> version;
    for (std::size_t at = 0; at < fileName.size(); ++at) {
        // For the last word find_first_of returns npos, and substr cuts the length to what is
        // left. Adding the word's size puts `at` on the separator, which the loop's increment then
        // skips.
        const auto word = fileName.substr(at, fileName.find_first_of("-_ ", at) - at);
        at += word.size();
        auto numbers = strip_version_mark(word);
        if (numbers.ends_with(".zip")) numbers.remove_suffix(4);
        if (!plain_numbers(numbers)) continue;
        // A second number makes the name ambiguous: "Addon-3-11.2.zip" has both "3" and "11.2", so
        // neither is used.
        if (version) return std::nullopt;
        version = numbers;
    }
    // The result is a view into fileName and is valid only as long as that text.
    return version;
}

// All requests to the catalogues for one client's add-ons.
class Questions {
public:
    // Keeps references to its arguments, so they must outlive the object.
    Questions(
        Catalogues& catalogues, KnownFingerprints& known, const WowClient& client, const Findings& findings)
        : catalogues_(catalogues), known_(known), client_(client), findings_(findings) {}

    // Can be called once per object, because it moves answers_ out. Questions of the same round
    // run at the same time and must not rely on each other's results. The title round needs
    // answered_ from the first, and the project round needs the files that both have put into
    // files_.
    Answers ask() {
        find_fingerprints();
        plan_fingerprints();
        plan([this] {
            answers_.versionType =
                curseforge_version_type_id(configured_curseforge_key(catalogues_), client_.flavor);
        });
        plan_other_catalogues();
        ask_planned();
        plan_titles();
        ask_planned();
        plan([this] { ask_for_mods(); });
        ask_planned();
        take_matches();
        return std::move(answers_);
    }

private:
    struct ProjectFile {
        std::uint32_t project;
        CfFile file;
        bool isTitled = false;  // the project was found by the add-on's title
    };

    // If a catalogue fails, only the rows for it have no news.
    void plan(std::function<void()> question) {
        // The question may run on another thread, so a std::runtime_error is stopped here. What
        // the question stored before the exception remains.
        questions_.push_back([question = std::move(question)] {
            try {
                question();
            } catch (const std::runtime_error&) {
            }
        });
    }

    void ask_planned() {
        constexpr std::size_t mostAtOnce = 8;
        // The threads read questions_ while they run, so a question must not plan another one. The
        // list is emptied afterwards for the next round.
        in_parallel(questions_.size(), [this](std::size_t i) { questions_[i](); }, mostAtOnce);
        questions_.clear();
    }

    void find_fingerprints() {
        const auto& folders = findings_.unidentified();
        // Each task writes only to its own element, so no lock is needed. The shared maps are
        // filled afterwards, on one thread.
        std::vector<std::vector<std::uint32_t>> found(folders.size());
        in_parallel(folders.size(),
            [&](std::size_t i) { found[i] = known_.of(fs::path(client_.addonsPath) / folders[i]->folder); });
        for (std::size_t i = 0; i != folders.size(); ++i) {
            for (const auto number : found[i]) {
                auto& same = foldersOf_[number];
                // Two folders with equal content share a number. It is sent once, but both folders
                // are kept under it.
                if (same.empty()) fingerprints_.push_back(number);
                same.push_back(folders[i]);
            }
        }
    }

    void plan_fingerprints() {
        constexpr std::size_t mostInOne = 40;
        // With 100 fingerprints, this plans three questions that start at 0, 40 and 80, the last
        // one with 20 numbers.
        for (std::size_t first = 0; first < fingerprints_.size(); first += mostInOne) {
            plan([this, first] {
                const auto begin = fingerprints_.begin() + first;
                const std::vector some(begin, std::min(begin + mostInOne, fingerprints_.end()));
                const auto answer = ask_curseforge(
                    [&](const std::string& key) { return post_curseforge_fingerprints(some, key); });
                // Taken after the answer has arrived, so the other threads do not wait for this
                // request.
                const std::lock_guard guard(lock_);
                for (auto& match : read_data<CfFingerprintResult>(answer).exactMatches)
                    files_.push_back({match.id, std::move(match.file)});
                // All numbers that were sent are noted, also those without a match. If the request
                // or the reading throws, this line is not reached, and plan_titles sees the
                // numbers as unanswered.
                answered_.insert(some.begin(), some.end());
            });
        }
    }

    // CurseForge may not return the owner of a fingerprint any more. Then an add-on without a project number
    // is searched by its title, but not at every scan.
    void plan_titles() {
        // A set, because a folder can have several fingerprints but needs only one search.
        std::unordered_set<const TocInfo*> wanted;
        for (const auto& [number, folders] : foldersOf_) {
            if (!answered_.contains(number)) wanted.insert(folders.begin(), folders.end());
        }
        // Drops folders that a catalogue can already identify, that belong to a known add-on or
        // are part of another folder, and those whose title was searched before. Each folder that
        // is left costs a request.
        std::erase_if(wanted, [&](const TocInfo* folder) {
            const bool isNamed = std::ranges::any_of(all_catalogues(),
                [&](const Catalogue* catalogue) { return catalogue->identifier(*folder).has_value(); });
            return isNamed || findings_.addon_with(*folder) != nullptr ||
                   findings_.parts().main_of(*folder) != nullptr ||
                   !catalogues_.titles.is_new(title_of(*folder));
        });
        // Captures the pointer to the folder, because `wanted` no longer exists when the question
        // runs.
        for (const auto* folder : wanted) plan([this, folder] { find_by_title(*folder); });
    }

    // The key under which a search is remembered. It includes the client's path and the version,
    // so the same add-on is searched again after an update or in another client.
    std::string title_of(const TocInfo& folder) const {
        return join({client_.addonsPath, folder.folder, folder.title, folder.version}, "\n");
    }

    // Adds at most one file to files_: the first one in the answer's order that passes
    // has_just_folders_of. At most ten projects are requested.
    void find_by_title(const TocInfo& folder) {
        const auto answer = ask_curseforge([&](const std::string& key) {
            auto request = curseforge_request("/mods/search", key);
            request.query = {{"gameId", "1"},
                {"classId", "1"},
                {"searchFilter", folder.title},
                {"sortField", "2"},
                {"sortOrder", "desc"},
                {"pageSize", "10"}};
            return request;
        });
        const auto mods = read_data<std::vector<CfMod>>(answer);
        // The same answer is read a second time for its files, so files[i] belongs to mods[i].
        const auto files = read_data<std::vector<CfModFiles>>(answer);
        // Noted only after the answer could be read. A failed request is therefore tried again at
        // the next scan, while a search without a fitting file is not.
        catalogues_.titles.note(title_of(folder));
        for (std::size_t i = 0; i != mods.size(); ++i) {
            for (const auto& file : files[i].latestFiles) {
                if (!has_just_folders_of(folder, mods[i], file)) continue;
                const std::lock_guard guard(lock_);
                return files_.push_back({mods[i].id, file, true});
            }
        }
    }

    // Whether the file has exactly the add-on's folders. Other projects may use the same folder names. So it
    // must also be the installed file itself or have the same author.
    bool has_just_folders_of(const TocInfo& folder, const CfMod& mod, const CfFile& file) const {
        // Every folder of the file must be installed, as the add-on itself or as one of its parts.
        // Together with isListed this demands equal sets: if B came along with A, a file with only
        // A fails there, and a file with A, B and a missing C fails here.
        const auto isThere = [&](const CfModule& module) {
            const auto* found = findings_.folder(module.name);
            return found == &folder || (found != nullptr && findings_.parts().main_of(*found) == &folder);
        };
        // The opposite direction: a folder that came along with the add-on must also be in the
        // file. Unrelated folders pass, since they say nothing about this file.
        const auto isListed = [&](const TocInfo* part) {
            const bool isOwn = part == &folder || (findings_.parts().main_of(*part) == &folder &&
                                                      findings_.parts().came_along(*part));
            return !isOwn || has_ignoring_case(file.folders(), part->folder);
        };
        // One module with the fingerprint of the add-on's main folder is enough to recognise the
        // installed file.
        const auto isSame = [&](const CfModule& module) {
            const auto same = foldersOf_.find(static_cast<std::uint32_t>(module.fingerprint));
            return same != foldersOf_.end() && std::ranges::find(same->second, &folder) != same->second.end();
        };
        const auto isAuthor = [&](const CfNamed& author) {
            // An empty name would be found in any author text, so it does not count.
            return !author.name.empty() && contains(lower(folder.author), lower(author.name));
        };
        return std::ranges::all_of(file.modules, isThere) &&
               std::ranges::all_of(findings_.untracked(), isListed) &&
               (std::ranges::any_of(file.modules, isSame) || std::ranges::any_of(mod.authors, isAuthor));
    }

    // If a folder did not change between versions, several files match it. The file that matches the most
    // folders is used.
    void take_matches() {
        // The order decides who wins, because take replaces earlier matches. Of files with the
        // pairs (2, 500), (3, 400) and (3, 450), the last one is used: it has the most matching
        // folders and, among equals, the highest identifier.
        sort_by(files_, [&](const ProjectFile& found) {
            const auto count = std::ranges::count_if(found.file.modules, [&](const CfModule& module) {
                return foldersOf_.contains(static_cast<std::uint32_t>(module.fingerprint));
            });
            return std::pair(count, found.file.id);
        });
        for (const auto& found : files_) take(found);
        // A second pass, because recognising a folder by its name relies on the exact matches of
        // all files.
        for (const auto& found : files_) take_names(found);
    }

    // False also if the folder is not installed: folder() then gives a null pointer, which is not
    // in the list. take_names relies on this before it dereferences the folder.
    bool is_unidentified(const CfModule& module) const {
        return std::ranges::find(findings_.unidentified(), findings_.folder(module.name)) !=
               findings_.unidentified().end();
    }

    static Answers::Match match_of(const ProjectFile& found, bool isExact) {
        const auto& [project, file, isTitled] = found;
        return {project, file.id, file.displayName, file.releaseType, file.folders(), isExact};
    }

    // Two projects may contain the same folder. Then it belongs to the one that it names itself. If a folder
    // has the same content but another name, it is the player's copy.
    void take(const ProjectFile& found) {
        // A file without modules has nothing to compare. It stays out of this set, and
        // check_curseforge then uses the looser comparison of names for it.
        if (!found.file.modules.empty()) answers_.comparedFiles.insert(found.file.id);
        for (const auto& module : found.file.modules) {
            // Recorded for modules that are not installed too, since this describes the project
            // and not the client.
            answers_.foldersOf[found.project].insert(ascii_lower(module.name));
            const auto folders = foldersOf_.find(static_cast<std::uint32_t>(module.fingerprint));
            if (folders == foldersOf_.end()) continue;
            for (const auto* folder : folders->second) {
                if (!equal_ignoring_case(folder->folder, module.name)) continue;
                const auto& own = folder->curseProjectId;
                const auto [known, isNew] = answers_.matches.try_emplace(ascii_lower(folder->folder));
                // If the folder names project 12 and is already matched to it, a file of project
                // 30 does not replace that. Another file of project 12 does, and so does any file
                // if the folder names no project.
                if (!isNew && own == known->second.projectId && own != found.project) continue;
                known->second = match_of(found, true);
            }
        }
    }

    // If the player has changed a folder, or its version is too old for the catalogue, it is recognised by
    // its name beside the other folders.
    void take_names(const ProjectFile& found) {
        for (const auto& module : found.file.modules) {
            if (!is_unidentified(module) || !is_project_there(found, *findings_.folder(module.name)))
                continue;
            // The entry is created only after the checks above, so a rejected folder leaves no
            // empty match behind.
            const auto [known, isNew] = answers_.matches.try_emplace(ascii_lower(module.name));
            // isNew has to be tested too, because a newly created Match has isExact set to true.
            // An exact match is never replaced by one that rests on the name.
            if (isNew || !known->second.isExact) known->second = match_of(found, false);
        }
    }

    // Whether another folder shows that the file's project is installed. If this folder says that it belongs
    // elsewhere, that must be a part of this project.
    bool is_project_there(const ProjectFile& found, const TocInfo& folder) const {
        // has_just_folders_of has already compared the folders of such a file.
        if (found.isTitled) return true;
        // A folder without a project number does not contradict the project.
        const bool saysOtherwise = folder.curseProjectId && folder.curseProjectId != found.project;
        return std::ranges::any_of(found.file.modules, [&](const CfModule& module) {
            const auto* other = findings_.folder(module.name);
            if (other == nullptr) return false;
            const auto match = answers_.matches.find(ascii_lower(module.name));
            const bool isMatched = match != answers_.matches.end() && match->second.isExact &&
                                   match->second.projectId == found.project;
            // Suppose project 7 has the folders A and B, and A names project 9. Then A is accepted
            // only if B matches project 7 exactly and A is the main folder of B.
            if (saysOtherwise) return isMatched && findings_.parts().main_of(*other) == &folder;
            // The loop also visits the folder itself, so its own number is enough if it names this
            // project.
            return isMatched || other->curseProjectId == found.project;
        });
    }

    void plan_other_catalogues() {
        std::map<Provider, std::set<std::string>> wanted;
        // The sets remove duplicates, so an identifier shared by several folders is asked for once
        // per catalogue.
        for (const auto& addon : findings_.tracked()) wanted[addon.provider].insert(addon.externalId);
        for (const auto* folder : findings_.untracked()) {
            for (const auto* catalogue : all_catalogues()) {
                if (const auto id = catalogue->identifier(*folder)) wanted[catalogue->provider].insert(*id);
            }
        }
        for (const auto* catalogue : all_catalogues()) {
            if (catalogue->newest == nullptr) continue;
            const auto ask = [this, catalogue](const std::string& id) {
                auto release = catalogue->newest(catalogues_, client_.flavor, id);
                // The notice applies only to the release that is recorded as foreign. As soon as
                // the catalogue has one with another identifier, it is offered normally.
                const auto known = foreign_.find(foreign_release(client_.flavor, catalogue->provider, id));
                if (known != foreign_.end() && known->second == release.id())
                    release.notice = no_build_notice(client_.flavor);
                const std::lock_guard guard(lock_);
                answers_.newest[{catalogue->provider, id}] = std::move(release);
            };
            const auto& ids = wanted[catalogue->provider];
            if (catalogue->isOneList) {
                // The identifiers are asked for one after another in a single question, so an
                // exception also skips those that follow. For other catalogues, each identifier
                // fails on its own. `ids` and `ask` are copied because the questions run after
                // this function has returned.
                plan([ids, ask] { std::ranges::for_each(ids, ask); });
            } else {
                for (const auto& id : ids) plan([id, ask] { ask(id); });
            }
        }
    }

    // Requests all projects at once, after it is known which folders belong to which project.
    void ask_for_mods() {
        // Writes to files_ and answers_ without the lock, which works because this is the only
        // question in its round.
        std::set<std::uint32_t> projects;
        for (const auto& addon : findings_.tracked()) {
            const auto id = parse_whole<std::uint32_t>(addon.externalId);
            if (addon.provider == Provider::curse_forge && id) projects.insert(*id);
        }
        for (const auto* folder : findings_.untracked()) {
            if (folder->curseProjectId) projects.insert(*folder->curseProjectId);
        }
        for (const auto& found : files_) projects.insert(found.project);
        if (projects.empty()) return;
        const auto answer = ask_curseforge([&](const std::string& key) {
            return post_curseforge_mods({projects.begin(), projects.end()}, key);
        });
        auto mods = read_data<std::vector<CfMod>>(answer);
        // Read separately and without throwing: if the files cannot be read, the projects' other
        // data are still used. The resize below then gives every project an empty list, so the
        // index stays valid.
        auto files = try_read_json<ApiResponse<std::vector<CfModFiles>>>(answer)
                         .value_or(ApiResponse<std::vector<CfModFiles>>())
                         .data;
        files.resize(mods.size());
        for (std::size_t i = 0; i != mods.size(); ++i) take_mod(std::move(mods[i]), files[i].latestFiles);
        // Reached only with a readable answer. A failed request therefore does not mark any
        // project as gone.
        for (const auto project : projects) {
            if (!answers_.mods.contains(project)) answers_.gone.insert(project);
        }
    }

    void take_mod(CfMod mod, std::vector<CfFile>& files) {
        // Must come first, because the lines below move the files and the project away.
        catalogues_.curseforgeProjects.note({mod, files});
        for (auto& file : files) {
            // Without fingerprints of unidentified folders there is nothing to match, so the files
            // are not needed.
            if (foldersOf_.empty()) break;
            for (const auto& name : file.folders()) answers_.foldersOf[mod.id].insert(ascii_lower(name));
            const bool isHere = std::ranges::any_of(
                file.modules, [&](const CfModule& module) { return is_unidentified(module); });
            if (isHere) files_.push_back({mod.id, std::move(file)});
        }
        answers_.mods.emplace(mod.id, std::move(mod));
    }

    std::string ask_curseforge(const std::function<HttpRequest(const std::string& key)>& build) {
        auto response = send_curseforge_request(configured_curseforge_key(catalogues_), build);
        // Throwing here keeps callers from noting a refused request as answered.
        if (!response.ok()) throw Failure("CurseForge refused the request");
        return std::move(response.body);
    }

    template <class Data>
    static Data read_data(std::string_view answer) {
        return read_json<ApiResponse<Data>>(answer).data;
    }

    // Must be declared before foreign_, whose initialiser reads the store through it.
    Catalogues& catalogues_;
    KnownFingerprints& known_;
    const WowClient& client_;
    const Findings& findings_;
    // If a file turned out to be for another game after its download, it is not offered again.
    const std::map<std::string, std::string> foreign_ = catalogues_.store.read_state().foreignReleases;

    std::vector<std::uint32_t> fingerprints_;  // without duplicates
    // The folders with each fingerprint.
    std::unordered_map<std::uint32_t, std::vector<const TocInfo*>> foldersOf_;
    // The fingerprints for which there was an answer.
    std::unordered_set<std::uint32_t> answered_;
    std::vector<ProjectFile> files_;  // the files of all projects that may be installed
    std::vector<std::function<void()>> questions_;
    // In the parallel rounds this concerns files_, answered_ and answers_.newest. The requests
    // themselves are sent without holding it.
    std::mutex lock_;  // guards the members that several threads write
    Answers answers_;
};

}  // namespace

CatalogueAnswers ask_catalogues(
    Catalogues& catalogues, KnownFingerprints& known, const WowClient& client, const Findings& findings) {
    return Questions(catalogues, known, client, findings).ask();
}

void check_curseforge(InstalledAddon& row, const std::optional<std::string>& installedFileId,
    ReleaseChannel channel, Flavor flavor, const CatalogueAnswers& answers) {
    // A missing or non-numeric identifier gives no project, and the row stays as it is.
    const auto project = parse_whole<std::uint32_t>(row.externalId.value_or(""));
    if (project && answers.gone.contains(*project)) row.notice = "No longer at CurseForge";
    const auto found = project ? answers.mods.find(*project) : answers.mods.end();
    if (found == answers.mods.end()) return;
    const auto& mod = found->second;
    row.name = mod.name;
    if (!mod.authors.empty()) row.author = mod.authors.front().name;
    row.summary = mod.summary;
    row.thumbnailUrl = mod.logo ? mod.logo->thumbnailUrl : std::nullopt;
    row.websiteUrl = mod.links ? mod.links->websiteUrl : std::nullopt;

    const auto* file =
        pick_file_index_for_flavor(mod.latestFilesIndexes, answers.versionType, flavor, channel);
    // The project's description is already filled in at this point, but the row gets no version
    // and no new status.
    if (file == nullptr) {
        row.notice = no_build_notice(flavor);
        return;
    }
    row.latestVersion = file->filename;
    row.latestFileId = std::to_string(file->fileId);
    row.gameVersion = file->gameVersion;
    // A compared file would have matched by content if it were installed unchanged, so its name
    // must contain the exact version. For others the version may be any part of the name: "4.17"
    // then also fits "4.17.2".
    const auto isNamedIn = answers.comparedFiles.contains(file->fileId) ? names_version : matches_zip_asset;
    const auto offered = version_in(file->filename);
    // A known file identifier decides alone. Otherwise the name or the numbers can: with 11.2.3
    // installed and "Questie-v11.2.1.zip" offered, the name does not fit, but {11, 2, 3} is not
    // older, so no update is shown.
    const bool installed = installedFileId ? installedFileId == row.latestFileId
                                           : isNamedIn(row.installedVersion, file->filename) ||
                                                 (offered && is_as_new(row.installedVersion, *offered));
    row.status = installed ? AddonStatus::up_to_date : AddonStatus::update_available;
    // The link for the browser is set only for an update that the project does not let other
    // programs distribute and that has no curated GitHub source. A missing permission value counts
    // as allowed.
    if (installed || mod.allowModDistribution.value_or(true) || is_curated_github_addon(mod.name, flavor))
        return;
    row.manualDownloadUrl = curseforge_download_page_url(mod.slug, file->fileId);
}

void check_newest_version(
    InstalledAddon& row, const std::optional<std::string>& installedFileId, const CatalogueAnswers& answers) {
    const auto newest = answers.newest.find({row.provider, row.externalId.value_or("")});
    if (newest == answers.newest.end()) return;
    const auto& release = newest->second;
    if (!release.name.empty()) row.name = release.name;
    if (!row.websiteUrl && !release.page.empty()) row.websiteUrl = release.page;
    const bool installed =
        installedFileId ? installedFileId == release.id() : is_as_new(row.installedVersion, release.version);
    // A notice holds back the offer of a release, but not the confirmation that it is already
    // installed.
    if (!release.notice.empty() && !installed) {
        row.notice = release.notice;
        return;
    }
    row.latestVersion = release.version;
    row.latestFileId = release.id();
    row.status = installed ? AddonStatus::up_to_date : AddonStatus::update_available;
}

bool names_version(std::string_view installedVersion, std::string_view fileName) {
    // The spaces give a version at either end of the name a neighbour to look at.
    const auto version = bare_version(installedVersion), file = " " + bare_version(fileName) + " ";
    const auto isNumber = [](char first, char second) {
        // A dot belongs to a number only if a digit follows. In "4.17.2" the dot after "4.17"
        // continues the version, while in "4.17.beta" it ends it.
        return is_digit(first) || (first == '.' && is_digit(second));
    };
    // The search goes on after a rejected place: in "14.17-4.17", the first "4.17" follows a
    // digit, but the second one stands alone.
    for (auto at = file.find(version); !version.empty() && at != std::string::npos;
        at = file.find(version, at + 1)) {
        const auto end = at + version.size();
        // The '0' makes a dot before the version always count as part of a longer number. The
        // std::min keeps the second look ahead inside the text.
        if (!isNumber(file[at - 1], '0') && !isNumber(file[end], file[std::min(end + 1, file.size() - 1)]))
            return true;
    }
    return false;
}

bool matches_zip_asset(std::string_view installedVersion, std::string_view fileName) {
    const auto version = bare_version(installedVersion);
    // An empty version would be contained in every name, so it is excluded.
    return !version.empty() && contains(bare_version(fileName), version);
}

}  // namespace tallowick
