/*
 * Finds the names of items and keeps them for each scope of games, in memory and in two JSON
 * files: one for the names that are shown, one for other names of the same items. A lookup goes
 * from the kept names to the catalogue and only then to the tooltip service, and new names end in
 * save_item_names_cache. A published table is not changed but replaced by a changed copy, so a
 * reader can go on using its pointer without the lock.
 */
#include "item_names.h"

#include <algorithm>

#include "app_config.h"
#include "files.h"
#include "flavors.h"
#include "letters.h"
#include "market_catalogue.h"
#include "recordings.h"
#include "service_answer.h"
#include "services.h"
#include "table_by_game.h"
#include "text.h"

namespace tallowick {
namespace {

using namespace std::chrono_literals;

// One call looks at the first 30 ids and ignores the rest. Requests go out in groups of 8, so 30
// missing names take groups of 8, 8, 8 and 6.
constexpr std::size_t mostIds = 30, fetchedAtOnce = 8;
constexpr std::string_view shownNames = "cache", otherNames = "other";  // in the names of the files

struct ItemPage {
    std::string name;
};
constexpr auto describe(Type<ItemPage>) { return record(field<&ItemPage::name>(mayBeNull)); }

// Empty if the item has no name in the game. Some items of WoW Forever are only called "Item 279962". Returns
// nothing if the answer does not tell.
std::optional<std::string> name_in(const HttpResponse& answer, std::uint32_t item) {
    constexpr int unknownItem = 404;
    if (answer.status == unknownItem) return "";
    const auto page = answer.ok() ? try_read_json<ItemPage>(answer.body) : std::nullopt;
    // Unlike an empty name, this does not make fetch put the item on the list of nameless ones, so
    // it can be asked for again.
    if (!page) return std::nullopt;
    const auto name = trim(page->name);
    return name == "Item " + std::to_string(item) ? "" : std::string(name);
}

// Wowhead has the items of every game. Test realms use the names of their game.
HttpRequest name_request(Flavor flavor, std::uint32_t item) {
    constexpr ByGame<int> databases{.retail = 1, .mists = 15, .burning_crusade = 5, .era = 4, .forever = 16};
    // A flavor without a game is looked up as retail.
    const auto database = databases[traits_of(flavor).game.value_or(Game::retail)];
    return {.url = service_address(Service::item_tooltips) + "/tooltip/item/" + std::to_string(item) +
                   "?dataEnv=" + std::to_string(database) + "&locale=0",
        .headers = {{"User-Agent", "Tallowick/1.0"}},
        .timeLimit = 10s};
}

// The item as the page lists it.
MarketListItem listed(Flavor flavor, std::uint32_t item, const ItemNames::Names& names) {
    const auto* known = find_catalogue_item(flavor, item);
    const auto name = names.find(item);
    return {item,
        name != names.end() ? name->second : std::string(known ? known->name : ""),
        std::string(known ? known->category : "Custom")};
}

// The names in tables that the program has for other purposes. The catalogue has its own.
void add_known_names(Flavor flavor, ItemNames::Table& names) {
    struct Named {
        std::string_view ids, name;  // an item of two qualities has two ids
    };
    constexpr auto read = [](const TableLine& line) { return Named{line["itemId"], line["item"]}; };
    static const TableByGame<Named> tables[] = {{"raid-kit.tsv", read}, {"consumables.tsv", read}};
    for (const auto& table : tables) {
        for (const auto& [ids, name] : table.of(traits_of(flavor).game)) {
            for (const auto text : split(ids, ',')) {
                const auto id = parse_whole<std::uint32_t>(text);
                // emplace does not overwrite, so names from the files win over these. With the ids
                // "1,2", both items get the name.
                if (id && !name.empty() && !find_catalogue_item(flavor, *id)) names.emplace(*id, name);
            }
        }
    }
}

// Finds the item with this name, in English or in the player's language. If there is none, the catalogue's
// first item whose name contains the text.
std::optional<MarketListItem> find_by_name(
    Flavor flavor, const std::string& text, const ItemNames::Names& names) {
    if (const auto id = find_catalogue_name(flavor, text)) return listed(flavor, *id, names);
    const auto wanted = folded(text);
    const ItemNames::Table* const tables[] = {&names, &names.others};
    // The shown names are searched first. An exact match in either table wins over a catalogue
    // name that only contains the text.
    for (const auto* table : tables) {
        for (const auto& [id, name] : *table) {
            if (folded(name) == wanted) return listed(flavor, id, names);
        }
    }
    for (const auto& item : market_catalogue(flavor)) {
        if (contains(ascii_lower(item.name), ascii_lower(text))) return listed(flavor, item.itemId, names);
    }
    return std::nullopt;
}

}  // namespace

std::optional<std::uint32_t> parse_item_url_id(std::string_view text) {
    constexpr std::string_view mark = "item=";
    text = trim(text);
    auto id = parse_whole<std::uint32_t>(text);
    // Plain numbers are tried first. In "item=12345&bonus=1" the digits end at "&", which gives
    // 12345. A plain 0 is no id.
    if (const auto found = text.find(mark); (!id || *id == 0) && found != text.npos) {
        const auto rest = text.substr(found + mark.size());
        id = parse_whole<std::uint32_t>(
            rest.substr(0, std::ranges::find_if_not(rest, is_digit) - rest.begin()));
    }
    return id && *id != 0 ? id : std::nullopt;
}

ItemNames::File ItemNames::file_of(Flavor flavor, std::string_view kind) const {
    const auto game = traits_of(flavor).scope;
    // Classic Era's files have no ending, as in "item-names-cache.json". Flavors with the same
    // scope share their files.
    const auto ending = flavor == Flavor::classic_era ? "" : "-" + std::string(game);
    return File(store_.app_data_dir() / ("item-names-" + std::string(kind) + ending + ".json"));
}

std::shared_ptr<const ItemNames::Names> ItemNames::load_item_names_cache(Flavor flavor) {
    // Held while the files are read, so that two callers do not load the same scope twice.
    const std::lock_guard guard(lock_);
    auto& kept = names_[traits_of(flavor).scope];
    if (kept) return kept;
    Names names;
    const auto load = [&](std::string_view kind, auto& table) {
        for (auto& [id, name] : file_of(flavor, kind).read()) {
            if (const auto number = parse_whole<std::uint32_t>(id)) table.emplace(*number, std::move(name));
        }
    };
    load(shownNames, names);
    load(otherNames, names.others);
    add_known_names(flavor, names);
    return kept = std::make_shared<const Names>(std::move(names));
}

bool ItemNames::save_item_names_cache(Flavor flavor, const Table& english, const Table& own) {
    // Covers the whole method. Two saves at once could otherwise start from the same names, and
    // the later one would drop the names of the other from memory.
    const std::lock_guard saving(saving_);
    const auto known = load_item_names_cache(flavor);
    Names news;
    // The name shown so far. `news` comes first, so that the second loop sees what the first one
    // has added.
    const auto name_of = [&](std::uint32_t id) -> std::string {
        const Names* const tables[] = {&news, known.get()};
        for (const auto* table : tables) {
            if (const auto name = table->find(id); name != table->end()) return name->second;
        }
        const auto* item = find_catalogue_item(flavor, id);
        return std::string(item ? item->name : "");
    };
    // One other name is enough. The catalogue's names are English.
    const auto add_other = [&](std::uint32_t id, const std::string& name) {
        if (!find_catalogue_item(flavor, id) && !known->others.contains(id)) news.others.emplace(id, name);
    };
    for (const auto& [id, name] : english) {
        const auto shown = name_of(id);
        // An English name is only shown if the item had none. A different one is kept for
        // searches.
        if (shown.empty()) news.emplace(id, name);
        if (!shown.empty() && shown != name) add_other(id, name);
    }
    for (const auto& [id, name] : own) {
        const auto shown = name_of(id);
        if (shown == name) continue;
        // The player's language replaces the shown name. If "Linen Cloth" was shown and `own` has
        // "Leinenstoff", the latter is shown and the former goes to the other names, unless the
        // item is in the catalogue or has another name already.
        if (!shown.empty()) add_other(id, shown);
        news.insert_or_assign(id, name);
    }
    if (news.empty() && news.others.empty()) return false;

    // A copy, because readers may still hold `known`.
    auto merged = *known;
    const auto save = [&](std::string_view kind, const Table& found, Table& all) {
        if (found.empty()) return;
        for (const auto& [id, name] : found) all.insert_or_assign(id, name);
        // The file gets only the new names, not the whole table. Names that add_known_names
        // supplied are added again after each load.
        file_of(flavor, kind).change([&](std::map<std::string, std::string>& names) {
            for (const auto& [id, name] : found) names.insert_or_assign(std::to_string(id), name);
        });
    };
    save(shownNames, news, merged);
    save(otherNames, news.others, merged.others);
    // Taken only now, so that lookups do not wait for the files to be written.
    const std::lock_guard guard(lock_);
    names_[traits_of(flavor).scope] = std::make_shared<const Names>(std::move(merged));
    return true;
}

void ItemNames::note_answer(bool isAnswered) {
    const std::lock_guard guard(lock_);
    // After a group without an answer, fetch sends nothing for a minute. A single answer resets
    // the time and ends the silence.
    silentUntil_ = isAnswered ? SleeplessClock::time_point() : SleeplessClock::now() + 1min;
}

ItemNames::Table ItemNames::fetch(Flavor flavor, const std::vector<std::uint32_t>& items) {
    Table found;
    const auto isSilent = [&] {
        const std::lock_guard guard(lock_);
        return SleeplessClock::now() < silentUntil_;
    };
    for (std::size_t first = 0; first < items.size() && !isSilent(); first += fetchedAtOnce) {
        std::vector<std::pair<std::uint32_t, std::future<HttpResponse>>> answers;
        for (std::size_t i = first; i != std::min(items.size(), first + fetchedAtOnce); ++i) {
            // All requests of the group start before the first answer is awaited.
            answers.emplace_back(items[i], http_.start(name_request(flavor, items[i])));
        }
        bool isAnswered = false;
        for (auto& [id, future] : answers) {
            // Caught for each item, so that one failure does not cost the others their names.
            try {
                const auto name = name_in(future.get(), id);
                // One usable answer is enough for the whole group, and "no such item" is one too.
                isAnswered = isAnswered || name;
                if (name && !name->empty()) found.emplace(id, *name);
                const std::lock_guard guard(lock_);
                if (name && name->empty()) nameless_.emplace(traits_of(flavor).scope, id);
            } catch (const HttpFailure&) {  // if no name is found, the item's number is shown
            }
        }
        note_answer(isAnswered);
    }
    return found;
}

std::map<std::string, std::string> ItemNames::resolve_market_item_names(
    const std::vector<std::uint32_t>& itemIds, std::optional<Flavor> wanted) {
    const auto flavor = wanted.value_or(Flavor::classic_era);
    const auto known = load_item_names_cache(flavor);
    const auto isNameless = [&](std::uint32_t id) {
        const std::lock_guard guard(lock_);
        return nameless_.contains({traits_of(flavor).scope, id});
    };
    std::map<std::string, std::string> names;
    std::vector<std::uint32_t> missing;
    for (std::size_t i = 0; i != std::min(itemIds.size(), mostIds); ++i) {
        const auto id = itemIds[i];
        if (const auto name = known->find(id); name != known->end()) {
            names[std::to_string(id)] = name->second;
        } else if (const auto* item = find_catalogue_item(flavor, id)) {
            names[std::to_string(id)] = item->name;
        } else if (std::ranges::find(missing, id) == missing.end() && !isNameless(id)) {
            // Each id is asked for once, even if it is repeated, and not at all if it is known to
            // be nameless.
            missing.push_back(id);
        }
    }

    const auto found = fetch(flavor, missing);
    for (const auto& [id, name] : found) names[std::to_string(id)] = name;
    // Writes nothing if no name was found.
    save_item_names_cache(flavor, found);
    return names;
}

bool ItemNames::learn_market_item_names(
    const WowClient& client, const std::map<std::string, std::string>& names) {
    Table english, own;
    for (const auto& [id, name] : names) {
        const auto number = parse_whole<std::uint32_t>(id).value_or(0);
        // Drops blank names and ids that are 0 or no number.
        if (number != 0 && !trim(name).empty()) english.emplace(number, trim(name));
    }
    for (const auto& recording : find_companion_saved_variables(client)) {
        recorded_.get(recording.file, [&] {
            // A file that cannot be read counts as empty. If recordings differ, the later one
            // wins.
            for (auto& [id, name] : recorded_item_names(read_file(recording.file).value_or("")))
                own.insert_or_assign(id, name);
            return true;
        });
    }
    own.erase(0);
    return save_item_names_cache(client.flavor, english, own);
}

MarketListItem ItemNames::resolve_market_item(const std::string& input, Flavor flavor) {
    const auto text = std::string(trim(input));
    if (text.empty()) throw Failure("Enter an item name, item ID, or Wowhead item URL.");
    const auto id = parse_item_url_id(text);
    if (!id) {
        // A name is looked up only in what is already here; the service is asked by id only.
        if (const auto item = find_by_name(flavor, text, *load_item_names_cache(flavor))) return *item;
        throw Failure("\"" + text +
                      "\" wasn't in the quick catalog — enter its numeric Item ID or paste a Wowhead link to "
                      "track any item.");
    }
    if (find_catalogue_item(flavor, *id)) return listed(flavor, *id, *load_item_names_cache(flavor));
    const auto names = resolve_market_item_names({*id}, flavor);
    if (!names.empty()) return {*id, names.begin()->second, "Custom"};

    // Nobody knows the item's name. It is asked for once more, to find out why.
    const auto item = "item #" + std::to_string(*id), thisItem = "Item #" + std::to_string(*id);
    const ServiceWording wording{.unreachable = "Failed looking up " + item + ": {}",
        .invalid = "Invalid tooltip response for " + item + ": {}"};
    // Goes out even while fetch is silent after failures, and its result starts or ends that
    // silence.
    const auto answer = take_answer(wording, [&] { return http_.send(name_request(flavor, *id)); });
    note_answer(name_in(answer, *id).has_value());
    // The order of the checks picks the message: first the status, then an unreadable body, then a
    // missing name.
    if (!answer.ok()) throw Failure(thisItem + " not found (HTTP " + status_text(answer.status) + ")");
    read_answer<JsonValue>(wording, answer);
    const auto name = name_in(answer, *id).value_or("");
    if (name.empty())
        throw Failure(thisItem + " not found in " + std::string(traits_of(flavor).label) + " database");
    // Saved, so that the next lookup needs no request.
    save_item_names_cache(flavor, {{*id, name}});
    return {*id, name, "Custom"};
}

}  // namespace tallowick
