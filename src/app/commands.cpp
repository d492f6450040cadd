#include "commands.h"

#include <map>

#include "core_commands.h"
#include "links.h"
#include "ota_ui.h"
#include "shell_functions.h"
#include "updater.h"

namespace tallowick {
namespace {

// All that the page can ask for: name, mode, function, keys of the arguments.
const Command commands[] = {
    // The program itself
    {"get_config", now, get_config},
    {"save_config", now, save_config, {"config"}},
    {"get_api_key_status", now, get_api_key_status},
    {"get_app_version", now, active_ui_version},
    {"get_active_ota_ui", now, read_active_ui_bundle},
    {"check_ota_ui_update", started, check_ota_ui_update},
    {"clear_ota_ui", now, remove_active_ui_bundle},
    {"check_github_app_update", started, check_github_app_update},
    {"launch_uninstaller", now, launch_uninstaller},
    {"parse_deeplink_url", now, parse_deeplink_url, {"url"}},
    {"reveal_in_file_manager", now, reveal_in_file_manager, {"path"}},

    // The window
    {"plugin:deep-link|get_current", now, start_links},
    {"plugin:dialog|open", started, open_dialog, {"options"}},
    {"plugin:notification|notify", now, notify, {"title", "body"}},
    {"plugin:notification|is_permission_granted", now, is_permission_granted},
    {"plugin:notification|request_permission", now, request_permission},
    {"plugin:opener|open_url", now, open_url, {"url"}},
    {"plugin:process|restart", now, restart},
};

}  // namespace

const Command* find_command(std::string_view name) {
    static const auto byName = [] {
        std::map<std::string_view, const Command*> byName;
        for (const auto& command : commands) byName.emplace(command.name, &command);
        return byName;
    }();
    const auto found = byName.find(name);
    return found == byName.end() ? nullptr : found->second;
}

}  // namespace tallowick
