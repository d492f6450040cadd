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
    warcraft_logs,  // the domain of its sites; each version of the game has one
    item_tooltips,
};

// The built-in address of a service, without a slash at its end. Empty if there is none.
std::string_view built_in_address(Service service);

// Whether our own server does not exist yet at this address.
bool is_placeholder(std::string_view address);

// The address that is used: the one under the service's name in the JSON file that the environment variable
// TALLOWICK_SERVICES names, or else the built-in one. It may contain a path.
const std::string& service_address(Service service);

}  // namespace tallowick
