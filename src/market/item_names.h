#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "clients.h"
#include "clock.h"
#include "file_stamps.h"
#include "http.h"
#include "json_file.h"
#include "store.h"

namespace tallowick {

struct MarketListItem;

// The names of items in each game. A name that was seen in the game is in the player's language and is shown.
// The other items have their English names, which are downloaded once. `item-names-cache….json` has all of
// these, and `item-names-other….json` the English names of the items that the game calls otherwise.
class ItemNames {
public:
    using Table = std::unordered_map<std::uint32_t, std::string>;
    // The shown names. If the game has another name than the English one, players may search for either of
    // them.
    struct Names : Table {
        Table others;
    };

    ItemNames(const AppStore& store, HttpClient& http) : store_(store), http_(http) {}

    std::shared_ptr<const Names> load_item_names_cache(Flavor flavor);
    // Stores English names, and names that the game itself has in the player's language. Returns whether any
    // was new.
    bool save_item_names_cache(Flavor flavor, const Table& english, const Table& own = {});

    // Returns the names that can be found, for at most 30 ids. Without a flavor, Classic Era is assumed.
    // Lists ask with every change, so Wowhead is left alone for a minute after it gave no names.
    std::map<std::string, std::string> resolve_market_item_names(
        const std::vector<std::uint32_t>& itemIds, std::optional<Flavor> flavor);

    // Takes over names that the caller or the client's companion already knows. Returns whether any was new.
    bool learn_market_item_names(const WowClient& client, const std::map<std::string, std::string>& names);

    // Finds the item that a player means by a name, a number or the address of an item's page. Throws a
    // Failure.
    MarketListItem resolve_market_item(const std::string& input, Flavor flavor);

private:
    using File = JsonFile<std::map<std::string, std::string>>;

    File file_of(Flavor flavor, std::string_view kind) const;
    Table fetch(Flavor flavor, const std::vector<std::uint32_t>& items);
    void note_answer(bool isAnswered);

    const AppStore& store_;
    HttpClient& http_;
    MadeOfFiles<bool> recorded_;  // the state of the companion's files from which names were already read
    std::mutex saving_;           // taken before the next one
    std::mutex lock_;             // guards what follows; the names are always replaced as a whole
    std::map<std::string_view, std::shared_ptr<const Names>> names_;  // one table for each game
    std::set<std::pair<std::string_view, std::uint32_t>> nameless_;   // not asked for again in this session
    SleeplessClock::time_point silentUntil_{};
};

std::optional<std::uint32_t> parse_item_url_id(std::string_view text);

}  // namespace tallowick
