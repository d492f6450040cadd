#include "catalogues.h"

#include "clock.h"
#include "digest.h"
#include "services.h"

namespace tallowick {

CurseForgeAccess configured_curseforge_key(Catalogues& catalogues) {
    CurseForgeAccess access = {catalogues.http, catalogues.curseforgeKeys};
    if (auto credential = catalogues.store.resolve_curseforge_key())
        access.apiKey = std::move(credential->key);
    const CurseForgeKeyState state = catalogues.curseforgeKey;
    access.isKeyGood = state == CurseForgeKeyState::accepted || state == CurseForgeKeyState::busy;
    return access;
}

namespace {

bool is_any_key_there(const Catalogues& catalogues) {
    return catalogues.store.resolve_curseforge_key() || !service_address(Service::curseforge_keys).empty();
}

// Changes what is kept of the key. Without a disk that takes it, the next session has to find it out again.
void keep_key(AppStore& store, const AcceptedKey& key) {
    try {
        store.update_state([&](PersistedState& state) { state.curseforgeKey = key; });
    } catch (const Failure&) {
    }
}

// A key that has worked counts as refused only when it still is after half an hour.
CurseForgeKeyState judge_refusal(AppStore& store, const std::string& digest) {
    constexpr std::uint64_t patience = 30 * 60;
    const auto known = store.read_state().curseforgeKey;
    if (!known || known->digest != digest) return CurseForgeKeyState::refused;
    const auto now = unix_time_secs(), since = known->refusedSince;
    const bool isFirst = since == 0 || since > now;  // the clock may have been ahead
    if (isFirst) keep_key(store, {digest, now});
    return isFirst || now - since < patience ? CurseForgeKeyState::busy : CurseForgeKeyState::refused;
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
