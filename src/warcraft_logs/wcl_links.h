#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>

// Reads what players paste: a report's code or address, or a character's number or page. An address also
// contains the site from which it was copied.
namespace tallowick {

// The number that stands for a report's last fight.
inline constexpr auto lastWclFight = std::numeric_limits<std::uint32_t>::max();

struct WclReportInput {
    std::string code;
    std::optional<std::string> site;
    std::optional<std::uint32_t> fight;
};

// Throws a Failure that says what is wrong with the text.
WclReportInput parse_wcl_report_input(std::string_view text);

// The character's id, or else region, server and name.
struct WclCharacterLink {
    std::optional<std::uint64_t> id;
    std::string region;
    std::string server;
    std::string name;
    std::optional<std::string> site;
};

// Returns nothing for other texts, such as a plain name.
std::optional<WclCharacterLink> parse_wcl_character_link(std::string_view text);

}  // namespace tallowick
