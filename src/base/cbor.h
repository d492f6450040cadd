#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace tallowick {

// Reads from CBOR (RFC 8949) what it is asked for and skips the rest. If a read fails, the next one begins at
// the same item.
class CborReader {
public:
    explicit CborReader(std::string_view bytes) : at_(bytes.data()), end_(at_ + bytes.size()) {}

    bool cbor_skip_item();                             // false when it breaks off or lies too deep
    std::optional<std::uint64_t> cbor_read_number();   // also floating ones, rounded; nothing below zero
    std::optional<std::string_view> cbor_read_text();  // bytes, texts and numbers; lives until the next one

    // Calls `read(key)` for each entry of the next map, to take the entry's value. If `read` returns false,
    // reading ends, and so this returns false. If the next item is no map, it is skipped like an empty one.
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
            if (!read_entry(read)) return false;
        }
        return true;
    }

    // The same in two steps, for several readers that share one large map. Returns false if the next entry
    // begins at `until` or behind it, true at the map's end.
    bool cbor_enter_map();
    template <class Read>
    bool cbor_read_entries(Read read, const char* until) {
        while (at_ != end_) {
            if (at_ >= until) return false;
            if (!read_entry(read)) return true;
        }
        return true;
    }
    const char* place() const { return at_; }
    void go_to(const char* place) { at_ = place; }

    // Adds the entries of a map from days to numbers to the list; others are passed over.
    void cbor_read_day_values(std::vector<std::pair<std::uint32_t, std::uint64_t>>& list);

private:
    enum Kind { whole, negative, byte_text, text, list, map, tag, simple };
    static constexpr unsigned indefinite = 31;

    Kind kind() const { return static_cast<Kind>(static_cast<unsigned char>(*at_) >> 5); }
    unsigned take_head() { return static_cast<unsigned char>(*at_++) & 31; }
    // What the head that was just taken says beyond its kind; `information` are the head's low five bits.
    std::optional<std::uint64_t> cbor_read_argument(unsigned information);
    bool take_break();
    template <class Read>
    bool read_entry(Read& read) {
        if (const auto key = cbor_read_text()) return read(*key);
        return cbor_skip_item() && cbor_skip_item();
    }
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

}  // namespace tallowick
