#include "catalogues.h"

#include "clock.h"
#include "digest.h"
#include "services.h"

namespace tallowick {
namespace {

// The time since which CurseForge has refused the key. It is now if the key was not refused before, or if the
// clock was wrong then.
std::uint64_t refused_since(const AcceptedKey& key, std::uint64_t now) {
    return key.refusedSince == 0 || key.refusedSince > now ? now : key.refusedSince;
}

// If a key has worked before, it only counts as refused if it is still refused after half an hour.
bool is_good(const std::optional<AcceptedKey>& known, const std::string& digest, std::uint64_t now) {
    constexpr std::uint64_t patience = 30 * 60;
    return known && known->digest == digest && now - refused_since(*known, now) < patience;
}

bool is_any_key_there(const Catalogues& catalogues) {
    return catalogues.store.resolve_curseforge_key() || !service_address(Service::curseforge_keys).empty();
}

// Changes the stored data about the key. If they cannot be saved, the next session must find them out again.
void keep_key(AppStore& store, const AcceptedKey& key) {
    try {
        store.update_state([&](PersistedState& state) { state.curseforgeKey = key; });
    } catch (const Failure&) {
    }
}

CurseForgeKeyState judge_refusal(AppStore& store, const std::string& digest) {
    const auto known = store.read_state().curseforgeKey;
    const auto now = unix_time_secs();
    if (!is_good(known, digest, now)) return CurseForgeKeyState::refused;
    keep_key(store, {digest, refused_since(*known, now)});
    return CurseForgeKeyState::busy;
}

CurseForgeKeyState try_key(AppStore& store, const CurseForgeAccess& access) {
    const auto key = access.apiKey ? *access.apiKey : proxied_curseforge_key(access.http, access.keys);
    const auto answer = access.http.send(curseforge_request("/games/1/version-types", key));
    const auto digest = sha256_hex(key);
    if (answer.ok()) keep_key(store, {digest});
    return answer.ok()            ? CurseForgeKeyState::accepted
           : is_rejection(answer) ? judge_refusal(store, digest)
                                  : CurseForgeKeyState::unknown;
}

}  // namespace

CurseForgeAccess configured_curseforge_key(Catalogues& catalogues) {
    CurseForgeAccess access = {catalogues.http, catalogues.curseforgeKeys};
    if (auto credential = catalogues.store.resolve_curseforge_key())
        access.apiKey = std::move(credential->key);
    access.isKeyGood = [&catalogues, key = access.apiKey] {
        const CurseForgeKeyState state = catalogues.curseforgeKey;
        if (state != CurseForgeKeyState::unknown || !key)
            return state == CurseForgeKeyState::accepted || state == CurseForgeKeyState::busy;
        // Until CurseForge has answered, the result from earlier sessions is used.
        return is_good(catalogues.store.read_state().curseforgeKey, sha256_hex(*key), unix_time_secs());
    };
    return access;
}

bool has_curseforge_key(const Catalogues& catalogues) {
    return is_any_key_there(catalogues) && catalogues.curseforgeKey != CurseForgeKeyState::refused;
}

CurseForgeKeyState check_curseforge_key(AppStore& store, Catalogues& catalogues) {
    if (!is_any_key_there(catalogues)) return CurseForgeKeyState::missing;
    try {
        return catalogues.curseforgeKey = try_key(store, configured_curseforge_key(catalogues));
    } catch (const std::runtime_error&) {  // the way there is closed
        return CurseForgeKeyState::unknown;
    }
}

}  // namespace tallowick
