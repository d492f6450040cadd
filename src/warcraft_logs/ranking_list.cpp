/*
 * Fetches pages of the site's rankings, asking only for those that the session does not hold.
 * fetch_ranking_pages looks up the wanted pages, drops the last ones if points are short, and asks
 * for the others in batches through ask_for. Pages travel as raw JSON, so that a stored page and a
 * new one are read the same way.
 */
#include "ranking_list.h"

#include <algorithm>

#include "clock.h"
#include "fill.h"
#include "wcl_names.h"

namespace tallowick {

struct RankedKills {
    Entries<RankedKill> rankings;
};
constexpr auto describe(Type<RankedKills>) { return record(field<&RankedKills::rankings>); }

// The JSON text of a page, in which it is stored.
struct PageText {
    std::string json;
};
void read_value(JsonReader& reader, PageText& text) { text.json = reader.raw(); }

struct RankedEncounter {
    Perhaps<PageText> characterRankings;
};
constexpr auto describe(Type<RankedEncounter>) { return record(field<&RankedEncounter::characterRankings>); }

struct RankedWorld {
    Perhaps<std::map<std::string, Perhaps<RankedEncounter>>> worldData;
};
constexpr auto describe(Type<RankedWorld>) { return record(field<&RankedWorld::worldData>); }

namespace {

constexpr std::uint32_t pointsForPage = 2;
constexpr std::size_t pagesPerQuery = 50;

// Returns the JSON texts of the pages, in their order. A text is empty if the page is not there.
std::vector<std::string> ask_for(const WclConnection& connection, std::span<const RankingPage> pages) {
    std::vector<std::string> fields;
    // GraphQL needs a different name for each use of the same field. The size before the push is
    // the page's index, so the third page is e2.
    for (const auto& page : pages)
        fields.push_back(fill(
            "e{}: encounter(id: {}) { {} }", fields.size(), page.list.encounterId, ranking_page_query(page)));
    const auto json = wcl_graphql_details(connection, fill("query { worldData { {} } }", join(fields, " ")));
    auto world = read_loosely<RankedWorld>(json).worldData;
    std::vector<std::string> texts(pages.size());
    for (std::size_t i = 0; world && i != pages.size(); ++i) {
        // A name that the answer lacks is added here as an empty entry, and its text stays empty.
        const auto& encounter = (*world)[fill("e{}", i)];
        if (encounter && encounter->characterRankings) texts[i] = encounter->characterRankings->json;
    }
    return texts;
}

}  // namespace

std::string ranking_page_query(const RankingPage& page) {
    const auto& list = page.list;
    // The bracket stays open for the values that may follow. Difficulty 4 and size 25 end the text
    // with ", difficulty: 4, size: 25)".
    auto query = fill(R"(characterRankings(className: "{}", specName: "{}", metric: {}, page: {})",
        plain_name(list.className),
        plain_name(list.specName),
        list.ofHealing ? "hps" : "dps",
        page.page);
    if (list.difficulty) query += fill(", difficulty: {}", *list.difficulty);
    if (list.size) query += fill(", size: {}", *list.size);
    if (list.partition) query += fill(", partition: {}", *list.partition);
    return query + ')';
}

// The encounter is added because ranking_page_query leaves it out. Without it, two bosses would
// share an entry.
std::string key_of(const WclConnection& connection, const RankingPage& page) {
    return fill("{} {} {}",
        wcl_api_endpoint(connection.flavor, connection.site),
        page.list.encounterId,
        ranking_page_query(page));
}

RankingPages fetch_ranking_pages(const WclConnection& connection, const std::vector<RankingPage>& wanted) {
    auto& session = connection.session;
    RankingPages pages;
    std::vector<RankingPage> missing;
    const auto add = [&](const RankingPage& page, std::string_view json) {
        pages.kills[page] = read_loosely<RankedKills>(json).rankings;
    };
    for (const auto& page : wanted) {
        if (pages.kills.contains(page) || std::ranges::find(missing, page) != missing.end()) continue;
        const auto known = session.answer_to(key_of(connection, page), unix_time_secs());
        known ? add(page, *known) : missing.push_back(page);
    }
    // Pages are dropped from the end, so the caller puts the most important first. Thirty pages
    // need 60 points; if can_spare first agrees to 50, 25 pages stay.
    while (!missing.empty() && !session.can_spare(missing.size() * pointsForPage, unix_time_secs())) {
        missing.pop_back();
        pages.isComplete = false;
    }
    for (std::span<const RankingPage> rest = missing; !rest.empty();) {
        const auto now = rest.first(std::min(pagesPerQuery, rest.size()));
        const auto texts = ask_for(connection, now);
        for (std::size_t i = 0; i != now.size(); ++i) {
            if (texts[i].empty()) continue;
            add(now[i], texts[i]);
            // A page without kills is returned but not stored, so the next call asks for it again.
            if (!pages.kills[now[i]].empty())
                session.keep(key_of(connection, now[i]), texts[i], unix_time_secs(), rankingsLastSecs);
        }
        rest = rest.subspan(now.size());
    }
    return pages;
}

}  // namespace tallowick
