#include "zones.h"

#include <map>

#include "json.h"
#include "news.h"
#include "text.h"
#include "zone_data.h"

namespace tallowick {
namespace {

// By the numbers of their maps.
const std::map<std::int64_t, std::string>& english_names() {
    static const auto names = [] {
        std::map<std::int64_t, std::string> byMap;
        for (const auto& [name, map] : read_json<Amounts>(zone_data().front().bytes))
            byMap.emplace(map, name);
        return byMap;
    }();
    return names;
}

}  // namespace

void translate_zones(const LuaTable& zoneMaps, CodexRecords& records) {
    std::map<std::string, std::string, std::less<>> translations;
    for (const auto& entry : zoneMaps) {
        const auto known = english_names().find(entry_id(entry));
        if (known != english_names().end())
            translations.emplace(trim(entry.table().text("zone")), known->second);
    }
    const auto translate = [&](std::string& zone) {
        const auto translation = translations.find(zone);
        if (translation != translations.end()) zone = translation->second;
    };
    const auto translate_all = [&](auto& places) {
        for (auto& place : places) {
            if (place.zone) translate(*place.zone);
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
