/*
 * Turns forum markup into HTML in several passes over the whole text, whose order matters.
 * Escaping comes first, so that later passes add the only real HTML tags. Links and images follow
 * while their brackets are still there, then html_of_tag translates the simple tags, and a last
 * pass drops the remaining ones. Searches for tag names use a lowered copy, whose positions also
 * fit the original.
 */
#include "bbcode.h"

#include <optional>

#include "text.h"

namespace tallowick {
namespace {

constexpr auto npos = std::string::npos;

struct Tag {
    bool closing = false;
    std::string name;  // the tag's name in lower case
};

// Replaces each tag, "[name]", "[/name]" or "[name=value]", for which `replacement` returns a text.
template <class Replacement>
std::string replace_tags(std::string_view text, Replacement replacement) {
    std::string output;
    std::size_t bracket = 0;  // the position of the next "]"
    for (std::size_t at = 0; at < text.size();) {
        const auto begin = text.find('[', at);
        output += text.substr(at, begin - at);
        if (begin == npos) break;
        at = begin + 1;
        // Searches again only when the last "]" found lies behind. After a search without result,
        // npos stays greater than any position, so many "[" don't each cost a search to the end.
        if (bracket < at) bracket = text.find(']', at);

        const bool closing = text.substr(at).starts_with('/');
        const auto name = at + closing;
        auto end = name;
        while (end < text.size() && (is_ascii_letter_or_digit(text[end]) || text[end] == '*')) ++end;
        // The name must be followed directly by "]" or "=": "[b]" and "[size=3]" count, "[b x]"
        // and "[]" don't. A found bracket also ensures that text[end] exists, as the name can't
        // run past it.
        const bool whole = bracket != npos && end != name && (end == bracket || text[end] == '=');
        const std::optional<std::string_view> with =
            whole ? replacement(Tag{closing, ascii_lower(text.substr(name, end - name))}) : std::nullopt;
        // Without a replacement, only the "[" is copied and the scan goes on right behind it. So
        // the inner tag of "[x [b]" is still found.
        output += with.value_or("[");
        if (with) at = bracket + 1;
    }
    return output;
}

std::optional<std::string_view> html_of_tag(const Tag& tag) {
    struct {
        std::string_view name, opening, closing;
    } constexpr tags[] = {
        {"b", "<strong>", "</strong>"},
        {"i", "<em>", "</em>"},
        {"u", "<u>", "</u>"},
        {"s", "<del>", "</del>"},
        {"code", "<pre><code>", "</code></pre>"},
        {"quote", "<blockquote>", "</blockquote>"},
        {"list", "<ul>", "</ul>"},
        {"*", "<li>", "</li>"},
    };
    for (const auto& known : tags) {
        if (known.name == tag.name) return tag.closing ? known.closing : known.opening;
    }
    return std::nullopt;
}

std::string without_tags(std::string_view text) {
    return replace_tags(text, [](const Tag&) { return std::optional<std::string_view>(""); });
}

// The address comes from a stranger. It must not contain characters that could end the attribute or start or
// end a tag.
std::string attribute(std::string_view address) {
    auto text = replace_all(without_tags(address), "\"", "&quot;");
    // The passes for simple tags still come after this. Encoded brackets keep them from finding a
    // tag inside the address.
    text = replace_all(replace_all(text, "[", "%5B"), "]", "%5D");
    return '"' + text + '"';
}

std::string link(std::string_view address, std::string_view text) {
    return "<a href=" + attribute(address) + ">" + std::string(text) + "</a>";
}

// [url=address]text[/url]
std::string replace_named_links(const std::string& text) {
    const std::string lowered = ascii_lower(text);
    std::string output;
    std::size_t copied = 0;
    for (std::size_t begin = 0; (begin = lowered.find("[url=", begin)) != npos;) {
        const auto address = begin + 5;
        const auto bracket = text.find(']', address);
        if (bracket == address) {  // the tag itself has no address, but the text inside may begin with one
            begin = address;
            continue;
        }
        const auto end = bracket == npos ? npos : lowered.find("[/url]", bracket);
        // The rest stays as it is; the opening tag left in it is dropped by the last pass.
        if (end == npos) break;

        auto target = trim(std::string_view(text).substr(address, bracket - address));
        while (target.starts_with('"')) target.remove_prefix(1);
        while (target.ends_with('"')) target.remove_suffix(1);
        output += text.substr(copied, begin - copied);
        output += link(target, std::string_view(text).substr(bracket + 1, end - bracket - 1));
        // The 6 is the length of "[/url]". In "[url=a]b[/url]", the bracket is at 6 and end at 8,
        // so the search goes on at 14.
        copied = begin = end + 6;
    }
    return output + text.substr(copied);
}

// Replaces everything between two plain tags by what `replacement` makes of it.
std::string replace_between(const std::string& text, std::string_view opening, std::string_view closing,
    std::string (*replacement)(std::string_view)) {
    const std::string lowered = ascii_lower(text);
    std::string output;
    std::size_t copied = 0;
    for (;;) {
        const auto begin = lowered.find(opening, copied);
        const auto inner = begin + opening.size();
        const auto end = begin == npos ? npos : lowered.find(closing, inner);
        // An opening tag without a closing one ends the search, since later ones could find none
        // either. If begin is npos, inner is meaningless but unused.
        if (end == npos) return output + text.substr(copied);
        output += text.substr(copied, begin - copied);
        output += replacement(trim(std::string_view(text).substr(inner, end - inner)));
        copied = end + closing.size();
    }
}

}  // namespace

std::string bbcode_to_html(std::string_view text) {
    // "&" must come first, or the "&" of a new "&lt;" would be escaped again.
    std::string html = replace_all(replace_all(replace_all(text, "&", "&amp;"), "<", "&lt;"), ">", "&gt;");
    html = replace_named_links(html);
    html = replace_between(
        html, "[url]", "[/url]", [](std::string_view address) { return link(address, address); });
    html = replace_between(html, "[img]", "[/img]", [](std::string_view address) {
        return "<img src=" + attribute(address) + " alt=\"\" />";
    });
    html = without_tags(replace_tags(html, html_of_tag));
    // Pairs of "\r\n" are reduced first, so that each gives one break without a stray "\r".
    return replace_all(replace_all(trim(html), "\r\n", "\n"), "\n", "<br />");
}

}  // namespace tallowick
