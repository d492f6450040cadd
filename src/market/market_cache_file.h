#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "market_item.h"

namespace tallowick {

// Increases when the add-ons' files are read in another way. Then the stored markets are made again.
constexpr std::uint32_t marketRules = 2;

// The prices from a client's auction add-ons, by realm.
struct MarketCacheFile {
    std::string source_path;  // a text with the names, times and sizes of the add-ons' files
    std::string source_sha256;
    std::uint64_t mtime = 0;  // the time of the newest file
    std::uint64_t file_size = 0;
    std::vector<std::string> realms;  // the largest realm comes first
    std::map<std::string, MarketItems> by_realm;
    std::uint64_t read_at = 0;  // older versions calculated the times differently and did not store this
    std::uint64_t reading = 0;  // the number of the reading, as price_times.h counts them
    // Realms whose name is only a guess. Their prices are not shared with other players.
    std::vector<std::string> guessed = {};
    std::uint32_t rules = 0;  // the marketRules by which it was made
};

constexpr auto describe(Type<MarketCacheFile>) {
    return record(field<&MarketCacheFile::source_path>,
        field<&MarketCacheFile::source_sha256>(or_default),
        field<&MarketCacheFile::mtime>,
        field<&MarketCacheFile::file_size>,
        field<&MarketCacheFile::read_at>(or_default),
        field<&MarketCacheFile::reading>(or_default),
        field<&MarketCacheFile::guessed>(or_default),
        field<&MarketCacheFile::rules>(or_default),
        field<&MarketCacheFile::realms>,
        field<&MarketCacheFile::by_realm>);
}

// Reads the text that write_json() makes, on all processors at the same time. Returns nothing if it is
// damaged.
std::optional<MarketCacheFile> read_market_cache_file(std::string_view text);

}  // namespace tallowick
