/*
 * Looks up a zone's English name by map number in a table that is built on the first call and then
 * shared by later ones. It joins the list above the function with the JSON of the first zone data
 * entry.
 */
#include "zone_names.h"

#include <map>

#include "record.h"
#include "zone_data.h"

namespace tallowick {
namespace {

// The guide's table has the maps of the first game. These maps were added by the next one.
constexpr std::pair<std::int64_t, const char*> newerZones[] = {
    {1941, "Eversong Woods"},
    {1942, "Ghostlands"},
    {1943, "Azuremyst Isle"},
    {1944, "Hellfire Peninsula"},
    {1946, "Zangarmarsh"},
    {1947, "The Exodar"},
    {1948, "Shadowmoon Valley"},
    {1949, "Blade's Edge Mountains"},
    {1950, "Bloodmyst Isle"},
    {1951, "Nagrand"},
    {1952, "Terokkar Forest"},
    {1953, "Netherstorm"},
    {1954, "Silvermoon City"},
    {1955, "Shattrath City"},
    {1957, "Isle of Quel'Danas"},
};

}  // namespace

const std::string* english_zone_name(std::int64_t map) {
    static const auto names = [] {
        std::map<std::int64_t, std::string> byMap(std::begin(newerZones), std::end(newerZones));
        // The JSON maps names to numbers, so each pair is turned around. emplace does not
        // overwrite: a number already in newerZones keeps that name.
        for (const auto& [name, number] :
            read_json<std::map<std::string, std::int64_t>>(zone_data().front().bytes))
            byMap.emplace(number, name);
        return byMap;
    }();
    // The pointer refers into the static map, which no longer changes, so callers may keep it.
    const auto known = names.find(map);
    return known == names.end() ? nullptr : &known->second;
}

}  // namespace tallowick
