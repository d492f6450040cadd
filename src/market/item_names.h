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

namespace tallowick {

struct MarketListItem;

// Names of items that are not in the catalogue. They are fetched from the item pages of the web once and
// kept.
class ItemNames {
public:
    using Names = std::unordered_map<std::uint32_t, std::string>;

    ItemNames(const std::filesystem::path& folder, HttpClient& http)
        : file_(folder / "item-names-cache.json"), http_(http) {}

    std::shared_ptr<const Names> load_item_names_cache();
    void save_item_names_cache(const Names& found);

    // The names that can be had; at most 30 ids are looked at.
    std::map<std::string, std::string> resolve_market_item_names(const std::vector<std::uint32_t>& itemIds);

    // Takes over names that are known elsewhere: to the caller, and to the client's companion. Tells whether
    // any was new.
    bool learn_market_item_names(const WowClient& client, const std::map<std::string, std::string>& names);

    // The item that a player means by its name, its number or the address of its page. Throws a Failure.
    MarketListItem resolve_market_item(const std::string& input);

private:
    HttpRequest tooltip_request(std::uint32_t item) const;

    JsonFile<std::map<std::string, std::string>> file_;
    HttpClient& http_;
    MadeOfFiles<bool> recorded_;  // the companion's files, once their names are taken
    std::mutex lock_;             // of the copy in memory, which is replaced whole
    std::shared_ptr<const Names> names_;
};

std::optional<std::uint32_t> parse_item_url_id(std::string_view text);

}  // namespace tallowick
