#include "community_packs.h"

#include "leveling_pack.h"
#include "server.h"
#include "session.h"
#include "text.h"
#include "url.h"

namespace tallowick {
namespace {

const ServiceWording searching{"Failed reaching Tallowick Cloud: {}",
    "Failed searching community packs (HTTP {})",
    "Invalid pack search response: {}"};
const ServiceWording fetching{"Failed downloading community pack: {}",
    "Failed downloading pack (HTTP {})",
    "Invalid community pack response: {}"};
const ServiceWording deleting{"Failed reaching Tallowick Cloud: {}",
    "Failed deleting pack from Tallowick Cloud (HTTP {})",
    "Invalid answer from Tallowick Cloud: {}"};

std::string path_of(std::string_view packId) {
    return "/api/v1/packs/" + percent_encode(checked_id(packId, "Invalid pack ID"));
}

}  // namespace

void require_pack_session(const AppStore& store) {
    if (!session_token(store))
        throw Failure("Sign in with Battle.net first to upload or manage packs on Tallowick Cloud.");
}

CommunityPackListPayload search_community_packs(
    const AppStore& store, HttpClient& http, const CommunityPackSearch& search) {
    const auto& [kind, flavor, faction, query, sort, mineOnly] = search;
    HttpRequest request;
    const auto add = [&](const char* name, const std::string& value) {
        if (!trim(value).empty() && value != "all") request.query.emplace_back(name, value);
    };
    add("kind", kind.value_or(""));
    add("flavor", flavor.value_or(""));
    add("faction", faction.value_or(""));
    if (!trim(query).empty()) request.query.emplace_back("q", trim(query));
    if (!trim(sort).empty()) request.query.emplace_back("sort", sort);
    if (mineOnly) request.query.emplace_back("mine", "true");
    request.query.emplace_back("limit", "60");
    const auto answer = ask_server(store, http, searching, "/api/v1/packs", std::move(request));
    return read_answer<CommunityPackListPayload>(searching, answer);
}

CommunityPackDetailPayload fetch_community_pack(
    const AppStore& store, HttpClient& http, const std::string& packId, bool preview) {
    HttpRequest request{.largestBody = largestPack};
    if (preview) request.query = {{"preview", "true"}};
    const auto answer = ask_server(store, http, fetching, path_of(packId), std::move(request));
    return read_answer<CommunityPackDetailPayload>(fetching, answer);
}

void delete_community_pack(const AppStore& store, HttpClient& http, const std::string& serverPackId) {
    require_pack_session(store);
    ask_server(store, http, deleting, path_of(serverPackId), {.method = "DELETE"});
}

}  // namespace tallowick
