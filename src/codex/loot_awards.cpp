#include "loot_awards.h"

#include <algorithm>
#include <cstdint>
#include <set>
#include <string>

#include "app_config.h"
#include "digest.h"
#include "failure.h"
#include "file_stamps.h"
#include "game_scope.h"
#include "json_file.h"
#include "lua_fields.h"
#include "recordings.h"
#include "region.h"
#include "session.h"
#include "sync_store.h"

namespace tallowick {
namespace {

using AwardKeys = std::set<std::string, std::less<>>;

struct LootAward {
    std::string itemName;
    std::string bossName;
    std::string awardedTo;
    std::string response;
    std::string note;
    std::string awardedBy;
    std::string realm;
    std::int64_t itemId = 0;
    std::int64_t ts = 0;
    std::string ledger;  // identifies the machine that sends the award or has already sent it
};

struct LootAwardUpload {
    std::int64_t awarded_at = 0;
    std::string awarded_to;
    std::string boss_name;
    std::int64_t item_id = 0;
    std::string item_name;
    std::string note;
    std::string response;
};

constexpr auto describe(Type<LootAwardUpload>) {
    return record(field<&LootAwardUpload::awarded_at>,
        field<&LootAwardUpload::awarded_to>,
        field<&LootAwardUpload::boss_name>,
        field<&LootAwardUpload::item_id>,
        field<&LootAwardUpload::item_name>,
        field<&LootAwardUpload::note>,
        field<&LootAwardUpload::response>);
}

// The loot awards in one of the companion's files, the oldest first. Older awards do not name their machine,
// so that comes from the codex data in the same file.
std::vector<LootAward> read_loot_awards(std::string savedVariables, Flavor flavor) {
    const auto codexLedger = recorded_ledger(savedVariables);
    const auto database = parse_recordings(std::move(savedVariables), {"lootCouncil", "game", "elsewhere"});
    std::vector<LootAward> awards;
    if (!database) return awards;
    for (const auto& entry : recordings_of(**database, flavor).table("lootCouncil").table("awards")) {
        const auto& table = entry.table();
        const auto* ledger = table.find("ledger");
        LootAward award{.ledger = ledger ? std::string(ledger->text()) : codexLedger};
        take(table, "itemName", award.itemName);
        take(table, "bossName", award.bossName);
        take(table, "awardedTo", award.awardedTo);
        take(table, "response", award.response);
        take(table, "note", award.note);
        take(table, "awardedBy", award.awardedBy);
        take(table, "realm", award.realm);
        take(table, "itemId", award.itemId);
        award.ts = to_whole(table.number("ts").value_or(0));
        if (!award.itemName.empty() && !award.awardedTo.empty()) awards.push_back(std::move(award));
    }
    std::ranges::stable_sort(awards, {}, &LootAward::ts);
    return awards;
}

// A key that identifies an award.
std::string loot_award_key(const LootAward& award) {
    return sha256_hex(std::to_string(award.itemId) + "|" + award.itemName + "|" + award.awardedTo + "|" +
                      award.realm + "|" + std::to_string(award.ts));
}

// The awards of all accounts of a client, without duplicates.
std::vector<LootAward> collect_loot_awards(const WowClient& client) {
    static MadeOfFiles<std::vector<LootAward>> awardsIn;
    std::vector<LootAward> awards;
    AwardKeys known;
    for (const auto& [file, account] : find_companion_saved_variables(client)) {
        const auto read = [&] { return read_loot_awards(read_file(file).value_or(""), client.flavor); };
        for (auto& award : awardsIn.get(file, read)) {
            if (known.insert(loot_award_key(award)).second) awards.push_back(std::move(award));
        }
    }
    return awards;
}

struct GuildEntry {
    std::int64_t id = 0;
    GameScope scope;
};

// A guild without a valid id cannot get anything from the server.
std::optional<GuildEntry> parse_guild_entry(const std::string& region, const JsonValue& guild) {
    const auto text = [&](std::string_view key) {
        const auto* value = guild.find(key);
        return value && value->text() ? *value->text() : std::string();
    };
    const auto* id = guild.find("id");
    if (!id) return std::nullopt;
    try {
        return GuildEntry{read_json<std::int64_t>(*id),
            build_game_scope(text("flavor"), region, text("ruleset"), text("realm"))};
    } catch (const JsonError&) {
        return std::nullopt;
    }
}

std::vector<GuildEntry> fetch_guilds(
    HttpClient& http, const std::string& server, const HttpHeaders& headers, const std::string& region) {
    std::vector<GuildEntry> guilds;
    const auto answer = http.send({.url = server + "/api/v1/guilds", .headers = headers});
    note_refusal(answer);
    const auto body = answer.ok() ? try_read_json<JsonValue>(answer.body) : std::nullopt;
    const auto* list = body && body->find("guilds") ? body->find("guilds")->list() : nullptr;
    for (const auto& entry : list ? *list : JsonValue::List()) {
        if (auto guild = parse_guild_entry(region, entry)) guilds.push_back(std::move(*guild));
    }
    return guilds;
}

// The guild of the award's realm, else one of the same flavor, else the first.
const GuildEntry& choose_guild(const std::vector<GuildEntry>& guilds, const GameScope& scope) {
    const auto same = std::ranges::find_if(
        guilds, [&](const GuildEntry& guild) { return same_game_scope(guild.scope, scope); });
    if (same != guilds.end()) return *same;
    const auto sameFlavor = std::ranges::find_if(
        guilds, [&](const GuildEntry& guild) { return guild.scope.flavor == scope.flavor; });
    return sameFlavor != guilds.end() ? *sameFlavor : guilds.front();
}

bool post_award(HttpClient& http, const std::string& server, HttpHeaders headers, const GuildEntry& guild,
    const LootAward& award) {
    headers.emplace_back("Content-Type", "application/json");
    const LootAwardUpload body{.awarded_at = award.ts,
        .awarded_to = award.awardedTo,
        .boss_name = award.bossName,
        .item_id = award.itemId,
        .item_name = award.itemName,
        .note = award.note,
        .response = award.response};
    try {
        return http
            .send({.method = "POST",
                .url = server + "/api/v1/guilds/" + std::to_string(guild.id) + "/loot-awards",
                .headers = std::move(headers),
                .body = write_json(body)})
            .ok();
    } catch (const HttpFailure&) {
        return false;
    }
}

// If there are too many keys, the oldest are removed. First go those of awards that are in no client's file
// any more.
void forget_old(AwardKeys& keys, const std::vector<WowClient>& clients) {
    constexpr std::size_t mostKeys = 2000;
    if (keys.size() <= mostKeys) return;
    AwardKeys held;
    for (const auto& client : clients) {
        for (const auto& award : collect_loot_awards(client)) held.insert(loot_award_key(award));
    }
    std::erase_if(keys, [&](const std::string& key) { return !held.contains(key); });
    while (keys.size() > mostKeys) keys.erase(keys.begin());
}

// If the player restores settings from another machine, they contain awards which that machine has already
// sent. After the next game they would look like new ones from here, so they are marked as sent now.
void leave_to_other_machines(
    const std::string& ownLedger, JsonFile<AwardKeys>& synced, std::vector<LootAward>& awards) {
    AwardKeys theirs;
    std::erase_if(awards, [&](const LootAward& award) {
        const bool isTheirs = !award.ledger.empty() && award.ledger != ownLedger;
        if (isTheirs) theirs.insert(loot_award_key(award));
        return isTheirs;
    });
    if (theirs.empty()) return;
    if (const auto error = synced.change([&](AwardKeys& keys) { keys.merge(theirs); }))
        throw Failure("Failed saving synced loot awards: " + error.message());
}

}  // namespace

void sync_loot_awards(const AppStore& store, HttpClient& http, const Events& events, const WowClient& client,
    const std::vector<WowClient>& clients) {
    const auto config = store.read_config();
    const auto session = current_session(config);
    if (!session) return;
    auto awards = collect_loot_awards(client);
    if (awards.empty()) return;
    // If the file exists but cannot be opened, the sync stops. Otherwise every award would be sent again.
    JsonFile<AwardKeys> synced(store.app_data_dir() / "loot_council_synced.json");
    const auto error = synced.change([&](const AwardKeys& keys) {
        std::erase_if(awards, [&](const LootAward& award) { return keys.contains(loot_award_key(award)); });
    });
    if (error) throw Failure("Failed reading synced loot awards: " + error.message());
    const auto ledger = awards.empty() ? std::nullopt : ledger_name(store.app_data_dir());
    if (ledger) leave_to_other_machines(*ledger, synced, awards);
    if (!ledger || awards.empty()) return;

    const auto server = server_base_url(config);
    const auto headers = bearer(session->token);
    const auto region = region_of(config, client);
    const auto guilds = fetch_guilds(http, server, headers, region);
    if (guilds.empty()) return;
    std::size_t count = 0;
    for (const auto& award : awards) {
        const auto scope = game_scope_for_flavor(client.flavor, region, "", award.realm);
        const auto& guild = choose_guild(guilds, scope);
        if (!post_award(http, server, headers, guild, award)) continue;
        const auto unsaved = synced.change([&](AwardKeys& keys) { keys.insert(loot_award_key(award)); });
        // An award that was sent but not marked would be sent again each time. So nothing is sent until marks
        // can be saved.
        if (unsaved) throw Failure("Failed saving synced loot awards: " + unsaved.message());
        ++count;
    }
    if (count == 0) return;
    synced.change([&](AwardKeys& keys) { forget_old(keys, clients); });
    events.emit(lootAwardsUploaded, count);
}

}  // namespace tallowick
