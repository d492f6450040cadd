#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "guide_store.h"
#include "http.h"
#include "json.h"
#include "store.h"

// The server's list of packs that players have published: lists of add-ons and leveling guides.
namespace tallowick {

struct CommunityPackSummary {
    std::string id;
    std::string kind;  // "addon" or "leveling"
    std::string slug;
    std::int64_t authorUserId = 0;
    std::string authorName;
    std::string name, tagline, description;
    std::string flavor, faction, version;  // in the server's own words
    std::vector<std::string> tags;
    std::int64_t itemCount = 0, downloads = 0;
    std::int64_t createdAt = 0, updatedAt = 0;
    bool isOwner = false;  // whether the player who asks has published it
};

constexpr auto describe(Type<CommunityPackSummary>) {
    return record(field<&CommunityPackSummary::id>,
        field<&CommunityPackSummary::kind>,
        field<&CommunityPackSummary::slug>(mayBeNull),
        field<&CommunityPackSummary::authorUserId>(mayBeNull),
        field<&CommunityPackSummary::authorName>(mayBeNull),
        field<&CommunityPackSummary::name>,
        field<&CommunityPackSummary::tagline>(mayBeNull),
        field<&CommunityPackSummary::description>(mayBeNull),
        field<&CommunityPackSummary::flavor>(mayBeNull),
        field<&CommunityPackSummary::faction>(mayBeNull),
        field<&CommunityPackSummary::version>(mayBeNull),
        field<&CommunityPackSummary::tags>(mayBeNull),
        field<&CommunityPackSummary::itemCount>(mayBeNull),
        field<&CommunityPackSummary::downloads>(mayBeNull),
        field<&CommunityPackSummary::createdAt>(mayBeNull),
        field<&CommunityPackSummary::updatedAt>(mayBeNull),
        field<&CommunityPackSummary::isOwner>(mayBeNull));
}

struct CommunityPackListPayload {
    std::int64_t total = 0;  // the number of all packs that fit; the server only sends the first ones
    std::vector<CommunityPackSummary> packs;
};

constexpr auto describe(Type<CommunityPackListPayload>) {
    return record(
        field<&CommunityPackListPayload::total>(mayBeNull), field<&CommunityPackListPayload::packs>);
}

struct CommunityPackDetailPayload {
    CommunityPackSummary pack;
    JsonValue payload;  // data that only this kind of pack has
};

constexpr auto describe(Type<CommunityPackDetailPayload>) {
    return record(field<&CommunityPackDetailPayload::pack>, field<&CommunityPackDetailPayload::payload>);
}

// The player's search. If the kind, the flavor or the faction is missing, all are included.
struct CommunityPackSearch {
    std::optional<std::string> kind, flavor, faction;
    std::string query, sort;
    bool mineOnly = false;
};

constexpr auto describe(Type<CommunityPackSearch>) {
    return record(field<&CommunityPackSearch::kind>,
        field<&CommunityPackSearch::flavor>,
        field<&CommunityPackSearch::faction>,
        field<&CommunityPackSearch::query>,
        field<&CommunityPackSearch::sort>,
        field<&CommunityPackSearch::mineOnly>);
}

CommunityPackListPayload search_community_packs(
    const AppStore& store, HttpClient& http, const CommunityPackSearch& search);
CommunityPackDetailPayload fetch_community_pack(
    const AppStore& store, HttpClient& http, const std::string& packId, bool preview);
// The player's local copies stay, but lose their link to the server.
void delete_community_pack(
    AppStore& store, HttpClient& http, GuideStore& guide, const std::string& serverPackId);

// Throws a Failure that asks the player to sign in, if that was not done yet.
void require_pack_session(const AppStore& store);

}  // namespace tallowick
