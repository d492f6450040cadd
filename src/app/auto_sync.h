#pragma once

#include "events.h"
#include "http.h"
#include "market.h"
#include "store.h"

namespace tallowick {

// Sends what is new in every client of the game to the server, and tells the page of it. What fails for one
// client leaves the others alone, and is tried again in the next pass.
void sync_all_clients(const AppStore& store, HttpClient& http, Market& market, const Events& events);

// Does so from now on every ten minutes, behind everything else on the machine.
void start_auto_sync(const AppStore& store, HttpClient& http, Market& market, const Events& events);

}  // namespace tallowick
