#include "launch.h"

#include <algorithm>
#include <system_error>

#include "battlenet.h"
#include "build_info.h"
#include "failure.h"
#include "files.h"
#include "launchers.h"
#include "running.h"
#include "system.h"
#include "text.h"
#include "wine.h"

namespace tallowick {
namespace {

constexpr std::string_view ownLauncher = "World of Warcraft Launcher.exe";

std::string forever_product(const fs::path& flavorFolder) {
    for (const auto& build : read_build_info(flavorFolder)) {
        if (contains(ascii_lower(build.product), "forever") && is_product_code(build.product))
            return build.product;
    }
    return std::string(traits_of(Flavor::forever).product);
}

// Battle.net has special codes that start these products. For any other product it can only open the game's
// page.
constexpr std::pair<std::string_view, std::string_view> startCodes[] = {
    {"wow", "WoW"}, {"wow_classic", "WoWC"}, {"wowf", "WoWF"}};

std::string_view start_code(std::string_view product) {
    for (const auto& [startable, code] : startCodes) {
        if (product == startable) return code;
    }
    return {};
}

// What Battle.net is asked for.
std::string launch_wish(const std::string& product) {
    const std::string code(start_code(product));
    return code.empty() ? "launch_uid " + product : "launch " + code;
}

// A program that can start the game, with the arguments for it.
struct Target : WindowsProgram {
    bool isBattlenet = false;
};

// Prefers Battle.net. Otherwise takes the game's own launcher, which can find Battle.net in another folder.
std::optional<Target> target_in(const fs::path& prefix, const WowClient& client) {
    const auto product = product_code(client);
    if (const auto battlenet = find_battlenet(prefix, SilentDisks()))
        return Target{{*battlenet, "--exec=" + launch_wish(product)}, true};
    const auto launcher = child_ignoring_case(fs::path(client.path).parent_path(), ownLauncher);
    if (!launcher) return std::nullopt;
    return Target{{*launcher, "--productcode=" + ascii_lower(product)}};
}

std::vector<LauncherEntry> entries_of_prefix(const fs::path& prefix) {
    const SilentDisks silent;
    auto entries = launcher_entries(silent);
    std::erase_if(entries, [&](const auto& entry) { return prefix_at(entry.prefix, silent) != prefix; });
    return entries;
}

// The programs that lead to the game. After an installation by hand, launchers may still name the installer:
// it opens the installed Battle.net.
constexpr std::string_view installer = "battle.net-setup.exe";
constexpr std::string_view battlenetPrograms[] = {
    "battle.net.exe", "battle.net launcher.exe", installer, "world of warcraft launcher.exe"};

// Launchers have entries for single games, which all start Battle.net and tell it the game. Returns 0 for an
// entry that starts Battle.net alone, 1 for one that also starts this game, 2 for the installer, and nothing
// for all others.
std::optional<int> detour_of(const LauncherEntry& entry, const std::string& wish) {
    if (entry.startsAny) return 0;
    auto command = ascii_lower(entry.command);
    std::erase_if(command, [](char letter) { return letter == '"' || letter == '\''; });
    std::ranges::replace(command, '\n', ' ');
    const auto isIn = [&](std::string_view program) { return contains(command, program); };
    if (std::ranges::none_of(battlenetPrograms, isIn)) return std::nullopt;
    constexpr std::string_view option = "--exec=";
    const auto at = command.find(option);
    if (at == command.npos) return contains(command, installer) ? 2 : 0;
    const auto told = command.substr(at + option.size()) + " ";
    return told.starts_with(ascii_lower(wish) + " ") ? std::optional(1) : std::nullopt;
}

// The launchers' entries that lead to the game, the best one first.
std::vector<LauncherEntry> ways_to(const WowClient& client, std::vector<LauncherEntry> entries) {
    const auto wish = launch_wish(product_code(client));
    const auto detour = [&](const LauncherEntry& entry) { return detour_of(entry, wish); };
    std::erase_if(entries, [&](const auto& entry) { return !detour(entry); });
    std::ranges::stable_sort(entries, {}, detour);
    return entries;
}

// Some launchers can start any program: these start the target. The others start their entry.
bool start_target(const LauncherEntry& entry, const std::optional<Target>& target) {
    return entry.startsAny ? target && start(entry, *target) : start(entry, {});
}

bool start_target(const WineCommand& wine, const Target& target) {
    try {
        start_program(wine.program, {target.path, target.argument}, wine.environment);
        return true;
    } catch (const std::system_error&) {
        return false;
    }
}

// Battle.net ignores its arguments unless it is already running.
std::string answer_of(const Target& target, const std::string& name, bool isRunning) {
    if (!target.isBattlenet)
        return "Battle.net was not found in its usual place. The game's own launcher is starting for " +
               name + ".";
    if (!isRunning) return "Battle.net is starting. Choose " + name + " there and press Play.";
    if (target.argument.starts_with("--exec=launch_uid"))
        return "Battle.net shows " + name + " now. Press Play there.";
    return "Launching " + name + " via Battle.net...";
}

// Starts the game with the version of Wine that its prefix was made with.
std::string launch_in(const fs::path& prefix, const std::vector<LauncherEntry>& entries,
    const std::optional<Target>& target, const WowClient& client) {
    const auto& name = client.name;
    const bool isRunning = battlenet_runs_in(prefix);
    for (const auto& entry : ways_to(client, entries)) {
        if ((isRunning && !entry.startsAny) || !start_target(entry, target)) continue;
        return entry.startsAny ? answer_of(*target, name, isRunning)
                               : "Battle.net is starting. Choose " + name + " there and press Play.";
    }
    const auto wine = entries.empty() ? wine_for(prefix) : std::nullopt;
    if (wine && start_target(*wine, *target)) return answer_of(*target, name, isRunning);
    if (isRunning) return "Battle.net is open already. Choose " + name + " there and press Play.";
    if (entries.empty()) throw Failure("Start " + name + " with the program that installed it.");
    throw Failure("Open " + std::string(name_of(*entries[0].launcher)) + " and start " + name + " there.");
}

}  // namespace

std::string product_code(const WowClient& client) {
    if (const auto installed = installed_product(client.path); !installed.empty()) {
        // Battle.net installs only this product under another name.
        return installed == "wow_anniversary" ? "wow_classic_anniversary" : installed;
    }
    const auto folder = ascii_lower(client.flavorDir);
    if (folder == "_classic_beta_") return "wow_classic_beta";
    if (folder == "_classic_era_ptr_") return "wow_classic_era_ptr";
    if (client.flavor == Flavor::forever) return forever_product(client.path);
    return std::string(traits_of(client.flavor).product);
}

std::string launch_wow_client(const WowClient& client) {
    if (const auto prefix = prefix_of(client.path)) {
        const auto target = target_in(*prefix, client);
        const auto entries = entries_of_prefix(*prefix);
        if (target || !entries.empty()) return launch_in(*prefix, entries, target, client);
    }
    try {
        const auto product = product_code(client);
        const std::string code(start_code(product));
        open_address("battlenet://" + (code.empty() ? product : code));
        return "Opening Battle.net for " + client.name + "...";
    } catch (const std::runtime_error&) {
        throw Failure(
            "Battle.net was not found. Start " + client.name + " with the program that installed it.");
    }
}

}  // namespace tallowick
