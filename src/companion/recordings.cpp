/*
 * Finds the companion's saved files and reads them in two ways. parse_recordings builds tables for
 * chosen members, from which recorded_games and recordings_of select by game. The last two
 * functions instead move a cursor through the text with nested callbacks and build no tables,
 * which suits them because they need only one kind of value.
 */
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

bool is_game(std::string_view name) {
    constexpr auto known = describe(Type<Flavor>{}).texts;
    return std::ranges::find(known, name) != known.end();
}

}  // namespace

std::vector<CompanionSavedVariables> find_companion_saved_variables(const WowClient& client) {
    std::vector<CompanionSavedVariables> found;
    const auto accounts = accounts_folder(client);
    // The account is the first name below the accounts folder:
    // "A/SavedVariables/TallowickCompanion.lua" gives "A".
    for (const auto& file : files_of_accounts(client, deepestLevel, is_of_companion))
        found.push_back({file, *file.lexically_relative(accounts).begin()});
    return found;
}

std::optional<LuaFile> parse_recordings(
    std::string savedVariables, std::initializer_list<std::string_view> members) {
    return parse_lua_global_table(
        std::move(savedVariables), "TallowickCompanionDB", {members.begin(), members.size()});
}

std::vector<GameRecordings> recorded_games(const LuaTable& recordings) {
    const auto last = recordings.text("game");
    // The outer table always becomes the first element, even if its game is unknown, so
    // recordings_of may call front() unchecked. The elements hold references, so the parsed tables
    // must outlive the list.
    std::vector<GameRecordings> games{{is_game(last) ? last : "", recordings}};
    for (const auto& entry : recordings.table("elsewhere")) {
        // The last game's recordings are the outer table itself, so an entry with its name in
        // `elsewhere` is skipped and the game is not listed twice.
        if (is_game(entry.key()) && entry.key() != last) games.push_back({entry.key(), entry.table()});
    }
    return games;
}

const LuaTable& recordings_of(const LuaTable& recordings, Flavor flavor) {
    const auto last = recorded_games(recordings).front().game, own = traits_of(flavor).scope;
    // Without a known last game or a known flavor there is nothing to compare, and the outer table
    // is used.
    const bool isOwn = last.empty() || last == own || flavor == Flavor::unknown;
    return isOwn ? recordings : recordings.table("elsewhere").table(own);
}

std::map<std::uint32_t, std::string> recorded_item_names(const std::string& savedVariables) {
    using Key = std::optional<std::string_view>;
    std::map<std::uint32_t, std::string> names;
    auto cursor = find_lua_global_table(savedVariables, "TallowickCompanionDB");
    if (!cursor) return names;
    const auto read_item = [&](const Key& id) {
        const auto number = id ? parse_whole<std::uint32_t>(*id) : std::nullopt;
        // A callback returns true only after it has read the value of its key. For an id that is
        // not a number, && keeps the cursor where it is.
        return number && cursor->read_lua_table([&](const Key& key) {
            const auto name = key == "name" ? cursor->read_lua_string() : std::nullopt;
            // emplace keeps the first name if an id occurs twice.
            if (name && !trim(*name).empty()) names.emplace(*number, trim(*name));
            return name.has_value();
        });
    };
    const auto read_codex = [&](const Key& key) {
        return key == "items" && cursor->read_lua_table(read_item);
    };
    // The path is codex, items, id, name. The result is ignored, so names gathered before reading
    // ends early are still returned.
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
        // The string is read only under the right key, since reading moves the cursor.
        const auto name = key == "ledger" ? cursor->read_lua_string() : std::nullopt;
        if (name) ledger = *name;
        return name.has_value();
    };
    cursor->read_lua_table(
        [&](const Key& key) { return key == "codex" && cursor->read_lua_table(read_codex); });
    return ledger;
}

}  // namespace tallowick
