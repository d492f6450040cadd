#include "battlenet.h"

#include <algorithm>

#include "files.h"
#include "text.h"
#include "wine.h"

namespace tallowick {
namespace {

// The Wine prefix whose folder contains the path, no matter who made the prefix or whether a launcher lists
// it.
std::optional<fs::path> prefix_around(const fs::path& path) {
    std::error_code error;
    for (auto folder = path; folder.has_relative_path(); folder = folder.parent_path()) {
        if (fs::is_directory(folder / "dosdevices", error)) return folder;
    }
    return std::nullopt;
}

// How likely it is that a game outside all prefixes runs in this prefix. A larger claim is more likely.
struct Claim {
    enum Reason { none, drive, database } reason = none;
    bool hasBattlenet = false;
    std::ptrdiff_t depth = 0;  // of the drive that contains the game

    auto operator<=>(const Claim&) const = default;
};

// The number of names in the path of `folder` if the path is inside that folder, else 0.
std::ptrdiff_t depth_around(const fs::path& folder, const fs::path& path) {
    const auto end = std::mismatch(folder.begin(), folder.end(), path.begin(), path.end()).first;
    return end == folder.end() ? std::distance(folder.begin(), folder.end()) : 0;
}

// The prefix's drive that contains the path. If several do, the one with the longest path.
std::ptrdiff_t depth_of_drive(const fs::path& prefix, const fs::path& path, const SilentDisks& silent) {
    std::ptrdiff_t deepest = 0;
    for (const auto& link : entries_of(prefix / "dosdevices")) {
        std::error_code error;
        if (silent.hold(link)) continue;
        const auto drive = fs::canonical(link, error);
        if (!error) deepest = std::max(deepest, depth_around(drive, path));
    }
    return deepest;
}

Claim claim_of(const fs::path& prefix, const fs::path& path, const SilentDisks& silent) {
    Claim claim;
    const auto holds = [&](const fs::path& game) { return depth_around(canonical_or_same(game), path) > 0; };
    if (std::ranges::any_of(installed_games(prefix, silent), holds)) {
        claim.reason = Claim::database;
    } else if ((claim.depth = depth_of_drive(prefix, path, silent)) > 1) {
        claim.reason = Claim::drive;  // "/" does not count: nearly every prefix has it as drive Z:
    } else {
        return {};
    }
    claim.hasBattlenet = find_battlenet(prefix, silent).has_value();
    return claim;
}

}  // namespace

std::optional<fs::path> find_battlenet(const fs::path& prefix, const SilentDisks& silent) {
    for (const auto* folder : {"C:/Program Files (x86)", "C:/Program Files"}) {
        const auto program =
            find_in_prefix(prefix, folder + std::string("/Battle.net/Battle.net.exe"), silent);
        if (program) return canonical_or_same(*program);
    }
    return std::nullopt;
}

std::vector<std::string> install_paths(std::string_view productDatabase) {
    // Folder names can contain letters of any alphabet.
    const auto isOfText = [](char c) { return static_cast<unsigned char>(c) >= 0x20 && c != 0x7F; };
    std::vector<std::string> paths;
    for (auto at = productDatabase.begin(); at != productDatabase.end();) {
        const auto begin = std::find_if(at, productDatabase.end(), isOfText);
        at = std::find_if_not(begin, productDatabase.end(), isOfText);
        const std::string_view run(begin, at);
        if (!contains(run, "World of Warcraft")) continue;
        // The byte before the drive letter is the text's length. It may be a printable character.
        for (std::size_t i = 0; i + 2 < run.size(); ++i) {
            if (!is_ascii_letter(run[i]) || run[i + 1] != ':' || (run[i + 2] != '/' && run[i + 2] != '\\'))
                continue;
            paths.emplace_back(trim(run.substr(i)));
            break;
        }
    }
    return paths;
}

std::vector<fs::path> installed_games(const fs::path& prefix, const SilentDisks& silent) {
    std::vector<fs::path> folders;
    for (const auto* database : {"C:/ProgramData/Blizzard Entertainment/Launcher/product.db",
             "C:/ProgramData/Battle.net/Agent/product.db"}) {
        const auto file = find_in_prefix(prefix, database, silent);
        const auto bytes = file ? read_file(*file) : std::nullopt;
        for (const auto& path : install_paths(bytes.value_or(""))) {
            if (auto folder = find_in_prefix(prefix, path, silent)) folders.push_back(std::move(*folder));
        }
    }
    return folders;
}

std::optional<fs::path> prefix_of(const fs::path& path) {
    const SilentDisks silent;
    const auto whole = canonical_or_same(path);
    if (auto around = prefix_around(whole)) return around;
    std::optional<fs::path> surest;
    Claim best;
    for (auto& prefix : wine_prefixes(silent)) {
        const auto claim = claim_of(prefix, whole, silent);
        if (claim > best) {
            surest = std::move(prefix);
            best = claim;
        }
    }
    return surest;
}

}  // namespace tallowick
