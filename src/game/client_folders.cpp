#include "client_folders.h"

#include "files.h"
#include "text.h"

namespace tallowick {
namespace {

fs::path flavor_folder(const WowClient& client) {
    const fs::path path(client.path);
    const auto last = path.filename().native();
    const bool hasGrandparent = path.parent_path().has_relative_path();
    if (equal_ignoring_case(last, "addons") && hasGrandparent) return path.parent_path().parent_path();
    if (equal_ignoring_case(last, "interface")) return path.parent_path();
    return path;
}

}  // namespace

fs::path game_folder(const WowClient& client, const char* name) {
    const auto parent = flavor_folder(client);
    return child_ignoring_case(parent, name).value_or(parent / name);
}

fs::path accounts_folder(const WowClient& client) {
    const auto settings = settings_folder(client);
    return child_ignoring_case(settings, "Account").value_or(settings / "Account");
}

}  // namespace tallowick
