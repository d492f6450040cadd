#include "catalogues.h"

#include "services.h"

namespace tallowick {

CurseForgeAccess configured_curseforge_key(Catalogues& catalogues) {
    CurseForgeAccess access = {catalogues.http, catalogues.curseforgeKeys};
    if (auto credential = catalogues.store.resolve_curseforge_key())
        access.apiKey = std::move(credential->key);
    return access;
}

CurseForgeKeyState check_curseforge_key(Catalogues& catalogues) {
    const auto access = configured_curseforge_key(catalogues);
    const bool isLent = !service_address(Service::curseforge_keys).empty();
    if (!access.apiKey && !isLent) return CurseForgeKeyState::missing;
    try {
        const auto key = access.apiKey ? *access.apiKey : proxied_curseforge_key(access.http, access.keys);
        const auto answer = access.http.send(curseforge_request("/games/1/version-types", key));
        if (answer.status == 401 || answer.status == 403) return CurseForgeKeyState::refused;
        return answer.ok() ? CurseForgeKeyState::accepted : CurseForgeKeyState::unknown;
    } catch (const std::runtime_error&) {  // the way there is closed
        return CurseForgeKeyState::unknown;
    }
}

}  // namespace tallowick
