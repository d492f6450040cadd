/*
 * Reads settings from a client's Config.wtf and works out which market region its players belong
 * to. The stored config passes from read_market_region through region_of to known_region, which
 * tries the player's choice, then the "portal" setting, then the branch of the installed build.
 * The two detected values count only if they match one of the known codes, and region_of falls
 * back to "us" when nothing is found.
 */
#include "region.h"

#include <algorithm>

#include "app_config.h"
#include "build_info.h"
#include "client_folders.h"
#include "files.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::string_view standard = "us";
constexpr std::string_view regions[] = {standard, "eu", "kr", "tw", "cn"};

std::string region_among_known(std::string_view text) {
    const auto region = ascii_lower(text);
    return std::ranges::find(regions, region) == std::end(regions) ? "" : region;
}

std::string played_region(const WowClient& client) {
    if (auto region = region_among_known(game_setting(client, "portal")); !region.empty()) return region;
    const auto build = installed_build(flavor_folder(client), client.flavor);
    return build ? region_among_known(build->branch) : "";
}

std::optional<fs::path> settings_file(const WowClient& client) {
    return child_ignoring_case(settings_folder(client), "Config.wtf");
}

}  // namespace

std::string game_setting(const WowClient& client, std::string_view name) {
    const auto file = settings_file(client);
    const auto text = file ? read_file(*file).value_or("") : "";
    // The closing space and quote make the name match as a whole, so "portal" does not match a
    // longer name that starts with it.
    const auto beginning = "set " + ascii_lower(name) + " \"";
    for (const auto line : split(text, '\n')) {
        if (!ascii_lower(line).starts_with(beginning)) continue;
        // Lowering ASCII letters keeps the length, so the size of the lowered beginning also fits
        // the original line, whose value keeps its letter case.
        const auto value = line.substr(beginning.size());
        return to_utf8(value.substr(0, value.find('"')));
    }
    return "";
}

std::optional<std::uint64_t> last_left(const WowClient& client) {
    return time_of_change(settings_file(client).value_or(""));
}

std::optional<std::string> known_region(const AppConfig& config, const WowClient& client) {
    const std::string chosen(trim(config.marketRegion));
    // Older versions stored the default region even if the player had not chosen one.
    const bool isChosen = config.marketRegionChosen || !equal_ignoring_case(chosen, standard);
    // An unmarked "us" falls through to detection, while an unmarked "eu" is returned as chosen.
    if (isChosen && !chosen.empty()) return chosen;
    const auto played = played_region(client);
    return played.empty() ? std::nullopt : std::optional(played);
}

std::string region_of(const AppConfig& config, const WowClient& client) {
    return known_region(config, client).value_or(std::string(standard));
}

std::string read_market_region(const AppStore& store, const WowClient& client) {
    return region_of(store.read_config(), client);
}

}  // namespace tallowick
