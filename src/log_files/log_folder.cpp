/*
 * Finds the client's combat logs and their archives, and reads and builds the parts of their
 * names. One template lists both folders, so the two lists follow the same rules for empty files,
 * links, order and length. Names carry information: a log's stem goes into the archive's name, and
 * the report code is read back from there. Deleting is kept to files in the log folder with the
 * expected endings.
 */
#include "log_folder.h"

#include <algorithm>
#include <set>
#include <tuple>

#include "advanced_logging.h"
#include "client_folders.h"
#include "failure.h"
#include "log_file.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::size_t mostLogs = 20, mostArchives = 40;
constexpr std::string_view unnamedLog = "WoWCombatLog";

bool is_combat_log(std::string_view fileName) {
    const auto name = ascii_lower(fileName);
    return name.starts_with("wowcombatlog") && (name.ends_with(".txt") || name.ends_with(".txt.gz"));
}

// The files of a folder that are not empty, the newest first.
template <class File>
std::vector<File> files_in(const fs::path& folder, bool (*wanted)(std::string_view), std::size_t most) {
    std::vector<File> files;
    std::set<fs::path> met;  // if a link and its target are both there, they count as one log
    for (const auto& entry : entries_of(folder)) {
        const auto name = to_utf8(entry.path().filename().native());
        std::error_code error;
        if (!wanted(name) || !entry.is_regular_file(error)) continue;
        const auto size = entry.file_size(error);
        const auto time = time_of_change(entry);
        if (error || size == 0 || !time) continue;
        // This comes after the checks above, so an entry that was skipped does not hide another
        // one for the same file.
        if (!met.insert(canonical_or_same(entry.path())).second) continue;
        files.push_back({to_utf8(entry.path().native()), name, size, *time, ""});
    }
    // The game names a log after the time of the player's login.
    std::ranges::sort(files, std::ranges::greater(), [](const File& file) {
        return std::tuple(file.modifiedUnix, std::string_view(file.fileName));
    });
    // The list is cut before the first lines are read, so no more than `most` files are opened for
    // that.
    if (files.size() > most) files.resize(most);
    for (auto& file : files) file.firstLine = first_line_of_log(file.path);
    return files;
}

// The name without the first of these endings that matches.
std::string_view without_ending(std::string_view name, std::initializer_list<std::string_view> endings) {
    // The first match wins, so callers must put ".txt.gz" before ".gz". Otherwise "a.txt.gz" would
    // become "a.txt" instead of "a".
    const auto ending = std::ranges::find_if(endings, [&](auto ending) { return name.ends_with(ending); });
    if (ending != endings.end()) name.remove_suffix(ending->size());
    return name;
}

}  // namespace

fs::path logs_folder(const WowClient& client) { return unless_silent(game_folder(client, "Logs")); }

fs::path archive_folder(const WowClient& client) { return logs_folder(client) / "TallowickArchive"; }

bool is_packed_log(const fs::path& log) { return has_extension(log, ".gz"); }

std::string log_file_stem(const fs::path& log) {
    constexpr std::size_t mostCharacters = 48;
    const auto name = to_utf8(log.filename().native());
    std::string stem;
    for (const char character : without_ending(name, {".txt.gz", ".log.gz", ".txt", ".gz"})) {
        // In UTF-8, the bytes after the first one of a character have the form 10xxxxxx. Skipping
        // them gives one underscore for each character that is not ASCII: "Log é.txt" becomes
        // "Log__". The stem is therefore plain ASCII, and the limit counts characters of the name,
        // not bytes.
        const bool continuesCharacter = (character & 0xC0) == 0x80;
        if (continuesCharacter) continue;
        if (stem.size() == mostCharacters) break;
        stem += is_ascii_letter_or_digit(character) || character == '-' ? character : '_';
    }
    return stem.empty() ? std::string(unnamedLog) : stem;
}

std::optional<std::string> report_code_from_archive_name(std::string_view fileName) {
    const auto name = without_ending(fileName, {".txt.gz", ".log.gz", ".gz"});
    const auto dash = name.rfind('-');
    // An unchanged length means that no packed ending was found, so the name is not an archive's.
    if (name.size() == fileName.size() || dash == name.npos) return std::nullopt;
    const auto code = name.substr(dash + 1);
    // "WoWCombatLog-1700000000-TWab12cd.txt.gz" gives "TWab12cd". Without a code, the last part is
    // the time, which does not start with "TW" and so is not mistaken for one.
    const bool isCode =
        code.size() >= 8 && code.starts_with("TW") && std::ranges::all_of(code, is_ascii_letter_or_digit);
    return isCode ? std::optional(std::string(code)) : std::nullopt;
}

CombatLogsOverview inspect_local_combat_logs(const AppStore& store, const WowClient& client) {
    // This comes first, so that a missing disk is reported as a failure and not as empty lists.
    refuse_absent_game(store, client);
    const auto logs = logs_folder(client), archive = archive_folder(client);
    CombatLogsOverview overview{.logsDir = to_utf8(logs.native()),
        .archiveDir = to_utf8(archive.native()),
        .advancedLoggingEnabled = advanced_logging_enabled(client),
        .files = files_in<LocalLogFile>(logs, is_combat_log, mostLogs),
        .archives = files_in<ArchivedLogFile>(
            archive, [](std::string_view name) { return is_packed_log(name); }, mostArchives)};
    // The template fills only the fields that both types of file share, so the code is added here.
    for (auto& file : overview.archives) file.reportCode = report_code_from_archive_name(file.fileName);
    return overview;
}

bool delete_local_combat_log_file(const WowClient& client, const std::string& filePath) {
    std::error_code error;
    // The path comes from the caller, so each condition is checked before anything is deleted. A
    // file that is already gone is a failure too, so the function returns true or throws.
    if (!fs::is_regular_file(filePath, error)) throw Failure("Combat log file no longer exists on disk.");
    if (!path_is_inside(filePath, logs_folder(client)))
        throw Failure("Refusing to delete a file outside the WoW client's Logs directory.");
    if (!has_extension(filePath, ".txt") && !is_packed_log(filePath))
        throw Failure("Only .txt and .txt.gz combat log files can be deleted.");
    // If the path is a link, this deletes the link and not the file behind it.
    fs::remove(filePath, error);
    if (error) throw Failure("Failed deleting log file: " + error.message());
    return true;
}

}  // namespace tallowick
