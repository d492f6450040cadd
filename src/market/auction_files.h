#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "clients.h"

namespace tallowick {

enum class AuctionSourceKind { Auctionator, AucStatSimple, AucStatStdDev, AuctioneerOverTime };

// A file in which an auction add-on keeps its prices.
struct AuctionSourceFile {
    std::filesystem::path path;
    std::uint64_t mtime = 0;  // in seconds since 1970
    std::uint64_t size = 0;
    AuctionSourceKind kind = AuctionSourceKind::Auctionator;
};

// Those of all accounts and characters, the newest last.
std::vector<AuctionSourceFile> find_auction_addon_files(const WowClient& client);

// The file that the game has replaced with this one, which it keeps beside it.
std::optional<AuctionSourceFile> file_before(const AuctionSourceFile& source);

// A fingerprint of all that the files hold; nothing when none of them can be read.
std::optional<std::string> hash_market_sources(std::vector<AuctionSourceFile> sources);

// The realms on which the client's accounts have characters, by name.
std::vector<std::string> list_wtf_realm_characters(const WowClient& client);

}  // namespace tallowick
