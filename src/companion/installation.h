#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "clients.h"
#include "file_stamps.h"
#include "http.h"

// Installs the companion add-on into a client and keeps it up to date. The program contains a copy of it. A
// newer one may be downloaded.
namespace tallowick {

// The companion's own folders in the add-ons folder. The other modules need the first one.
inline constexpr std::array<std::string_view, 6> companionFolders = {"TallowickCompanion",
    "TallowickCompanion_Cooldowns",
    "TallowickCompanion_Guide",
    "TallowickCompanion_Codex",
    "TallowickCompanion_Armory",
    "TallowickCompanion_LootCouncil"};

// The command. `version` is the program's version, which is written into the companion's files.
void install_companion(HttpClient& http, const WowClient& client, std::string_view version);

bool is_companion_installed(const WowClient& client);

// Updates an installed companion that is incomplete or older than the program's. Other installed ones only
// get missing interface versions, without which the game would consider them out of date. Returns whether
// anything was written. If the companion is not installed, nothing happens.
bool ensure_companion_current(const WowClient& client, std::string_view version);
// Adds the files that the function above reads.
void add_companion_files(FileStamps& stamps, const WowClient& client);

struct CompanionFile {
    std::string folder;  // one of the companion's own folders in the add-ons folder
    std::string name;
    std::string bytes;
};

// The files of a downloaded companion, if it is complete, newer than the program's and signed. `SHA256SUMS`
// in the archive has the digest of every file, and `SHA256SUMS.minisig` is its signature.
std::optional<std::vector<CompanionFile>> unpack_companion(
    std::string_view archive, std::string_view releaseKey);

// Writes the program's own copy of the companion. Throws Failure.
void write_companion_files(const WowClient& client, std::string_view version);

// Reads the version from the text of a `.toc` file; the second function returns the text with another
// version.
std::optional<std::string> read_toc_version(std::string_view text);
std::string stamp_toc_version(std::string_view text, std::string_view version);

}  // namespace tallowick
