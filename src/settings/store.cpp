/*
 * Keeps the settings and the tracked add-ons in two JSON files and answers questions about them.
 * Readers parse the file again and work on their own copy, while writers pass a function to
 * change_file, which applies it to the content and turns errors into a Failure. Secrets in the
 * settings are encrypted on the way to the disk and decrypted on the way back. A client's add-ons
 * are reached through client_list, since its path may be stored in several spellings.
 */
#include "store.h"

#include <algorithm>
#include <cstdlib>

#include "app_config.h"
#include "digest.h"
#include "failure.h"
#include "file_stamps.h"
#include "json_file.h"
#include "silent_disks.h"
#include "system.h"

namespace tallowick {
namespace {

// Tells encrypted secrets from plain ones. If this text changed, secrets that are already stored
// under it would be taken for plain text.
constexpr std::string_view protectedMark = "protected:v1:";

// Files from before secrets were encrypted contain them as plain text. They can still be read.
const Secrets fileSecrets{
    [](std::string_view plain) { return std::string(protectedMark) + to_base64(protect_secret(plain)); },
    [](std::string_view kept, std::string& plain) {
        if (!kept.starts_with(protectedMark)) {
            plain = kept;
            return true;
        }
        // Damaged base64 and bytes that cannot be decrypted end the same way: the result is false
        // and `plain` stays as it was.
        const auto bytes = from_base64(kept.substr(protectedMark.size()));
        const auto secret = bytes ? unprotect_secret(*bytes) : std::nullopt;
        if (secret) plain = *secret;
        return secret.has_value();
    }};

// `what` only names the file in messages. Encrypting reports its failure by an exception and
// writing by an error code, so the two need separate handling.
template <class Content>
void change_file(const fs::path& path, const std::string& what, const std::function<void(Content&)>& change) {
    std::error_code error;
    try {
        error = JsonFile<Content>(path, fileSecrets).change(change);
    } catch (const std::system_error& failed) {  // this system cannot encrypt secrets
        throw Failure("Failed to serialize " + what + ": " + failed.what());
    }
    if (error) throw Failure("Failed to write " + what + ": " + error.message());
}

// A variable that is unset, blank or not valid UTF-8 gives empty text, so callers need only one
// test.
std::string environment(const char* name) {
    const char* value = std::getenv(name);
    return value != nullptr && is_utf8(value) ? std::string(trim(value)) : std::string();
}

std::string trimmed(const std::optional<std::string>& text) {
    return text ? std::string(trim(*text)) : std::string();
}

// The names, in lower case, that a folder contains in several spellings. Hardly any folder has such names.
std::vector<std::string> names_with_several_spellings(const fs::path& folder) {
    // Cached, because an update of a single add-on needs this dozens of times.
    static MadeOfFiles<std::vector<std::string>> known;
    return known.get(folder, [&] {
        std::vector<std::string> names, several;
        std::error_code error;
        for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
            names.push_back(ascii_lower(entry->path().filename().native()));
        // Sorting puts equal names side by side: "Foo", "bar" and "foo" become "bar", "foo",
        // "foo", which yields "foo". A third spelling would only list it twice, which does not
        // matter for a search.
        std::ranges::sort(names);
        for (std::size_t i = 1; i < names.size(); ++i) {
            if (names[i] == names[i - 1]) several.push_back(names[i]);
        }
        return std::optional(std::move(several));
    });
}

// Whether there may be another path that only differs from this one in letter case.
bool may_have_other_spelling(const fs::path& path) {
    // Checks each name of the path in the folder above it, because a parent folder can have a twin
    // as well as the last one.
    fs::path folder = path.root_path();
    for (const auto& name : path.relative_path()) {
        const auto several = names_with_several_spellings(folder);
        if (std::ranges::find(several, ascii_lower(name.native())) != several.end()) return true;
        folder /= name;
    }
    return false;
}

// Whether there are two games whose paths only differ in letter case, and this is not the last of them.
bool shares_spelling(const fs::path& path) {
    std::error_code error;
    if (SilentDisks().hold(path) || !fs::exists(path, error) || !may_have_other_spelling(path)) return false;
    // Holds the existing paths that match the names so far, whatever their case. For "/games/wow"
    // with a twin "/Games/WoW", it grows from "/" to both parents and then to both full paths.
    std::vector<fs::path> folders{path.root_path()};
    for (const auto& name : path.relative_path()) {
        std::vector<fs::path> found;
        for (const auto& folder : folders) {
            for (fs::directory_iterator entry(folder, error), end; !error && entry != end;
                entry.increment(error)) {
                if (equal_ignoring_case(entry->path().filename().native(), name.native()))
                    found.push_back(entry->path());
            }
        }
        folders = std::move(found);
    }
    // Of "/g/WoW" and "/g/wow", the second sorts last, so only the first keeps its spelling and
    // their keys differ. Paths that lead to the same folder do not count as two games.
    return std::ranges::any_of(folders, [&](const fs::path& other) {
        return other.native() > path.native() && !fs::equivalent(other, path, error);
    });
}

}  // namespace

// Falls back to the data folder if there is no settings folder. With neither, the path would be
// relative and end up in the working directory, hence the Failure.
fs::path open_application_folder() {
    fs::path home = config_home();
    if (home.empty()) home = data_home();
    if (home.empty()) throw Failure("Could not locate OS config directory");
    const auto folder = home / "tallowick";
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) throw Failure("Failed to create config directory " + folder.native() + ": " + error.message());
    // The folder contains keys, so only its owner may read it; some disks do not support that.
    fs::permissions(folder, fs::perms::owner_all, error);
    return folder;
}

