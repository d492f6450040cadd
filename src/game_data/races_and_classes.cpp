#include "races_and_classes.h"

#include <map>
#include <string>

#include "table_by_game.h"
#include "text.h"

namespace tallowick {
namespace {

// "Night Elf" and "NightElf", "Death Knight" and "DEATH_KNIGHT" are the same.
std::string letters_of(std::string_view name) {
    auto letters = ascii_lower(name);
    std::erase_if(letters, [](char c) { return c == ' ' || c == '_' || c == '\''; });
    return letters;
}

// Each race has a row for each of its games, and for each side if it belongs to both.
std::map<std::string, Race> read_races() {
    std::map<std::string, Race> races;
    read_table("races.tsv", [&](const TableLine& line) {
        auto names = split(line["otherNames"], ',');
        names.push_back(line["race"]);
        for (const auto name : names) {
            auto& race = races.try_emplace(letters_of(name), Race{line["race"], line["side"]}).first->second;
            if (race.side != line["side"]) race.side = "both";
        }
    });
    races.erase("");
    return races;
}

std::map<std::string, std::string_view> read_classes() {
    std::map<std::string, std::string_view> classes;
    read_table(
        "specs.tsv", [&](const TableLine& line) { classes[letters_of(line["class"])] = line["class"]; });
    return classes;
}

}  // namespace

const Race* find_race(std::string_view name) {
    static const auto races = read_races();
    const auto found = races.find(letters_of(name));
    return found == races.end() ? nullptr : &found->second;
}

std::string_view find_class(std::string_view name) {
    static const auto classes = read_classes();
    const auto found = classes.find(letters_of(name));
    return found == classes.end() ? std::string_view() : found->second;
}

}  // namespace tallowick
