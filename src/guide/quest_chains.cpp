/*
 * Loads three tables about quests from bundled JSON files, each at the first call of its function.
 * They are then kept for the rest of the run, so the returned references stay valid.
 */
#include "quest_chains.h"

#include <map>
#include <string>

#include "bundled_files.h"
#include "record.h"

namespace tallowick {
namespace {

template <class Value>
std::unordered_map<std::uint32_t, Value> read_by_quest(std::string_view file) {
    std::unordered_map<std::uint32_t, Value> values;
    // JSON keys are text, so the entries are read by text first and then moved under their
    // numbers. A key that is not a number makes value() throw.
    for (auto& [id, value] : read_json<std::map<std::string, Value>>(bundled_guide_file(file)))
        values.emplace(parse_whole<std::uint32_t>(id).value(), std::move(value));
    return values;
}

}  // namespace

const std::unordered_map<std::uint32_t, std::vector<std::vector<std::uint32_t>>>& quest_chains() {
    static const auto chains = read_by_quest<std::vector<std::vector<std::uint32_t>>>("quest_chains.json");
    return chains;
}

const std::unordered_map<std::uint32_t, std::vector<std::uint32_t>>& quest_closings() {
    static const auto closings = read_by_quest<std::vector<std::uint32_t>>("quest_closings.json");
    return closings;
}

const std::unordered_map<std::uint32_t, std::vector<std::uint32_t>>& quest_twins() {
    static const auto twins = read_by_quest<std::vector<std::uint32_t>>("quest_twins.json");
    return twins;
}

}  // namespace tallowick
