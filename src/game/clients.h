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
    bool manual = false;  // found under a folder that the player added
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

// The folder that holds the add-ons of a flavor folder, there or not.
std::filesystem::path addons_folder(const std::filesystem::path& flavorFolder);

// Makes a client's add-ons folder where it is missing. Fails where its disk is away, which leaves an empty
// folder or none.
std::error_code create_addons_folder(const std::filesystem::path& addonsPath);

// Makes a client of a folder that looks like the game's, with its add-ons folder created when missing.
// Nothing when it does not, or when the add-ons folder is among the `taken` ones, to which it is added.
std::optional<WowClient> build_wow_client(const std::filesystem::path& folder, Flavor flavor,
    std::string flavorDir, bool manual, std::set<std::filesystem::path>& taken);

// The game as others know it, such as "Retail: Midnight". A client's own name may also tell where it lies.
std::string game_name(const WowClient& client);

// The installed version as players say it, such as "12.1.0". Empty when the launcher has not told.
std::string installed_patch(const WowClient& client);

}  // namespace tallowick
