#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "events.h"
#include "market.h"

// Players share the prices that their auction add-ons have recorded. Each realm is sent once after every
// change.
namespace tallowick {

// The server's answer to an upload.
struct MarketSyncResult {
    bool ok = false;
    std::uint64_t accepted = 0;
    std::string day;
};

constexpr auto describe(Type<MarketSyncResult>) {
    return record(
        field<&MarketSyncResult::ok>, field<&MarketSyncResult::accepted>, field<&MarketSyncResult::day>);
}

struct MarketAutoUpload {
    std::string clientId;
    bool uploaded = false;
    std::vector<std::string> uploadedRealms;
    std::uint64_t totalAccepted = 0;
    std::optional<std::string> fileSha256;
    std::optional<std::uint64_t> lastUploadedAt;
};

constexpr auto describe(Type<MarketAutoUpload>) {
    return record(field<&MarketAutoUpload::clientId>,
        field<&MarketAutoUpload::uploaded>,
        field<&MarketAutoUpload::uploadedRealms>,
        field<&MarketAutoUpload::totalAccepted>,
        field<&MarketAutoUpload::fileSha256>,
        field<&MarketAutoUpload::lastUploadedAt>);
}

constexpr Event<MarketAutoUpload> marketUploaded{"market-auto-uploaded"};

// Sends one realm, even if nothing has changed.
MarketSyncResult sync_market_to_server(
    Market& market, const WowClient& client, const std::optional<std::string>& realm);

// Sends the realms that have changed since their last upload, the named one first. Only throws if none of
// them arrived.
MarketAutoUpload upload_market_scans(
    Market& market, const WowClient& client, const std::optional<std::string>& realm);

// Sends the realms that have changed since their last upload, and tells the page what was sent. It is called
// for each client in the background.
MarketAutoUpload check_market_auto_sync(
    Market& market, const Events& events, const WowClient& client, const std::optional<std::string>& realm);

}  // namespace tallowick
