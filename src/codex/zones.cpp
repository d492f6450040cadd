/*
 * Learns the zones' local names from the companion's maps, then puts the English names in their
 * place throughout the collected records.
 */
#include "zones.h"

#include <map>

#include "news.h"
#include "text.h"
#include "zone_names.h"

namespace tallowick {

void translate_zones(const LuaTable& zoneMaps, CodexRecords& records) {
    // If two entries have the same local name, the first one counts, because `emplace` does not
    // replace.
    std::map<std::string, std::string, std::less<>> translations;
    for (const auto& entry : zoneMaps) {
        if (const auto* name = english_zone_name(entry_id(entry)))
            translations.emplace(trim(entry.table().text("zone")), *name);
    }
    const auto translate = [&](std::string& zone) {
        const auto translation = translations.find(zone);
        if (translation != translations.end()) zone = translation->second;
    };
    const auto translate_all = [&](auto& places) {
        for (auto& place : places) {
            if (place.zone) translate(*place.zone);
            // Not every kind of record has spawns, so the compiler decides this for each type.
            if constexpr (requires { place.spawns; }) {
                for (auto& pin : place.spawns) translate(pin.zone);
            }
        }
    };
    translate_all(records.quests);
    translate_all(records.npcs);
    translate_all(records.objects);
    for (auto& map : records.zoneMaps) translate(map.zone);
}

}  // namespace tallowick
