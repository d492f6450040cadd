/*
 * Turns the companion's records of characters into market keys, the newest first and each market
 * once. read_played makes a list from one saved file; played_markets joins the lists of the
 * client's files, sorts them and drops other spellings of the same market. At the end it decides
 * whether the realm in the game's settings must lead instead.
 */
#include "played_market.h"

#include <algorithm>
#include <iterator>

#include "clock.h"
#include "file_stamps.h"
#include "large_pages.h"
#include "logout_files.h"
#include "realm_key.h"
#include "recordings.h"
#include "region.h"
#include "text.h"

namespace tallowick {
namespace {

struct Played {
    double seen = 0;  // in seconds since 1970; 0 if the clock was ahead
    std::string market;
};

// No value means that the file could not be read, an empty list that it held no usable characters.
std::optional<std::vector<Played>> read_played(const fs::path& companionFile, Flavor flavor) {
    const ReturnsFreeMemory afterwards;
    auto text = read_saved_variables(companionFile);
    if (!text) return std::nullopt;
    std::vector<Played> played;
    const auto database = parse_recordings(std::move(*text), {"characters", "game", "elsewhere"});
    if (!database) return played;
    const auto now = static_cast<double>(unix_time_secs());
    for (const auto& entry : recordings_of(**database, flavor).table("characters")) {
        const auto& character = entry.table();
        const auto realm = character.text("realm");
        const auto seen = character.number("lastSeen").value_or(0);
        if (realm.empty() || seen <= 0) continue;
        played.push_back(
            {seen > now ? 0 : seen, normalize_realm_key(realm, character.table("armory").text("faction"))});
    }
    return played;
}

}  // namespace

std::vector<std::string> played_markets(const WowClient& client) {
    static MadeOfFiles<std::vector<Played>> known;
    std::vector<Played> played;
    for (const auto& found : find_companion_saved_variables(client)) {
        std::ranges::copy(known.get(found.file, [&] { return read_played(found.file, client.flavor); }),
            std::back_inserter(played));
    }
    // Times in the future were set to 0, so these records come last. Equal times keep their order.
    std::ranges::stable_sort(played, std::greater(), &Played::seen);
    std::vector<std::string> markets;
    for (const auto& [seen, market] : played) {
        const auto isIt = [&](const std::string& one) {
            return realm_distance(client.flavor, one, market) == 0;
        };
        // The newest record decides how the market is spelled.
        if (std::ranges::none_of(markets, isIt)) markets.push_back(market);
    }
    // After a patch the companion may be out of date and record nothing. WoW Forever has no realms.
    const auto realm = game_setting(client, "realmName");
    // front() is the newest record. If the client was left later than that, the companion missed a
    // session.
    const bool sawLast = !played.empty() && (client.flavor == Flavor::forever ||
                                                last_left(client) <= std::uint64_t(played.front().seen));
    if (realm.empty() || sawLast) return markets;
    const auto market = std::ranges::find_if(
        markets, [&](const std::string& one) { return realm_distance(client.flavor, one, realm) < 2; });
    // With the realm "Firemaw", {"A", "B", "Firemaw-Horde"} becomes {"Firemaw-Horde", "A", "B"};
    // an unknown realm is put in front without a faction.
    if (market == markets.end())
        markets.insert(markets.begin(), realm);
    else
        std::rotate(markets.begin(), market, market + 1);
    return markets;
}

}  // namespace tallowick
