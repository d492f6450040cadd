#include "sync.h"

#include <algorithm>
#include <limits>
#include <map>
#include <mutex>
#include <utility>

#include "app_config.h"
#include "armory.h"
#include "digest.h"
#include "files.h"
#include "flavors.h"
#include "large_pages.h"
#include "logout_files.h"
#include "lua_fields.h"
#include "people.h"
#include "recordings.h"
#include "session.h"
#include "spool.h"
#include "text.h"
#include "upload.h"
#include "zones.h"

namespace tallowick {
namespace {

// What a single run finds in the companion's files of a client.
class Reading {
public:
    Reading(const WowClient& client, CodexSyncLedger& ledger) : client_(client), ledger_(ledger) {
        // Several clients may share one file through links. Such a file has only one cursor.
        for (const auto& found : find_companion_saved_variables(client)) read(canonical_or_same(found.file));
    }

    std::string flavor() const { return flavor_; }

    // The digest of all files together; empty if there are none.
    std::optional<std::string> finish_digest() {
        return isEmpty_ ? std::nullopt : std::optional(digest_.finish_hex());
    }

    // Returns whether a file has changed or moved since the last run.
    bool has_changes() const { return !found_.empty() || hasMoved_; }

    void spool_into(CodexLocalSpool& spool) {
        for (auto& [flavor, found] : found_) {
            if (!found.records.empty()) {
                auto& batch = spool.flavors[flavor];
                for (const auto& digest : found.digests) add_watermark(batch, digest);
                merge_into_spool(batch, found.realm, std::move(found.records));
            }
            if (!found.characters.empty())
                merge_into_spool(spool.armoryByFlavor[flavor], std::move(found.characters));
        }
    }

    CodexSyncStatus status;

private:
    void read(const fs::path& path) {
        auto bytes = read_file(path);
        if (!bytes || !is_whole(*bytes)) return;  // the game may be writing the file now
        const auto name = to_utf8(path.native());
        const auto fileDigest = sha256_hex(*bytes);
        isEmpty_ = false;
        digest_.update(name + ":");
        digest_.update(*bytes);
        digest_.update("\n");

        const auto isSame = [&](const FileSyncCursor& cursor) { return cursor.lastFileSha256 == fileDigest; };
        take_over(name, [&](const auto& file) {
            return isSame(file.second) ? Closeness(1, newest_time(file.second)) : Closeness();
        });
        const auto known = ledger_.files.find(name);
        const bool isUnchanged = known != ledger_.files.end() && isSame(known->second);
        if (isUnchanged && !known->second.cachedFlavor.empty())
            flavor_ = normalize_codex_flavor(client_.flavor, known->second.cachedFlavor);
        if (!isUnchanged && !collect(std::move(*bytes), name, fileDigest)) return;
        count(ledger_.files[name]);
    }

    // How well a cursor fits a file. Returns nothing if the cursor has not read the file's content.
    using Closeness = std::pair<std::uint64_t, std::uint64_t>;

    // Players move the game's folder and copy settings from one account or game to another. So a file
    // continues from the cursor that fits best. That is its own one, unless another knows more of the
    // content.
    template <class Measure>
    void take_over(const std::string& name, const Measure& closeness_of) {
        const auto own = ledger_.files.find(name);
        auto known = own;
        auto best = own == ledger_.files.end() ? Closeness() : closeness_of(*own);
        best.second = std::numeric_limits<std::uint64_t>::max();
        for (auto file = ledger_.files.begin(); file != ledger_.files.end(); ++file) {
            const auto closeness = file == own ? Closeness() : closeness_of(*file);
            if (closeness <= best) continue;
            best = closeness;
            known = file;
        }
        if (known == own) return;
        auto cursor = is_there(known->first) ? known->second : std::move(known->second);
        if (!is_there(known->first)) ledger_.files.erase(known);
        ledger_.files.insert_or_assign(name, std::move(cursor));
        hasMoved_ = true;
    }

