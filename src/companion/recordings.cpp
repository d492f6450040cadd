#include "recordings.h"

#include <algorithm>

#include "client_folders.h"
#include "files.h"
#include "flavors.h"
#include "lua_cursor.h"
#include "text.h"

namespace tallowick {
namespace {

// The path is <account>/SavedVariables/<file>. Files of single characters are in deeper folders and do not
// count.
constexpr int deepestLevel = 4;

bool is_of_companion(std::string_view fileName) {
    return equal_ignoring_case(fileName, "TallowickCompanion.lua");
}

}  // namespace

std::vector<CompanionSavedVariables> find_companion_saved_variables(const WowClient& client) {
    std::vector<CompanionSavedVariables> found;
    const auto accounts = accounts_folder(client);
    for (const auto& file : files_of_accounts(client, deepestLevel, is_of_companion))
        found.push_back({file, *file.lexically_relative(accounts).begin()});
    return found;
}

std::optional<LuaFile> parse_recordings(
    std::string savedVariables, std::initializer_list<std::string_view> members) {
    return parse_lua_global_table(
        std::move(savedVariables), "TallowickCompanionDB", {members.begin(), members.size()});
}

std::string_view recorded_game(const LuaTable& recordings) {
    constexpr auto known = describe(Type<Flavor>{}).texts;
    const auto game = recordings.text("game");
    return std::ranges::find(known, game) == known.end() ? std::string_view() : game;
}

const LuaTable& recordings_of(const LuaTable& recordings, Flavor flavor) {
    const auto game = recorded_game(recordings), own = traits_of(flavor).scope;
    const bool isOwn = game.empty() || game == own || flavor == Flavor::unknown;
    return isOwn ? recordings : recordings.table("elsewhere").table(own);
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

std::string recorded_ledger(const std::string& savedVariables) {
    using Key = std::optional<std::string_view>;
    std::string ledger;
    auto cursor = find_lua_global_table(savedVariables, "TallowickCompanionDB");
    if (!cursor) return ledger;
    const auto read_codex = [&](const Key& key) {
        const auto name = key == "ledger" ? cursor->read_lua_string() : std::nullopt;
        if (name) ledger = *name;
        return name.has_value();
    };
    cursor->read_lua_table(
        [&](const Key& key) { return key == "codex" && cursor->read_lua_table(read_codex); });
    return ledger;
}

}  // namespace tallowick
