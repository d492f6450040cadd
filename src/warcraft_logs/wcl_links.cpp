/*
 * Pasted text becomes a report or a character, together with the site that its address names. Both
 * parsers trim the text and take a bare code or number at once. Otherwise they complete an address
 * without a scheme and look in its path for the part after a known word. For unusable text, the
 * one for reports throws a Failure, while the one for characters returns nothing. Nothing is sent,
 * and no state is kept.
 */
#include "wcl_links.h"

#include <algorithm>

#include "failure.h"
#include "text.h"
#include "url.h"
#include "wcl_api.h"

namespace tallowick {
namespace {

// Another site with the same reports. Its addresses have the fight in their path.
constexpr std::string_view sisterDomain = "archon.gg";

bool is_web_address(std::string_view text) {
    return text.starts_with("http://") || text.starts_with("https://");
}

// Finds "classic" in the hosts "classic.warcraftlogs.com" and "ru.classic.warcraftlogs.com". The main site
// only has the language before its name.
std::optional<std::string> site_of(const Url& url) {
    const auto host = lower(url.host.value_or("")), domain = '.' + wcl_domain();
    // The dot before the domain keeps out hosts that merely end with the same letters, and also
    // the bare domain, which names no site.
    if (!host.ends_with(domain) || host.size() == domain.size()) return std::nullopt;
    const auto names = host.substr(0, host.size() - domain.size());
    // Without a dot, rfind gives npos, and adding 1 makes it 0, so the whole text is taken.
    // "ru.classic" gives "classic", and "ru" alone has two letters and means "www".
    const auto site = names.substr(names.rfind('.') + 1);
    return site.size() == 2 ? "www" : site;
}

// The part of the path after the part with this name, if there is one.
std::optional<std::vector<std::string_view>> pieces_after(std::string_view path, std::string_view name) {
    if (path.starts_with('/')) path.remove_prefix(1);
    const auto pieces = split(path, '/');
    const auto found = std::ranges::find_if(
        pieces, [&](std::string_view piece) { return equal_ignoring_case(piece, name); });
    // No result means that the name is missing, an empty list that nothing follows it, so callers
    // check both. The pieces point into the path, which must outlive them.
    if (found == pieces.end()) return std::nullopt;
    return std::vector(found + 1, pieces.end());
}

std::optional<std::uint32_t> read_fight(std::string_view text) {
    return equal_ignoring_case(text, "last") ? lastWclFight : parse_whole<std::uint32_t>(text);
}

std::optional<std::uint32_t> fight_among(const QueryPairs& pairs) {
    std::optional<std::uint32_t> fight;
    for (const auto& [name, value] : pairs) {
        if (!equal_ignoring_case(trim(name), "fight")) continue;
        // The last readable value wins, and an unreadable one does not erase it: "fight=3&fight=x"
        // gives 3.
        if (const auto read = read_fight(trim(value))) fight = read;
    }
    return fight;
}

// The fight is after the "#" in the address, in the form of a query.
QueryPairs pairs_of_fragment(std::string_view address) {
    const auto mark = address.find('#');
    QueryPairs pairs;
    if (mark == address.npos) return pairs;
    // "#fight=5&type=healing" gives two pairs. Pieces without "=" are left out.
    for (const auto piece : split(address.substr(mark + 1), '&')) {
        const auto equals = piece.find('=');
        if (equals != piece.npos) pairs.emplace_back(piece.substr(0, equals), piece.substr(equals + 1));
    }
    return pairs;
}

// Decodes one part of a path: "+" is a blank, and "%XX" a byte.
std::string decode(std::string_view piece) {
    // The decoder for queries does the work. A plain "&" would end the value there, so it is
    // escaped first. The name in front makes sure that there is a first pair.
    const Url url{.query = "piece=" + replace_all(piece, "&", "%26")};
    return to_utf8(url.query_pairs().front().second);
}

// Accepts 12 to 24 letters and digits, not counting the "a:".
bool is_wcl_report_code(std::string_view text) {
    if (text.starts_with("a:")) text.remove_prefix(2);  // the code of an anonymous report
    return text.size() >= 12 && text.size() <= 24 && std::ranges::all_of(text, is_ascii_letter_or_digit);
}

}  // namespace

WclReportInput parse_wcl_report_input(std::string_view text) {
    text = trim(text);
    if (text.empty()) throw Failure("Paste a Warcraft Logs report URL or 16-character report code.");
    std::string address(text);
    if (!is_web_address(text)) {
        if (contains(text, wcl_domain()) || contains(text, sisterDomain)) {
            address = "https://" + address;
        } else if (is_wcl_report_code(text)) {
            // A bare code tells neither site nor fight, so both stay empty.
            return {.code = address};
        } else {
            throw Failure("Enter a full Warcraft Logs report URL or a valid 16-character report code.");
        }
    }
    const auto url = parse_url(address);
    if (!url) throw Failure("That doesn't look like a valid Warcraft Logs URL.");
    const auto pieces = pieces_after(url->path, "reports");
    if (!pieces || pieces->empty() || pieces->front().empty())
        throw Failure("That URL isn't a Warcraft Logs report link (expected /reports/<CODE>).");
    if (!is_wcl_report_code(pieces->front())) throw Failure("Report code in URL looks malformed.");

    // The query comes first, then the fragment, then the path. Each is only asked if the ones
    // before it had no readable fight.
    auto fight = fight_among(url->query_pairs());
    if (!fight) fight = fight_among(pairs_of_fragment(address));
    const auto inPath = pieces_after(url->path, "fights");
    if (!fight && inPath && !inPath->empty()) fight = read_fight(inPath->front());
    // For an address of the sister domain, site_of returns nothing, so the site stays open.
    return {std::string(pieces->front()), site_of(*url), fight};
}

std::optional<WclCharacterLink> parse_wcl_character_link(std::string_view text) {
    text = trim(text);
    if (text.empty()) return std::nullopt;
    if (std::ranges::all_of(text, is_digit)) {
        const auto id = parse_whole<std::uint64_t>(text);
        // An empty optional is not greater than 0, so a number that does not fit is refused
        // together with 0.
        return id > 0u ? std::optional(WclCharacterLink{.id = id}) : std::nullopt;
    }
    std::string address(text);
    if (!is_web_address(text)) {
        if (!contains(text, wcl_domain() + "/character/")) return std::nullopt;
        address = "https://" + address;
    }
    const auto url = parse_url(address);
    const auto pieces = url ? pieces_after(url->path, "character") : std::nullopt;
    if (!pieces || pieces->size() < 2) return std::nullopt;
    // Two forms are possible: "id" with a number, or region, server and name, which need three
    // pieces.
    if (equal_ignoring_case(pieces->front(), "id")) {
        const auto id = parse_whole<std::uint64_t>((*pieces)[1]);
        return id ? std::optional(WclCharacterLink{.id = id, .site = site_of(*url)}) : std::nullopt;
    }
    if (pieces->size() < 3) return std::nullopt;
    // The server is decoded before it is made lower case, so that letters written as "%XX" are
    // changed too. The name keeps its capitals.
    return WclCharacterLink{.region = lower((*pieces)[0]),
        .server = lower(decode((*pieces)[1])),
        .name = decode((*pieces)[2]),
        .site = site_of(*url)};
}

}  // namespace tallowick
