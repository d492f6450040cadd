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

// The CurseForge API, version 1. Every request needs a key: one from a key service for all players, or the
// player's own. Failures are thrown as a Failure.
namespace tallowick {

// The key from the key service. It is stored for twelve hours and only requested once, even if several
// callers need it.
struct ProxiedKeyCache {
    using Clock = SleeplessClock;
    struct Entry {
        std::string key;
        Clock::time_point fetchedAt;
    };
    SharedFetch<Entry> entry{};
    std::function<Clock::time_point()> now = Clock::now;
};

// The stored key, if it is not too old and is not the one that CurseForge has `rejected`. Otherwise a new
// one.
std::string proxied_curseforge_key(HttpClient& http, ProxiedKeyCache& cache, std::string_view rejected = {});

// Everything that is needed for a request to CurseForge.
struct CurseForgeAccess {
    HttpClient& http;
    ProxiedKeyCache& keys;
    std::optional<std::string> apiKey = {};  // the player's own
    // Called after CurseForge has refused a key. Returns whether the key is known to be right, so that there
    // were only too many requests.
    std::function<bool()> isKeyGood = [] { return false; };
};

bool is_rejection(const HttpResponse& answer);

// Sends the request with the key from the key service. If CurseForge refuses it, tries a new one, and at last
// the player's own. Every status counts as an answer. Throws HttpFailure if there is no answer, and the key
// service's Failure if there is no key at all.
HttpResponse send_curseforge_request(
    const CurseForgeAccess& access, const std::function<HttpRequest(const std::string& key)>& build);

inline constexpr auto curseforgeKeyMissing =
    "CurseForge asks for an API key. Add your own, which is free, in Settings.";
inline constexpr auto curseforgeKeyRefused =
    "CurseForge rejected the API key. Check your CurseForge key in Settings.";

// For an address that CurseForge itself has sent. All of its file servers get the key, and no others.
HttpRequest with_curseforge_key(HttpRequest request, const std::string& key);

// The request for a path of the API, such as "/mods/42".
HttpRequest curseforge_request(std::string_view path, const std::string& key);
HttpRequest post_curseforge_mods(const std::vector<std::uint32_t>& modIds, const std::string& key);
HttpRequest post_curseforge_fingerprints(
    const std::vector<std::uint32_t>& fingerprints, const std::string& key);

// The projects that "/mods/search" returns for the query.
std::vector<CfMod> curseforge_get(const CurseForgeAccess& access, const QueryPairs& query);
CfMod fetch_curseforge_mod(const CurseForgeAccess& access, std::uint32_t modId);
CfFile fetch_curseforge_file(const CurseForgeAccess& access, std::uint32_t modId, std::uint32_t fileId);
// Descriptions and changelogs are HTML, exactly as CurseForge sends them. If there is no description, that is
// no error.
std::optional<std::string> fetch_curseforge_description(const CurseForgeAccess& access, std::uint32_t modId);
std::string fetch_curseforge_changelog(
    const CurseForgeAccess& access, std::uint32_t modId, std::uint32_t fileId);

// CurseForge's number for the flavor's kind of game. If it cannot be loaded, a built-in one is returned.
// Never fails.
std::uint32_t curseforge_version_type_id(const CurseForgeAccess& access, Flavor flavor);

// Whether the text can be an identifier on CurseForge: only digits, with an optional "+" before them.
std::optional<std::uint32_t> parse_optional_u32(const std::optional<std::string>& text);

}  // namespace tallowick
