#include "zone_names.h"

#include <map>

#include "record.h"
#include "zone_data.h"

namespace tallowick {

const std::string* english_zone_name(std::int64_t map) {
    static const auto names = [] {
        std::map<std::int64_t, std::string> byMap;
        for (const auto& [name, number] :
            read_json<std::map<std::string, std::int64_t>>(zone_data().front().bytes))
            byMap.emplace(number, name);
        return byMap;
    }();
    const auto known = names.find(map);
    return known == names.end() ? nullptr : &known->second;
}

}  // namespace tallowick
