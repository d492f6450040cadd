#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <tuple>
#include <vector>

#include "record.h"

namespace tallowick {

// The days of an item. A market has millions of them, and most are similar to the day before. So for each
// number only the difference to the day before is stored, which needs a fifth of the memory. `Day` lists the
// numbers.
template <class Day>
class PackedDays {
public:
    PackedDays() = default;
    PackedDays(const std::vector<Day>& days) {
        std::string room(days.size() * numbersOfDay * mostBytes, '\0');
        char* end = room.data();
        Day before;
        for (const auto& day : days) {
            const auto append_all = [&](auto... now) {
                std::apply(
                    [&](auto... known) { (..., append(end, std::uint64_t(now) - known)); }, before.numbers());
            };
            std::apply(append_all, day.numbers());
            before = day;
        }
        bytes_.assign(room.data(), end);
    }

    std::vector<Day> list() const {
        std::vector<Day> days(size());
        const char* at = bytes_.data();
        Day before;
        for (auto& day : days) {
            std::apply([&](auto&... number) { (..., (number += next(at))); }, before.numbers());
            day = before;
        }
        return days;
    }

    bool empty() const { return bytes_.empty(); }
    std::size_t size() const { return std::ranges::count_if(bytes_, is_last) / numbersOfDay; }
    Day back() const { return list().back(); }

private:
    static constexpr std::size_t numbersOfDay = std::tuple_size_v<decltype(Day().numbers())>, mostBytes = 10;

    // Each byte holds seven bits of a number, the lowest first. Small differences need few bytes, also if
    // they are negative.
    static bool is_last(char byte) { return (byte & 0x80) == 0; }
    static void append(char*& end, std::uint64_t difference) {
        auto left = difference << 1 ^ (difference >> 63 ? ~std::uint64_t(0) : 0);
        for (; left >= 0x80; left >>= 7) *end++ = static_cast<char>(left | 0x80);
        *end++ = static_cast<char>(left);
    }
    static std::uint64_t next(const char*& at) {
        std::uint64_t number = 0;
        for (int shift = 0;; shift += 7) {
            number |= std::uint64_t(*at & 0x7F) << shift;
            if (is_last(*at++)) return number >> 1 ^ (number & 1 ? ~std::uint64_t(0) : 0);
        }
    }

    std::string bytes_;
};

template <class Day>
void read_value(JsonReader& reader, PackedDays<Day>& days) {
    std::vector<Day> list;
    read_value(reader, list);
    days = list;
}
template <class Day>
void write_value(JsonWriter& writer, const PackedDays<Day>& days) {
    write_value(writer, days.list());
}

}  // namespace tallowick
