#pragma once

#include "store.h"

namespace tallowick {

// Puts an add-on into a client's records as an installation does.
inline void track_addon(AppStore& store, std::string_view clientKey, const TrackedAddon& addon) {
    store.update_state(
        [&](PersistedState& state) { upsert_tracked_addon(client_list(state, clientKey), addon); });
}

}  // namespace tallowick
