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

template <class Start>
std::string attempt(const char* failed, Start start) {
    try {
        return start();
    } catch (const std::system_error& error) {
        throw Failure(std::string(failed) + error.what());
    }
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
    const auto run = [&](const fs::path& program, const std::string& argument) {
        start_program("wine", {program, argument}, {{"WINEPREFIX", *prefix}});
        return "Launching " + client.name + " via Battle.net...";
    };
    if (prefix) {
        for (const auto* place : {"C:/Program Files (x86)/Battle.net/Battle.net.exe",
                 "C:/Program Files/Battle.net/Battle.net.exe"}) {
            const auto program = find_in_prefix(*prefix, place);
            if (program)
                return attempt(
                    "Failed launching Battle.net: ", [&] { return run(*program, "--exec=launch " + code); });
        }
        const auto launcher =
            child_ignoring_case(fs::path(client.path).parent_path(), "World of Warcraft Launcher.exe");
        if (launcher)
            return attempt("Failed launching WoW Launcher: ",
                [&] { return run(*launcher, "--productcode=" + ascii_lower(code)); });
    }
    return attempt("Failed opening Battle.net URI: ", [&] {
        open_address("battlenet://" + code);
        return "Opening Battle.net for " + client.name + "...";
    });
}

}  // namespace tallowick