AppStore::AppStore(fs::path folder)
    : config_path(folder / "config.json"), state_path(folder / "state.json") {}

AppConfig AppStore::read_config() const {
    auto config = JsonFile<AppConfig>(config_path, fileSecrets).read();
    // Callers can then take the presence of a session as proof that it has a token.
    if (config.authSession && config.authSession->token.empty()) config.authSession.reset();
    return config;
}

void AppStore::update_config(const std::function<void(AppConfig&)>& change) {
    change_file(config_path, "config", change);
}

void AppStore::protect_plain_secrets() {
    // Decrypts nothing: it only refuses secrets without the mark, which are then found in
    // `unread`. Empty ones pass, as there is nothing to protect.
    const auto isProtected = [](std::string_view kept, std::string&) {
        return kept.empty() || kept.starts_with(protectedMark);
    };
    Secrets secrets{nullptr, isProtected};
    const auto config = try_read_json<AppConfig>(read_file(config_path).value_or(""), &secrets);
    // The change itself is empty because writing the file is what encrypts the secrets. A file
    // that cannot be parsed is left alone.
    if (config && !secrets.unread.empty()) update_config([](AppConfig&) {});
}

PersistedState AppStore::read_state() const { return JsonFile<PersistedState>(state_path).read(); }

void AppStore::update_state(const std::function<void(PersistedState&)>& change) {
    change_file(state_path, "state", change);
}

// For example, "\\?\C:\WoW\AddOns\" becomes "c:\wow\addons", and "/Games/WoW/" becomes
// "\games\wow" if it has no twin. Applying it to its own result changes nothing.
std::string strip_verbatim_prefix(std::string_view clientKey) {
    constexpr std::string_view verbatim = "\\\\?\\";
    clientKey = trim(clientKey);
    while (clientKey.starts_with(verbatim)) clientKey.remove_prefix(verbatim.size());
    while (clientKey.ends_with('/') || clientKey.ends_with('\\')) clientKey.remove_suffix(1);
    // Such a key has been through here before and may have kept its capitals on purpose. Lowering
    // it now would merge two games.
    const bool isKey = clientKey.starts_with('\\');  // a path of this system begins with "/"
    const bool isAsWritten = isKey || (clientKey.starts_with('/') && shares_spelling(clientKey));
    auto key = isAsWritten ? std::string(clientKey) : ascii_lower(clientKey);
    std::replace(key.begin(), key.end(), '/', '\\');
    return key;
}

std::vector<TrackedAddon>& client_list(PersistedState& state, std::string_view clientKey) {
    const auto key = strip_verbatim_prefix(clientKey);
    // This reference is used while other entries are erased, so the map must be of a kind that
    // leaves the remaining entries in place.
    auto& list = state.clients[key];
    for (auto entry = state.clients.begin(); entry != state.clients.end();) {
        // The client's own entry is passed over first, or its list would be moved into itself and
        // then erased.
        if (entry->first == key || strip_verbatim_prefix(entry->first) != key) {
            ++entry;
            continue;
        }
        std::move(entry->second.begin(), entry->second.end(), std::back_inserter(list));
        entry = state.clients.erase(entry);
    }
    return list;
}

// Compares only the part before the first "-" or "_". The search starts at the second character,
// so "_Foo-Core" gives "_Foo" and not an empty name, and a name without a separator counts whole.
bool is_named_after(std::string_view folder, std::string_view other) {
    const auto family = other.substr(0, other.find_first_of("-_", 1));
    return equal_ignoring_case(folder.substr(0, family.size()), family);
}

