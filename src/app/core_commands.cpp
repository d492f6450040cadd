/*
 * Reads and changes the settings for the page, and joins the other services into commands.
 * Settings leave through get_config, which hides the secrets. Both ways of writing them end in
 * keep_secrets, inside the store's update, where the previous settings are still at hand. A
 * sign-in is completed by the callback given to start or by an opened link, and both ways show the
 * shell and emit signedIn.
 */
#include "core_commands.h"

#include <utility>

#include "app_config.h"
#include "failure.h"
#include "files.h"
#include "guide_files.h"
#include "hidden_secret.h"
#include "installation.h"
#include "links.h"
#include "ota_ui.h"
#include "share_codes.h"
#include "system.h"

namespace tallowick {

namespace {

// The page gets secrets as dots, and may send these back. It must not change the session: an old copy would
// undo a sign-in or sign-out. So the core's own session stays.
void keep_secrets(AppConfig& config, const AppConfig& before) {
    config.authSession = before.authSession;
    // The address comes from the settings before the change, so a session without a server stays
    // with the one it was used with, even if this change names another.
    if (config.authSession && config.authSession->server.empty())
        config.authSession->server = server_base_url(before);
    for (const auto secret : {&AppConfig::curseforgeApiKey, &AppConfig::wclClientSecret})
        config.*secret = read_hidden_secret(config.*secret, before.*secret);
}

}  // namespace

AppConfig get_config(const AppStore& store) {
    // The secrets are hidden in this copy only. The store keeps the real ones.
    auto config = store.read_config();
    for (auto* secret : {&config.curseforgeApiKey, &config.wclClientSecret}) *secret = hide_secret(*secret);
    if (config.authSession) config.authSession->token = *hide_secret(config.authSession->token);
    return config;
}

AppConfig change_config(AppStore& store, JsonValue::Object changes) {
    store.update_config([&](AppConfig& config) {
        const auto before = config;
        // merge adds only the keys that `changes` lacks, so the page's values win and the stored
        // settings fill the rest.
        changes.merge(read_json<JsonValue::Object>(write_json(config)));
        config = read_json<AppConfig>(JsonValue{changes});
        // insert skips clients that are already there. With A:1 and B:2 stored and B:3 sent, the
        // result is B:3 and A:1. So leaving a client out does not remove its realm.
        config.marketSelectedRealms.insert(
            before.marketSelectedRealms.begin(), before.marketSelectedRealms.end());
        keep_secrets(config, before);
    });
    return get_config(store);
}

void save_config(AppStore& store, const AppConfig& config) {
    store.update_config([&](AppConfig& kept) {
        // Unlike in change_config, realms that the new settings lack are gone. Only the secrets
        // and the session are taken from the old ones.
        const auto before = std::exchange(kept, config);
        keep_secrets(kept, before);
    });
}

void reveal_in_file_manager(const std::string& path) {
    std::error_code error;
    if (!fs::exists(path, error)) throw Failure("File or folder no longer exists");
    try {
        reveal_file(path);
    } catch (const std::runtime_error& failed) {
        throw Failure("Failed to reveal in Explorer: " + std::string(failed.what()));
    }
}

void page_has_drawn() {
    keep_ui_bundle();
    report_start(StartReport::drawn);
}

void page_has_closed() {
    pardon_ui_bundle();
    report_start(StartReport::closed);
}

void install_companion_addon(HttpClient& http, GuideStore& guide, const WowClient& client) {
    install_companion(http, client, active_ui_version());
    // The lock is taken after the companion is installed, so other users of the guide need not
    // wait for that.
    const std::lock_guard guard(guide.lock);
    write_companion_guide_files(guide, client);
}

std::string export_addon_list(
    AppStore& store, Catalogues& catalogues, KnownFingerprints& fingerprints, const WowClient& client) {
    ExportedAddonPack pack{.flavor = client.flavor, .name = game_name(client) + " Setup"};
    for (const auto& row : scan_installed_addons(store, catalogues, fingerprints, client, false)) {
        // Local add-ons, and those without an id at their provider, are left out of the code.
        if (row.provider != Provider::local && row.externalId)
            pack.addons.push_back({row.provider, *row.externalId, row.name});
    }
    return encode_addon_share_code(pack);
}

BnetLoginStart start_bnet_oauth_login(
    AppStore& store, HttpClient& http, BnetSignIn& signIn, Shell& shell, const Events& events) {
    // The callback refers to the shell and the events without owning them, so both must live as
    // long as it can be called.
    return signIn.start(store, http, [&shell, &events](const AccountAuthStatus& status) {
        shell.show();
        events.emit(signedIn, status);
    });
}

std::optional<AccountAuthStatus> handle_auth_deeplink_url(AppStore& store, HttpClient& http,
    BnetSignIn& signIn, Shell& shell, const Events& events, const std::string& url) {
    const auto callback = parse_auth_callback_url(url);
    if (!callback) return std::nullopt;
    // If this throws, the shell is not shown and no event is sent.
    auto status = signIn.complete(store, http, *callback);
    shell.show();
    events.emit(signedIn, status);
    return status;
}

}  // namespace tallowick
