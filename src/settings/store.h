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

// A credential and where it was found: "settings" or "env".
struct CurseForgeCredential {
    std::string key;
    std::string source;
};
struct WclCredentials {
    std::string clientId;
    std::string clientSecret;
    std::string source;
};

// The application folder with config.json and state.json. Both are read afresh on every use, changed under a
// lock and replaced whole. Failures to write throw a Failure.
class AppStore {
public:
    explicit AppStore(std::filesystem::path folder);

    const std::filesystem::path config_path, state_path;
    std::filesystem::path app_data_dir() const { return config_path.parent_path(); }

    AppConfig read_config() const;  // the defaults when the file is missing or does not read
    void update_config(const std::function<void(AppConfig&)>& change);
    void protect_plain_secrets();  // of a configuration that an older program wrote

    PersistedState read_state() const;  // empty when the file is missing or does not read
    void update_state(const std::function<void(PersistedState&)>& change);

    // The tracked add-ons of one client, told by the path of its add-ons folder.
    std::vector<TrackedAddon> tracked_addons_for_client(std::string_view clientKey) const;
    // Folder names in ASCII lower case that belong to the client's add-ons, but for the one named. Throws a
    // Failure where that cannot be read: what others need would seem to be free.
    std::set<std::string> tracked_addon_index(
        std::string_view clientKey, Provider provider, const std::optional<std::string>& externalId) const;
    bool set_addon_pinned(
        std::string_view clientKey, Provider provider, std::string_view externalId, bool pinned);

    std::optional<CurseForgeCredential> resolve_curseforge_key() const;
    std::optional<WclCredentials> resolve_wcl_credentials() const;
    ApiKeyStatus api_key_status() const;
};

// Finds and creates the application folder. Throws a Failure when there can be none.
std::filesystem::path open_application_folder();

// The form in which paths of add-on folders are compared: one client has one, however its path is written. It
// is in lower case. Where the paths of two games differ in letter case alone, one of them keeps its own.
std::string strip_verbatim_prefix(std::string_view clientKey);

// The client's list in `state`, made when missing, with the lists of all other spellings of its path merged
// into it.
std::vector<TrackedAddon>& client_list(PersistedState& state, std::string_view clientKey);

// Whether a folder begins as all of one add-on do: "DBM-GUI" beside "DBM-Core".
bool is_named_after(std::string_view folder, std::string_view other);

// Whether `addon` is what `other` was, from another catalogue or none: it has all of its folders, and its
// further ones are named after them. An add-on that merely brings a library along is another one.
bool replaces(const TrackedAddon& addon, const TrackedAddon& other);

// Puts the add-on in the place of its older record, or at the end. A folder that others list too stays theirs
// as well; but a record of the same add-on from another catalogue goes.
void upsert_tracked_addon(std::vector<TrackedAddon>& list, const TrackedAddon& addon);

}  // namespace tallowick
