/*
 * Turns the sentences, titles and links of guide steps into numbers and names that other code can
 * compare. Small helpers find a marker and read what stands behind it, and the public functions
 * add the limits. A quest's name found in a sentence gets the same form as any name given to
 * quest_name_key(), so the two can be compared as plain strings. What a text does not say comes
 * back as an empty optional.
 */
#include "step_text.h"

#include <algorithm>
#include <vector>

#include "text.h"

namespace tallowick {
namespace {

// The text after the first occurrence of `part`; nothing if it does not occur.
std::optional<std::string_view> text_after(std::string_view text, std::string_view part) {
    const auto found = text.find(part);
    if (found == std::string_view::npos) return std::nullopt;
    return text.substr(found + part.size());
}

// The digits must stand right behind the marker, and reading stops at the first other character:
// "quest=123#x" gives 123.
std::optional<std::uint32_t> number_after(std::string_view text, std::string_view marker) {
    const auto rest = text_after(text, marker).value_or("");
    return parse_whole<std::uint32_t>(
        rest.substr(0, std::ranges::find_if_not(rest, is_digit) - rest.begin()));
}

std::string straighten(std::string_view text) { return replace_all(replace_all(text, "‘", "'"), "’", "'"); }

struct QuestWords {
    std::string_view category, marker;
    std::vector<std::string_view> endings;
};

// The order of the endings has no effect, because the one that comes first in the text wins.
const QuestWords questWords[] = {
    {"turn-in", "turn in ", {" to ", " at ", " in ", " for ", " ("}},
    {"accept", "accept ", {" from ", " by ", " at ", " on the ", " in ", " ("}},
};

}  // namespace

std::optional<std::uint32_t> quest_id_from_url(std::string_view url) {
    const auto id = number_after(url, "quest=");
    // A missing number is not equal to 0, so it passes through as nothing, like the 0 itself.
    return id == 0u ? std::nullopt : id;
}

std::optional<std::uint32_t> parse_level_after(std::string_view text, std::string_view marker) {
    const auto level = number_after(text, marker);
    return level && *level >= 1 && *level <= 60 ? level : std::nullopt;
}

std::string quest_name_key(std::string_view name) {
    // The view `text` points into this string, so it has to stay alive until the name is lowered.
    const auto straight = straighten(name);
    auto text = trim(straight);
    while (text.ends_with('.')) text.remove_suffix(1);
    // Without a dash, find() returns npos and the whole name is kept. "Cook’s Stew." becomes
    // "cook's stew".
    const auto lowered = lower(text.substr(0, text.find(" — ")));
    const auto words = split_words(lowered);
    return join({words.begin(), words.end()}, " ");
}

std::string strip_parenthetical(std::string_view key) {
    const auto open = key.rfind(" (");
    // The slash tells a part from other additions: "the hunt (1/2)" is cut to "the hunt", but "the
    // hunt (elite)" stays.
    const bool isPart =
        open != std::string_view::npos && key.ends_with(')') && contains(key.substr(open), "/");
    return std::string(isPart ? trim(key.substr(0, open)) : key);
}

std::optional<std::string> quest_key_from_step_text(std::string_view category, std::string_view text) {
    const auto words = std::ranges::find(questWords, category, &QuestWords::category);
    if (words == std::end(questWords)) return std::nullopt;
    const auto lowered = lower(straighten(text));
    const auto after = text_after(lowered, words->marker);
    if (!after) return std::nullopt;

    const auto rest = trim(*after);
    auto end = std::string_view::npos;
    // npos is the largest value, so endings that do not occur never win. In "lost necklace to ma
    // at x", " to " is at 13 and " at " at 19, which leaves "lost necklace".
    for (const auto ending : words->endings) end = std::min(end, rest.find(ending));
    if (end == std::string_view::npos) end = rest.find('.');
    auto key = quest_name_key(rest.substr(0, end));
    if (key.empty()) return std::nullopt;
    return key;
}

std::optional<std::uint32_t> highest_level_of_step(const GuideStep& step) {
    constexpr std::string_view marker = "level ";
    if (step.targetLevel) return step.targetLevel;
    const auto section = lower(step.section);
    const auto first = number_after(section, marker);
    if (!first) return std::nullopt;
    const auto levels = *text_after(section, marker);
    const auto rest = levels.substr(std::ranges::find_if_not(levels, is_digit) - levels.begin());
    for (const std::string_view dash : {"-", "–", " - ", " – ", " to "}) {
        // "level 10–20: the barrens" leaves "–20: the barrens" here, and the higher of 10 and 20
        // is returned. If no number follows the dash, the 0 loses against the first level.
        if (rest.starts_with(dash)) return std::max(*first, number_after(rest, dash).value_or(0));
    }
    return first;
}

bool mentions_flight_path(const GuideStep& step) { return contains(lower(step.text), "flight path"); }

bool is_way(const GuideStep& step) {
    // Such a travel step has something to do on the spot, so it must not count as a mere journey.
    const bool isVisit = mentions_flight_path(step) || contains(lower(step.text), "set your hearthstone to ");
    return step.category == "travel" && step.noteLabel.empty() && !isVisit;
}

}  // namespace tallowick
