/*
 * Writes the active guide and the players' progress as Lua files into the companion's guide
 * folder, and tells whether the files there fit the active guide. The data file holds the guide,
 * the sync file the progress. After a change of progress only the sync file is replaced, unless
 * the data file is missing; then both are written.
 */
#include "guide_files.h"

#include "failure.h"
#include "flavors.h"
#include "guide_lua.h"
#include "installation.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::string_view contentsFile = "TallowickCompanion_Guide.toc";
constexpr std::string_view dataFile = "TallowickGuideData.lua";
constexpr std::string_view syncFile = "TallowickGuideSync.lua";

bool is_file(const fs::path& path) {
    // With the error code, a missing path or an unreadable disk gives false instead of an
    // exception.
    std::error_code error;
    return fs::is_regular_file(path, error);
}

void write_guide_file(const fs::path& folder, std::string_view name, std::string_view text) {
    if (const auto error = replace_file(folder / name, text))
        throw Failure("Failed writing " + std::string(name) + ": " + error.message());
}

// The last line of a data file has the guide's fingerprint. It also changes when only a text has changed.
std::string last_line(const ActiveGuide& guide) { return "-- " + guide.fingerprint + "\n"; }

bool has_guide_module(const ChosenClient& client) {
    return client && is_file(companion_guide_folder(*client) / contentsFile);
}

}  // namespace

fs::path companion_guide_folder(const WowClient& client) {
    return fs::path(client.addonsPath) / "TallowickCompanion_Guide";
}

CompanionGuideFiles look_at_companion_guide(GuideStore& guide, const WowClient& client) {
    const auto folder = companion_guide_folder(client);
    // A missing file reads as empty text and so counts as not matching.
    const auto data = read_file(folder / dataFile).value_or("");
    const auto active = guide.active(client);
    // Both must fit: the marker names the pack, the last line its exact content. The newline keeps
    // a longer line that merely starts with the marker from matching.
    const bool isMarked =
        contains(data, pack_marker(active->packId) + "\n") && data.ends_with(last_line(*active));
    return {
        is_companion_installed(client) && contains(read_file(folder / contentsFile).value_or(""), dataFile),
        isMarked && contains(data, "classGuides = {}")};
}

void add_companion_guide_files(FileStamps& stamps, const WowClient& client) {
    // These are the two files that look_at_companion_guide reads.
    for (const auto name : {contentsFile, dataFile}) stamps.add(companion_guide_folder(client) / name);
}

void write_companion_guide_files(GuideStore& guide, const WowClient& client) {
    const auto folder = companion_guide_folder(client);
    std::error_code error;
    if (!fs::is_directory(folder, error)) return;
    const auto active = guide.active(client);
    write_guide_file(folder, dataFile, write_guide_data_lua(*active) + last_line(*active));
    write_guide_file(folder, syncFile, write_guide_sync_lua(guide.progress.read(), client.id));
}

// Drops a Failure, so that a file that cannot be written does not make the player's command fail.
void update_companion_guide_files(GuideStore& guide, const ChosenClient& client) {
    if (!has_guide_module(client)) return;
    try {
        write_companion_guide_files(guide, *client);
    } catch (const Failure&) {
    }
}

void sync_companion_guide_files(GuideStore& guide, const ChosenClient& client) {
    if (!has_guide_module(client)) return;
    const auto folder = companion_guide_folder(*client);
    if (!is_file(folder / dataFile)) return update_companion_guide_files(guide, client);
    replace_file(folder / syncFile, write_guide_sync_lua(guide.progress.read(), client->id));
}

}  // namespace tallowick
