#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "clients.h"
#include "file_stamps.h"
#include "http.h"

// Puts the companion add-on into a client's add-ons folder and keeps it current. The program carries it; a
// newer one may come from the downloads host.
namespace tallowick {

// The command. `version` is what the program reports as its own; it is stamped into what is written.
void install_companion(HttpClient& http, const WowClient& client, std::string_view version);

bool is_companion_installed(const WowClient& client);

// Rewrites an installed companion that is incomplete or older than the program's, and has any other name the
// interface versions that the game would take it for out of date without. Tells whether it did. One that is
// not installed stays so.
bool ensure_companion_current(const WowClient& client, std::string_view version);
// The files that it looks at.
void add_companion_files(FileStamps& stamps, const WowClient& client);

struct CompanionFile {
    std::string folder;  // one of the add-on's own below the add-ons folder
    std::string name;
    std::string bytes;
};

// The files of a downloaded companion, when it is whole, newer than the program's and vouched for:
// `SHA256SUMS` in the archive lists the digest of every file, and `SHA256SUMS.minisig` is its signature.
std::optional<std::vector<CompanionFile>> unpack_companion(
    std::string_view archive, std::string_view releaseKey);

// Writes the program's own companion. Throws Failure.
void write_companion_files(const WowClient& client, std::string_view version);

// The version that an add-on's table of contents names, and the text with another one in its place.
std::optional<std::string> read_toc_version(std::string_view text);
std::string stamp_toc_version(std::string_view text, std::string_view version);

}  // namespace tallowick
