#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "clock.h"
#include "curseforge_records.h"
#include "flavors.h"
#include "http.h"
#include "shared_fetch.h"

// The CurseForge API, version 1. Every request needs a key: one that a key service lends to all players, or
// the player's own. Failures are thrown as a Failure.
namespace tallowick {

// The key that the key service lends, kept for twelve hours and fetched once however many requests need it.
struct ProxiedKeyCache {
    using Clock = SleeplessClock;
    struct Entry {
        std::string key;
        Clock::time_point fetchedAt;
    };
    SharedFetch<Entry> entry{};
    std::function<Clock::time_point()> now = Clock::now;
};

// The kept key while it is young and none that CurseForge has `rejected`, else a new one.
std::string proxied_curseforge_key(HttpClient& http, ProxiedKeyCache& cache, std::string_view rejected = {});

// What every operation needs to reach CurseForge.
struct CurseForgeAccess {
    HttpClient& http;
    ProxiedKeyCache& keys;
    std::optional<std::string> apiKey = {};  // the player's own
    // Asked after a refusal, which then only means that too much was asked.
    std::function<bool()> isKeyGood = [] { return false; };
};

bool is_rejection(const HttpResponse& answer);

// Sends the request with the key service's key, once more with a fresh one when that is rejected, and at last
// with the player's own. Any status is an answer; throws HttpFailure when none arrives, and the key service's
// Failure when there is no key at all.
HttpResponse send_curseforge_request(
    const CurseForgeAccess& access, const std::function<HttpRequest(const std::string& key)>& build);

inline constexpr auto curseforgeKeyMissing =
    "CurseForge asks for an API key. Add your own, which is free, in Settings.";
inline constexpr auto curseforgeKeyRefused =
    "CurseForge rejected the API key. Check your CurseForge key in Settings.";

// For an address that CurseForge itself gave: every server of its file network gets the key, and nobody else.
HttpRequest with_curseforge_key(HttpRequest request, const std::string& key);

// The request for one path behind the API's base, such as "/mods/42".
HttpRequest curseforge_request(std::string_view path, const std::string& key);
HttpRequest post_curseforge_mods(const std::vector<std::uint32_t>& modIds, const std::string& key);
HttpRequest post_curseforge_fingerprints(
    const std::vector<std::uint32_t>& fingerprints, const std::string& key);

// The mods that "/mods/search" gives for the query.
std::vector<CfMod> curseforge_get(const CurseForgeAccess& access, const QueryPairs& query);
CfMod fetch_curseforge_mod(const CurseForgeAccess& access, std::uint32_t modId);
CfFile fetch_curseforge_file(const CurseForgeAccess& access, std::uint32_t modId, std::uint32_t fileId);
// Both are HTML as CurseForge wrote it. Nobody is told when there is no description.
std::optional<std::string> fetch_curseforge_description(const CurseForgeAccess& access, std::uint32_t modId);
std::string fetch_curseforge_changelog(
    const CurseForgeAccess& access, std::uint32_t modId, std::uint32_t fileId);

// CurseForge's number for the flavor's kind of game version. Falls back to a built-in one, never fails.
std::uint32_t curseforge_version_type_id(const CurseForgeAccess& access, Flavor flavor);

// An identifier that CurseForge can have: nothing but digits, after an optional "+".
std::optional<std::uint32_t> parse_optional_u32(const std::optional<std::string>& text);

}  // namespace tallowick
