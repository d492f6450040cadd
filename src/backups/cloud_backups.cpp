/*
 * Sends settings backups to the server, lists, fetches and deletes the copies there, and keeps the
 * local metadata in step with them. Requests pass through exchange, which demands a session first.
 * A new backup is marked in waitsFor with the account's id before it is sent; a finished upload,
 * or a listing with the same checksum, clears the mark, and send_waiting_backups tries again with
 * what is still marked. An upload may go on in a detached thread after its caller has returned, so
 * runningUploads tells the retry whether one is under way.
 */
#include "cloud_backups.h"

#include <atomic>
#include <chrono>
#include <fstream>
#include <future>
#include <map>
#include <set>
#include <thread>

#include "app_config.h"
#include "build_settings.h"
#include "client_folders.h"
#include "clock.h"
#include "digest.h"
#include "failure.h"
#include "files.h"
#include "server.h"
#include "session.h"
#include "settings_restore.h"
#include "text.h"
#include "url.h"

namespace tallowick {
namespace {

const ServiceWording listing{"Failed reaching Tallowick Cloud: {}",
    "Cloud WTF Backups returned HTTP {}",
    "Invalid Cloud WTF Backups response: {}",
    "Invalid server URL: {}"};
const ServiceWording uploading{"Failed uploading WTF backup to Tallowick Cloud: {}",
    "Cloud WTF Backup upload failed (HTTP {})",
    "Invalid Cloud WTF Backup upload response: {}",
    "Invalid server URL: {}"};
const ServiceWording downloading{"Failed downloading Cloud WTF backup: {}",
    "Cloud WTF backup download failed (HTTP {})",
    "Interrupted downloading Cloud WTF backup: {}"};
const ServiceWording deleting{"Failed reaching Tallowick Cloud: {}",
    "Failed deleting Cloud WTF backup (HTTP {})",
    "Failed reaching Tallowick Cloud: {}"};

constexpr std::chrono::seconds shortExchange{15};  // the time limit for requests without an archive

// Atomic because uploads can run in several threads. While it is not 0, send_waiting_backups does
// nothing, or it could send a backup a second time that is still on its way.
std::atomic<int> runningUploads;
// Bound to a scope, so the count also falls when an upload ends with an exception. Otherwise one
// failed upload would stop the retries until the program ends.
struct RunningUpload {
    RunningUpload() { ++runningUploads; }
    ~RunningUpload() { --runningUploads; }
};

void require_cloud_session(const AppStore& store) {
    if (!session_token(store)) {
        throw Failure("Sign in with Battle.net first to store or restore Cloud WTF Backups.");
    }
}

HttpResponse exchange(const AppStore& store, HttpClient& http, const ServiceWording& wording,
    const std::string& path, HttpRequest request) {
    require_cloud_session(store);
    return ask_server(store, http, wording, "/api/v1/wtf-backups" + path, std::move(request));
}

// Encodes one part of the address in the way that the server expects: like a value in a form.
std::string cloud_path(std::string_view id) {
    // The id is checked and then encoded, since a "/" or "?" in it would otherwise change which
    // address is asked.
    return "/" + form_encode({{"", std::string(checked_id(id, "Invalid backup ID"))}}).substr(1);
}

// Local backups and their copies are matched by checksum. Only a list for all flavors can show that a copy
// was deleted.
void link_cloud_backup_ids(
    const fs::path& backups, const std::vector<CloudWtfBackupSummary>& summaries, bool clearMissing) {
    std::map<std::string, std::string> ids;
    // If several copies have the same checksum, the last one in the list gives the id.
    for (const auto& summary : summaries) ids[summary.sha256] = summary.id;
    ids.erase("");
    backups_meta(backups).change([&](BackupsMeta& all) {
        for (auto& [name, meta] : all) {
            if (meta.sha256.empty()) continue;
            const auto found = ids.find(meta.sha256);
            if (found != ids.end()) {
                meta.cloudId = found->second;
                // The server has this archive, so nothing is left to send, even if the answer to
                // the upload was lost.
                meta.waitsFor.reset();
            }
            if (found == ids.end() && clearMissing) meta.cloudId.reset();
        }
    });
}

// The archive is the body, read from its file; what describes it goes into the query. The label
// from the metadata comes before the one from the file name, which may have lost letters.
HttpRequest upload_request(
    const WowClient& client, const BackupName& name, const StoredBackupMeta& meta, const fs::path& file) {
    const auto maker = with_this_machine(meta);
    HttpRequest request{.method = "POST", .headers = {{"Content-Type", "application/zip"}}, .bodyFile = file};
    request.query = {{"flavor", std::string(text_of(client.flavor))},
        {"flavorDir", client.flavorDir},
        {"clientName", client.name},
        {"label", meta.label.empty() ? name.label : meta.label}};
    // A time of 0 or less is left out. When such a copy is downloaded with originalTs 0,
    // restore_cloud_wtf_backup takes the present time instead.
    if (name.createdAt > 0) request.query.emplace_back("originalTs", std::to_string(name.createdAt));
    request.query.insert(request.query.end(),
        {{"machineName", maker.machineName},
            {"machineOs", maker.machineOs},
            {"machineArch", maker.machineArch},
            {"machineId", maker.machineId},
            {"appVersion", std::string(programVersion)}});
    return request;
}

// The archive is checked before it is stored with the other backups.
std::string check_download(const fs::path& file, const CloudWtfBackupSummary& cloudBackup) {
    std::string start(22, '\0');  // the size of the smallest possible archive
    // read also fails if fewer bytes arrive than were asked for, so a file of 21 bytes is refused
    // here whatever it begins with.
    const bool longEnough = !std::ifstream(file).read(start.data(), start.size()).fail();
    // A ZIP file with entries begins with the first mark, one without entries with the second.
    if (!longEnough || (!start.starts_with("PK\3\4") && !start.starts_with("PK\5\6"))) {
        throw Failure("Downloaded Cloud WTF archive is not a valid ZIP file.");
    }
    const auto sha256 = sha256_hex_of_file(file);
    const auto expected = trim(cloudBackup.sha256);
    // If the server gave no checksum, there is nothing to compare. The calculated one is returned
    // in both cases, and the caller stores it, so that later listings can match the backup.
    if (!expected.empty() && !equal_ignoring_case(expected, sha256)) {
        throw Failure("Cloud WTF backup checksum mismatch — aborting to protect your local WTF settings.");
    }
    return sha256;
}

// Uploads the backup and returns the copy's id. A slow connection may need long, and the player may be
// waiting for the update for which the backup was made. In that case, as after a failure, no id is returned
// yet.
std::optional<std::string> upload_meanwhile(
    const AppStore& store, HttpClient& http, const WowClient& client, const std::string& backupId) {
    constexpr std::chrono::seconds patience{20};
    // The client and the id are copied, because the thread may outlast this call. The store and
    // the HTTP client are only referred to, so they must live until the upload has ended.
    std::packaged_task<std::string()> upload([&store, &http, client, backupId] {
        return upload_wtf_backup_to_cloud(store, http, client, backupId).id;
    });
    auto cloudId = upload.get_future();
    // The future of a packaged_task does not wait in its destructor, as one from std::async would.
    // So this function can return after 20 seconds while the thread goes on and stores the id in
    // the metadata itself.
    std::thread(std::move(upload)).detach();
    if (cloudId.wait_for(patience) != std::future_status::ready) return std::nullopt;
    try {
        // Throws again what the upload threw. The mark in waitsFor is then still there for a later
        // attempt.
        return cloudId.get();
    } catch (const std::exception&) {
        return std::nullopt;
    }
}

}  // namespace

CloudWtfBackupListResponse list_cloud_wtf_backups(
    const AppStore& store, HttpClient& http, const std::optional<std::string>& flavor) {
    // A flavor of nothing but spaces counts as none. Only a request without a flavor may clear
    // links below.
    const std::string wanted(trim(flavor.value_or("")));
    HttpRequest request{.timeLimit = shortExchange};
    if (!wanted.empty()) request.query = {{"flavor", wanted}};
    const auto answer = exchange(store, http, listing, "", std::move(request));
    auto list = read_answer<CloudWtfBackupListResponse>(listing, answer);
    try {
        link_cloud_backup_ids(backups_dir(store), list.backups, wanted.empty());
    } catch (const Failure&) {  // if the links cannot be stored, the list is still useful
    }
    return list;
}

CloudWtfBackupSummary upload_wtf_backup_to_cloud(
    const AppStore& store, HttpClient& http, const WowClient& client, const std::string& backupId) {
    const auto backups = backups_dir(store);
    const auto file = backup_file(backups, backupId);
    require_cloud_session(store);
    std::error_code error;
    if (!fs::is_regular_file(file, error)) throw Failure("Local WTF backup archive not found.");

    // The lookup works on the copy that read returned. A backup without metadata gives empty
    // fields here, and nothing is written.
    const auto meta = backups_meta(backups).read()[backupId];
    // Lives until the function returns, so the count falls only after the mark in waitsFor is
    // cleared. A retry in between would still find the backup waiting.
    const RunningUpload counted;
    const auto answer = exchange(store,
        http,
        uploading,
        "/upload",
        upload_request(client, name_of_backup(client, backupId), meta, file));
    auto summary = read_answer<CloudWtfBackupSummary>(uploading, answer);
    // The entry is looked up again rather than written back from before the upload, which may have
    // taken long enough for other changes.
    backups_meta(backups).change([&](BackupsMeta& all) {
        auto& entry = all[backupId];
        if (entry.sha256.empty()) entry.sha256 = summary.sha256;
        // The name decides for all four fields, so that the data of two machines are not mixed.
        if (entry.machineName.empty()) {
            entry.machineName = summary.machineName;
            entry.machineOs = summary.machineOs;
            entry.machineArch = summary.machineArch;
            entry.machineId = summary.machineId;
        }
        entry.cloudId = summary.id;
        entry.waitsFor.reset();
    });
    return summary;
}

LocalWtfBackup create_wtf_backup(const AppStore& store, HttpClient& http, const WowClient& client,
    const std::optional<std::string>& label, std::optional<bool> automatic) {
    auto backup = create_wtf_backup_zip(store, client, label, automatic.value_or(false));
    const auto config = store.read_config();
    const auto session = current_session(config);
    if (session && config.cloudSyncWtfBackups) {
        // The server may be away, or the program may end before everything was sent.
        backups_meta(backups_dir(store)).change([&](BackupsMeta& all) {
            all[backup.id].waitsFor = session->user.id;
        });
        // After a success the upload has already cleared the mark. Without an id the mark stays,
        // and the local backup is returned all the same.
        backup.cloudId = upload_meanwhile(store, http, client, backup.id);
    }
    return backup;
}

bool send_waiting_backups(
    const AppStore& store, HttpClient& http, const std::function<std::vector<WowClient>()>& find_clients) {
    const auto config = store.read_config();
    const auto session = current_session(config);
    if (!session || !config.cloudSyncWtfBackups || runningUploads != 0) return false;
    // The server may refuse one each time, and some are large. So they are tried again after the next start.
    static std::set<std::string> refused;
    const auto waiting = [&] {
        auto all = backups_meta(backups_dir(store)).read();
        // An entry that waits for nobody also differs from the id, so only backups for the account
        // now signed in remain.
        std::erase_if(all, [&](const auto& known) { return known.second.waitsFor != session->user.id; });
        return all;
    };
    const auto was_refused = [](const auto& known) { return refused.contains(known.first); };
    const auto before = waiting();
    // Also true for an empty list, so with nothing waiting neither the server nor the clients are
    // asked.
    if (std::ranges::all_of(before, was_refused)) return false;
    // Fails quickly if the server is still away. Some may have arrived there, although no answer came back.
    list_cloud_wtf_backups(store, http, std::nullopt);
    const auto clients = find_clients();
    // Read anew, because the listing has cleared the marks of copies that it found by checksum.
    for (const auto& known : waiting()) {
        const auto& [name, meta] = known;
        const auto isMaker = [&](const WowClient& client) {
            return std::ranges::find(meta.clients, client.id) != meta.clients.end();
        };
        const auto maker = std::ranges::find_if(clients, isMaker);
        if (maker == clients.end() || was_refused(known)) continue;  // its disk may be away
        try {
            upload_wtf_backup_to_cloud(store, http, *maker, name);
        } catch (const Failure& failure) {
            // The others would fail in the same way, so the caller gets this one. After a
            // different Failure the loop goes on with the next backup.
            if (failure.kind == Failure::Kind::offline) throw;
            refused.insert(name);
        }
    }
    // Includes what the listing cleared: if of 3 one was listed, one uploaded and one refused, 1
    // is left, and 1 < 3 gives true.
    return waiting().size() < before.size();
}

LocalWtfBackup restore_cloud_wtf_backup(const AppStore& store, HttpClient& http, const WowClient& client,
    const CloudWtfBackupSummary& cloudBackup, std::optional<bool> restoreNow, bool withoutCopy) {
    // Checked before the download, so that a large archive is not fetched in vain. An empty
    // restoreNow is not equal to true and means only downloading.
    if (restoreNow == true) {
        refuse_while_game_runs();
        refuse_absent_game(store, client);
    }
    const auto backups = backups_dir(store);
    const auto createdAt = cloudBackup.originalTs > 0 ? cloudBackup.originalTs : unix_time_secs();
    auto name = backup_name(client, createdAt, cloudBackup.label);
    if (name.label.empty()) name.label = "cloud_snapshot";

    // Lies in the backups folder, so the rename below stays on one disk, and an unfinished
    // download never has a backup's name.
    const TemporaryFile download(backups);
    HttpRequest request{.saveTo = download.path()};
    // The limit is only ever raised, for copies that are larger than the usual one.
    request.largestBody = std::max(request.largestBody, cloudBackup.sizeBytes);
    exchange(store, http, downloading, cloud_path(cloudBackup.id) + "/download", std::move(request));
    const auto sha256 = check_download(download.path(), cloudBackup);
    // A file with the same content may be replaced. One with other content moves the time on by a
    // second: if 1000 and 1001 are taken by other archives, the name gets 1002.
    const auto isOther = [&](const fs::path& file) {
        std::error_code error;
        return fs::exists(file, error) && sha256_hex_of_file(file) != sha256;
    };
    while (isOther(backups / name.text())) ++name.createdAt;
    if (const auto error = rename_for_good(download.path(), backups / name.text()))
        throw Failure("Failed saving downloaded WTF backup: " + error.message());

    StoredBackupMeta meta{.sha256 = sha256,
        .machineName = cloudBackup.machineName,
        .machineOs = cloudBackup.machineOs,
        .machineArch = cloudBackup.machineArch,
        .machineId = cloudBackup.machineId,
        .cloudId = cloudBackup.id,
        .label = std::string(trim(cloudBackup.label))};
    backups_meta(backups).change([&](BackupsMeta& all) {
        meta.clients =
            std::move(all[name.text()].clients);  // another installation may have downloaded it already
        if (std::ranges::find(meta.clients, client.id) == meta.clients.end())
            meta.clients.push_back(client.id);
        // Replaces the whole entry. Of the earlier data only the clients are carried over.
        all[name.text()] = meta;
    });
    // Comes last, so if restoring fails, the download remains as an ordinary local backup.
    if (restoreNow == true) restore_local_wtf_backup(store, client, name.text(), withoutCopy);
    return describe_backup(backups / name.text(), client, name, meta);
}

void delete_cloud_wtf_backup(const AppStore& store, HttpClient& http, const std::string& cloudBackupId) {
    // The server comes first: if it fails, the exception leaves the local links as they were.
    exchange(
        store, http, deleting, cloud_path(cloudBackupId), {.method = "DELETE", .timeLimit = shortExchange});
    try {
        backups_meta(backups_dir(store)).change([&](BackupsMeta& all) {
            for (auto& [name, meta] : all) {
                // Only the link goes; the local archive and its other data stay.
                if (meta.cloudId == trim(cloudBackupId)) meta.cloudId.reset();
            }
        });
    } catch (const Failure&) {  // the copy on the server was deleted, even if this fails
    }
}

}  // namespace tallowick
