/*
 * Reads versions as three numbers and compares them. If either text cannot be read,
 * is_newer_version returns false, so an unreadable version never counts as an update.
 */
#include "version.h"

#include <charconv>

#include "text.h"

namespace tallowick {
namespace {

std::optional<std::uint64_t> parse_number(std::string_view digits) {
    if (digits.starts_with('+')) digits.remove_prefix(1);
    std::uint64_t number = 0;
    const auto* end = digits.data() + digits.size();
    const auto read = std::from_chars(digits.data(), end, number);
    // An empty piece or a number that is too large gives an error, and the second test rejects a
    // rest such as the b in 3b.
    if (read.ec != std::errc() || read.ptr != end) return std::nullopt;
    return number;
}

}  // namespace

std::string_view strip_version_mark(std::string_view text) {
    text = trim(text);
    while (text.starts_with('v')) text.remove_prefix(1);
    while (text.starts_with('V')) text.remove_prefix(1);
    return text;
}

std::optional<Version> parse_version(std::string_view text) {
    text = strip_version_mark(text);
    // Everything from the first hyphen on is dropped, and missing numbers become 0. So v1.2-beta
    // is read as 1, 2 and 0 and equals 1.2.0. A fourth number is cut off and has no influence.
    auto pieces = split(text.substr(0, text.find('-')), '.');
    pieces.resize(3, "0");
    const auto major = parse_number(pieces[0]), minor = parse_number(pieces[1]),
               patch = parse_number(pieces[2]);
    if (!major || !minor || !patch) return std::nullopt;
    return Version{*major, *minor, *patch};
}

bool is_newer_version(std::string_view reference, std::string_view candidate) {
    const auto older = parse_version(reference), newer = parse_version(candidate);
    return older && newer && *newer > *older;
}

}  // namespace tallowick
