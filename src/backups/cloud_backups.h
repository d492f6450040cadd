#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "http.h"
#include "settings_backups.h"

// Copies of the settings backups on the Tallowick server, which the player can use on other machines.
namespace tallowick {

struct CloudWtfBackupSummary {
    std::string id;
    std::string flavor;
    std::string flavorDir;
    std::string clientName;
    std::string label;
    std::string sha256;
    std::uint64_t sizeBytes = 0;
    std::string machineName;
    std::string machineOs;
    std::string machineArch;
    std::string machineId;
    std::string appVersion;
    std::int64_t originalTs = 0;
    std::int64_t uploadedAt = 0;
    bool deduplicated = false;
};

constexpr auto describe(Type<CloudWtfBackupSummary>) {
    return record(field<&CloudWtfBackupSummary::id>,
        field<&CloudWtfBackupSummary::flavor>,
        field<&CloudWtfBackupSummary::flavorDir>(mayBeNull),
        field<&CloudWtfBackupSummary::clientName>(mayBeNull),
        field<&CloudWtfBackupSummary::label>(mayBeNull),
        field<&CloudWtfBackupSummary::sha256>,
        field<&CloudWtfBackupSummary::sizeBytes>,
        field<&CloudWtfBackupSummary::machineName>(mayBeNull),
        field<&CloudWtfBackupSummary::machineOs>(mayBeNull),
        field<&CloudWtfBackupSummary::machineArch>(mayBeNull),
        field<&CloudWtfBackupSummary::machineId>(mayBeNull),
        field<&CloudWtfBackupSummary::appVersion>(mayBeNull),
        field<&CloudWtfBackupSummary::originalTs>(mayBeNull),
        field<&CloudWtfBackupSummary::uploadedAt>(mayBeNull),
        field<&CloudWtfBackupSummary::deduplicated>(mayBeNull));
}

struct CloudWtfBackupListResponse {
    std::vector<CloudWtfBackupSummary> backups;
    std::uint64_t totalBytes = 0;
    std::uint64_t maxBackupsPerFlavor = 0;
    std::uint64_t maxBytesPerBackup = 0;
};

constexpr auto describe(Type<CloudWtfBackupListResponse>) {
    return record(field<&CloudWtfBackupListResponse::backups>,
        field<&CloudWtfBackupListResponse::totalBytes>(mayBeNull),
        field<&CloudWtfBackupListResponse::maxBackupsPerFlavor>(mayBeNull),
        field<&CloudWtfBackupListResponse::maxBytesPerBackup>(mayBeNull));
}

// Backs up the settings. If the player is signed in and wants it, also uploads the backup.
LocalWtfBackup create_wtf_backup(const AppStore& store, HttpClient& http, const WowClient& client,
    const std::optional<std::string>& label, std::optional<bool> automatic = {});

// Uploads the backups that should have been uploaded when they were made, but could not be. Returns whether
// fewer are waiting now. Throws a Failure if the server is still away. Clients are only looked for if needed.
bool send_waiting_backups(
    const AppStore& store, HttpClient& http, const std::function<std::vector<WowClient>()>& find_clients);

CloudWtfBackupListResponse list_cloud_wtf_backups(
    const AppStore& store, HttpClient& http, const std::optional<std::string>& flavor);

CloudWtfBackupSummary upload_wtf_backup_to_cloud(
    const AppStore& store, HttpClient& http, const WowClient& client, const std::string& backupId);

// Downloads a copy as a backup of this client. Can also restore it at once.
LocalWtfBackup restore_cloud_wtf_backup(const AppStore& store, HttpClient& http, const WowClient& client,
    const CloudWtfBackupSummary& cloudBackup, std::optional<bool> restoreNow, bool withoutCopy = false);

void delete_cloud_wtf_backup(const AppStore& store, HttpClient& http, const std::string& cloudBackupId);

}  // namespace tallowick
