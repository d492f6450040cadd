/*
 * Realm names become the server names under which the logs may list them, and names are compared
 * in simplified forms. For a realm, wcl_servers asks the table of the game first and otherwise
 * derives several spellings from the text. Two realms may be the same if their lists share a
 * server. The comparisons of realms and regions can only rule out a match, since an empty side
 * counts as possible. The table is the only shared state and is loaded at its first use.
 */
#include "wcl_names.h"

#include <algorithm>

#include "game_scope.h"
#include "letters.h"
#include "table_by_game.h"
#include "text.h"

namespace tallowick {
namespace {

// A server whose name in addresses is not made from the realm's name.
struct NamedServer {
    // Already simplified by letters_of, so it may only be compared with text that went through the
    // same function.
    std::string realm;
    std::string_view server;
};

// Drops blanks, hyphens and other signs, so that "Twisting Nether" and "TwistingNether" give the
// same text.
std::string letters_of(std::string_view name) {
    const auto plain = folded(name);
    std::string letters;
    for (const auto character : characters_of(plain)) {
        if (is_letter_or_digit(character)) letters += character;
    }
    return letters;
}

std::span<const NamedServer> named_servers(Game game) {
    static const TableByGame<NamedServer> servers("log-servers.tsv",
        [](const TableLine& line) { return NamedServer{letters_of(line["realm"]), line["server"]}; });
    return servers.of(game);
}

// "Azjol-Nerub" becomes "azjol-nerub" if hyphens are kept, else "azjolnerub". Several blanks in a
// row give one hyphen, and none stands at the start or end.
std::string slug_of(std::string_view realm, bool keepsHyphens) {
    std::string slug;
    for (const auto character : characters_of(trim(realm))) {
        const bool separates = trim(character).empty() || (keepsHyphens && character == "-");
        if (is_letter_or_digit(character)) slug += lower(character);
        if (separates && !slug.empty() && !slug.ends_with('-')) slug += '-';
    }
    if (slug.ends_with('-')) slug.pop_back();
    return slug;
}

// The game writes "Twisting Nether" as "TwistingNether" and "Penance (AU)" as "Penance(AU)".
std::vector<std::string> words_of(std::string_view realm) {
    std::vector<std::string> words(1);
    bool wasSmall = false, wasDigit = false;
    for (const auto character : characters_of(realm)) {
        const bool isDigit = is_digit(character.front()), isCapital = lower(character) != character;
        // A word only begins after a small letter or a digit, so "(AU)" stays whole. "Area52" is
        // split where the digits begin.
        if ((wasSmall || wasDigit) && (isCapital || character == "(" || isDigit != wasDigit))
            words.emplace_back();
        words.back() += character;
        wasDigit = isDigit;
        wasSmall = is_letter_or_digit(character) && !isDigit && !isCapital;
    }
    return words;
}

// In "FestungderStürme", no capital tells where the little word begins.
std::vector<std::string> with_little_words(std::vector<std::string> words) {
    constexpr std::string_view littleWords[] = {"de", "der", "des", "du", "of", "von"};
    // The last word is left out, because a little word stands between two others.
    for (std::size_t i = 0; i + 1 < words.size(); ++i) {
        for (const auto little : littleWords) {
            // The word must be longer than the ending, or "of" alone would get a blank in front.
            // "Festungder" becomes "Festung der", and wcl_slug later turns that blank into a
            // hyphen.
            if (words[i].size() > little.size() && words[i].ends_with(little)) {
                words[i].insert(words[i].size() - little.size(), " ");
                break;
            }
        }
    }
    return words;
}

}  // namespace

std::optional<std::string> filled(const std::optional<std::string>& name) {
    const auto trimmed = trim(name ? std::string_view(*name) : "");
    return trimmed.empty() ? std::nullopt : std::optional<std::string>(trimmed);
}

std::string wcl_slug(std::string_view realm) { return slug_of(realm, false); }

std::vector<std::string> wcl_servers(Game game, std::string_view realm) {
    const bool hasRulesets = game == Game::forever;
    const auto letters = letters_of(hasRulesets ? normalize_ruleset("forever", realm, "unknown") : realm);
    std::vector<std::string> all;
    for (const auto& [name, server] : named_servers(game)) {
        // A realm in the table has exactly one server, so no spelling is guessed.
        if (name == letters) return {std::string(server)};
        all.emplace_back(server);
    }
    // Where realms are rulesets, an unknown one could be on each server of the table, so all are
    // returned.
    if (hasRulesets) return all;
    // In addresses, hyphens stand for blanks. The service leaves out those of the name, and the game both.
    std::vector spellings{wcl_slug(realm), slug_of(realm, true)};
    // A blank shows that the words are already separate. Only names without one are split by their
    // capitals and digits.
    if (!contains(trim(realm), " ")) {
        const auto words = words_of(realm);
        spellings.push_back(wcl_slug(join(words, " ")));
        spellings.push_back(wcl_slug(join(with_little_words(words), " ")));
    }
    std::vector<std::string> servers;
    for (const auto& spelling : spellings) {
        // Keeps the order and drops repeats: for "Penance", all four spellings are equal and one
        // remains.
        if (!spelling.empty() && std::ranges::find(servers, spelling) == servers.end())
            servers.push_back(spelling);
    }
    return servers;
}

bool may_be_same_realm(Game game, std::string_view one, std::string_view other) {
    const auto servers = wcl_servers(game, one), others = wcl_servers(game, other);
    const auto is_among_others = [&](const std::string& server) {
        // Both sides are compared without hyphens, so "azjol-nerub" matches "azjolnerub".
        return std::ranges::find(others, letters_of(server), letters_of) != others.end();
    };
    return servers.empty() || others.empty() || std::ranges::any_of(servers, is_among_others);
}

bool may_be_same_region(std::string_view one, std::string_view other) {
    return one.empty() || other.empty() || equal_ignoring_case(one, other);
}

std::string plain_name(std::string_view name) {
    std::string plain;
    for (const auto character : characters_of(name)) {
        if (is_letter_or_digit(character) || character == " " || character == "-" || character == "_")
            plain += character;
    }
    return plain;
}

std::string plain_code(std::string_view code) {
    std::string plain;
    // The colon is kept for anonymous reports, whose codes begin with "a:".
    std::ranges::copy_if(
        code, std::back_inserter(plain), [](char c) { return is_ascii_letter_or_digit(c) || c == ':'; });
    return plain;
}

// Case, hyphens and blanks do not count, but other signs still make two names different.
std::string character_key(std::string_view name) {
    return replace_all(replace_all(lower(name), "-", ""), " ", "");
}

bool is_same_character(std::string_view one, std::string_view other) {
    return character_key(one) == character_key(other);
}

}  // namespace tallowick
