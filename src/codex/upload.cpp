/*
 * Sends what waits in the spool to the server and strikes out what was accepted. `upload_spool`
 * packs the closed batches on a second thread while it sends the characters itself. They need no
 * lock, because the second thread only reads `sent` and the ledger, and the first changes only
 * `armoryByFlavor` until the packing is done. The batches then go out one after another, and each
 * accepted one is noted in the ledger, removed from the spool and saved before the next.
 */
#include "upload.h"

#include <algorithm>
#include <future>

#include "clock.h"
#include "digest.h"
#include "failure.h"
#include "gzip.h"
#include "service_answer.h"
#include "session.h"
#include "url.h"

namespace tallowick {
namespace {

struct IngestResp {
    std::uint64_t itemsUpserted = 0;
    std::uint64_t questsUpserted = 0;
    std::uint64_t npcsUpserted = 0;
    std::uint64_t objectsUpserted = 0;
    std::uint64_t spellsUpserted = 0;
    std::int64_t dropSamplesAdded = 0;
};

constexpr auto describe(Type<IngestResp>) {
    return record(field<&IngestResp::itemsUpserted>,
        field<&IngestResp::questsUpserted>,
        field<&IngestResp::npcsUpserted>,
        field<&IngestResp::objectsUpserted>(or_default),
        field<&IngestResp::spellsUpserted>(or_default),
        field<&IngestResp::dropSamplesAdded>);
}

// Writes the body of an upload. The body has a digest before its lists, which is calculated from the same
// bytes. So the lists are only written once.
class IngestBatch {
public:
    // The digest covers a JSON list of its own, with the flavor, the realm, the lists of records
    // and the watermarks. The contributor is not part of it, so the same records give the same
    // digest whoever sends them.
    IngestBatch(const std::string& flavor, const std::string& battletag, const SpooledFlavorBatch& spooled) {
        writer_.begin_object();
        add("flavor", flavor);
        if (spooled.realm) add("realm", *spooled.realm);
        add("contributor", battletag);
        add("batchSha256", std::string(digestSize, '0'));
        // The last character is the closing quote. In a text of 200 characters it is at 199, and
        // the 64 digits fill 135 to 198. The position stays valid because text is only appended
        // until the digest is put in.
        digestEnd_ = writer_.text().size() - 1;

        digest_.update("[" + write_json(flavor) + "," + write_json(spooled.realm));
        add_list("items", spooled.items, &OutgoingIngestItem::id, true);
        add_list("quests", spooled.quests, &OutgoingIngestQuest::id, true);
        add_list("npcs", spooled.npcs, &OutgoingIngestNpc::id, true);
        add_list("objects", spooled.objects, &OutgoingIngestObject::id);
        add_list("spells", spooled.spells, &OutgoingIngestSpell::id);
        add_list("recipes", spooled.recipes, &OutgoingIngestRecipe::spellId);
        add_list("zoneMaps", spooled.zoneMaps, &OutgoingIngestZoneMap::zone);
        digest_.update("," + write_json(spooled.sourceWatermarks) + "]");
        writer_.end_object();

        digest = digest_.finish_hex();
        body = writer_.take();
        body.replace(digestEnd_ - digestSize, digestSize, digest);
    }

    std::string body, digest;

private:
    static constexpr std::size_t digestSize = 64;

    void add(std::string_view key, const std::string& value) {
        writer_.key(key);
        writer_.string(value);
    }

    // The records, sorted by this member. Some lists are left out if they are empty.
    template <class Record, class Value>
    void add_list(std::string_view key, const Known<Record>& records, Value Record::* order,
        bool isAlwaysThere = false) {
        digest_.update(",");
        // A list that is left out of the body still counts as `[]` in the digest, so the lists
        // after it keep their places there.
        if (records.empty() && !isAlwaysThere) return digest_.update("[]");
        std::vector<const Record*> sorted;
        sorted.reserve(records.size());
        for (const auto& [id, record] : records) sorted.push_back(&record);
        // The tables have no fixed order. Without sorting, the same records could give another
        // digest in the next run, and `pack_batches` would not recognize a batch that was already
        // accepted.
        std::ranges::sort(sorted, {}, [&](const Record* record) { return record->*order; });

        writer_.key(key);
        const auto begin = writer_.text().size();
        writer_.begin_array();
        for (const auto* record : sorted) {
            writer_.element();
            write_value(writer_, *record);
        }
        writer_.end_array();
        digest_.update(writer_.text().substr(begin));
    }

