/*
 * Brings names, titles and page addresses of add-ons into comparable forms by text rules alone.
 * The words from search_tokens are the base: addon_name_key joins them, and strip_flavor_suffix
 * makes such a key after cutting known endings. The slug functions accept ASCII only in their
 * results and return nothing if no usable slug comes out.
 */
#include "addon_names.h"

#include "letters.h"
#include "text.h"

namespace tallowick {
namespace {

// Removes everything from the mark on, unless nothing would be left. Returns false if nothing was removed.
bool cut_before(std::string_view& title, std::size_t mark) {
    if (mark == std::string_view::npos || trim(title.substr(0, mark)).empty()) return false;
    title = title.substr(0, mark);
    return true;
}

bool is_slug_character(char c) { return is_ascii_letter_or_digit(c) || c == '-' || c == '_'; }

}  // namespace

std::vector<std::string> search_tokens(std::string_view text) {
    std::vector<std::string> tokens;
    bool inside = false;
    const auto letters = folded(text);
    for (const auto character : characters_of(letters)) {
        const bool counts = is_letter_or_digit(character);
        if (counts && !inside) tokens.emplace_back();
        if (counts) tokens.back() += character;
        inside = counts;
    }
    return tokens;
}

std::string addon_name_key(std::string_view name) { return join(search_tokens(name), ""); }

std::string strip_flavor_suffix(std::string_view name) {
    // One pass in this order, so "foo addon (era)" loses both endings, but "foo (era) addon" only
    // the last. The blank in front of each keeps a name such as "Classic" from being emptied.
    constexpr std::string_view suffixes[] = {" (classic)",
        " - classic",
        " classic",
        " (forever)",
        " - forever",
        " (era)",
        " - era",
        " (retail)",
        " - retail",
        " - mists of pandaria",
        " (dbm)",
        " (mdt)",
        " bossmods",
        " nameplates",
        " damage meter",
        " addon"};
    // These are compared with the finished key, so they are written without blanks and capitals.
    // "Deadly Boss Mods DBM" has no listed ending and is caught here.
    struct {
        std::string_view key, meant;
    } constexpr aliases[] = {
        {"mythicdungeontoolsmdt", "mythicdungeontools"},
        {"deadlybossmodsdbm", "deadlybossmods"},
        {"weakauras2", "weakauras"},
    };

    const std::string lowered = ascii_lower(name);
    std::string_view rest = trim(lowered);
    for (const auto suffix : suffixes) {
        if (rest.ends_with(suffix)) rest = trim(rest.substr(0, rest.size() - suffix.size()));
    }
    const auto key = addon_name_key(rest);
    for (const auto& alias : aliases) {
        if (key == alias.key) return std::string(alias.meant);
    }
    return key;
}

std::string normalize_addon_title(std::string_view title) {
    // Each separator cuts what the ones before it left: "Foo: Bar - Baz" becomes "Foo: Bar", then
    // "Foo".
    for (const std::string_view separator : {" - ", " – ", " — ", " | ", ": ", " // ", " (", " ["}) {
        cut_before(title, title.find(separator));
    }
    // Lowering ASCII letters keeps the length, so positions found here also fit the title. It must
    // follow the cuts above.
    const std::string lowered = ascii_lower(title);
    if (!cut_before(title, lowered.find(" for "))) cut_before(title, lowered.find(" by "));

    title = trim(title);
    while (title.ends_with('!')) title.remove_suffix(1);
    return std::string(trim(title));
}

std::optional<std::string> parse_curseforge_slug_input(std::string_view text) {
    constexpr std::string_view page = "curseforge.com/wow/addons/";
    const std::string lowered = ascii_lower(text);
    const auto found = lowered.find(page);
    if (found == std::string::npos) return std::nullopt;
    const auto rest = std::string_view(lowered).substr(found + page.size());
    const auto slug = trim(rest.substr(0, rest.find_first_of("/?#")));
    // The test for an empty slug is needed because all_of is true for an empty range.
    if (slug.empty() || !std::ranges::all_of(slug, is_slug_character)) return std::nullopt;
    return std::string(slug);
}

std::optional<std::string> slugify_query(std::string_view query) {
    constexpr std::string_view separators = "\t\n\f\r -_";
    std::string slug;
    bool separated = false;
    for (const char c : ascii_lower(trim(query))) {
        // A run of separators gives one "-", and other unsuitable characters vanish without a gap:
        // "Deadly  Boss - Mods!" becomes "deadly-boss-mods".
        if (separators.find(c) != std::string_view::npos) {
            if (!slug.empty() && !separated) slug += '-';
            separated = true;
        } else if (is_slug_character(c)) {
            slug += c;
            separated = false;
        }
    }
    while (slug.ends_with('-')) slug.pop_back();
    if (slug.size() < 2 || slug.size() > 40) return std::nullopt;
    return slug;
}

}  // namespace tallowick
