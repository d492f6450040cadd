#include "community_packs.h"

#include <algorithm>

#include "letters.h"
#include "leveling_pack.h"
#include "own_packs.h"
#include "pack_commands.h"
#include "pack_flavors.h"
#include "server.h"
#include "session.h"
#include "sort.h"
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

CommunityPackListPayload ask_for_packs(
    const AppStore& store, HttpClient& http, const CommunityPackSearch& search, const std::string& flavor) {
    HttpRequest request;
    const auto add = [&](const char* name, const std::string& value) {
        if (!trim(value).empty() && value != "all") request.query.emplace_back(name, value);
    };
    add("kind", search.kind.value_or(""));
    add("flavor", flavor);
    add("faction", search.faction.value_or(""));
    if (!trim(search.query).empty()) request.query.emplace_back("q", trim(search.query));
    if (!trim(search.sort).empty()) request.query.emplace_back("sort", search.sort);
    if (search.mineOnly) request.query.emplace_back("mine", "true");
    request.query.emplace_back("limit", "60");
    const auto answer = ask_server(store, http, searching, "/api/v1/packs", std::move(request));
    return read_answer<CommunityPackListPayload>(searching, answer);
}

// Adds the packs from another answer. A pack for all games is in every answer, but counts once.
void add_packs(CommunityPackListPayload& found, CommunityPackListPayload more) {
    found.total += more.total;
    for (auto& pack : more.packs) {
        if (std::ranges::find(found.packs, pack.id, &CommunityPackSummary::id) == found.packs.end()) {
            found.packs.push_back(std::move(pack));
        } else {
            --found.total;
        }
    }
}

// Sorts the packs of several answers in the same order as each answer has.
void sort_packs(std::vector<CommunityPackSummary>& packs, std::string_view order) {
    if (order == "name") return sort_by(packs, [](const auto& pack) { return folded(pack.name); });
    sort_by(packs, [&](const auto& pack) { return order == "recent" ? -pack.updatedAt : -pack.downloads; });
}

}  // namespace

void require_pack_session(const AppStore& store) {
    if (!session_token(store))
        throw Failure("Sign in with Battle.net first to upload or manage packs on Tallowick Cloud.");
}

CommunityPackListPayload search_community_packs(
    const AppStore& store, HttpClient& http, const CommunityPackSearch& search) {
    const auto flavor = search.flavor.value_or("");
    const auto flavors = search.kind == "leveling" ? same_pack_flavors(flavor) : std::vector{flavor};
    CommunityPackListPayload found;
    for (const auto& one : flavors) add_packs(found, ask_for_packs(store, http, search, one));
    if (flavors.size() > 1) sort_packs(found.packs, search.sort);
    // If players ask for their own packs only, all packs in the answer belong to them, even if the server
    // does not mark them.
    for (auto& pack : found.packs) pack.isOwner |= search.mineOnly;
    return found;
}

CommunityPackDetailPayload fetch_community_pack(
    const AppStore& store, HttpClient& http, const std::string& packId, bool preview) {
    HttpRequest request{.largestBody = largestPack};
    if (preview) request.query = {{"preview", "true"}};
    const auto answer = ask_server(store, http, fetching, path_of(packId), std::move(request));
    return read_answer<CommunityPackDetailPayload>(fetching, answer);
}

void delete_community_pack(
    AppStore& store, HttpClient& http, GuideStore& guide, const std::string& serverPackId) {
    require_pack_session(store);
    ask_server(store, http, deleting, path_of(serverPackId), {.method = "DELETE"});
    try {
        unlink_local_packs(guide, serverPackId);
        unlink_addon_packs(store, serverPackId);
    } catch (const Failure&) {
        // The pack was deleted from the server, even if that could not be stored here.
    }
}

}  // namespace tallowick
