/*
 * Reads tagged version texts into three numbers and compares them. The defaulted ordering of
 * Version does the comparing, so major decides before minor, and minor before patch.
 */
#include "version.h"

#include "text.h"

namespace tallowick {

std::string_view strip_version_mark(std::string_view text) {
    text = trim(text);
    while (text.starts_with('v')) text.remove_prefix(1);
    while (text.starts_with('V')) text.remove_prefix(1);
    return text;
}

std::optional<Version> parse_version(std::string_view text) {
    text = strip_version_mark(text);
    // Without a "-", find gives npos and the whole text is taken.
    auto pieces = split(text.substr(0, text.find('-')), '.');
    pieces.resize(3, "0");
    const auto major = parse_whole<std::uint64_t>(pieces[0]);
    const auto minor = parse_whole<std::uint64_t>(pieces[1]);
    const auto patch = parse_whole<std::uint64_t>(pieces[2]);
    if (!major || !minor || !patch) return std::nullopt;
    return Version{*major, *minor, *patch};
}

bool is_newer_version(std::string_view reference, std::string_view candidate) {
    const auto older = parse_version(reference), newer = parse_version(candidate);
    return older && newer && *newer > *older;
}

}  // namespace tallowick
