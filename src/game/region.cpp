#include "region.h"

#include <algorithm>

#include "client_folders.h"
#include "files.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::string_view standard = "us";
constexpr std::string_view regions[] = {standard, "eu", "kr", "tw", "cn"};

// The game notes where the player signed in: SET portal "EU". Empty where it does not.
std::string played_region(const WowClient& client) {
    const auto settings = child_ignoring_case(settings_folder(client), "Config.wtf");
    const auto text = settings ? read_file(*settings).value_or("") : "";
    constexpr std::string_view key = "set portal \"";
    for (const auto line : split(text, '\n')) {
        if (!ascii_lower(line).starts_with(key)) continue;
        const auto value = line.substr(key.size());
        const auto region = ascii_lower(value.substr(0, value.find('"')));
        if (std::ranges::find(regions, region) != std::end(regions)) return region;
    }
    return "";
}

}  // namespace

std::string region_of(const AppConfig& config, const WowClient& client) {
    const std::string chosen(trim(config.marketRegion));
    // Before players could leave the choice to the game, everybody had the standard one.
    const bool isChosen = config.marketRegionChosen || !equal_ignoring_case(chosen, standard);
    if (isChosen && !chosen.empty()) return chosen;
    const auto played = played_region(client);
    return played.empty() ? std::string(standard) : played;
}

std::string read_market_region(const AppStore& store, const WowClient& client) {
    return region_of(store.read_config(), client);
}

}  // namespace tallowick
