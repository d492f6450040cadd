#include "launch.h"

#include <algorithm>
#include <system_error>

#include "build_info.h"
#include "failure.h"
#include "files.h"
#include "system.h"
#include "text.h"
#include "wine.h"

namespace tallowick {
namespace {

// The code reaches command lines and addresses.
bool is_code(std::string_view text) {
    return std::all_of(
        text.begin(), text.end(), [](char c) { return is_ascii_letter_or_digit(c) || c == '_' || c == '-'; });
}

std::string forever_code(const fs::path& flavorFolder) {
    for (const auto& build : read_build_info(flavorFolder)) {
        if (!contains(ascii_lower(build.product), "forever")) continue;
        if (is_code(build.product)) return build.product;
        break;
    }
    return std::string(traits_of(Flavor::forever).product);
}

// A program in the game's prefix that starts it.
struct Starter {
    fs::path program;
    std::string argument;
    const char* failed;  // what the player is told before the reason
};

std::optional<Starter> find_starter(
    const fs::path& prefix, const WowClient& client, const std::string& code) {
    for (const auto* place :
        {"C:/Program Files (x86)/Battle.net/Battle.net.exe", "C:/Program Files/Battle.net/Battle.net.exe"}) {
        const auto program = find_in_prefix(prefix, place);
        if (program) return Starter{*program, "--exec=launch " + code, "Failed launching Battle.net: "};
    }
    const auto launcher =
        child_ignoring_case(fs::path(client.path).parent_path(), "World of Warcraft Launcher.exe");
    if (!launcher) return std::nullopt;
    return Starter{*launcher, "--productcode=" + ascii_lower(code), "Failed launching WoW Launcher: "};
}

}  // namespace

std::string product_code(const WowClient& client) {
    const auto folder = ascii_lower(client.flavorDir);
    if (folder == "_classic_beta_") return "wow_classic_beta";
    if (folder == "_classic_era_ptr_") return "wow_classic_era_ptr";
    if (client.flavor == Flavor::forever) return forever_code(client.path);
    return std::string(traits_of(client.flavor).product);
}

std::string launch_wow_client(const WowClient& client) {
    const auto code = product_code(client);
    const auto prefix = prefix_of(client.path);
    const auto starter = prefix ? find_starter(*prefix, client, code) : std::nullopt;
    std::string failure;
    if (starter) {
        try {
            start_program("wine", {starter->program, starter->argument}, {{"WINEPREFIX", *prefix}});
            return "Launching " + client.name + " via Battle.net...";
        } catch (const std::system_error& error) {
            // Game managers bring a Wine of their own. One may have taken the address over.
            failure = starter->failed + std::string(error.what());
        }
    }
    try {
        open_address("battlenet://" + code);
        return "Opening Battle.net for " + client.name + "...";
    } catch (const std::runtime_error& error) {
        if (failure.empty()) failure = "Failed opening Battle.net URI: " + std::string(error.what());
        throw Failure(failure);
    }
}

}  // namespace tallowick
