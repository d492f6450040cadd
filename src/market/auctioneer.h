#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "item_observation.h"

// Auctioneer's modules store summaries, not scans: one text with numbers for each item. The form of these
// texts has changed over the years. All forms are read.
namespace tallowick {

// Auctioneer removes the blanks from a realm's name. `folders` has the names as the game writes them.
struct AuctioneerFile {
    const std::string& text;
    std::uint64_t written = 0;  // in seconds since 1970
    const std::vector<std::string>& folders;
};
void read_auc_stat_simple_file(const AuctioneerFile& file, RealmMap& realms);
void read_auc_stat_stddev_file(const AuctioneerFile& file, RealmMap& realms);
void read_stats_over_time_file(const AuctioneerFile& file, RealmMap& realms);

// The numbers in a summary for the item itself. If there are none, those of its first variant.
std::vector<double> parse_price_list(std::string_view summary);

}  // namespace tallowick
