#pragma once

#include <charconv>
#include <cmath>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>

namespace tallowick {

// Halves round away from zero everywhere, also in texts: 165.35 is shown as 165.4.
inline double one_decimal(double value) { return std::round(value * 10) / 10; }

// An amount that is counted in whole pieces, such as copper. Nothing for what is below zero or not finite.
inline std::optional<std::uint64_t> to_whole_amount(double value) {
    if (!(value >= 0) || !std::isfinite(value)) return std::nullopt;
    constexpr auto most = std::numeric_limits<std::uint64_t>::max();
    return value >= static_cast<double>(most) ? most : static_cast<std::uint64_t>(std::round(value));
}

inline std::string in_decimals(double value, int decimals) {
    char digits[400];
    const auto scale = std::pow(10, decimals);
    const auto rounded = std::round(value * scale) / scale;
    const auto end =
        std::to_chars(digits, digits + sizeof digits, rounded, std::chars_format::fixed, decimals).ptr;
    return {digits, end};
}

}  // namespace tallowick
