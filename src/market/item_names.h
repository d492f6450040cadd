#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "clients.h"
#include "file_stamps.h"
#include "http.h"
#include "json_file.h"
#include "store.h"

namespace tallowick {

struct MarketListItem;

// What a game calls its items. What was seen in the game outranks the catalogue; other names are fetched once
// and kept.
class ItemNames {
public:
    using Names = std::unordered_map<std::uint32_t, std::string>;

    ItemNames(const AppStore& store, HttpClient& http) : store_(store), http_(http) {}

    std::shared_ptr<const Names> load_item_names_cache(Flavor flavor);
    void save_item_names_cache(Flavor flavor, const Names& found);

    // The names that can be had; at most 30 ids are looked at. Who names no flavor means Classic Era.
    std::map<std::string, std::string> resolve_market_item_names(
        const std::vector<std::uint32_t>& itemIds, std::optional<Flavor> flavor);

    // Takes over names that are known elsewhere: to the caller, and to the client's companion. Tells whether
    // any was new.
    bool learn_market_item_names(const WowClient& client, const std::map<std::string, std::string>& names);

    // The item that a player means by its name, its number or the address of its page. Throws a Failure.
    MarketListItem resolve_market_item(const std::string& input, Flavor flavor);

private:
    using File = JsonFile<std::map<std::string, std::string>>;

    File file_of(Flavor flavor) const;
    HttpRequest name_request(Flavor flavor, std::uint32_t item) const;
    Names fetch(Flavor flavor, const std::vector<std::uint32_t>& items);

    const AppStore& store_;
    HttpClient& http_;
    MadeOfFiles<bool> recorded_;  // the companion's files, once their names are taken
    std::mutex lock_;             // of the copies in memory, which are replaced whole
    std::map<std::string_view, std::shared_ptr<const Names>> names_;  // by game
};

std::optional<std::uint32_t> parse_item_url_id(std::string_view text);

}  // namespace tallowick
