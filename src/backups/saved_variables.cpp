/*
 * Lists the files in which add-ons keep their data for a client, and deletes one of them on
 * request. Both tasks find files by walking the accounts folder down to a fixed depth and by the
 * same test of the endings. The list takes add-on and scope from the path alone, without opening a
 * file. A deletion first resolves the given path and passes a chain of checks, so nothing is
 * backed up or removed unless all of them hold.
 */
#include "saved_variables.h"

#include <algorithm>

#include "client_folders.h"
#include "failure.h"
#include "files.h"
#include "letters.h"
#include "running.h"
#include "settings_backups.h"
#include "sort.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::uint64_t bloatedSize = 5 << 20;
constexpr int deepest = 5;  // The path is Account/<account>/<realm>/<character>/SavedVariables/<file>.

bool is_saved_variables(std::string_view fileName) {
    const auto name = ascii_lower(fileName);
    return name.ends_with(".lua") || name.ends_with(".lua.bak");
}

// Backup endings go first, because they hide the other one: "Foo.lua.bak" becomes "Foo.lua", then
// "Foo".
std::string addon_of(std::string_view fileName) {
    for (const std::string_view ending : {".bak", ".BAK", ".lua", ".LUA"}) {
        while (fileName.ends_with(ending)) fileName.remove_suffix(ending.size());
    }
    return std::string(fileName);
}

// `below` starts with the account's folder and must not be empty.
// "A/Realm/Hero/SavedVariables/X.lua" has five names and gives "Realm / Hero";
// "A/SavedVariables/X.lua" has three and gives "Account (A)".
std::string scope_of(const fs::path& below) {
    const std::vector<fs::path> names(below.begin(), below.end());
    if (names.size() == deepest) return names[1].string() + " / " + names[2].string();
    return "Account (" + names.front().string() + ")";
}

// The real folder of a file or link. If it is a link, its target does not matter.
fs::path place_of(const fs::path& file) { return canonical_or_same(file.parent_path()) / file.filename(); }

// The folder with the accounts may be a link to another place.
bool is_among_settings(const WowClient& client, const fs::path& file, const fs::path& settings) {
    // `file` has already gone through place_of, so both sides have their folders resolved and can
    // be compared.
    const auto isIt = [&](const fs::path& other) { return place_of(other) == file; };
    return path_is_inside(file.parent_path(), settings) ||
           std::ranges::any_of(files_of_accounts(client, deepest, is_saved_variables), isIt);
}

}  // namespace

std::vector<SavedVariablesFile> list_saved_variable_files(const AppStore& store, const WowClient& client) {
    refuse_absent_game(store, client);
    std::vector<SavedVariablesFile> files;
    const auto accounts = accounts_folder(client);
    for (const auto& path : files_of_accounts(client, deepest, is_saved_variables)) {
        if (!equal_ignoring_case(path.parent_path().filename().native(), "SavedVariables")) continue;
        const auto name = path.filename().string();
        std::error_code unreadable;
        auto size = fs::file_size(path, unreadable);
        // On an error, file_size returns the greatest possible number, which would put the file
        // first and mark it as bloated.
        if (unreadable) size = 0;
        files.push_back({addon_of(name),
            name,
            path.string(),
            scope_of(path.lexically_relative(accounts)),
            size,
            size >= bloatedSize});
    }
    // The complement turns the order round: the larger the size, the smaller the key. Equal sizes
    // are ordered by name.
    sort_by(files,
        [](const SavedVariablesFile& file) { return std::pair(~file.sizeBytes, folded(file.addonName)); });
    return files;
}

void reset_saved_variable_file(
    const AppStore& store, const WowClient& client, const std::string& filePath, bool backupFirst) {
    const std::string notReset = "Could not reset that SavedVariables file";
    constexpr auto inUse = " — close World of Warcraft first.";
    std::error_code error;
    const auto settings = fs::canonical(settings_folder(client), error);
    if (error) throw Failure("WTF folder does not exist for this client");
    const auto file = place_of(filePath);
    if (!fs::exists(file, error)) throw Failure("SavedVariables file not found");
    if (!is_among_settings(client, file, settings) || !fs::is_regular_file(file, error)) {
        throw Failure("Refusing to remove file outside this client's WTF directory");
    }
    if (!is_saved_variables(file.filename().native())) {
        throw Failure("Only .lua / .lua.bak SavedVariables files can be reset");
    }
    // The game would write the file again when the player leaves.
    if (wow_process_running()) throw Failure(notReset + inUse);
    // If the backup throws, the file is still there. As an automatic backup, it never displaces
    // one of the player's own.
    if (backupFirst) create_wtf_backup_zip(store, client, "pre-sv-reset", true);

    fs::remove(file, error);  // only the link is removed, because others may use the file to which it leads
    if (error) throw Failure(notReset + owner_or(file.parent_path(), inUse));
    // Resetting "X.lua" also removes "X.lua.bak", but resetting the .bak file leaves the other
    // alone.
    if (!ascii_lower(file.native()).ends_with(".lua")) return;
    auto companion = file;
    companion += ".bak";
    if (fs::is_regular_file(companion, error)) fs::remove(companion, error);
}

}  // namespace tallowick
