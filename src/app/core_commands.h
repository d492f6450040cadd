#pragma once

#include <optional>
#include <string>

#include "clients.h"
#include "events.h"
#include "guide_store.h"
#include "scan.h"
#include "shell.h"
#include "sign_in.h"
#include "store.h"

namespace tallowick {

// The commands for the settings. The page gets them without secrets.
AppConfig get_config(const AppStore& store);
// Changes only the fields that `changes` has, and of the chosen realms only those of the named clients. So
// nothing is lost that the core has changed meanwhile. Returns the settings after the change.
AppConfig change_config(AppStore& store, JsonValue::Object changes);
void save_config(AppStore& store, const AppConfig& config);  // replaces all settings
void reveal_in_file_manager(const std::string& path);

// The page has drawn something. So a new version of the program or interface works and can be kept.
void page_has_drawn();
void page_has_closed();

// Updates the companion, and writes the present guide and progress for it.
void install_companion_addon(HttpClient& http, GuideStore& guide, const WowClient& client);

// A share code with the client's add-ons.
std::string export_addon_list(
    AppStore& store, Catalogues& catalogues, KnownFingerprints& fingerprints, const WowClient& client);

constexpr Event<AccountAuthStatus> signedIn{"tallowick-auth-updated"};

BnetLoginStart start_bnet_oauth_login(
    AppStore& store, HttpClient& http, BnetSignIn& signIn, Shell& shell, const Events& events);

// Completes the sign-in for which a link was opened. Returns nothing if it is another kind of link.
std::optional<AccountAuthStatus> handle_auth_deeplink_url(AppStore& store, HttpClient& http,
    BnetSignIn& signIn, Shell& shell, const Events& events, const std::string& url);

}  // namespace tallowick
