#pragma once

#include <string_view>

// The English names of races and classes. The game's internal words for them are the same in every language,
// so they can be translated.
namespace tallowick {

// A race from `data/game/races.tsv`. It is the same in all games that have it.
struct Race {
    std::string_view name;
    std::string_view side;  // "Alliance", "Horde" or "both"
};

// `name` is the race's name or the game's internal word for it, such as "NightElf". Case, blanks and
// apostrophes do not matter. Returns nullptr for any other text.
const Race* find_race(std::string_view name);

// The same for a class. Returns an empty text for any other text.
std::string_view find_class(std::string_view name);

}  // namespace tallowick
