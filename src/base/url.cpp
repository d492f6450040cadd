/*
 * Takes web and other addresses apart into a Url in a uniform spelling, and encodes and decodes
 * query text. parse_url drops blanks, cuts off the scheme, the fragment and the query in this
 * order, lets read_authority take host and port, and straightens the path that is left. Schemes
 * listed in webSchemes get looser reading of slashes but must have a host. links_among uses the
 * same parser to pick arguments by scheme.
 */
#include "url.h"

#include <algorithm>
#include <array>

#include "text.h"

namespace tallowick {
namespace {

void append_escaped(std::string& text, char byte) {
    constexpr std::string_view digits = "0123456789ABCDEF";
    // char may be signed; without the cast a byte such as 0xE9 could give a negative index. Here
    // it becomes "%E9".
    const auto value = static_cast<unsigned char>(byte);
    text += '%';
    text += digits[value >> 4];
    text += digits[value & 15];
}

// Escapes control characters, bytes beyond ASCII and those of `also`.
std::string escape(std::string_view text, std::string_view also) {
    std::string result;
    for (const char c : text) {
        // Where char is signed, bytes from 0x80 up are negative and fall under `c < ' '`. "%" is
        // not escaped unless `also` has it, so escapes already in the address survive.
        if (c < ' ' || c == '\x7f' || also.find(c) != also.npos)
            append_escaped(result, c);
        else
            result += c;
    }
    return result;
}

int hex_value(char c) {
    if (is_digit(c)) return c - '0';
    // Setting this bit turns "A" to "F" into small letters, so one range check serves both cases.
    const char letter = static_cast<char>(c | 0x20);
    return letter >= 'a' && letter <= 'f' ? letter - 'a' + 10 : -1;
}

std::string form_decode(std::string_view text) {
    std::string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        // A "%" without two hex digits behind it is kept as it is: "%4" and "%zz" come out
        // unchanged.
        const bool escaped = text[i] == '%' && i + 2 < text.size() && hex_value(text[i + 1]) >= 0 &&
                             hex_value(text[i + 2]) >= 0;
        if (escaped) {
            result += static_cast<char>(hex_value(text[i + 1]) * 16 + hex_value(text[i + 2]));
            i += 2;
        } else {
            // Only a "+" that stands in the text itself becomes a space; one written as "%2B" was
            // decoded above and stays a "+".
            result += text[i] == '+' ? ' ' : text[i];
        }
    }
    return result;
}

// Blanks around an address and line breaks inside it are ignored.
std::string without_blanks(std::string_view text) {
    // The cast keeps bytes beyond ASCII from being negative and so counting as blanks.
    const auto blank = [](char c) { return static_cast<unsigned char>(c) <= ' '; };
    while (!text.empty() && blank(text.front())) text.remove_prefix(1);
    while (!text.empty() && blank(text.back())) text.remove_suffix(1);
    std::string result;
    std::copy_if(text.begin(), text.end(), std::back_inserter(result), [](char c) {
        return c != '\t' && c != '\n' && c != '\r';
    });
    return result;
}

struct WebScheme {
    std::string_view name;
    unsigned port;
};
constexpr std::array<WebScheme, 5> webSchemes = {
    {{"https", 443}, {"http", 80}, {"wss", 443}, {"ws", 80}, {"ftp", 21}}};

// Compares exactly, so the scheme must already be in small letters. Returns null for a scheme that
// is not in the table.
const WebScheme* web_scheme(std::string_view scheme) {
    const auto* found = std::find_if(
        webSchemes.begin(), webSchemes.end(), [&](const WebScheme& known) { return known.name == scheme; });
    return found == webSchemes.end() ? nullptr : found;
}

// Reads "user@host:port"; the user is dropped, nothing here signs in that way.
bool read_authority(Url& url, std::string_view authority, const WebScheme* web) {
    // The last "@" ends the user, so a user that contains "@" is dropped whole.
    const auto user = authority.rfind('@');
    const bool named = user != authority.npos;
    if (named) authority.remove_prefix(user + 1);

    const auto colon = authority.rfind(':');
    // A colon with a "]" behind it belongs to a bracketed host: "[::1]" has no port, "[::1]:8080"
    // has one.
    const bool hasPort = colon != authority.npos && authority.find(']', colon) == authority.npos;
    const auto port = hasPort ? authority.substr(colon + 1) : std::string_view();
    const auto host = hasPort ? authority.substr(0, colon) : authority;
    if (host.empty() && (web || hasPort || named)) return false;

    const bool bracketed = host.starts_with('[') && host.ends_with(']');
    // Colons are allowed only inside brackets, so "a:b:80" is refused: its host would be "a:b".
    const auto forbidden = bracketed ? std::string_view(" #/<>?@\\^|%") : std::string_view(" #/:<>?@[\\]^|");
    if (host.find_first_of(forbidden) != host.npos || host.find('\0') != host.npos) return false;
    url.host = web ? ascii_lower(host) : escape(host, "");

    unsigned number = 0;
    for (const char c : port) {
        if (!is_digit(c)) return false;
        number = number * 10 + static_cast<unsigned>(c - '0');
        // Checked after each digit, so that a long row of digits cannot overflow the number.
        if (number > 65535) return false;
    }
    if (!port.empty() && !(web && web->port == number)) url.port = number;
    return true;
}

// "%2e" counts as a dot in either letter case, so ".%2E" is two dots.
bool is_dots(std::string_view piece, std::size_t count) {
    std::size_t dots = 0;
    for (; !piece.empty(); ++dots) {
        if (piece.starts_with('.'))
            piece.remove_prefix(1);
        else if (ascii_lower(piece.substr(0, 3)) == "%2e")
            piece.remove_prefix(3);
        else
            return false;
    }
    return dots == count;
}

// A path without its "." and ".." pieces.
std::string straightened(std::string_view path) {
    std::vector<std::string_view> pieces;
    while (!path.empty()) {
        // Each round begins at a "/", so the path has to start with one.
        path.remove_prefix(1);
        const auto piece = path.substr(0, path.find('/'));
        path.remove_prefix(piece.size());
        const bool up = is_dots(piece, 2);
        // A ".." with nothing left above it is dropped.
        if (up && !pieces.empty()) pieces.pop_back();
        if (!up && !is_dots(piece, 1))
            pieces.push_back(piece);
        else if (path.empty())
            pieces.push_back({});
    }
    std::string result;
    for (const auto piece : pieces) result.append("/").append(piece);
    return result;
}

}  // namespace

