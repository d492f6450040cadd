#pragma once

#include <filesystem>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <system_error>
#include <vector>

#include "flavors.h"
#include "record.h"

namespace tallowick {

// One flavor folder of a game installation; most commands act on one.
struct WowClient {
    std::string id;  // the same text as addonsPath
    std::string name;
    Flavor flavor = Flavor::unknown;
    std::string flavorDir;
    std::string path;
    std::string addonsPath;
    bool manual = false;  // found in a folder that the player added
};

constexpr auto describe(Type<WowClient>) {
    return record(field<&WowClient::id>,
        field<&WowClient::name>,
        field<&WowClient::flavor>,
        field<&WowClient::flavorDir>,
        field<&WowClient::path>,
        field<&WowClient::addonsPath>,
        field<&WowClient::manual>);
}

// The add-ons folder of a flavor folder. It may not exist.
std::filesystem::path addons_folder(const std::filesystem::path& flavorFolder);

// Creates a client's add-ons folder if it is missing. Fails if its disk is not connected: the place where a
// disk appears is then empty or missing.
std::error_code create_addons_folder(const std::filesystem::path& addonsPath);

// Returns a client if the folder looks like one of the game's, and creates its add-ons folder if that is
// missing. Returns nothing if the add-ons folder is already in `taken`; else it is added there.
std::optional<WowClient> build_wow_client(const std::filesystem::path& folder, Flavor flavor,
    std::string flavorDir, bool manual, std::set<std::filesystem::path>& taken);

// The name of the game for other people, such as "Retail: Midnight". A client's own name may also say where
// it is installed; this one does not.
std::string game_name(const WowClient& client);

// The installed version as players write it, such as "12.1.0". Empty if the launcher's files do not tell it.
std::string installed_patch(const WowClient& client);

}  // namespace tallowick
