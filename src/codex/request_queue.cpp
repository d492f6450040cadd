/*
 * Writes two small Lua files into the folder of the companion's codex module: the queue of items
 * to look up and the name of the desktop's ledger. The queue joins the server's missing items with
 * the market items and leaves out ids for which the ledger already holds a digest. Neither file is
 * touched if the folder is missing or the text is the same. A new ledger has to pass through
 * `name_ledger` first, because `write_codex_ledger_name` writes nothing while the id is empty.
 */
#include "request_queue.h"

#include <chrono>

#include "digest.h"
#include "files.h"
#include "lua.h"
#include "text.h"

namespace tallowick {
namespace {

using namespace std::chrono_literals;
using ItemIds = std::set<std::uint32_t>;

// The folder of the companion's codex module; empty if it is not installed.
std::optional<fs::path> collector_folder(const WowClient& client) {
    auto folder = fs::path(client.addonsPath) / "TallowickCompanion_Codex";
    std::error_code error;
    return fs::is_directory(folder, error) ? std::optional(std::move(folder)) : std::nullopt;
}

void replace_if_changed(const fs::path& file, const std::string& text) {
    // If the file cannot be read, the comparison with the text fails as well, so a missing file is
    // created here.
    if (read_file(file) != text) replace_file(file, text);
}

ItemIds missing_items(HttpClient& http, const std::string& server, const std::string& flavor) {
    constexpr std::uint64_t lastItem = 4'999'999;
    ItemIds ids;
    try {
        const auto answer = http.send({.url = server + "/api/v1/db/missing-market-items",
            .query = {{"flavor", flavor}, {"limit", "15000"}},
            .timeLimit = 4s});
        const auto body = answer.ok() ? try_read_json<JsonValue>(answer.body) : std::nullopt;
        const auto* list = body && body->find("itemIds") ? body->find("itemIds")->list() : nullptr;
        for (const auto& value : list ? *list : JsonValue::List()) {
            const auto* id = std::get_if<std::uint64_t>(&value.held);
            // The range is checked before the cast to 32 bits, so a huge number cannot wrap round
            // into the id of another item.
            if (id && *id >= 1 && *id <= lastItem) ids.insert(static_cast<std::uint32_t>(*id));
        }
    } catch (const HttpFailure&) {
        // If the server does not answer, the next run asks it again.
    }
    return ids;
}

ItemIds recorded_items(const CodexSyncLedger& ledger, const std::string& flavor) {
    ItemIds ids;
    for (const auto& [path, cursor] : ledger.files) {
        // A file whose flavor is not known yet counts for every flavor.
        if (!cursor.cachedFlavor.empty() && cursor.cachedFlavor != flavor) continue;
        for (const auto& [key, hash] : cursor.itemHashes) {
            if (const auto id = parse_whole<std::uint32_t>(key)) ids.insert(*id);
        }
    }
    return ids;
}

std::string queue_text(const std::string& flavor, const ItemIds& wanted, const ItemIds& recorded) {
    constexpr std::size_t mostItems = 20000;
    std::string ids;
    std::size_t count = 0;
    for (const auto id : wanted) {
        if (recorded.contains(id)) continue;
        ids += (ids.empty() ? "" : ",") + std::to_string(id);
        // Only ids that are written count towards the limit, not those skipped as recorded. The
        // set is sorted, so the lowest ids are kept.
        if (++count == mostItems) break;
    }
    return "TallowickCodexQueue = { flavor = " + escape_lua_string(flavor) +
           ", count = " + std::to_string(count) + ", itemIds = {" + ids + "} }\n";
}

}  // namespace

void write_codex_queue(HttpClient& http, const std::string& server, const WowClient& client,
    const std::string& flavor, const CodexSyncLedger& ledger, const MarketItemIds& marketItems) {
    const auto folder = collector_folder(client);
    if (!folder) return;
    auto wanted = missing_items(http, server, flavor);
    if (marketItems) wanted.merge(marketItems());
    // An empty list is written too and replaces the previous queue. In that case there is nothing
    // to filter, so the ledger's files are not searched.
    const auto text = queue_text(flavor, wanted, wanted.empty() ? ItemIds() : recorded_items(ledger, flavor));
    replace_if_changed(*folder / "TallowickCodexQueue.lua", text);
}

bool name_ledger(const WowClient& client, CodexSyncLedger& ledger) {
    if (!ledger.id.empty() || !collector_folder(client)) return false;
    ledger.id = to_hex(random_bytes(8));
    return true;
}

void write_codex_ledger_name(const WowClient& client, const CodexSyncLedger& ledger) {
    const auto folder = collector_folder(client);
    if (folder && !ledger.id.empty())
        replace_if_changed(*folder / "TallowickCodexLedger.lua",
            "TallowickCodexLedger = " + escape_lua_string(ledger.id) + "\n");
}

}  // namespace tallowick