QueryPairs Url::query_pairs() const {
    QueryPairs pairs;
    std::string_view rest = query;
    while (!rest.empty()) {
        const auto pair = rest.substr(0, rest.find('&'));
        // The last pair has no "&" behind it, and min keeps the cut within the text.
        rest.remove_prefix(std::min(rest.size(), pair.size() + 1));
        if (pair.empty()) continue;
        const auto equals = pair.find('=');
        // Only the first "=" separates: "a=b=c" is "a" with "b=c". A name without "=" gets an
        // empty value.
        const auto value = equals == pair.npos ? std::string_view() : pair.substr(equals + 1);
        // Decoding comes after the splitting, so an escaped "&" or "=" stays part of its name or
        // value.
        pairs.emplace_back(form_decode(pair.substr(0, equals)), form_decode(value));
    }
    return pairs;
}

std::optional<Url> parse_url(std::string_view text) {
    const std::string address = without_blanks(text);
    std::string_view rest = address;
    const auto colon = rest.find(':');
    if (colon == rest.npos || colon == 0 || !is_ascii_letter(rest[0])) return std::nullopt;

    Url url;
    url.scheme = ascii_lower(rest.substr(0, colon));
    const auto allowed = [](char c) {
        return is_ascii_letter_or_digit(c) || c == '+' || c == '-' || c == '.';
    };
    if (!std::all_of(url.scheme.begin(), url.scheme.end(), allowed)) return std::nullopt;
    rest.remove_prefix(colon + 1);
    // The fragment goes before the "?" is looked for, or a "?" inside it would begin a query.
    rest = rest.substr(0, rest.find('#'));

    const auto question = rest.find('?');
    if (question != rest.npos) url.query = escape(rest.substr(question + 1), " \"<>");
    std::string path(rest.substr(0, question));

    const auto* web = web_scheme(url.scheme);
    if (web) {
        std::replace(path.begin(), path.end(), '\\', '/');
        path.replace(0, path.find_first_not_of('/'), "//");
    }
    if (path.starts_with("//")) {
        // Without a further slash the authority reaches to the end of the path.
        const auto slash = std::min(path.size(), path.find('/', 2));
        if (!read_authority(url, std::string_view(path).substr(2, slash - 2), web)) return std::nullopt;
        path.erase(0, slash);
        if (web && path.empty()) path += '/';
    }
    // Only a path with a leading slash is straightened. What follows the colon in an address such
    // as "mailto:name" has no pieces and is only escaped.
    url.path = path.starts_with('/') ? straightened(escape(path, " \"<>`{}")) : escape(path, "");
    return url;
}

std::string percent_encode(std::string_view text) {
    std::string result;
    for (const char c : text) {
        // "%" is escaped too, so encoding a text twice changes it again: a space gives "%20", then
        // "%2520".
        if (is_ascii_letter_or_digit(c) || c == '-' || c == '.' || c == '_' || c == '~')
            result += c;
        else
            append_escaped(result, c);
    }
    return result;
}

std::string form_encode(const QueryPairs& pairs) {
    const auto append = [](std::string& result, std::string_view text) {
        for (const char c : text) {
            // Unlike in percent_encode, "*" stays and "~" is escaped, as forms are written. A "+"
            // becomes "%2B", so form_decode can tell it from a space.
            if (is_ascii_letter_or_digit(c) || c == '*' || c == '-' || c == '.' || c == '_')
                result += c;
            else if (c == ' ')
                result += '+';
            else
                append_escaped(result, c);
        }
    };
    std::string result;
    for (const auto& [name, value] : pairs) {
        // Even an empty name and value leave a "=", so an empty result means the first pair.
        if (!result.empty()) result += '&';
        append(result, name);
        result += '=';
        append(result, value);
    }
    return result;
}

std::vector<std::string> links_among(
    const std::vector<std::string>& arguments, const std::vector<std::string>& schemes) {
    std::vector<std::string> links;
    std::ranges::copy_if(arguments, std::back_inserter(links), [&](const std::string& argument) {
        // parse_url puts the scheme in small letters, so `schemes` must be written that way. The
        // argument itself is copied as it was given.
        const auto url = parse_url(argument);
        return url && std::ranges::find(schemes, url->scheme) != schemes.end();
    });
    return links;
}

}  // namespace tallowick
