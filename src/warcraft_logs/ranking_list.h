#pragma once

#include <compare>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "loose_values.h"
#include "wcl_api.h"

namespace tallowick {

// One of the site's rankings: for a specialization, a boss, a kind of raid and a phase. Ranks from other
// rankings cannot be compared with it.
struct RankingList {
    std::string className, specName;
    bool ofHealing = false;
    std::uint32_t encounterId = 0;
    // The site chooses values that are missing. A partition is a phase of the game, or for example Hardcore.
    std::optional<std::uint32_t> difficulty, size, partition;

    auto operator<=>(const RankingList&) const = default;
};

// One of its pages. Each page has a hundred places.
struct RankingPage {
    RankingList list;
    std::uint32_t page = 1;

    auto operator<=>(const RankingPage&) const = default;
};

std::string ranking_page_query(const RankingPage& page);

// For how long pages and what was made from them are stored.
inline constexpr std::uint64_t rankingsLastSecs = 24 * 60 * 60;

// The text under which a page is stored.
std::string key_of(const WclConnection& connection, const RankingPage& page);

struct RankedLog {
    Perhaps<std::string> code;
    Perhaps<std::uint32_t> fightID;
};
constexpr auto describe(Type<RankedLog>) {
    return record(field<&RankedLog::code>, field<&RankedLog::fightID>);
}

struct RankedKill {
    Perhaps<std::string> name;
    Perhaps<double> amount, duration;
    Perhaps<bool> hidden;  // the log has no names
    Perhaps<RankedLog> report;
};
constexpr auto describe(Type<RankedKill>) {
    return record(field<&RankedKill::name>,
        field<&RankedKill::amount>,
        field<&RankedKill::duration>,
        field<&RankedKill::hidden>,
        field<&RankedKill::report>);
}

struct RankingPages {
    std::map<RankingPage, std::vector<RankedKill>> kills;
    bool isComplete = true;  // if not, there were not enough ranking points for the last pages
};

// Each page is stored for a day. Pages that the site does not tell are missing.
RankingPages fetch_ranking_pages(const WclConnection& connection, const std::vector<RankingPage>& wanted);

}  // namespace tallowick
