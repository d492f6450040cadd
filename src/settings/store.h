#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "tracked_addons.h"

namespace tallowick {

struct AppConfig;

struct ApiKeyStatus {
    bool configured = true;
    std::string source;
};

constexpr auto describe(Type<ApiKeyStatus>) {
    return record(field<&ApiKeyStatus::configured>, field<&ApiKeyStatus::source>);
}

// A secret, and whether it comes from the settings ("settings") or from the environment ("env").
struct CurseForgeCredential {
    std::string key;
    std::string source;
};
struct WclCredentials {
    std::string clientId;
    std::string clientSecret;
    std::string source;
};

// The application's folder with config.json and state.json. Both files are read again each time. Changes are
// made under a lock, and the whole file is replaced. Throws a Failure if writing fails.
class AppStore {
public:
    explicit AppStore(std::filesystem::path folder);

    const std::filesystem::path config_path, state_path;
    std::filesystem::path app_data_dir() const { return config_path.parent_path(); }

    AppConfig read_config() const;  // returns the defaults if the file is missing or damaged
    void update_config(const std::function<void(AppConfig&)>& change);
    void protect_plain_secrets();  // encrypts secrets that an older version stored as plain text

    PersistedState read_state() const;  // returns an empty state if the file is missing or damaged
    void update_state(const std::function<void(PersistedState&)>& change);

    // The tracked add-ons of a client, without those that the player has put aside. The client is given by
    // the path of its add-ons folder.
    std::vector<TrackedAddon> tracked_addons_for_client(std::string_view clientKey) const;
    // The folders, in lower case, that stay when the named add-on leaves: those of the client's other
    // add-ons, and its own renewed ones. Add-ons that were put aside keep theirs, unless no add-on is named.
    // Throws a Failure if that cannot be read. An empty result would mean that no other add-on has these
    // folders.
    std::set<std::string> tracked_addon_index(
        std::string_view clientKey, Provider provider, const std::optional<std::string>& externalId) const;
    bool set_addon_pinned(
        std::string_view clientKey, Provider provider, std::string_view externalId, bool pinned);

    std::optional<CurseForgeCredential> resolve_curseforge_key() const;
    std::optional<WclCredentials> resolve_wcl_credentials() const;
    ApiKeyStatus api_key_status() const;
};

// Finds the application's folder, and makes it if necessary. Throws a Failure if that is not possible.
std::filesystem::path open_application_folder();

// The form in which paths of add-on folders are compared, so that a client is recognised however its path is
// written. It is in lower case. Only if two games have paths that differ in letter case alone does one of
// them keep its own spelling.
std::string strip_verbatim_prefix(std::string_view clientKey);

// The client's list in `state`. It is made if it is missing. Lists under other spellings of the client's path
// are added to it.
std::vector<TrackedAddon>& client_list(PersistedState& state, std::string_view clientKey);

// Whether a folder is named after another one, as the parts of an add-on are: "DBM-GUI" belongs to
// "DBM-Core".
bool is_named_after(std::string_view folder, std::string_view other);

// Whether two records are for the same add-on, perhaps from different catalogues: each has the other's main
// folder, or they have a folder and the number at CurseForge in common. An add-on that only contains the
// other one, or shares a library with it, is a different one. The number alone proves nothing: some authors
// copy it.
bool is_same_addon(const TrackedAddon& addon, const TrackedAddon& other);

// Replaces the add-on's older record, or adds a new one at the end. Folders that it has are no longer the
// player's own.
void upsert_tracked_addon(std::vector<TrackedAddon>& list, const TrackedAddon& addon);

}  // namespace tallowick
