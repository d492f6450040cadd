#pragma once

#include <tuple>

#include "http.h"
#include "store.h"

namespace tallowick {

// What lives as long as the program. A command receives the members that its function names in its
// parameters.
struct AppState {
    AppStore store;
    HttpClient http_client;

    auto parts() { return std::tie(store, http_client); }
};

}  // namespace tallowick
