/*
 * Keeps the player's linked characters and recent reports in the settings. The functions on
 * vectors search or change a list that the caller holds, while remember_logs and forget_character
 * change the stored settings through change_quietly. A character is known by its number together
 * with its site, since different sites may use the same number.
 */
#include "remembered_logs.h"

#include <algorithm>

#include "app_config.h"
#include "failure.h"
#include "text.h"
#include "wcl_api.h"
#include "wcl_names.h"

namespace tallowick {
namespace {

auto is_number(std::uint64_t id, Flavor flavor) {
    return
        [=](const WclLinkedCharacter& link) { return link.id == id && have_same_site(link.flavor, flavor); };
}

// Only a Failure is ignored. Other exceptions still reach the caller.
void change_quietly(AppStore& store, const std::function<void(AppConfig&)>& change) {
    try {
        store.update_config(change);
    } catch (const Failure&) {
    }
}

}  // namespace

bool have_same_site(Flavor one, Flavor other) { return wcl_flavor(one) == wcl_flavor(other); }

// The first fit wins. The result points into the vector, so it must not be used after that vector
// changes.
const WclLinkedCharacter* find_linked(const std::vector<WclLinkedCharacter>& linked, Flavor flavor,
    std::string_view name, std::string_view realm, std::string_view region) {
    const auto fits = [&](const WclLinkedCharacter& link) {
        return have_same_site(link.flavor, flavor) && is_same_character(link.name, name) &&
               may_be_same_realm(wcl_game(flavor), realm, link.serverName) &&
               may_be_same_region(region, link.region);
    };
    const auto found = std::ranges::find_if(linked, fits);
    return found == linked.end() ? nullptr : &*found;
}

void remember_character(std::vector<WclLinkedCharacter>& linked, const WclLinkedCharacter& character) {
    auto known = std::ranges::find_if(linked, is_number(character.id, character.flavor));
    // The new place is taken from emplace, because growing the vector makes old iterators invalid.
    if (known == linked.end()) known = linked.emplace(known);
    *known = character;
}

void remember_report(std::vector<WclSavedReport>& reports, const WclSavedReport& report) {
    constexpr std::size_t reportsKept = 12;
    // The old entry goes first, so a report that is already known moves to the top instead of
    // appearing twice.
    std::erase_if(
        reports, [&](const WclSavedReport& other) { return equal_ignoring_case(other.code, report.code); });
    reports.insert(reports.begin(), report);
    if (reports.size() > reportsKept) reports.resize(reportsKept);
}

void remember_logs(AppStore& store, const std::vector<WclLinkedCharacter>& characters,
    const std::optional<WclSavedReport>& report) {
    change_quietly(store, [&](AppConfig& config) {
        for (const auto& character : characters) remember_character(config.wclLinkedCharacters, character);
        if (report) remember_report(config.wclRecentReports, *report);
    });
}

void forget_character(AppStore& store, std::uint64_t id, Flavor flavor) {
    change_quietly(
        store, [&](AppConfig& config) { std::erase_if(config.wclLinkedCharacters, is_number(id, flavor)); });
}

}  // namespace tallowick