bool is_same_addon(const TrackedAddon& addon, const TrackedAddon& other) {
    // The number at CurseForge is the id itself for add-ons from there and a separate member for
    // other catalogues. Local ones have none, so they can only match by their main folders.
    const auto project_of = [](const TrackedAddon& one) {
        return one.provider == Provider::curse_forge ? one.externalId
               : one.provider == Provider::local     ? ""
                                                     : one.project.value_or("");
    };
    const auto project = project_of(addon);
    if (!project.empty() && project == project_of(other) && have_common(addon.folders, other.folders))
        return true;
    // Both directions are needed. If one add-on has X and Lib with X as its main folder, and the
    // other has only Lib, the first holds the other's main folder but not the reverse.
    return has_ignoring_case(addon.folders, other.mainFolder) &&
           has_ignoring_case(other.folders, addon.mainFolder);
}

// `addon` must not be an element of `list`, because erasing moves or destroys elements.
void upsert_tracked_addon(std::vector<TrackedAddon>& list, const TrackedAddon& addon) {
    // Removes local records whose folders all belong to the new add-on. Records without folders
    // are excepted, as nothing would be left over for them either, and so is the add-on's own
    // record, which is replaced in its place below.
    std::erase_if(list, [&](const TrackedAddon& other) {
        return other.provider == Provider::local && !other.folders.empty() &&
               !addon.is(other.provider, other.externalId) && without(other.folders, addon.folders).empty();
    });
    // Searched only after the erasing, which would make the pointer invalid.
    if (auto* older = find_addon(list, addon.provider, addon.externalId)) {
        *older = addon;
    } else {
        list.push_back(addon);
    }
}

// Spellings are merged in this copy of the state only; the file is not changed.
std::vector<TrackedAddon> AppStore::tracked_addons_for_client(std::string_view clientKey) const {
    auto state = read_state();
    auto& addons = client_list(state, clientKey);
    std::erase_if(addons, [](const TrackedAddon& addon) { return addon.isAway; });
    return std::move(addons);
}

std::set<std::string> AppStore::tracked_addon_index(
    std::string_view clientKey, Provider provider, const std::optional<std::string>& externalId) const {
    std::error_code error;
    // read_state would turn a damaged file into an empty state, and all folders would seem to be
    // free. This form reports the error instead.
    auto state = JsonFile<PersistedState>(state_path).read(error);
    if (error) throw Failure("Failed to read state: " + error.message());
    std::set<std::string> folders;
    for (const auto& addon : client_list(state, clientKey)) {
        if (!externalId && addon.isAway) continue;
        // If the named add-on has folders A and B and only B is renewed, B is kept and A is not,
        // unless another add-on has it.
        const bool isNamed = externalId && addon.is(provider, *externalId);
        for (const auto& folder : isNamed ? addon.renewedFolders : addon.folders)
            folders.insert(ascii_lower(folder));
    }
    return folders;
}

bool AppStore::set_addon_pinned(
    std::string_view clientKey, Provider provider, std::string_view externalId, bool pinned) {
    update_state([&](PersistedState& state) {
        // Works on the state that is being changed, so lists that client_list merges are saved
        // along with the pin.
        auto* addon = find_addon(client_list(state, clientKey), provider, externalId);
        if (addon == nullptr) throw Failure("Addon is not tracked yet");
        addon->pinned = pinned;
    });
    return pinned;
}

std::optional<CurseForgeCredential> AppStore::resolve_curseforge_key() const {
    if (auto key = trimmed(read_config().curseforgeApiKey); !key.empty())
        return {{std::move(key), "settings"}};
    if (auto key = environment("CURSEFORGE_API_KEY"); !key.empty()) return {{std::move(key), "env"}};
    return std::nullopt;
}

std::optional<WclCredentials> AppStore::resolve_wcl_credentials() const {
    const auto config = read_config();
    // Each source is taken as a pair. An id from the settings is not combined with a secret from
    // the environment, as they could belong to different accounts.
    const WclCredentials found[] = {
        {trimmed(config.wclClientId), trimmed(config.wclClientSecret), "settings"},
        {environment("WCL_CLIENT_ID"), environment("WCL_CLIENT_SECRET"), "env"},
    };
    for (const auto& credentials : found) {
        if (!credentials.clientId.empty() && !credentials.clientSecret.empty()) return credentials;
    }
    return std::nullopt;
}

// Gives only the origin of the key, not the key itself. Without a personal key or a variable, it
// still says that one is configured and names the built-in key.
ApiKeyStatus AppStore::api_key_status() const {
    const auto credential = resolve_curseforge_key();
    if (!credential) return {true, "built-in key"};
    return {true, credential->source == "settings" ? "your personal API key" : "environment variable"};
}

}  // namespace tallowick
