/*
 * Recognizes the links with which the program is opened: the end of a sign-in, a guide, or an
 * add-on to install. Each parser returns nothing for a link that is not of its kind, so a caller
 * can try them in turn. The three share parse_link for the scheme and query_value for the
 * parameters. parse_deeplink accepts the widest range of links and therefore asks the other two
 * first.
 */
#include "links.h"

#include <algorithm>
#include <initializer_list>

#include "text.h"
#include "url.h"

namespace tallowick {
namespace {

bool is_digits(std::string_view text) {
    // Empty text does not count as a number, so empty segments of a path are dropped in
    // parse_deeplink.
    return !text.empty() && std::all_of(text.begin(), text.end(), is_digit);
}

// The last value with one of these names that is not blank. If digits are required, other values are ignored.
std::optional<std::string> query_value(
    const Url& url, std::initializer_list<std::string_view> names, bool digitsOnly = false) {
    std::optional<std::string> found;
    for (const auto& [name, value] : url.query_pairs()) {
        const auto trimmed = trim(value);
        if (trimmed.empty() || (digitsOnly && !is_digits(trimmed))) continue;
        // Only the link's name is put in lower case, so `names` must be given in lower case:
        // "fileid" also finds "fileId".
        if (std::find(names.begin(), names.end(), ascii_lower(name)) != names.end()) found = trimmed;
    }
    return found;
}

std::optional<Url> parse_link(std::string_view text, std::string_view scheme) {
    auto url = parse_url(trim(text));
    if (!url || url->scheme != scheme) return std::nullopt;
    return url;
}

bool host_is(const Url& url, std::string_view host) {
    return url.host && equal_ignoring_case(*url.host, host);
}

}  // namespace

std::optional<SignInCallback> parse_auth_callback_url(std::string_view text) {
    const auto url = parse_link(text, "tallowick");
    if (!url) return std::nullopt;
    const bool expected =
        host_is(*url, "auth") || host_is(*url, "callback") || contains(ascii_lower(url->path), "callback");
    if (!expected) return std::nullopt;

    // The last value wins across both error names, so a description that follows the error code
    // replaces it.
    SignInCallback callback{query_value(*url, {"code"}),
        query_value(*url, {"state"}),
        query_value(*url, {"error", "error_description"})};
    // A state alone is not enough. A missing state is passed on as empty, for the caller to judge.
    if (!callback.code && !callback.error) return std::nullopt;
    return callback;
}

std::optional<GuideDeepLink> parse_guide_deeplink(std::string_view text) {
    const auto url = parse_link(text, "tallowick");
    if (!url || (!host_is(*url, "guide") && !host_is(*url, "guide-pack"))) return std::nullopt;
    const auto id = query_value(*url, {"id", "pack", "slug"});
    if (!id) return std::nullopt;
    return GuideDeepLink{*id, query_value(*url, {"flavor"})};
}

std::optional<DeepLinkInstall> parse_deeplink(std::string_view text) {
    auto url = parse_link(text, "curseforge");
    if (!url) url = parse_link(text, "tallowick");
    // Guide links also use "id". Without this check, one with the id 12 would be taken for add-on
    // 12.
    if (!url || parse_auth_callback_url(text) || parse_guide_deeplink(text)) return std::nullopt;

    auto fileId = query_value(*url, {"fileid"}, true);
    if (const auto addonId = query_value(*url, {"id", "modid", "addonid", "projectid"}, true)) {
        // The path is not searched for a file here, so fileId stays empty if the query has none.
        return DeepLinkInstall{*addonId, fileId};
    }
    if (!url->path.starts_with('/')) return std::nullopt;
    auto numbers = split(url->path, '/');
    // The path "/addons/123/files/456" leaves 123 and 456: the add-on and its file. A file id from
    // the query takes precedence over the second number.
    std::erase_if(numbers, [](std::string_view segment) { return !is_digits(segment); });
    if (numbers.empty()) return std::nullopt;
    if (!fileId && numbers.size() > 1) fileId = numbers[1];
    return DeepLinkInstall{std::string(numbers[0]), fileId};
}

}  // namespace tallowick
