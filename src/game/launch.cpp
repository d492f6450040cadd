#include "launch.h"

#include <algorithm>
#include <system_error>

#include "build_info.h"
#include "failure.h"
#include "files.h"
#include "running.h"
#include "system.h"
#include "text.h"
#include "wine.h"

namespace tallowick {
namespace {

std::string forever_product(const fs::path& flavorFolder) {
    for (const auto& build : read_build_info(flavorFolder)) {
        if (contains(ascii_lower(build.product), "forever") && is_product_code(build.product))
            return build.product;
    }
    return std::string(traits_of(Flavor::forever).product);
}

// Battle.net starts these products by a code of their own. Of all others it only selects the version.
constexpr std::pair<std::string_view, std::string_view> startCodes[] = {
    {"wow", "WoW"}, {"wow_classic", "WoWC"}, {"wowf", "WoWF"}};

std::string_view start_code(std::string_view product) {
    for (const auto& [startable, code] : startCodes) {
        if (product == startable) return code;
    }
    return {};
}

std::optional<fs::path> find_battlenet(const fs::path& prefix) {
    auto program = find_in_prefix(prefix, "C:/Program Files (x86)/Battle.net/Battle.net.exe");
    return program ? program : find_in_prefix(prefix, "C:/Program Files/Battle.net/Battle.net.exe");
}

// What the player is told: Battle.net listens to its arguments only when it runs already.
std::string battlenet_answer(const std::string& name, bool isRunning, bool startsGame) {
    if (!isRunning) return "Battle.net is starting. Choose " + name + " there and press Play.";
    if (!startsGame) return "Battle.net shows " + name + " now. Press Play there.";
    return "Launching " + name + " via Battle.net...";
}

void start_in_prefix(const fs::path& prefix, const fs::path& program, const std::string& argument) {
    start_program("wine", {program, argument}, {{"WINEPREFIX", prefix}});
}

// Starts the client with what its prefix holds; nothing when there is neither Battle.net nor the game's own
// launcher, which finds a Battle.net that lies elsewhere.
std::optional<std::string> launch_in_prefix(
    const fs::path& prefix, const WowClient& client, const std::string& product) {
    if (const auto battlenet = find_battlenet(prefix)) {
        const std::string code(start_code(product));
        const bool isRunning = battlenet_running();
        start_in_prefix(
            prefix, *battlenet, code.empty() ? "--exec=launch_uid " + product : "--exec=launch " + code);
        return battlenet_answer(client.name, isRunning, !code.empty());
    }
    const auto launcher =
        child_ignoring_case(fs::path(client.path).parent_path(), "World of Warcraft Launcher.exe");
    if (!launcher) return std::nullopt;
    start_in_prefix(prefix, *launcher, "--productcode=" + ascii_lower(product));
    return "Battle.net was not found in its usual place. The game's own launcher is starting for " +
           client.name + ".";
}

}  // namespace

std::string product_code(const WowClient& client) {
    if (const auto installed = installed_product(client.path); !installed.empty()) {
        // The only one that Battle.net installs under another name.
        return installed == "wow_anniversary" ? "wow_classic_anniversary" : installed;
    }
    const auto folder = ascii_lower(client.flavorDir);
    if (folder == "_classic_beta_") return "wow_classic_beta";
    if (folder == "_classic_era_ptr_") return "wow_classic_era_ptr";
    if (client.flavor == Flavor::forever) return forever_product(client.path);
    return std::string(traits_of(client.flavor).product);
}

std::string launch_wow_client(const WowClient& client) {
    const auto product = product_code(client);
    const auto prefix = prefix_of(client.path);
    std::string failure;
    try {
        const auto answer = prefix ? launch_in_prefix(*prefix, client, product) : std::nullopt;
        if (answer) return *answer;
        failure = "Battle.net was not found. Start " + client.name + " with the program that installed it.";
    } catch (const std::system_error& error) {
        // Game managers bring a Wine of their own. One may have taken the address over.
        failure = "Failed launching Battle.net: " + std::string(error.what());
    }
    try {
        const auto code = start_code(product);
        open_address("battlenet://" + (code.empty() ? product : std::string(code)));
        return "Opening Battle.net for " + client.name + "...";
    } catch (const std::runtime_error&) {
        throw Failure(failure);
    }
}

}  // namespace tallowick
