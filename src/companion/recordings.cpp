#include "recordings.h"

#include <algorithm>

#include "client_folders.h"
#include "files.h"
#include "lua_cursor.h"
#include "text.h"

namespace tallowick {
namespace {

// <account>/SavedVariables/<file>; what characters keep for themselves lies deeper.
constexpr int deepestLevel = 4;

}  // namespace

std::vector<CompanionSavedVariables> find_companion_saved_variables(const WowClient& client) {
    std::vector<CompanionSavedVariables> found;
    const auto accounts = accounts_folder(client);
    std::error_code error;
    auto entry =
        fs::recursive_directory_iterator(accounts, fs::directory_options::skip_permission_denied, error);
    for (; !error && entry != fs::recursive_directory_iterator(); entry.increment(error)) {
        if (entry.depth() + 1 == deepestLevel) entry.disable_recursion_pending();
        std::error_code unreadable;
        const bool isFile = fs::is_regular_file(entry->symlink_status(unreadable));
        const auto& path = entry->path();
        if (isFile && equal_ignoring_case(path.filename().native(), "TallowickCompanion.lua"))
            found.push_back({path, *path.lexically_relative(accounts).begin()});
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

std::map<std::uint32_t, std::string> recorded_item_names(const std::string& savedVariables) {
    using Key = std::optional<std::string_view>;
    std::map<std::uint32_t, std::string> names;
    auto cursor = find_lua_global_table(savedVariables, "TallowickCompanionDB");
    if (!cursor) return names;
    const auto read_item = [&](const Key& id) {
        const auto number = id ? parse_whole<std::uint32_t>(*id) : std::nullopt;
        return number && cursor->read_lua_table([&](const Key& key) {
            const auto name = key == "name" ? cursor->read_lua_string() : std::nullopt;
            if (name && !trim(*name).empty()) names.emplace(*number, trim(*name));
            return name.has_value();
        });
    };
    const auto read_codex = [&](const Key& key) {
        return key == "items" && cursor->read_lua_table(read_item);
    };
    cursor->read_lua_table(
        [&](const Key& key) { return key == "codex" && cursor->read_lua_table(read_codex); });
    return names;
}

}  // namespace tallowick
