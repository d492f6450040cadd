#pragma once

#include <charconv>
#include <cmath>
#include <string>

namespace tallowick {

// Halves round away from zero everywhere, also in texts: 165.35 is shown as 165.4.
inline double one_decimal(double value) { return std::round(value * 10) / 10; }

inline std::string in_decimals(double value, int decimals) {
    char digits[400];
    const auto rounded = decimals == 0 ? std::round(value) : one_decimal(value);
    const auto end =
        std::to_chars(digits, digits + sizeof digits, rounded, std::chars_format::fixed, decimals).ptr;
    return {digits, end};
}

}  // namespace tallowick
