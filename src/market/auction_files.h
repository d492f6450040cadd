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

// The files of all accounts and characters, the newest last.
std::vector<AuctionSourceFile> find_auction_addon_files(const WowClient& client);

// The version of this file that the game has just replaced. The game keeps it beside the new one.
std::optional<AuctionSourceFile> file_before(const AuctionSourceFile& source);

// A fingerprint of all files' contents; nothing if none of them can be read.
std::optional<std::string> hash_market_sources(std::vector<AuctionSourceFile> sources);

// The realms on which the client's accounts have characters, by name.
std::vector<std::string> list_wtf_realm_characters(const WowClient& client);

}  // namespace tallowick
