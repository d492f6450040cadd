#include "catalogues.h"

#include "services.h"

namespace tallowick {

CurseForgeAccess configured_curseforge_key(Catalogues& catalogues) {
    CurseForgeAccess access = {catalogues.http, catalogues.curseforgeKeys};
    if (auto credential = catalogues.store.resolve_curseforge_key())
        access.apiKey = std::move(credential->key);
    return access;
}

namespace {

bool is_any_key_there(const Catalogues& catalogues) {
    return catalogues.store.resolve_curseforge_key() || !service_address(Service::curseforge_keys).empty();
}

}  // namespace

bool has_curseforge_key(const Catalogues& catalogues) {
    return is_any_key_there(catalogues) && !catalogues.isCurseforgeKeyRefused;
}

CurseForgeKeyState check_curseforge_key(Catalogues& catalogues) {
    if (!is_any_key_there(catalogues)) return CurseForgeKeyState::missing;
    const auto access = configured_curseforge_key(catalogues);
    try {
        const auto key = access.apiKey ? *access.apiKey : proxied_curseforge_key(access.http, access.keys);
        const auto answer = access.http.send(curseforge_request("/games/1/version-types", key));
        catalogues.isCurseforgeKeyRefused = answer.status == 401 || answer.status == 403;
        if (catalogues.isCurseforgeKeyRefused) return CurseForgeKeyState::refused;
        return answer.ok() ? CurseForgeKeyState::accepted : CurseForgeKeyState::unknown;
    } catch (const std::runtime_error&) {  // the way there is closed
        return CurseForgeKeyState::unknown;
    }
}

}  // namespace tallowick
