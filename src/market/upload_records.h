#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "json_file.h"
#include "market_item.h"

namespace tallowick {

// Notes which prices of a realm the server already has: all that were new up to a certain reading of the
// files. A realm's prices are sent in many uploads, the oldest first. If one of them fails, those before it
// have still arrived.
struct ArrivedPrices {
    std::uint64_t reading = 0;
    std::uint64_t begunReading = 0,
                  begunUntil = 0;  // the reading that was interrupted, and the latest time that has arrived

    bool contain(const CachedMarketItem& item) const {
        return item.reading <= reading || (item.reading <= begunReading && item.seen <= begunUntil);
    }
};

constexpr auto describe(Type<ArrivedPrices>) {
    return record(field<&ArrivedPrices::reading>,
        field<&ArrivedPrices::begunReading>(or_default),
        field<&ArrivedPrices::begunUntil>(or_default));
}

// Notes what a client last sent to the server, so that nothing is sent twice.
struct ClientUploadRecord {
    std::string fileSha256;  // a fingerprint of the add-ons' files, set after all realms in them were sent
    std::map<std::string, std::string> realmHashes;  // by realm, in lower case
    std::map<std::string, ArrivedPrices> realmPrices;
    std::string serverUrl;
    std::string region;
    std::optional<std::string> uploaderBattletag;
    std::uint64_t lastUploadedAt = 0;
};

constexpr auto describe(Type<ClientUploadRecord>) {
    return record(field<&ClientUploadRecord::fileSha256>,
        field<&ClientUploadRecord::realmHashes>(or_default),
        field<&ClientUploadRecord::realmPrices>(or_default),
        field<&ClientUploadRecord::serverUrl>,
        field<&ClientUploadRecord::region>,
        field<&ClientUploadRecord::uploaderBattletag>(left_out),
        field<&ClientUploadRecord::lastUploadedAt>);
}

struct PersistedMarketUploadState {
    std::map<std::string, ClientUploadRecord> clients;  // by id
};

constexpr auto describe(Type<PersistedMarketUploadState>) {
    return record(field<&PersistedMarketUploadState::clients>(or_default));
}

struct MarketUploads {
    explicit MarketUploads(const fs::path& folder) : state(folder / "market-upload-state.json") {}

    ClientUploadRecord record_of(const std::string& clientId) { return state.read().clients[clientId]; }
    void keep(const std::string& clientId, const ClientUploadRecord& record) {
        state.change([&](PersistedMarketUploadState& all) { all.clients[clientId] = record; });
    }

    // Locked while a client's realms are being sent. Otherwise, the page and the background would send the
    // same ones.
    std::mutex lock;
    JsonFile<PersistedMarketUploadState> state;
};

}  // namespace tallowick
