/*
 * Asks the CurseForge API for projects, files, texts and version types. Each request is passed
 * along as a function of a key, because send_curseforge_request may have to build it again for
 * another key. The keys come from the shared ProxiedKeyCache, and only when its entry is too old
 * or was refused does the key service get a question. On top of that, get_data reports a failure
 * with the caller's own sentences, while get_optional gives nothing instead, for answers the
 * program can do without.
 */
#include "curseforge.h"

#include <algorithm>
#include <array>
#include <map>

#include "catalogue_answer.h"
#include "services.h"
#include "text.h"
#include "url.h"

namespace tallowick {
namespace {

constexpr std::chrono::hours serviceKeyLifetime{12};

// The time limit for small answers that a search or the details only need in addition.
constexpr std::chrono::seconds shortWait{4};

// The token is optional, so that an answer without one can still be read. It then leads to the
// sentence about an unavailable service and not to the one about an invalid answer.
struct ProxiedKeyResponse {
    std::optional<std::string> token;
};

constexpr auto describe(Type<ProxiedKeyResponse>) { return record(field<&ProxiedKeyResponse::token>); }

// If no address is set for the key service, the player is asked for a key of their own. A token
// that is missing or blank is a failure too, so a returned key is never empty.
std::string fetch_proxied_curseforge_key(HttpClient& http) {
    constexpr auto noKey =
        "Could not reach CurseForge right now. Check your internet connection or add a personal "
        "API key in Settings.";
    const ServiceWording sentences = {
        .unreachable = noKey,
        .refused = noKey,
        .invalid = "Received an invalid key response while connecting to CurseForge.",
    };
    const auto& service = service_address(Service::curseforge_keys);
    if (service.empty()) throw Failure(curseforgeKeyMissing);

    auto request = catalogue_request(service + "/api", {});
    // The real request has to wait for this key, so a slow key service must not hold it up for
    // long.
    request.timeLimit = shortWait;
    const auto answer = read_answer<ProxiedKeyResponse>(sentences, [&] { return http.send(request); });
    // This has to be a copy, since the string that value_or returns is gone after this statement.
    std::string key(trim(answer.token.value_or("")));
    if (key.empty()) throw Failure("CurseForge key service is temporarily unavailable.");
    return key;
}

std::string mod_path(std::uint32_t modId) { return "/mods/" + std::to_string(modId); }

std::string file_path(std::uint32_t modId, std::uint32_t fileId) {
    return mod_path(modId) + "/files/" + std::to_string(fileId);
}

HttpRequest post_numbers(std::string_view path, const char* name, const std::vector<std::uint32_t>& numbers,
    const std::string& key) {
    auto request = curseforge_request(path, key);
    request.method = "POST";
    request.silenceLimit = std::chrono::seconds(30);  // the service needs some time for a long list
    request.timeLimit = std::chrono::seconds(120);
    request.headers.emplace_back("Content-Type", "application/json");
    // A map with one entry becomes an object with one member: the numbers 3 and 42 under "modIds"
    // give {"modIds":[3,42]}.
    request.body = write_json(std::map<std::string, std::vector<std::uint32_t>>{{name, numbers}});
    return request;
}

HttpResponse ask_for_player(
    const CurseForgeAccess& access, const std::function<HttpRequest(const std::string& key)>& build) {
    auto answer = send_curseforge_request(access, build);
    // isKeyGood is only called after a refusal. If it returns false, which is the default, the
    // refused answer goes back to the caller, whose own wording for a refusal then applies.
    if (is_rejection(answer) && access.isKeyGood())
        throw Failure(
            "CurseForge has had too many questions for the moment. Please try again in a few minutes.");
    return answer;
}

template <class Data>
Data get_data(const CurseForgeAccess& access, const std::string& path, const ServiceWording& sentences) {
    const auto send = [&] {
        return ask_for_player(access, [&](const std::string& key) { return curseforge_request(path, key); });
    };
    return read_answer<ApiResponse<Data>>(sentences, send).data;
}

// The time limit for answers without which the program can go on.
template <class Data>
std::optional<Data> get_optional(const CurseForgeAccess& access, const std::string& path,
    std::optional<std::chrono::milliseconds> timeLimit) {
    const auto build = [&](const std::string& key) {
        auto request = curseforge_request(path, key);
        // Without a limit from the caller, the one that catalogue_request has set stays in place.
        if (timeLimit) request.timeLimit = timeLimit;
        return request;
    };
    try {
        // This goes past ask_for_player, so a refusal here never calls isKeyGood and ends as
        // nullopt, like any other status that is not a success.
        const auto response = send_curseforge_request(access, build);
        if (response.ok()) return read_json<ApiResponse<Data>>(response.body).data;
    } catch (const std::runtime_error&) {
    }
    return std::nullopt;
}

}  // namespace

std::string proxied_curseforge_key(HttpClient& http, ProxiedKeyCache& cache, std::string_view rejected) {
    const auto usable = [&](const ProxiedKeyCache::Entry& entry) {
        // A caller names the key that was refused, not just that one was. If two callers had the
        // same key refused, the second finds the first one's new key in the cache and can use it
        // without another request.
        return entry.key != rejected && cache.now() - entry.fetchedAt < serviceKeyLifetime;
    };
    const auto fetch = [&] {
        // Values in braces are evaluated from left to right, so the time is taken after the key
        // has arrived, and the wait for it does not count towards its age.
        return ProxiedKeyCache::Entry{fetch_proxied_curseforge_key(http), cache.now()};
    };
    return cache.entry.get(usable, fetch).key;
}

bool is_rejection(const HttpResponse& answer) { return answer.status == 401 || answer.status == 403; }

HttpResponse send_curseforge_request(
    const CurseForgeAccess& access, const std::function<HttpRequest(const std::string& key)>& build) {
    // Holds the answer to the latest attempt, and each attempt replaces it. At the final return it
    // is always set: either a key from the service was tried, or the player's own was.
    std::optional<HttpResponse> answer;
    const auto accepted = [&](const std::string& key) {
        answer = access.http.send(build(key));
        return !is_rejection(*answer);
    };
    try {
        const auto key = proxied_curseforge_key(access.http, access.keys);
        if (accepted(key)) return *std::move(answer);
        const auto fresh = proxied_curseforge_key(access.http, access.keys, key);
        // If the key service hands out the refused key again, a second attempt with it would only
        // be refused again, so it is skipped.
        if (fresh != key && accepted(fresh)) return *std::move(answer);
    } catch (const Failure&) {
        // Without an answer and without a key of the player's own, nothing is left to try. If the
        // first key was refused and only the fetch of a new one failed, that refusal is kept as
        // the answer.
        if (!answer && !access.apiKey) throw;
    }
    // The result is not needed here: even if this key is refused too, its answer is the one to
    // return.
    if (access.apiKey) accepted(*access.apiKey);
    return *std::move(answer);
}

HttpRequest with_curseforge_key(HttpRequest request, const std::string& key) {
    const auto files = parse_url(service_address(Service::curseforge_files));
    if (files && files->host) request.network = *files->host;
    request.headers.emplace_back("x-api-key", key);
    return request;
}

HttpRequest curseforge_request(std::string_view path, const std::string& key) {
    // Nothing is put between "/v1" and the path, so the path must begin with a slash.
    return catalogue_request(service_address(Service::curseforge) + "/v1" + std::string(path),
        {{"x-api-key", key}, {"Accept", "application/json"}});
}

HttpRequest post_curseforge_mods(const std::vector<std::uint32_t>& modIds, const std::string& key) {
    return post_numbers("/mods", "modIds", modIds, key);
}

HttpRequest post_curseforge_fingerprints(
    const std::vector<std::uint32_t>& fingerprints, const std::string& key) {
    return post_numbers("/fingerprints/1", "fingerprints", fingerprints, key);
}

std::vector<CfMod> curseforge_get(const CurseForgeAccess& access, const QueryPairs& query) {
    const ServiceWording sentences = {
        .unreachable = "Could not reach CurseForge. Please check your internet connection.",
        .refused = curseforgeKeyRefused,
        .invalid = "Received an unexpected response from CurseForge.",
    };
    const auto send = [&] {
        auto response = ask_for_player(access, [&](const std::string& key) {
            auto request = curseforge_request("/mods/search", key);
            request.query = query;
            return request;
        });
        // Only refusals and successes go on to read_answer. A status such as 503 is named in the
        // message here, so that the player is not told to check a key that is fine.
        if (!response.ok() && !is_rejection(response)) {
            const auto status = std::to_string(response.status);
            throw Failure("CurseForge is temporarily unavailable (status " + status + ").");
        }
        return response;
    };
    return read_answer<ApiResponse<std::vector<CfMod>>>(sentences, send).data;
}

CfMod fetch_curseforge_mod(const CurseForgeAccess& access, std::uint32_t modId) {
    return get_data<CfMod>(access,
        mod_path(modId),
        {.unreachable = "Could not reach CurseForge right now.",
            .refused = "Could not load addon details from CurseForge.",
            .invalid = "Received invalid addon details from CurseForge."});
}

CfFile fetch_curseforge_file(const CurseForgeAccess& access, std::uint32_t modId, std::uint32_t fileId) {
    return get_data<CfFile>(access,
        file_path(modId, fileId),
        {.unreachable = "Could not reach CurseForge to fetch the addon release.",
            .refused = "Could not find that addon version on CurseForge.",
            .invalid = "Received invalid release metadata from CurseForge."});
}

std::optional<std::string> fetch_curseforge_description(const CurseForgeAccess& access, std::uint32_t modId) {
    return get_optional<std::string>(access, mod_path(modId) + "/description", std::nullopt);
}

std::string fetch_curseforge_changelog(
    const CurseForgeAccess& access, std::uint32_t modId, std::uint32_t fileId) {
    return get_data<std::string>(access,
        file_path(modId, fileId) + "/changelog",
        {.unreachable = "Could not load changelog from CurseForge.",
            .refused = "Changelog is currently unavailable on CurseForge.",
            .invalid = "Could not read changelog from CurseForge."});
}

// Tries the surest sign first: the built-in number itself, then the text identifiers, then a name
// with "forever" in it. If the list could not be loaded, it is empty, all of these steps find
// nothing, and the built-in number is returned.
std::uint32_t curseforge_version_type_id(const CurseForgeAccess& access, Flavor flavor) {
    const auto& wanted = traits_of(flavor).curseforge;
    const auto types = get_optional<std::vector<CfVersionType>>(access, "/games/1/version-types", shortWait)
                           .value_or(std::vector<CfVersionType>());
    // In CurseForge, the number of a category never changes, but its text identifier may. The identifiers
    // here are only used if CurseForge does not send its own.
    const auto isKnown = [&](const CfVersionType& type) { return type.id == wanted.builtInTypeId; };
    if (std::ranges::any_of(types, isKnown)) return wanted.builtInTypeId;
    // The flavor's identifiers are the outer loop, so their order decides and not the order in
    // which CurseForge lists its types. If the second identifier matches the first type and the
    // first identifier matches the last type, the last type wins.
    for (const auto slug : wanted.versionTypes) {
        for (const auto& type : types) {
            if (equal_ignoring_case(type.slug, slug)) return type.id;
        }
    }
    for (const auto& type : types) {
        const bool named = contains(lower(type.slug), "forever") || contains(lower(type.name), "forever");
        // The flavor is checked as well, since otherwise every flavor that got this far would
        // receive the number of this type.
        if (named && flavor == Flavor::forever) return type.id;
    }
    return wanted.builtInTypeId;
}

std::optional<std::uint32_t> parse_optional_u32(const std::optional<std::string>& text) {
    return text ? parse_whole<std::uint32_t>(*text) : std::nullopt;
}

}  // namespace tallowick
