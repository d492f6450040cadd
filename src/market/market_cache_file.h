#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "market_item.h"

namespace tallowick {

// What a client's auction add-ons know, realm by realm.
struct MarketCacheFile {
    std::string source_path;  // names, times and sizes of the add-ons' files
    std::string source_sha256;
    std::uint64_t mtime = 0;  // of the newest of them
    std::uint64_t file_size = 0;
    std::vector<std::string> realms;  // the largest first
    std::map<std::string, MarketItems> by_realm;
    std::uint64_t read_at = 0;  // older versions, which had other times for the prices, did not note it
    std::uint64_t reading = 0;  // of the files, as price_times.h counts them
    // Realms whose name is uncertain. Nobody else is told their prices.
    std::vector<std::string> guessed = {};
};

constexpr auto describe(Type<MarketCacheFile>) {
    return record(field<&MarketCacheFile::source_path>,
        field<&MarketCacheFile::source_sha256>(or_default),
        field<&MarketCacheFile::mtime>,
        field<&MarketCacheFile::file_size>,
        field<&MarketCacheFile::read_at>(or_default),
        field<&MarketCacheFile::reading>(or_default),
        field<&MarketCacheFile::guessed>(or_default),
        field<&MarketCacheFile::realms>,
        field<&MarketCacheFile::by_realm>);
}

// Reads the text that write_json makes of it, on all processors at once. Nothing for a damaged one.
std::optional<MarketCacheFile> read_market_cache_file(std::string_view text);

}  // namespace tallowick
