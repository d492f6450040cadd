#include "catalogues.h"

namespace tallowick {

CurseForgeAccess configured_curseforge_key(Catalogues& catalogues) {
    CurseForgeAccess access = {catalogues.http, catalogues.curseforgeKeys};
    if (auto credential = catalogues.store.resolve_curseforge_key())
        access.apiKey = std::move(credential->key);
    return access;
}

}  // namespace tallowick
