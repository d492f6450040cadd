#include "item_names.h"

#include <algorithm>

#include "app_config.h"
#include "files.h"
#include "market_catalogue.h"
#include "recordings.h"
#include "service_answer.h"
#include "services.h"
#include "text.h"

namespace tallowick {
namespace {

using namespace std::chrono_literals;

constexpr std::size_t mostIds = 30, fetchedAtOnce = 8;

struct ItemTooltip {
    std::string name;
};
constexpr auto describe(Type<ItemTooltip>) { return record(field<&ItemTooltip::name>(mayBeNull)); }

// Empty when the answer names nothing.
std::string name_in(const HttpResponse& answer) {
    const auto tooltip = answer.ok() ? try_read_json<ItemTooltip>(answer.body) : std::nullopt;
    return tooltip ? std::string(trim(tooltip->name)) : "";
}

MarketListItem listed(const CatalogueItem& item) {
    return {item.itemId, std::string(item.name), std::string(item.category)};
}

// An item of this name, else the first one whose name holds the text.
const CatalogueItem* find_by_name(std::string_view text) {
    if (const auto id = find_catalogue_name(text)) return find_catalogue_item(*id);
    for (const auto& item : market_catalogue()) {
        if (contains(ascii_lower(item.name), ascii_lower(text))) return &item;
    }
    return nullptr;
}

}  // namespace

std::optional<std::uint32_t> parse_item_url_id(std::string_view text) {
    constexpr std::string_view mark = "item=";
    text = trim(text);
    auto id = parse_whole<std::uint32_t>(text);
    if (const auto found = text.find(mark); (!id || *id == 0) && found != text.npos) {
        const auto rest = text.substr(found + mark.size());
        id = parse_whole<std::uint32_t>(
            rest.substr(0, std::ranges::find_if_not(rest, is_digit) - rest.begin()));
    }
    return id && *id != 0 ? id : std::nullopt;
}

std::shared_ptr<const ItemNames::Names> ItemNames::load_item_names_cache() {
    const std::lock_guard guard(lock_);
    if (names_) return names_;
    Names names;
    for (auto& [id, name] : file_.read()) {
        if (const auto number = parse_whole<std::uint32_t>(id)) names.emplace(*number, std::move(name));
    }
    return names_ = std::make_shared<const Names>(std::move(names));
}

void ItemNames::save_item_names_cache(const Names& found) {
    if (found.empty()) return;
    const auto known = load_item_names_cache();
    // Two commands may have looked up different items meanwhile: the file has the names of both.
    file_.change([&](std::map<std::string, std::string>& names) {
        for (const auto& [id, name] : *known) names.emplace(std::to_string(id), name);
        for (const auto& [id, name] : found) names.insert_or_assign(std::to_string(id), name);
    });
    const std::lock_guard guard(lock_);
    auto merged = *names_;
    for (const auto& [id, name] : found) merged.insert_or_assign(id, name);
    names_ = std::make_shared<const Names>(std::move(merged));
}

HttpRequest ItemNames::tooltip_request(std::uint32_t item) const {
    return {.url = service_address(Service::item_tooltips) + "/tooltip/item/" + std::to_string(item) +
                   "?dataEnv=4&locale=0",
        .headers = {{"User-Agent", "Tallowick/1.0"}},
        .timeLimit = 10s};
}

std::map<std::string, std::string> ItemNames::resolve_market_item_names(
    const std::vector<std::uint32_t>& itemIds) {
    const auto known = load_item_names_cache();
    std::map<std::string, std::string> names;
    std::vector<std::uint32_t> missing;
    for (std::size_t i = 0; i != std::min(itemIds.size(), mostIds); ++i) {
        const auto id = itemIds[i];
        if (const auto* item = find_catalogue_item(id)) {
            names[std::to_string(id)] = item->name;
        } else if (const auto name = known->find(id); name != known->end()) {
            names[std::to_string(id)] = name->second;
        } else if (std::ranges::find(missing, id) == missing.end()) {
            missing.push_back(id);
        }
    }

    Names found;
    for (std::size_t first = 0; first < missing.size(); first += fetchedAtOnce) {
        std::vector<std::pair<std::uint32_t, std::future<HttpResponse>>> answers;
        for (std::size_t i = first; i != std::min(missing.size(), first + fetchedAtOnce); ++i) {
            answers.emplace_back(missing[i], http_.start(tooltip_request(missing[i])));
        }
        for (auto& [id, answer] : answers) {
            try {
                const auto name = name_in(answer.get());
                if (!name.empty()) found[id] = names[std::to_string(id)] = name;
            } catch (const HttpFailure&) {  // the item keeps its number for a name
            }
        }
    }
    save_item_names_cache(found);
    return names;
}

bool ItemNames::learn_market_item_names(
    const WowClient& client, const std::map<std::string, std::string>& names) {
    const auto known = load_item_names_cache();
    Names found;
    const auto learn = [&](std::uint32_t id, std::string_view name) {
        if (!find_catalogue_item(id) && !known->contains(id) && !name.empty()) found.emplace(id, name);
    };
    for (const auto& [id, name] : names) learn(parse_whole<std::uint32_t>(id).value_or(0), trim(name));
    for (const auto& recording : find_companion_saved_variables(client)) {
        recorded_.get(recording.file, [&] {
            for (const auto& [id, name] : recorded_item_names(read_file(recording.file).value_or("")))
                learn(id, name);
            return true;
        });
    }
    found.erase(0);
    save_item_names_cache(found);
    return !found.empty();
}

MarketListItem ItemNames::resolve_market_item(const std::string& input) {
    const auto text = std::string(trim(input));
    if (text.empty()) throw Failure("Enter an item name, item ID, or Wowhead item URL.");
    const auto id = parse_item_url_id(text);
    if (!id) {
        if (const auto* item = find_by_name(text)) return listed(*item);
        throw Failure("\"" + text +
                      "\" wasn't in the quick catalog — enter its numeric Item ID or paste a Wowhead link to "
                      "track any item.");
    }
    if (const auto* item = find_catalogue_item(*id)) return listed(*item);

    const auto item = "item #" + std::to_string(*id), thisItem = "Item #" + std::to_string(*id);
    const ServiceWording wording{.unreachable = "Failed looking up " + item + ": {}",
        .invalid = "Invalid tooltip response for " + item + ": {}"};
    const auto answer = take_answer(wording, [&] { return http_.send(tooltip_request(*id)); });
    if (!answer.ok()) throw Failure(thisItem + " not found (HTTP " + status_text(answer.status) + ")");
    read_answer<JsonValue>(wording, answer);
    const auto name = name_in(answer);
    if (name.empty()) throw Failure(thisItem + " not found in Classic database");
    save_item_names_cache({{*id, name}});
    return {*id, name, "Custom"};
}

}  // namespace tallowick