    JsonWriter writer_;
    Sha256 digest_;
    std::size_t digestEnd_ = 0;
};

void add(CodexSyncStatus& status, const IngestResp& accepted) {
    status.uploadedItems += accepted.itemsUpserted;
    status.uploadedQuests += accepted.questsUpserted;
    status.uploadedNpcs += accepted.npcsUpserted;
    status.uploadedObjects += accepted.objectsUpserted;
    status.uploadedSpells += accepted.spellsUpserted;
    status.uploadedDropSamples += accepted.dropSamplesAdded;
}

struct PackedBatch {
    std::string flavor;
    std::string digest;
    // Empty if the server already has this batch, because only the spool could not be saved then.
    std::string gzip;
};

// The waiting batches. Those of the run's own flavor come first.
std::vector<PackedBatch> pack_batches(const CodexLocalSpool& spool, const CodexSyncLedger& ledger,
    const std::string& battletag, const std::string& flavor) {
    constexpr int level = 6;
    std::vector<PackedBatch> packed;
    for (const auto& [name, spooled] : spool.sent) {
        const IngestBatch batch(name, battletag, spooled);
        const auto last = ledger.lastUploadedBatchSha256.find(name);
        // Only the last accepted batch of a flavor is remembered. If this one equals it,
        // compressing is skipped, and `upload_spool` removes the batch without sending it.
        const bool isKnown = last != ledger.lastUploadedBatchSha256.end() && last->second == batch.digest;
        packed.push_back({name, batch.digest, isKnown ? "" : to_gzip(batch.body, level)});
    }
    // `false` sorts before `true`: if the run's flavor is "b" and the batches are a, b and c, the
    // order is b, a, c.
    std::ranges::sort(packed, {}, [&](const PackedBatch& batch) {
        return std::pair(batch.flavor != flavor, batch.flavor);
    });
    return packed;
}

struct KnownCharacter {
    std::uint64_t syncedAt = 0;
};

constexpr auto describe(Type<KnownCharacter>) { return record(field<&KnownCharacter::syncedAt>(mayBeNull)); }

// Removes the characters that the server got after their snapshot was taken, from another computer for
// example. Returns false if it does not tell that now.
bool leave_out_older(HttpClient& http, const std::string& server, const std::string& flavor,
    Known<OutgoingArmoryCharacter>& characters) {
    // The requests are all started before the first answer is awaited, so they can overlap. The
    // keys are copied because the second loop erases characters.
    std::vector<std::pair<std::string, std::future<HttpResponse>>> answers;
    for (const auto& [key, character] : characters) {
        // Without a time there is nothing to compare, so the character is sent without asking.
        if (!character.recordedAt) continue;
        const auto name = percent_encode(character.realm) + "/" + percent_encode(character.name);
        answers.emplace_back(key,
            http.start({.url = server + "/api/v1/armory/character/" + name, .query = {{"flavor", flavor}}}));
    }
    bool isTold = true;
    for (auto& [key, pending] : answers) {
        const auto answer = pending.get();
        // A status of 500 or more leaves the question open, and the caller then sends no
        // characters of this flavor. Other refusals, such as a 404, count as told, and the
        // character stays in the list.
        isTold = isTold && answer.status < 500;
        const auto known = answer.ok() ? try_read_json<KnownCharacter>(answer.body) : std::nullopt;
        if (!known) continue;
        // Compares by the server's clock, because this computer's may be wrong by more than an evening.
        const auto now = unix_time_secs();
        // At 1000 on this computer, a snapshot from 900 has an age of 100. If the server's clock
        // says 5000, a state synced at 4950 is newer (5000 < 5050) and the character is dropped.
        // With 4800 it stays, because 5000 < 4900 is false. `min` makes the age 0 if the
        // snapshot's time lies ahead of this clock, as the subtraction must not go below zero.
        const auto age = now - std::min(now, *characters.at(key).recordedAt);
        if (answer.date().value_or(now) < known->syncedAt + age) characters.erase(key);
    }
    return isTold;
}

// Returns whether the server accepted the characters. If not, they are sent again next time.
bool send_characters(HttpClient& http, const std::string& server, const HttpHeaders& headers,
    const std::string& flavor, Known<OutgoingArmoryCharacter>& characters) {
    try {
        if (!leave_out_older(http, server, flavor, characters)) return false;
        if (characters.empty()) return true;
        // The keys of this body are sorted at every level.
        JsonValue::List list;
        // Each character is copied, so the spool keeps `recordedAt` for the next comparison if
        // this request fails.
        for (auto [key, character] : characters) {
            character.recordedAt.reset();  // only for this program
            list.push_back(read_json<JsonValue>(write_json(character)));
        }
        const JsonValue body{JsonValue::Object{{"characters", {std::move(list)}}, {"flavor", {flavor}}}};
        return http
            .send({.method = "POST",
                .url = server + "/api/v1/armory/sync-companion",
                .headers = headers,
                .body = write_json(body)})
            .ok();
    } catch (const HttpFailure&) {
        return false;
    }
}

IngestResp send_batch(HttpClient& http, const std::string& server, HttpHeaders headers, std::string packed) {
    static const ServiceWording wording{"Failed uploading Codex discoveries: {}",
        "Tallowick Cloud refused the Codex discoveries (HTTP {})",
        "Invalid answer from Tallowick Cloud to the Codex discoveries: {}"};
    // `headers` is a copy, so the entry does not pile up when several batches are sent.
    headers.emplace_back("Content-Encoding", "gzip");
    return read_answer<IngestResp>(wording, [&] {
        auto answer = http.send({.method = "POST",
            .url = server + "/api/v1/db/ingest",
            .headers = std::move(headers),
            .body = std::move(packed)});
        note_refusal(answer);
        return answer;
    });
}

}  // namespace

void upload_spool(HttpClient& http, const std::string& server, const std::string& token,
    const std::string& battletag, const std::string& flavor, SyncStore& store, CodexSyncStatus& status) {
    auto& spool = store.spool();
    // Packing takes a while, so it runs on a thread of its own.
    auto packed = std::async(
        std::launch::async, [&] { return pack_batches(spool, store.ledger(), battletag, flavor); });
    auto headers = bearer(token);
    headers.emplace_back("Content-Type", "application/json");
    for (auto& [name, characters] : spool.armoryByFlavor) {
        if (!send_characters(http, server, headers, name, characters)) continue;
        status.uploadedCharacters += characters.size();
        characters.clear();
    }
    const auto taken =
        std::erase_if(spool.armoryByFlavor, [](const auto& waiting) { return waiting.second.empty(); });
    auto batches = packed.get();
    bool isSaved = taken == 0;

    std::optional<Failure> failure;  // the first error
    for (auto& batch : batches) {
        if (!batch.gzip.empty()) {
            try {
                add(status, send_batch(http, server, headers, std::move(batch.gzip)));
            } catch (const Failure& reason) {
                if (!failure) failure = reason;
                continue;
            }
            store.ledger().lastUploadedBatchSha256[batch.flavor] = batch.digest;
            store.ledger().lastUploadedAt[batch.flavor] = unix_time_secs();
        }
        // Saving after each batch means that a crash later in the loop does not bring this one
        // back.
        spool.sent.erase(batch.flavor);
        store.save();
        isSaved = true;
    }
    // Characters may have left the spool even if no batch did, and that must be saved, too.
    if (!isSaved) store.save();
    // The error is dropped if records or loot samples were accepted, because the failed batch
    // waits for the next run. Characters do not count in `has_uploaded`, so the error is thrown
    // even if some were sent.
    if (failure && !status.has_uploaded()) throw *failure;
}

}  // namespace tallowick
