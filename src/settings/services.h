#pragma once

#include <string>
#include <string_view>

namespace tallowick {

// The outside services that the program talks to.
enum class Service {
    curseforge,
    curseforge_keys,
    curseforge_files,  // the domain of its file servers
    github_api,
    github,
    wowinterface,
    tukui,
    server,
    website,
    downloads,
    guide,
    warcraft_logs,  // the domain of its sites, one for each version of the game
    item_tooltips,
};

// The address that the service is built with, without a slash at its end. Empty when there is none.
std::string_view built_in_address(Service service);

// The address in use: the built-in one, or what the JSON file named by the environment variable
// TALLOWICK_SERVICES has under the service's name. It may carry a path.
const std::string& service_address(Service service);

}  // namespace tallowick
