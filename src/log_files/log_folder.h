#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "clients.h"
#include "files.h"
#include "record.h"
#include "store.h"

namespace tallowick {

fs::path logs_folder(const WowClient& client);     // the folder in which the game writes logs
fs::path archive_folder(const WowClient& client);  // the folder with the archives

bool is_packed_log(const fs::path& log);  // the file is packed with gzip

// Archives are named "<name of the log>-<seconds since 1970>[-<report code>].txt.gz".
std::string log_file_stem(const fs::path& log);
std::optional<std::string> report_code_from_archive_name(std::string_view fileName);

struct LocalLogFile {
    std::string path;
    std::string fileName;
    std::uint64_t sizeBytes = 0;
    std::uint64_t modifiedUnix = 0;
    // It has the time to the millisecond, so it tells this log from all others, also after it was archived.
    // The game may give the name of an old log to a new one.
    std::string firstLine;
};

constexpr auto describe(Type<LocalLogFile>) {
    return record(field<&LocalLogFile::path>,
        field<&LocalLogFile::fileName>,
        field<&LocalLogFile::sizeBytes>,
        field<&LocalLogFile::modifiedUnix>,
        field<&LocalLogFile::firstLine>);
}

struct ArchivedLogFile {
    std::string path;
    std::string fileName;
    std::uint64_t sizeBytes = 0;
    std::uint64_t modifiedUnix = 0;
    std::string firstLine;
    std::optional<std::string> reportCode;  // of the report on the server
};

constexpr auto describe(Type<ArchivedLogFile>) {
    return record(field<&ArchivedLogFile::path>,
        field<&ArchivedLogFile::fileName>,
        field<&ArchivedLogFile::sizeBytes>,
        field<&ArchivedLogFile::modifiedUnix>,
        field<&ArchivedLogFile::firstLine>,
        field<&ArchivedLogFile::reportCode>(left_out));
}

struct CombatLogsOverview {
    std::string logsDir;
    std::string archiveDir;
    bool advancedLoggingEnabled = false;
    std::vector<LocalLogFile> files;  // the newest first, like the archives
    std::vector<ArchivedLogFile> archives;
};

constexpr auto describe(Type<CombatLogsOverview>) {
    return record(field<&CombatLogsOverview::logsDir>,
        field<&CombatLogsOverview::archiveDir>,
        field<&CombatLogsOverview::advancedLoggingEnabled>,
        field<&CombatLogsOverview::files>,
        field<&CombatLogsOverview::archives>);
}

// Throws a Failure if the disk with the game is not connected.
CombatLogsOverview inspect_local_combat_logs(const AppStore& store, const WowClient& client);
bool delete_local_combat_log_file(const WowClient& client, const std::string& filePath);

}  // namespace tallowick
