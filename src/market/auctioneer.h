#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "item_observation.h"

// Auctioneer's modules keep summaries, not scans: one text of numbers an item. Their form has changed over
// the years, and all forms are read.
namespace tallowick {

// Auctioneer leaves the blanks out of a realm's name; `folders` are the names as the game writes them.
struct AuctioneerFile {
    const std::string& text;
    std::uint64_t written = 0;  // in seconds since 1970
    const std::vector<std::string>& folders;
};
void read_auc_stat_simple_file(const AuctioneerFile& file, RealmMap& realms);
void read_auc_stat_stddev_file(const AuctioneerFile& file, RealmMap& realms);
void read_stats_over_time_file(const AuctioneerFile& file, RealmMap& realms);

// The numbers that a summary has for the item itself, else for its first variant.
std::vector<double> parse_price_list(std::string_view summary);

}  // namespace tallowick
