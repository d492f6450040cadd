#include "remembered_logs.h"

#include <algorithm>

#include "app_config.h"
#include "failure.h"
#include "text.h"

namespace tallowick {

void remember_character(std::vector<WclLinkedCharacter>& linked, const WclLinkedCharacter& character) {
    auto known = std::ranges::find(linked, character.id, &WclLinkedCharacter::id);
    if (known == linked.end()) known = linked.emplace(known);
    *known = character;
}

void remember_report(std::vector<WclSavedReport>& reports, const WclSavedReport& report) {
    constexpr std::size_t reportsKept = 12;
    std::erase_if(
        reports, [&](const WclSavedReport& other) { return equal_ignoring_case(other.code, report.code); });
    reports.insert(reports.begin(), report);
    if (reports.size() > reportsKept) reports.resize(reportsKept);
}

void remember_logs(AppStore& store, const std::vector<WclLinkedCharacter>& characters,
    const std::optional<WclSavedReport>& report) {
    try {
        store.update_config([&](AppConfig& config) {
            for (const auto& character : characters)
                remember_character(config.wclLinkedCharacters, character);
            if (report) remember_report(config.wclRecentReports, *report);
        });
    } catch (const Failure&) {
    }
}

}  // namespace tallowick