    // Returns false if the file has no data of the companion.
    bool collect(std::string bytes, const std::string& name, const std::string& fileDigest) {
        const auto database =
            parse_recordings(std::move(bytes), {"codex", "characters", "game", "elsewhere"});
        if (!database || !((*database)->find("codex") || (*database)->find("characters"))) return false;
        const auto flavor = trim((*database)->table("codex").text("flavor"));
        if (!flavor.empty()) flavor_ = normalize_codex_flavor(client_.flavor, flavor);
        const auto games = recorded_games(**database);
        set_aside(name, flavor_of(games.front().game));
        for (const auto& [game, recordings] : games) {
            const auto of_game = [&](const std::string& text) {
                return &recordings == &**database ? text : name_elsewhere(text, game);
            };
            collect_game(recordings, flavor_of(game), of_game(name), of_game(fileDigest));
        }
        return true;
    }

    // If a file has recordings of several games, each has a cursor. The one of the game that was played last
    // has the file's name.
    static std::string name_elsewhere(const std::string& name, std::string_view game) {
        return name + "/" + std::string(game);
    }

    // Renames the cursor of a file if the player has gone on in another game.
    void set_aside(const std::string& name, const std::string& game) {
        const auto known = ledger_.files.find(name);
        const auto former = known == ledger_.files.end() ? "" : known->second.cachedFlavor;
        if (former.empty() || former == game) return;
        auto cursor = std::move(known->second);
        ledger_.files.erase(known);
        ledger_.files.insert_or_assign(name_elsewhere(name, former), std::move(cursor));
    }

    void collect_game(const LuaTable& recordings, const std::string& game, const std::string& name,
        const std::string& digest) {
        // If the player went on playing with copies of a file, several cursors may know its beginning. The
        // one that has read the least after that fits best.
        const auto& codex = recordings.table("codex");
        take_over(name, [&](const auto& file) {
            const auto common = common_time(codex, file.second, !is_there(file.first));
            return common ? Closeness(common, ~newest_time(file.second)) : Closeness();
        });
        auto& cursor = ledger_.files[name];
        cursor.lastFileSha256 = digest;
        cursor.cachedFlavor = game;
        auto& found = found_[game];
        found.digests.push_back(digest);
        if (!found.realm) found.realm = lua_trimmed_string(codex.text("realm"));
        // The data were recorded for another ledger, which counts them: the one of another machine, or one
        // that was lost. The characters in it may belong to somebody else whose settings the player has
        // downloaded.
        const auto is_ours = [&](std::string_view ledger) { return ledger.empty() || ledger == ledger_.id; };
        const auto ledger = codex.text("ledger");
        const auto are_ours = [&](const LuaTable& character) {
            const auto* own = character.find("ledger");  // older companions do not store this
            return is_ours(own ? own->text() : ledger);
        };
        auto& newest = ledger_.characterTimes[game];
        collect_armory_characters(
            recordings.table("characters"), found.realm, are_ours, cursor, newest, found.characters);
        CodexRecords records;
        collect_codex_records(codex, cursor, records, !is_ours(ledger));
        leave_out_readers(recordings, records.quests);
        translate_zones(codex.table("zoneMaps"), records);
        found.records.add(std::move(records));
    }

    // The server's name for a game in the client's files. Test realms have names of their own.
    std::string flavor_of(std::string_view game) const {
        const bool isOwn = game.empty() || game == traits_of(client_.flavor).scope;
        return isOwn ? flavor_ : std::string(game);
    }

    void count(const FileSyncCursor& cursor) {
        status.localItemsTracked += cursor.cachedLocalItems;
        status.localQuestsTracked += cursor.cachedLocalQuests;
        status.localNpcsTracked += cursor.cachedLocalNpcs;
        status.localObjectsTracked += cursor.cachedLocalObjects;
        status.localSpellsTracked += cursor.cachedLocalSpells;
    }

    const WowClient& client_;
    CodexSyncLedger& ledger_;
    Sha256 digest_;
    bool isEmpty_ = true;
    bool hasMoved_ = false;
    std::string flavor_ = normalize_codex_flavor(client_.flavor, "");

