/*
 * Collects the player's characters from two sources: the game's folders, nested as account, realm
 * and character, and the characters linked at Warcraft Logs. Folders are read first and completed
 * with the class and level from the recorded cooldowns, then with the link. After that, only links
 * that match no character found so far are added, and the list is sorted.
 */
#include "local_characters.h"

#include <algorithm>
#include <tuple>

#include "app_config.h"
#include "client_folders.h"
#include "cooldowns.h"
#include "files.h"
#include "letters.h"
#include "region.h"
#include "remembered_logs.h"
#include "sort.h"
#include "text.h"
#include "wcl_api.h"
#include "wcl_names.h"

namespace tallowick {
namespace {

// `realm` is empty if the folder doesn't tell it.
struct CharacterFolder {
    std::string account, realm, name;
};

// The subfolders, without those that the game uses for other things.
std::vector<fs::path> folders_in(const fs::path& folder, std::string_view notOne) {
    std::vector<fs::path> folders;
    for (const auto& entry : entries_of(folder)) {
        const auto name = entry.path().filename().native();
        // With `error`, an entry that can't be examined counts as no folder and is skipped,
        // instead of throwing.
        std::error_code error;
        if (name.starts_with('.') || !entry.is_directory(error)) continue;
        if (equal_ignoring_case(name, "SavedVariables") || equal_ignoring_case(name, notOne)) continue;
        folders.push_back(entry.path());
    }
    return folders;
}

std::string name_of(const fs::path& folder) { return to_utf8(folder.filename().native()); }

// WoW Forever has a number in place of the realm, and writes the character's two names as one.
CharacterFolder read_folder(const WowClient& client, const fs::path& folder) {
    const auto realm = folder.parent_path();
    CharacterFolder found{name_of(realm.parent_path()), name_of(realm), name_of(folder)};
    if (client.flavor != Flavor::forever) return found;
    // A realm folder named "4619" leaves the realm empty, to be filled in later from the recorded
    // cooldowns.
    if (std::ranges::all_of(found.realm, is_digit)) found.realm.clear();
    std::ranges::replace(found.name, '-', ' ');
    return found;
}

std::vector<CharacterFolder> character_folders(const WowClient& client) {
    std::vector<CharacterFolder> found;
    for (const auto& account : account_folders(client)) {
        for (const auto& realm : folders_in(account, "macros-cache.txt")) {
            for (const auto& character : folders_in(realm, "Unknown"))
                found.push_back(read_folder(client, character));
        }
    }
    return found;
}

}  // namespace

std::vector<WtfCharacter> scan_wtf_characters(
    const WowClient& client, const std::vector<WclLinkedCharacter>& linked, std::string_view region) {
    const auto recorded = recorded_cooldowns(client);
    std::vector<WtfCharacter> characters;
    const auto is_same = [&](const CharacterFolder& folder, std::string_view realm, std::string_view name) {
        return is_same_character(folder.name, name) &&
               may_be_same_realm(wcl_game(client.flavor), folder.realm, realm);
    };
    // Looks at `characters` as filled so far, so a character that matches an earlier one is
    // dropped, even if it is in another account's folder.
    const auto is_known = [&](const CharacterFolder& folder) {
        return std::ranges::any_of(
            characters, [&](const WtfCharacter& known) { return is_same(folder, known.realm, known.name); });
    };
    for (const auto& folder : character_folders(client)) {
        if (is_known(folder)) continue;
        WtfCharacter character{folder.name, folder.realm, "UNKNOWN", 0, folder.account};
        // There is no early exit: if several records match, the last one counts.
        for (const auto& seen : recorded) {
            if (!is_same(folder, seen.realm, seen.name)) continue;
            character.realm = folder.realm.empty() ? seen.realm : folder.realm;
            character.classFile = seen.classFile;
            character.level = seen.level;
        }
        // Must follow the loop above, which may have supplied the realm to search with. The link's
        // class is used only if no record told it.
        if (const auto* link = find_linked(linked, client.flavor, folder.name, character.realm, region)) {
            character.wclCharacterId = link->id;
            if (character.classFile == "UNKNOWN") character.classFile = upper(link->className);
        }
        characters.push_back(std::move(character));
    }
    for (const auto& link : linked) {
        if (!have_same_site(link.flavor, client.flavor) || !may_be_same_region(region, link.region)) continue;
        // The account is left blank because `is_same` compares only realm and name.
        if (is_known({"", link.serverName, link.name})) continue;
        characters.push_back(
            {link.name, link.serverName, upper(link.className), 0, WtfCharacter::onlyLinked, link.id});
    }
    // `false` sorts before `true`, hence the negations. `~` puts high levels first: 60 becomes
    // 4294967235, and the unknown level 0 becomes 4294967295, the last.
    sort_by(characters, [](const WtfCharacter& character) {
        return std::tuple(
            !character.hasFolder(), !character.wclCharacterId, ~character.level, folded(character.name));
    });
    return characters;
}

std::vector<WtfCharacter> discover_wtf_characters(const AppStore& store, const WowClient& client) {
    const auto config = store.read_config();
    return scan_wtf_characters(client, config.wclLinkedCharacters, known_region(config, client).value_or(""));
}

}  // namespace tallowick
