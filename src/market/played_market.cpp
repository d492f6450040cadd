#include "played_market.h"

#include <algorithm>
#include <iterator>

#include "file_stamps.h"
#include "large_pages.h"
#include "realm_key.h"
#include "recordings.h"
#include "region.h"
#include "text.h"

namespace tallowick {
namespace {

struct Played {
    double seen = 0;  // in seconds since 1970
    std::string market;
};

std::vector<Played> read_played(const fs::path& companionFile) {
    const ReturnsFreeMemory afterwards;
    std::vector<Played> played;
    const auto database = parse_recordings(read_file(companionFile).value_or(""), {"characters"});
    if (!database) return played;
    for (const auto& entry : (*database)->table("characters")) {
        const auto& character = entry.table();
        const auto realm = character.text("realm");
        const auto seen = character.number("lastSeen").value_or(0);
        if (realm.empty() || seen <= 0) continue;
        played.push_back({seen, normalize_realm_key(realm, character.table("armory").text("faction"))});
    }
    return played;
}

}  // namespace

std::vector<std::string> played_markets(const WowClient& client) {
    static MadeOfFiles<std::vector<Played>> known;
    std::vector<Played> played;
    for (const auto& found : find_companion_saved_variables(client)) {
        std::ranges::copy(
            known.get(found.file, [&] { return read_played(found.file); }), std::back_inserter(played));
    }
    std::ranges::stable_sort(played, std::greater(), &Played::seen);
    std::vector<std::string> markets;
    for (const auto& [seen, market] : played) {
        if (!has_ignoring_case(markets, market)) markets.push_back(market);
    }
    const auto realm = markets.empty() ? game_setting(client, "realmName") : "";
    if (!realm.empty()) markets.push_back(realm);
    return markets;
}

}  // namespace tallowick
