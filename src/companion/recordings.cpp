#include "recordings.h"

#include <algorithm>
#include <set>

#include "files.h"
#include "text.h"

namespace tallowick {
namespace {

// <account>/SavedVariables/<file>; what characters keep for themselves lies deeper.
constexpr int deepestLevel = 4;

}  // namespace

std::vector<fs::path> companion_account_dirs(const WowClient& client) {
    const fs::path path = client.path, addons = client.addonsPath;
    std::vector<fs::path> candidates = {path};
    if (addons.parent_path().has_parent_path()) candidates.push_back(addons.parent_path().parent_path());
    if (equal_ignoring_case(path.filename().native(), "Interface")) candidates.push_back(path.parent_path());

    std::vector<fs::path> folders;
    std::set<fs::path> known;
    for (const auto& candidate : candidates) {
        const auto folder = child_ignoring_case(candidate, "WTF/Account");
        std::error_code error;
        if (folder && fs::is_directory(*folder, error) && known.insert(canonical_or_same(*folder)).second)
            folders.push_back(*folder);
    }
    return folders;
}

std::vector<CompanionSavedVariables> find_companion_saved_variables(const WowClient& client) {
    std::vector<CompanionSavedVariables> found;
    std::set<fs::path> known;
    for (const auto& accounts : companion_account_dirs(client)) {
        std::error_code error;
        auto entry =
            fs::recursive_directory_iterator(accounts, fs::directory_options::skip_permission_denied, error);
        for (; !error && entry != fs::recursive_directory_iterator(); entry.increment(error)) {
            if (entry.depth() + 1 == deepestLevel) entry.disable_recursion_pending();
            std::error_code unreadable;
            const bool isFile = fs::is_regular_file(entry->symlink_status(unreadable));
            const auto& path = entry->path();
            if (!isFile || !equal_ignoring_case(path.filename().native(), "TallowickCompanion.lua")) continue;
            if (known.insert(canonical_or_same(path)).second)
                found.push_back({path, *path.lexically_relative(accounts).begin()});
        }
    }
    std::ranges::sort(found, {}, &CompanionSavedVariables::file);
    return found;
}

bool is_whole(std::string_view savedVariables) { return trim_ascii(savedVariables).ends_with('}'); }

std::optional<LuaFile> parse_recordings(
    std::string savedVariables, std::initializer_list<std::string_view> members) {
    return parse_lua_global_table(
        std::move(savedVariables), "TallowickCompanionDB", {members.begin(), members.size()});
}

}  // namespace tallowick
