/*
 * Moves one cursor, at_, over CBOR bytes, taking an item's head first and then the argument behind
 * it, so the two calls belong together in that order. Reading a number or a text puts the cursor
 * back when it fails, which lets a caller try another kind of read or skip the item instead.
 * Skipping goes through nested items by recursion between skip_item and skip_items. Texts that
 * cannot be shown as one stretch of the input are built in text_, which the next such read
 * overwrites.
 */
#include "cbor.h"

#include <bit>
#include <cmath>
#include <limits>

#include "rounding.h"
#include "text.h"

namespace tallowick {
namespace {

// Each level of nesting takes stack space, so without a limit a short input of nested list heads
// could exhaust the stack.
constexpr int deepestLevel = 256;
// As a head this is kind 7 with information 31, since 0xFF >> 5 is 7 and 0xFF & 31 is 31.
constexpr char breakByte = '\xFF';

// Normal numbers get back their implied leading bit, worth 1024. For 0x3C00 the exponent is 15 and
// the fraction 0, so the result is 1024 * 2^-10 = 1. Exponent 0 has no implied bit, and 31 marks
// infinity or NaN.
double cbor_half_to_f64(std::uint16_t bits) {
    const int exponent = bits >> 10 & 31, fraction = bits & 1023;
    const double size = exponent == 0    ? std::ldexp(fraction, -24)
                        : exponent != 31 ? std::ldexp(fraction + 1024, exponent - 25)
                        : fraction == 0  ? std::numeric_limits<double>::infinity()
                                         : std::numeric_limits<double>::quiet_NaN();
    return bits & 0x8000 ? -size : size;
}

}  // namespace

// Below 24 the information is the value itself; 24 to 27 announce 1, 2, 4 or 8 bytes, highest
// first. Information 25 with the bytes 01 2C gives 300. From 28 on there is no argument, so
// callers check for the indefinite 31 themselves.
std::optional<std::uint64_t> CborReader::cbor_read_argument(unsigned information) {
    if (information < 24) return information;
    if (information > 27) return std::nullopt;
    const std::ptrdiff_t size = std::ptrdiff_t(1) << (information - 24);
    if (end_ - at_ < size) return std::nullopt;
    std::uint64_t argument = 0;
    for (std::ptrdiff_t byte = 0; byte != size; ++byte) {
        argument = argument << 8 | static_cast<unsigned char>(*at_++);
    }
    return argument;
}

bool CborReader::take_break() {
    if (at_ == end_ || *at_ != breakByte) return false;
    ++at_;
    return true;
}

void CborReader::skip_tags() {
    while (at_ != end_ && kind() == tag) {
        const char* start = at_;
        // A tag whose number breaks off is left in place, so that skip_item meets it and fails
        // rather than taking the remains for an item.
        if (!cbor_read_argument(take_head())) {
            at_ = start;
            return;
        }
    }
}

bool CborReader::cbor_enter_map() {
    skip_tags();
    if (at_ == end_ || kind() != map) return false;
    const auto information = take_head();
    // An indefinite length has no argument and counts as 1 here, so such a map is entered even if
    // it turns out empty. A map of known length 0 gives false, just like an item that is no map.
    return cbor_read_argument(information).value_or(information == indefinite) != 0;
}

bool CborReader::cbor_skip_item() { return skip_item(0); }

bool CborReader::skip_item(int depth) {
    skip_tags();
    if (at_ == end_ || depth == deepestLevel) return false;
    const auto kind = this->kind();
    const auto information = take_head();
    switch (kind) {
        case whole:
        case negative:
            return cbor_read_argument(information).has_value();
        case byte_text:
        case text: {
            if (information == indefinite) return skip_items(depth, information, 1);
            const auto size = cbor_read_argument(information);
            // The size is compared with the bytes left, not added to at_ first, because a size
            // near 2^64 would carry the pointer out of the input.
            if (!size || *size > static_cast<std::uint64_t>(end_ - at_)) return false;
            at_ += *size;
            return true;
        }
        case list:
            return skip_items(depth, information, 1);
        case map:
            return skip_items(depth, information, 2);
        case tag:
            return false;  // its number breaks off
        case simple:
            return information < 24 || information == indefinite || cbor_read_argument(information);
    }
    return false;
}

// Keys and values are counted in an inner loop because count * 2 could wrap: 2^63 entries would
// become 0 items. A count larger than the input does no harm to the loop, as skip_item fails at
// the end of the bytes.
bool CborReader::skip_items(int depth, unsigned information, std::uint64_t perCount) {
    const auto count = cbor_read_argument(information);
    if (!count && information != indefinite) return false;
    for (std::uint64_t done = 0; !count || done != *count; ++done) {
        if (!count && take_break()) return true;
        for (std::uint64_t item = 0; item != perCount; ++item) {
            if (!skip_item(depth + 1)) return false;
        }
    }
    return true;
}

// Simple values that are no floats, such as true or null, give nothing. Their bytes are consumed
// by then, so the caller has to put the cursor back.
std::optional<double> CborReader::read_float(unsigned information) {
    const auto bits = cbor_read_argument(information);
    if (!bits) return std::nullopt;
    if (information == 25) return cbor_half_to_f64(static_cast<std::uint16_t>(*bits));
    if (information == 26) return std::bit_cast<float>(static_cast<std::uint32_t>(*bits));
    if (information == 27) return std::bit_cast<double>(*bits);
    return std::nullopt;
}

std::optional<std::uint64_t> CborReader::cbor_read_number() {
    const char* start = at_;
    skip_tags();
    std::optional<std::uint64_t> number;
    if (at_ != end_ && (kind() == whole || kind() == simple)) {
        const bool isWhole = kind() == whole;
        const auto information = take_head();
        if (isWhole) {
            number = cbor_read_argument(information);
        } else if (const auto value = read_float(information)) {
            number = to_whole_amount(*value);
        }
    }
    // Back to before the tags, not just before the head, so that the item is whole for the next
    // read.
    if (!number) at_ = start;
    return number;
}

// The result points into the input and copies nothing. A piece that is itself indefinite has no
// size and is refused. The cursor is not restored here; cbor_read_text does that.
std::optional<std::string_view> CborReader::read_definite(Kind expected) {
    if (at_ == end_ || kind() != expected) return std::nullopt;
    const auto size = cbor_read_argument(take_head());
    if (!size || *size > static_cast<std::uint64_t>(end_ - at_)) return std::nullopt;
    const std::string_view piece(at_, *size);
    at_ += *size;
    return piece;
}

std::optional<std::string_view> CborReader::read_pieces(Kind expected) {
    ++at_;
    text_.clear();
    // The break is looked for before each piece, since read_definite would refuse it as an item of
    // another kind. Input that ends without a break fails there too.
    while (!take_break()) {
        const auto piece = read_definite(expected);
        if (!piece) return std::nullopt;
        text_ += *piece;
    }
    return text_;
}

std::optional<std::string_view> CborReader::cbor_read_text() {
    const char* start = at_;
    skip_tags();
    if (at_ != end_ && (kind() == byte_text || kind() == text)) {
        const bool inPieces = (*at_ & 31) == indefinite;
        if (const auto read = inPieces ? read_pieces(kind()) : read_definite(kind())) return read;
    }
    at_ = start;
    // Numbers are accepted as text so that maps with numeric keys work: the key 19000 arrives as
    // "19000". A damaged text also gets here, but fails again because its kind is no number.
    const auto number = cbor_read_number();
    if (!number) return std::nullopt;
    text_ = std::to_string(*number);
    return text_;
}

void CborReader::cbor_read_day_values(std::vector<std::pair<std::uint32_t, std::uint64_t>>& list) {
    cbor_read_map([&](std::string_view key) {
        const auto day = parse_whole<std::uint32_t>(key);
        const auto value = cbor_read_number();
        if (day && value) list.emplace_back(*day, *value);
        // A failed number read leaves the cursor on the value, which must then be skipped, or it
        // would be read as the next key. If the map breaks off, the entries added so far stay in
        // the list.
        return value || cbor_skip_item();
    });
}

}  // namespace tallowick
