#pragma once

#include <cstdint>

namespace tallowick {

// Dates in files may hold any number, and sums and products of such numbers wrap.
struct Wrapping {
    std::int64_t value;

    friend Wrapping operator+(Wrapping a, Wrapping b) { return of(a.bits() + b.bits()); }
    friend Wrapping operator-(Wrapping a, Wrapping b) { return of(a.bits() - b.bits()); }
    friend Wrapping operator*(Wrapping a, Wrapping b) { return of(a.bits() * b.bits()); }
    friend Wrapping operator/(Wrapping a, std::int64_t b) { return {a.value / b}; }

    std::uint64_t bits() const { return static_cast<std::uint64_t>(value); }
    static Wrapping of(std::uint64_t bits) { return {static_cast<std::int64_t>(bits)}; }
};

// Days from 1970 to a date. Months and days beyond the calendar's lead on into the next.
inline std::int64_t days_from_civil(std::int64_t year, std::int64_t month, std::int64_t day) {
    const auto y = (month < 3 ? Wrapping{year} - Wrapping{1} : Wrapping{year}).value;
    const auto era = y / 400 - (y % 400 < 0);
    const auto yearOfEra = (Wrapping{y} - Wrapping{era} * Wrapping{400}).value;
    const auto monthFromMarch = Wrapping{month} + Wrapping{month >= 3 ? -3 : 9};
    const auto dayOfYear = (Wrapping{153} * monthFromMarch + Wrapping{2}) / 5 + Wrapping{day} - Wrapping{1};
    const auto dayOfEra = Wrapping{yearOfEra * 365 + yearOfEra / 4 - yearOfEra / 100} + dayOfYear;
    return (Wrapping{era} * Wrapping{146'097} + dayOfEra - Wrapping{719'468}).value;
}

}  // namespace tallowick
