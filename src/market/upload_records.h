#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "json_file.h"

namespace tallowick {

// What a client last sent to the server, so that nothing is sent twice.
struct ClientUploadRecord {
    std::string fileSha256;  // of the add-ons' files, once all of their realms had arrived
    std::map<std::string, std::string> realmHashes;  // by realm in lower case
    // The reading of the files up to which all prices have arrived.
    std::map<std::string, std::uint64_t> realmReadings;
    std::string serverUrl;
    std::string region;
    std::optional<std::string> uploaderBattletag;
    std::uint64_t lastUploadedAt = 0;
};

constexpr auto describe(Type<ClientUploadRecord>) {
    return record(field<&ClientUploadRecord::fileSha256>,
        field<&ClientUploadRecord::realmHashes>(or_default),
        field<&ClientUploadRecord::realmReadings>(or_default),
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

    // Held while a client's realms are on their way: the page and the background would send the same ones.
    std::mutex lock;
    JsonFile<PersistedMarketUploadState> state;
};

}  // namespace tallowick
