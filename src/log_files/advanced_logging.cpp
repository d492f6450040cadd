/*
 * Reads and sets one line in the game's Config.wtf. Both functions look the file up in the same
 * way and recognize the line by the same test. The reading one answers false if the file cannot be
 * read, while the writing one either returns true or throws a Failure. The file is rewritten as a
 * whole, and its other lines keep their order.
 */
#include "advanced_logging.h"

#include <algorithm>

#include "client_folders.h"
#include "failure.h"
#include "log_folder.h"
#include "new_file.h"
#include "running.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::string_view enabledLine = "SET advancedCombatLogging \"1\"";

// Compares only the beginning and ignores case, so the line is found whatever its value is.
bool sets_advanced_logging(std::string_view line) {
    return ascii_lower(trim(line)).starts_with("set advancedcombatlogging");
}

// Players link this file into the settings of their other computers.
fs::path settings_file(const fs::path& settings) {
    return canonical_or_same(child_ignoring_case(settings, "Config.wtf").value_or(settings / "Config.wtf"));
}

}  // namespace

bool advanced_logging_enabled(const WowClient& client) {
    const auto text = read_file(settings_file(settings_folder(client)));
    if (!text || !is_utf8(*text)) return false;
    return std::ranges::any_of(lines_of(*text),
        [](std::string_view line) { return sets_advanced_logging(line) && contains(line, "\"1\""); });
}

bool enable_client_advanced_logging(const WowClient& client) {
    if (wow_process_running())  // the game writes its settings when the player leaves
        throw Failure("World of Warcraft is running. Type /console advancedCombatLogging 1 in the game.");
    const auto settings = settings_folder(client);
    std::error_code error;
    fs::create_directory(settings, error);  // fails if the disk with the game is not connected
    if (error) throw Failure("Failed creating WTF folder: " + error.message());

    const auto file = settings_file(settings);
    const auto fail = [&](const std::string& reason) {
        throw Failure("Failed updating " + to_utf8(file.native()) + ": " + reason);
    };
    auto text = read_file(file, error);
    // A missing file counts as an empty one and gets its first line below. Other errors end the
    // attempt, since writing then could lose the player's settings.
    if (error == std::errc::no_such_file_or_directory) text = "";
    if (!text) fail(error.message());
    if (!is_utf8(*text)) fail("it is no text");

    std::string changed;
    bool found = false;
    for (const auto line : lines_of(*text)) {
        const bool ours = sets_advanced_logging(line);
        // Each matching line is replaced, so no second one with another value can remain.
        found |= ours;
        changed.append(ours ? enabledLine : line) += '\n';
    }
    if (!found) changed.append(enabledLine) += '\n';
    remove_unfinished_files(file.parent_path());
    if ((error = replace_file(file, changed))) fail(error.message());
    return true;
}

}  // namespace tallowick
