/*
 * Ties the names that the page calls to the C++ functions that do the work, and lists the events
 * that go with them. Each row of the command table becomes a Command, whose constructor takes the
 * parameter types from the function and builds the closure that reads the arguments and writes the
 * result as JSON. A caller looks up a name with find_command and hands the entry to answer_call,
 * or uses unknown_command if there is none. The tables do not change after the start, so entries
 * can be shared between threads by pointer. A key must stand at the position of its parameter, not
 * counting parts of the program.
 */
#include "commands.h"

#include <map>

#include "addon_details.h"
#include "advanced_logging.h"
#include "app_config.h"
#include "app_update.h"
#include "auto_sync.h"
#include "background.h"
#include "catalogue_search.h"
#include "character_profile.h"
#include "clean_install.h"
#include "cloud_backups.h"
#include "cooldowns.h"
#include "core_commands.h"
#include "discovery.h"
#include "download.h"
#include "guide_commands.h"
#include "health.h"
#include "install.h"
#include "item_candles.h"
#include "launch.h"
#include "links.h"
#include "local_characters.h"
#include "log_archive.h"
#include "log_upload.h"
#include "loot_awards.h"
#include "market_catalogue.h"
#include "market_search.h"
#include "market_snapshot.h"
#include "market_upload.h"
#include "moved_clients.h"
#include "ota_ui.h"
#include "own_packs.h"
#include "pack_commands.h"
#include "pack_exchange.h"
#include "region.h"
#include "relays.h"
#include "report_analysis.h"
#include "rollback.h"
#include "running.h"
#include "saved_variables.h"
#include "scan.h"
#include "share_codes.h"
#include "shell_functions.h"
#include "updater.h"
#include "wcl_status.h"

