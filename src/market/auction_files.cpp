/*
 * Finds the files in which auction add-ons save their prices, fingerprints their contents and
 * lists the realms that have character folders. The file name decides the kind of a source, and
 * `read_source` turns path and kind into a record or leaves the file out. Files that vanish or
 * cannot be read are skipped rather than reported, since the game may replace them at any time.
 */
#include "auction_files.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>

#include "client_folders.h"
#include "digest.h"
#include "files.h"
#include "sort.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr int deepestLevel = 6;  // the depth of the folders with the characters' saved variables
constexpr std::uint64_t smallestFile = 32;

// In the same order as AuctionSourceKind.
constexpr std::string_view fileNames[] = {
    "Auctionator.lua", "Auc-Stat-Simple.lua", "Auc-Stat-StdDev.lua", "Auctioneer_Stats_OverTime.lua"};

// The place in `fileNames` becomes the enum value, so a change to one list needs the same change
// in the other. "auc-stat-simple.lua" is found at place 1 and gives AucStatSimple.
std::optional<AuctionSourceKind> kind_of(std::string_view fileName) {
    const auto found = std::ranges::find_if(
        fileNames, [&](std::string_view name) { return equal_ignoring_case(fileName, name); });
    if (found == std::end(fileNames)) return std::nullopt;
    return static_cast<AuctionSourceKind>(found - fileNames);
}

bool is_of_auctions(std::string_view fileName) { return kind_of(fileName).has_value(); }

std::optional<AuctionSourceFile> read_source(const fs::path& file, std::optional<AuctionSourceKind> kind) {
    if (!kind) return std::nullopt;
    std::error_code error;
    // With an error code, a file that has disappeared since the search gives no source instead of
    // an exception.
    const auto size = fs::file_size(file, error);
    if (error || size < smallestFile) return std::nullopt;
    const auto time = time_of_change(file);
    if (!time) return std::nullopt;
    return AuctionSourceFile{file, *time, size, *kind};
}

bool is_folder(const fs::directory_entry& entry) {
    std::error_code error;
    return entry.is_directory(error);
}

// A settings folder that belongs to a realm or a character and not to the whole account.
bool is_wtf_walk_dir(const fs::directory_entry& entry) {
    const std::string name = entry.path().filename();
    return is_folder(entry) && !name.starts_with('.') && !equal_ignoring_case(name, "SavedVariables") &&
           !equal_ignoring_case(name, "Unknown");
}

bool is_realm(const fs::directory_entry& entry) {
    const auto file = entry.path().filename();
    const auto name = trim(file.native());
    return is_folder(entry) && !name.empty() && !name.starts_with('.') &&
           !equal_ignoring_case(name, "SavedVariables");
}

}  // namespace

std::vector<AuctionSourceFile> find_auction_addon_files(const WowClient& client) {
    std::vector<AuctionSourceFile> sources;
    for (const auto& file : files_of_accounts(client, deepestLevel, is_of_auctions)) {
        if (auto source = read_source(file, kind_of(file.filename().native())))
            sources.push_back(std::move(*source));
    }
    // Files with the same time are ordered by size, so the largest of the newest comes last.
    sort_by(sources, [](const AuctionSourceFile& source) { return std::pair(source.mtime, source.size); });
    return sources;
}

std::optional<AuctionSourceFile> file_before(const AuctionSourceFile& source) {
    auto file = source.path;
    // `+=` appends to the name without a separator: "Auctionator.lua" becomes
    // "Auctionator.lua.bak". The kind is taken from `source`, because `kind_of` does not know
    // names with this ending.
    return read_source(file += ".bak", source.kind);
}

std::optional<std::string> hash_market_sources(std::vector<AuctionSourceFile> sources) {
    // A fixed order makes the fingerprint independent of the order in which the files were passed.
    // The paths themselves are not hashed.
    sort_by(
        sources, [](const AuctionSourceFile& source) { return ascii_lower(to_utf8(source.path.native())); });
    Sha256 digest;
    bool any = false;
    for (const auto& source : sources) {
        const OpenFile file(source.path, O_RDONLY);
        // Skipped before anything is hashed, so a file that cannot be opened leaves no trace in
        // the fingerprint.
        if (file.number < 0) continue;
        digest.update(std::string(1, static_cast<char>(static_cast<int>(source.kind) + 1)));
        std::string room(1 << 16, '\0');
        // `any` is set after a read that returned bytes. If all files are empty, there is no
        // fingerprint, although their kinds were hashed.
        for (ssize_t size; (size = ::read(file.number, room.data(), room.size())) > 0; any = true) {
            digest.update(std::string_view(room.data(), size));
        }
        // Marks the end of a file, so that the contents "ab" and "c" differ from "a" and "bc".
        digest.update("\xFF");
    }
    return any ? std::optional(digest.finish_hex()) : std::nullopt;
}

std::vector<std::string> list_wtf_realm_characters(const WowClient& client) {
    std::vector<std::string> realms;
    for (const auto& account : account_folders(client)) {
        for (const auto& realm : entries_of(account)) {
            if (!is_realm(realm)) continue;
            const std::string file = realm.path().filename();
            const auto name = to_utf8(trim(file));
            // Accounts can share a realm. A realm folder without characters is not added, so the
            // same realm in a later account still gets its chance.
            if (has_ignoring_case(realms, name)) continue;
            if (std::ranges::any_of(entries_of(realm.path()), is_wtf_walk_dir)) realms.push_back(name);
        }
    }
    sort_by(realms, ascii_lower);
    return realms;
}

}  // namespace tallowick