    // What is new in the files of one game.
    struct Found {
        std::optional<std::string> realm;
        CodexRecords records;
        std::vector<OutgoingArmoryCharacter> characters;
        std::vector<std::string> digests;  // the digests of the files that were read again
    };
    std::map<std::string, Found> found_;  // by the server's name for the game
};

// Each account at the server has characters of its own. After the player has signed in with another one, all
// files are read again, and what this account does not have yet is sent to it.
void change_account(SyncStore& files, const std::string& account) {
    auto& ledger = files.ledger();
    if (ledger.armoryAccount == account) return;
    const auto former = std::exchange(ledger.armoryAccount, account);
    if (former.empty()) return;  // older versions did not store it
    // The new account gets what is still waiting. Then it is not known what the former one has.
    const bool isKnown = files.spool().armoryByFlavor.empty();
    for (auto& [path, cursor] : ledger.files) {
        auto& others = cursor.armoryHashesOfOthers;
        auto hashes = std::exchange(cursor.armoryCharHashes, std::move(others[account]));
        others.erase(account);
        if (isKnown) others[former] = std::move(hashes);
        cursor.lastFileSha256.clear();
    }
}

template <class Value>
std::optional<Value> value_under(const Known<Value>& known, const std::string& key) {
    const auto found = known.find(key);
    return found == known.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace

CodexSyncStatus sync_codex(
    const AppStore& store, HttpClient& http, const WowClient& client, const MarketItemIds& marketItems) {
    static std::mutex oneRunAtATime;  // all flavors share the ledger and the spool
    const std::lock_guard turn(oneRunAtATime);
    const ReturnsFreeMemory afterwards;

    SyncStore files(store.app_data_dir());
    const auto config = store.read_config();
    const auto session = current_session(config);
    if (session) change_account(files, std::to_string(session->user.id));
    Reading reading(client, files.ledger());
    const auto close = [&] {
        leave_out_people(files.spool());
        return close_batches(files.spool());
    };
    {
        const ReturnsFreeMemory beforeSending;
        if (reading.has_changes()) reading.spool_into(files.spool());
        const bool isClosed = session && close();
        const bool isNamed = name_ledger(client, files.ledger());
        // Older versions did not store how much is waiting.
        const bool isCounted = files.ledger().pending || files.ledger().files.empty();
        if (reading.has_changes() || isClosed || isNamed || !isCounted) files.save();
    }
    write_codex_ledger_name(client, files.ledger());
    const auto server = server_base_url(config);
    const auto flavor = reading.flavor();
    write_codex_queue(http, server, client, flavor, files.ledger(), marketItems);

    auto status = reading.status;
    status.requiresAuth = !session;
    if (session) {
        const auto send = [&] {
            upload_spool(http, server, session->token, session->user.battletag, flavor, files, status);
        };
        send();
        if (close()) {  // some records had to wait until an earlier batch was answered
            files.save();
            send();
        }
    }
    static_cast<PendingRecords&>(status) = files.pending();
    status.clientId = client.id;
    status.fileSha256 = reading.finish_digest();
    status.batchSha256 = value_under(files.ledger().lastUploadedBatchSha256, flavor);
    status.lastUploadedAt = value_under(files.ledger().lastUploadedAt, flavor);
    return status;
}

std::string normalize_codex_flavor(Flavor flavor, std::string_view companionFlavor) {
    if (flavor != Flavor::unknown) return std::string(text_of(flavor));
    constexpr std::pair<std::string_view, std::string_view> others[] = {{"", "forever"},
        {"mop", "classic"},
        {"cata", "classic"},
        {"wotlk", "classic"},
        {"tbc", "classic_anniversary"},
        {"vanilla", "classic_era"},
        {"retail_ptr", "retail"},
        {"retail_beta", "retail"}};
    const auto named = ascii_lower(trim(companionFlavor));
    for (const auto& [written, key] : others) {
        if (named == written) return std::string(key);
    }
    return named;
}

}  // namespace tallowick