namespace tallowick {
namespace {

// Every command that the page can call: its name, its mode, its function and the keys of its arguments.
const Command commands[] = {
    // The program itself
    {"get_config", now, get_config},
    {"change_config", now, change_config, {"changes"}},
    {"save_config", now, save_config, {"config"}},
    {"get_api_key_status", now, &AppStore::api_key_status},
    {"check_curseforge_key", started, check_curseforge_key},
    {"get_app_version", now, active_ui_version},
    {"get_active_ota_ui", now, read_active_ui_bundle},
    {"check_ota_ui_update", started, check_ota_ui_update},
    {"install_ota_ui_update", started, install_ota_ui_update},
    {"clear_ota_ui", now, remove_active_ui_bundle},
    {"page_has_drawn", now, page_has_drawn},
    {"check_github_app_update", started, check_github_app_update},
    {"launch_uninstaller", started, launch_uninstaller},
    {"parse_deeplink_url", now, parse_deeplink, {"url"}},
    {"reveal_in_file_manager", started, reveal_in_file_manager, {"path"}},
    {"export_addon_list", started, export_addon_list, {"client"}},

    // Backups of the game's settings
    {"create_wtf_backup", lasting, create_wtf_backup, {"client", "label", "automatic"}},
    {"get_machine_info", started, read_machine_info},
    {"list_wtf_backups", started, list_local_wtf_backups, {"client"}},
    {"restore_wtf_backup", lasting, restore_settings, {"client", "backupId", "withoutCopy"}},
    {"delete_wtf_backup", finished, delete_local_wtf_backup, {"backupId"}},
    {"list_cloud_wtf_backups", started, list_cloud_wtf_backups, {"flavor"}},
    {"upload_wtf_backup_to_cloud", finished, upload_wtf_backup_to_cloud, {"client", "backupId"}},
    {"restore_cloud_wtf_backup",
        lasting,
        restore_cloud_settings,
        {"client", "cloudBackup", "restoreNow", "withoutCopy"}},
    {"delete_cloud_wtf_backup", finished, delete_cloud_wtf_backup, {"cloudBackupId"}},
    {"scan_saved_variables", started, list_saved_variable_files, {"client"}},
    {"reset_saved_variable", lasting, reset_saved_variable_file, {"client", "filePath", "backupFirst"}},

    // Combat logs
    {"preview_local_combat_log",
        started,
        &OpenedLog::preview,
        {"client", "logPath", "title", "overviewOnly"}},
    {"read_local_fight", started, &OpenedLog::fight, {"logPath", "fightId"}},
    {"query_local_combat_log_events", started, &OpenedLog::events, {"logPath"}},
    // When the window is closed, the page finds and sends the last fights of a raid with this and
    // `find_log_evenings`.
    {"inspect_local_combat_logs", finished, inspect_local_combat_logs, {"client"}},
    {"archive_local_combat_log", lasting, archive_local_combat_log, {"client", "logPath", "rotateOriginal"}},
    {"delete_local_combat_log_file", finished, delete_local_combat_log_file, {"client", "filePath"}},
    {"enable_client_advanced_logging", started, enable_client_advanced_logging, {"client"}},
    {"upload_local_combat_log", finished, upload_local_combat_log, {"client", "logPath"}},
    {"spare_upload_line", now, &UploadLine::spare, {"isSpared"}},
    {"find_log_evenings", finished, find_log_evenings, {"logPath", "known", "pauseSeconds", "isOver"}},
    {"find_log_begin", finished, find_log_begin, {"logPath", "from", "startUnix", "pauseSeconds"}},
    {"logs_delete_report", finished, logs_delete_report, {"code"}},

    // Warcraft Logs
    {"get_wcl_auth_status", started, get_wcl_auth_status, {"flavor", "verify"}},
    {"save_wcl_credentials", started, save_wcl_credentials, {"clientId", "clientSecret", "flavor"}},
    {"discover_wtf_characters", started, discover_wtf_characters, {"client"}},
    {"fetch_wcl_character_profile", started, fetch_wcl_character_profile, {"client"}},
    {"analyze_wcl_report", started, analyze_wcl_report, {"client", "reportInput", "playerName"}},

    // The account and the server
    {"get_tallowick_auth_status", started, fetch_auth_status, {"verify"}},
    {"start_bnet_oauth_login", started, start_bnet_oauth_login},
    {"poll_bnet_oauth_login", started, &BnetSignIn::poll, {"pollToken"}},
    {"cancel_bnet_oauth_login", now, &BnetSignIn::cancel},
    {"handle_auth_deeplink_url", started, handle_auth_deeplink_url, {"url"}},
    {"logout_tallowick_account", started, logout_tallowick_account},
    {"get_authenticated_web_url", started, get_authenticated_web_url, {"relPath"}},
    {"logs_fetch_json", started, logs_fetch_json, {"relPathAndQuery"}},
    {"codex_fetch_json", started, codex_fetch_json, {"relPathAndQuery"}},
    {"server_api_request", finished, server_api_request, {"method", "relPathAndQuery", "body"}},
    {"encode_addon_pack", now, encode_addon_share_code, {"pack"}},
    {"parse_addon_pack", now, parse_addon_pack, {"payload"}},

    // Packs, and sharing them through the server
    {"save_addon_pack", now, save_addon_pack, {"pack"}},
    {"delete_addon_pack", now, delete_addon_pack, {"packId"}},
    {"search_community_packs", started, search_community_packs},
    {"fetch_community_pack", started, fetch_community_pack, {"packId", "preview"}},
    {"delete_community_pack", finished, delete_community_pack, {"serverPackId"}},
    {"publish_addon_pack_to_server", finished, publish_addon_pack_to_server},
    {"pull_community_addon_pack", started, pull_community_addon_pack, {"serverPackId"}},
    {"publish_leveling_pack_to_server", finished, publish_leveling_pack_to_server},
    {"pull_community_leveling_pack",
        started,
        pull_community_leveling_pack,
        {"client", "serverPackId", "activate"}},

    // The game
    {"discover_wow_clients", started, find_clients},
    {"silent_disks", started, silent_disks, {"known"}},
    {"add_custom_wow_path", started, add_game_folder, {"path"}},
    {"remove_custom_wow_path", started, remove_custom_wow_path, {"path"}},
    {"launch_wow_client", started, launch_wow_client, {"client"}},
    {"get_installed_patch", now, installed_patch, {"client"}},
    {"is_wow_running", now, wow_process_running},

    // Installed add-ons
    {"scan_installed_addons", started, scan_installed_addons, {"client", "checkRemote"}},
    {"install_addon", started, install_addon, {"client"}},
    {"install_local_zip", finished, install_local_zip, {"client", "zipPath"}},
    {"rollback_addon", finished, rollback_addon, {"client", "provider", "externalId"}},
    {"uninstall_addon",
        finished,
        uninstall_addon,
        {"client", "provider", "externalId", "folders", "withoutCopy"}},
    {"undo_uninstall", finished, undo_uninstall, {"client", "provider", "externalId", "folders"}},
    {"remove_other_addons", finished, remove_other_addons, {"client", "kept"}},
    {"toggle_pin_addon", now, toggle_pin_addon, {"client", "provider", "externalId", "pinned"}},
    {"scan_addon_health", started, scan_addon_health, {"client"}},
    {"clean_addon_folders", finished, clean_addon_folders, {"client", "folders", "onlyEmpty"}},

    // Add-on catalogues
    {"search_addons", started, search_addons, {"client"}},
    {"get_addon_details", started, get_addon_details, {"client", "provider", "externalId"}},
    {"get_addon_changelog", started, get_addon_changelog, {"client", "provider", "externalId", "fileId"}},

    // The companion add-on
    {"install_companion_addon", started, install_companion_addon, {"client"}},
    {"read_tradeskill_cooldowns", started, read_tradeskill_cooldowns, {"client"}},

    // The codex
    {"sync_codex_from_client", started, sync_codex_from_client, {"client"}},
    {"codex_post_comment", finished, codex_post_comment, {"flavor", "kind", "id", "body"}},
    {"codex_delete_comment", finished, codex_delete_comment, {"commentId"}},

    // The auction market
    {"read_market_region", started, read_market_region, {"client"}},
    {"read_market_snapshot", started, read_market_snapshot, {"client", "realm", "extraItems", "atOnce"}},
    {"read_market_prices", started, read_market_prices, {"client", "realm", "itemIds"}},
    {"search_all_market_items", started, search_all_market_items, {"client", "realm", "atOnce"}},
    {"resolve_market_item_names", started, &ItemNames::resolve_market_item_names, {"itemIds", "flavor"}},
    {"learn_market_item_names", started, &ItemNames::learn_market_item_names, {"client", "names"}},
    {"get_market_catalog", now, get_market_catalog, {"flavor"}},
    {"resolve_market_item", started, resolve_market_item, {"input", "client"}},
    {"sync_market_to_server", started, sync_market_to_server, {"client", "realm"}},
    {"check_market_auto_sync", started, check_market_auto_sync, {"client", "realm"}},
    {"get_item_candles", started, get_item_candles, {"client", "realm", "itemId", "days", "atOnce"}},

    // The leveling guide. Its changes run in the order of the clicks.
    {"get_leveling_guide_dataset", started, get_leveling_guide_dataset, {"client"}},
    {"refresh_leveling_guide", started, refresh_leveling_guide, {"client"}},
    {"get_guide_state", started, get_guide_state, {"client", "catchUpCharacterId"}},
    {"get_guide_news", started, get_guide_news, {"client", "number"}},
    {"get_character_guide", started, get_character_guide, {"client", "characterId"}},
    {"add_guide_character", now, add_guide_character, {"client", "name"}},
    {"rename_guide_character", now, rename_guide_character, {"client", "characterId", "name"}},
    {"select_guide_character", now, select_guide_character, {"client", "characterId"}},
    {"delete_guide_character", now, delete_guide_character, {"client", "characterId"}},
    {"update_guide_route_settings", now, update_guide_route_settings, {"client", "characterId", "settings"}},
    {"set_guide_step_status", now, set_guide_step_status, {"client", "characterId", "stepId", "status"}},
    {"set_guide_active_step", now, set_guide_active_step, {"client", "characterId", "stepId"}},
    {"set_guide_step_note", now, set_guide_step_note, {"client", "characterId", "stepId", "note"}},
    {"undo_guide_progress", now, undo_guide_progress, {"client", "characterId"}},
    {"redo_guide_progress", now, redo_guide_progress, {"client", "characterId"}},
    {"catch_up_guide_by_level", now, catch_up_guide_by_level, {"client", "characterId", "overrideLevel"}},
    {"export_guide_backup", started, export_guide_backup},
    {"import_guide_backup", finished, import_guide_backup, {"client", "rawJson"}},
    {"list_leveling_packs", started, list_leveling_packs, {"client"}},
    {"activate_leveling_pack", finished, activate_leveling_pack, {"client", "packId"}},
    {"export_leveling_pack_json", started, export_leveling_pack_json, {"packId"}},
    {"encode_leveling_pack_share_code", started, encode_leveling_pack_share_code, {"packId"}},
    {"import_leveling_pack_input", finished, import_leveling_pack_input, {"client", "rawInput", "activate"}},
    {"delete_local_leveling_pack", finished, delete_local_leveling_pack, {"client", "packId"}},

    // The window
    {"announce", now, &Shell::announce, {"text"}},
    {"plugin:deep-link|get_current", now, &Shell::start_links},
    {"plugin:dialog|open", started, open_dialog, {"options"}},
    {"plugin:dialog|read", started, open_text, {"filter"}},
    {"plugin:dialog|save", started, save_text, {"name", "text"}},
    {"plugin:notification|notify", started, &Shell::notify, {"title", "body"}},
    {"plugin:notification|is_permission_granted", now, is_permission_granted},
    {"plugin:notification|request_permission", now, request_permission},
    {"plugin:opener|open_url", now, open_url, {"url"}},
    {"plugin:process|restart", now, &Shell::restart},
    {"plugin:updater|check", started, check_app_update},
    {"plugin:updater|download_and_install", started, install_app_update},
};

// Events carry payloads of different types, so each constant is converted here to the common type
// KnownEvent, which lets one array hold them all. The array is constexpr, so the conversion
// happens while compiling. Listing an event here does not send it: answer_call, for instance,
// passes fileKept and signedIn straight to emit. The rows follow the names of the constants in
// alphabetical order, with capitals before small letters, which is why updateTick stands before
// updaterProgress.
constexpr KnownEvent events[] = {
    addonProgress,
    addonSearchProgress,
    backupsSent,
    checkFromTray,
    codexUploaded,
    fileKept,
    installLink,
    linksOpened,
    lootAwardsUploaded,
    marketUploaded,
    notDone,
    signedIn,
    updateTick,
    updaterProgress,
};

}  // namespace

// The span is a view of the table itself, in the order of its rows, and stays valid until the
// program ends. An entry's shapes tell whether its last argument is a record without a key: there
// is one shape for each argument and one for the result. With the four keys of undo_uninstall,
// five shapes would mean that each argument has a key, and six that a record takes the remaining
// ones. Code that walks both lists must therefore not assume that they differ by one.
std::span<const Command> all_commands() { return commands; }
// This too is a view without a copy. Unlike the commands, whose constructors run when the program
// starts, the events are complete from the beginning, so this list can be read even while other
// global objects are still being built.
std::span<const KnownEvent> all_events() { return events; }

// Finds the table entry for a name from the page, or gives null if there is none. Callers must
// test for null before answer_call, which takes a reference. The whole text has to match, with
// capitals and any prefix: "plugin:dialog|open" is found, but "open" is not. The name in the row
// counts and not that of the function, so "is_wow_running" leads to wow_process_running. The
// pointer belongs to the table and must not be deleted.
const Command* find_command(std::string_view name) {
    // The map is built at the first call and kept. The language makes other threads wait while
    // that happens, and afterwards the map is only read, so commands on several threads can look
    // up names without a lock. The first call must come after the command table has been
    // constructed, because the map is never filled again and would keep whatever it found then.
    static const auto byName = [] {
        // Keys and values only refer to the table: the keys are views of the names in the rows,
        // which are string literals and live as long as the program, and the values are pointers.
        // Copying the commands instead would duplicate their functions and key lists, and
        // find_command would return other objects than all_commands does.
        std::map<std::string_view, const Command*> byName;
        // The loop variable has to be a reference. With a copy, each pointer would lead to a local
        // object that is gone after its turn. If two rows had the same name, emplace would keep
        // the first one, and the second would still appear in all_commands but could not be found
        // by name.
        for (const auto& command : commands) byName.emplace(command.name, &command);
        return byName;
    }();
    // A search with find leaves the map as it is when the name is unknown, so calls with wrong
    // names do not make it grow. The key is compared as a view, without making a string from it.
    // An empty name needs no case of its own: it is looked up like any other.
    const auto found = byName.find(name);
    // The end of the map has no entry to read, so it is tested first and becomes null. Otherwise
    // the caller gets the address of the row itself, which is the same at each call for the same
    // name and can be kept for as long as the program runs.
    return found == byName.end() ? nullptr : found->second;
}

}  // namespace tallowick
