#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace tallowick {

// Reads from CBOR (RFC 8949) what it is asked for and skips the rest. A read that does not succeed leaves the
// item in its place.
class CborReader {
public:
    explicit CborReader(std::string_view bytes) : at_(bytes.data()), end_(at_ + bytes.size()) {}

    // What the head that was just taken says beyond its kind; `information` are the head's low five bits.
    std::optional<std::uint64_t> cbor_read_argument(unsigned information);
    bool cbor_skip_item();                             // false when it breaks off or lies too deep
    std::optional<std::uint64_t> cbor_read_number();   // also floating ones, rounded; nothing below zero
    std::optional<std::string_view> cbor_read_text();  // bytes, texts and numbers; lives until the next one

    // Calls `read(key)` for each entry of the map that comes next, to take its value; false from it ends the
    // reading. False when the map was not read to its end. Anything but a map is passed over, as one without
    // entries.
    template <class Read>
    bool cbor_read_map(Read read) {
        const char* start = at_;
        skip_tags();
        if (at_ == end_ || kind() != map) {
            at_ = start;
            return cbor_skip_item();
        }
        const auto information = take_head();
        const auto count = cbor_read_argument(information);
        if (!count && information != indefinite) return false;
        for (std::uint64_t entry = 0; !count || entry != *count; ++entry) {
            if (!count && take_break()) return true;
            if (const auto key = cbor_read_text()) {
                if (!read(*key)) return false;
            } else if (!cbor_skip_item() || !cbor_skip_item()) {
                return false;
            }
        }
        return true;
    }

    // Adds the entries of a map from days to numbers to the list; others are passed over.
    void cbor_read_day_values(std::vector<std::pair<std::uint32_t, std::uint64_t>>& list);

private:
    enum Kind { whole, negative, byte_text, text, list, map, tag, simple };
    static constexpr unsigned indefinite = 31;

    Kind kind() const { return static_cast<Kind>(static_cast<unsigned char>(*at_) >> 5); }
    unsigned take_head() { return static_cast<unsigned char>(*at_++) & 31; }
    bool take_break();
    void skip_tags();
    bool skip_item(int depth);
    bool skip_items(int depth, unsigned information, std::uint64_t perCount);
    std::optional<std::string_view> read_definite(Kind expected);
    std::optional<std::string_view> read_pieces(Kind expected);
    std::optional<double> read_float(unsigned information);

    const char* at_;
    const char* end_;
    std::string text_;
};

double cbor_half_to_f64(std::uint16_t bits);

}  // namespace tallowick
