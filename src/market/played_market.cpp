#include "played_market.h"

#include "file_stamps.h"
#include "large_pages.h"
#include "realm_key.h"
#include "recordings.h"
#include "region.h"

namespace tallowick {
namespace {

struct Played {
    double seen = 0;  // in seconds since 1970
    std::string market;
};

Played last_played(const fs::path& companionFile) {
    const ReturnsFreeMemory afterwards;
    Played last;
    const auto database = parse_recordings(read_file(companionFile).value_or(""), {"characters"});
    if (!database) return last;
    for (const auto& entry : (*database)->table("characters")) {
        const auto& character = entry.table();
        const auto realm = character.text("realm");
        const auto seen = character.number("lastSeen").value_or(0);
        if (realm.empty() || seen <= last.seen) continue;
        last = {seen, normalize_realm_key(realm, character.table("armory").text("faction"))};
    }
    return last;
}

}  // namespace

std::string played_market(const WowClient& client) {
    static MadeOfFiles<Played> known;
    Played last;
    for (const auto& found : find_companion_saved_variables(client)) {
        const auto played = known.get(found.file, [&] { return last_played(found.file); });
        if (played.seen > last.seen) last = played;
    }
    return last.market.empty() ? game_setting(client, "realmName") : last.market;
}

}  // namespace tallowick
