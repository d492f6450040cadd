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

// The settings as the page may see them, and what it makes of them.
AppConfig get_config(const AppStore& store);
void save_config(AppStore& store, const AppConfig& config);
void reveal_in_file_manager(const std::string& path);

// The page shows something, so that the program and the interface of an update may stay.
void page_has_drawn();
void page_has_closed();

// The companion, and the guide and its progress as it is now.
void install_companion_addon(HttpClient& http, GuideStore& guide, const WowClient& client);

// The client's add-ons as a share code.
std::string export_addon_list(
    AppStore& store, Catalogues& catalogues, KnownFingerprints& fingerprints, const WowClient& client);

constexpr Event<AccountAuthStatus> signedIn{"tallowick-auth-updated"};

BnetLoginStart start_bnet_oauth_login(
    AppStore& store, HttpClient& http, BnetSignIn& signIn, Shell& shell, const Events& events);

// Completes the sign-in that the link brings back; nothing when it is another kind of link.
std::optional<AccountAuthStatus> handle_auth_deeplink_url(AppStore& store, HttpClient& http,
    BnetSignIn& signIn, Shell& shell, const Events& events, const std::string& url);

}  // namespace tallowick
