#include "ranking_list.h"

#include "fill.h"
#include "wcl_names.h"

namespace tallowick {

std::string ranking_page_query(const RankingList& list, std::uint32_t page) {
    auto query = fill(R"(characterRankings(className: "{}", specName: "{}", metric: {}, page: {})",
        plain_name(list.className),
        plain_name(list.specName),
        list.ofHealing ? "hps" : "dps",
        page);
    if (list.difficulty) query += fill(", difficulty: {}", *list.difficulty);
    if (list.size) query += fill(", size: {}", *list.size);
    if (list.partition) query += fill(", partition: {}", *list.partition);
    return query + ')';
}

}  // namespace tallowick
