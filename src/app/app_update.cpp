#include "app_update.h"

#include <unistd.h>

#include <algorithm>
#include <mutex>

#include "archive.h"
#include "build_settings.h"
#include "downloads_host.h"
#include "failure.h"
#include "minisign.h"
#include "system.h"
#include "text.h"
#include "version.h"

namespace tallowick {
namespace {

constexpr std::string_view program = "tallowick";

const Failure damaged("Downloaded update failed integrity check. Please try again.");

// An update replaces the folder as a whole, so nothing but the program may lie in it.
bool is_replaceable(const fs::path& folder) {
    std::error_code error;
    const auto isOurs = [](const fs::directory_entry& entry) { return entry.path().filename() == program; };
    return std::all_of(fs::directory_iterator(folder, error), {}, isOurs) && !error &&
           ::access(folder.c_str(), W_OK) == 0 && ::access(folder.parent_path().c_str(), W_OK) == 0;
}

std::optional<AppRelease> fetch_newer_release(HttpClient& http) {
    const auto text = fetch_published(http, "latest.json");
    if (!text) return std::nullopt;
    try {
        auto release = read_json<AppRelease>(*text);
        return is_newer_version(programVersion, release.version) ? std::optional(release) : std::nullopt;
    } catch (const JsonError&) {
        throw Failure("Received an invalid update manifest.");
    }
}

const AppRelease::Archive* archive_for_this_system(const AppRelease& release) {
    const auto found = release.archives.find(lower(os_name()) + "-" + architecture());
    return found == release.archives.end() ? nullptr : &found->second;
}

std::string download(HttpClient& http, const std::string& address, const Events& events) {
    std::uint64_t before = 0;
    const auto report = [&](std::uint64_t received, std::optional<std::uint64_t> length) {
        if (before == 0) events.emit("updater-progress", UpdaterProgress{"started", length});
        events.emit("updater-progress", UpdaterProgress{"progress", length, received - before});
        before = received;
    };
    auto archive = download_package(http, address, report);
    events.emit("updater-progress", UpdaterProgress{"finished"});
    return archive;
}

void unpack(const Archive& archive, const std::string& folderName, const fs::path& target) {
    for (const auto& entry : archive.entries()) {
        const auto path = safe_path(entry);
        if (!path || path->empty() || path->front() != folderName) throw damaged;
        fs::path place = target;
        for (auto name = path->begin() + 1; name != path->end(); ++name) place /= *name;
        fs::create_directories(entry.is_folder() ? place : place.parent_path());
        if (!entry.is_folder()) archive.extract(entry, place);
    }
    // Archives do not keep the right to run.
    fs::permissions(target / program,
        fs::perms::owner_exec | fs::perms::group_exec | fs::perms::others_exec,
        fs::perm_options::add);
}

}  // namespace

std::optional<AppUpdate> check_app_update(HttpClient& http) {
    if (releaseKey.empty() || !is_replaceable(program_path().parent_path())) return std::nullopt;
    const auto release = fetch_newer_release(http);
    if (!release || !archive_for_this_system(*release)) return std::nullopt;
    return AppUpdate{release->version, release->notes};
}

void install_app_update(HttpClient& http, const Events& events) {
    const auto release = check_app_update(http) ? fetch_newer_release(http) : std::nullopt;
    const auto* archive = release ? archive_for_this_system(*release) : nullptr;
    if (!archive) throw Failure("There is no update that can be installed here.");
    const auto bytes = download(http, archive->url, events);
    if (!is_signed(bytes, archive->signature, releaseKey)) throw damaged;
    install_release(bytes, release->version, program_path().parent_path());
}

void install_release(std::string_view bytes, const std::string& version, const fs::path& programFolder) {
    static std::mutex lock;  // installs share the folder beside the program's
    const std::lock_guard guard(lock);
    const auto staging = fs::path(programFolder) += ".update";
    try {
        fs::remove_all(staging);
        unpack(Archive::of_bytes(bytes), std::string(program) + "-" + version, staging);
        if (const auto error = replace_folder(programFolder, staging)) throw Failure(error.message());
    } catch (const std::exception& failure) {
        remove_whole(staging);
        throw Failure(failure.what());
    }
}

}  // namespace tallowick
