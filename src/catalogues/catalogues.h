#pragma once

#include "curseforge.h"
#include "github.h"
#include "http.h"
#include "store.h"
#include "wowinterface.h"

namespace tallowick {

// What the catalogues' clients share as long as the program runs.
struct Catalogues {
    const AppStore& store;
    HttpClient& http;
    ProxiedKeyCache curseforgeKeys{};
    WowInterfaceCatalogue wowinterface{};
    GithubAnswers github{};
};

// The way to CurseForge with the player's own key as it is set now.
CurseForgeAccess configured_curseforge_key(Catalogues& catalogues);

}  // namespace tallowick
