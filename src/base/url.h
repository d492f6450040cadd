#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace tallowick {

using QueryPairs = std::vector<std::pair<std::string, std::string>>;

// An absolute address, taken apart as browsers do.
struct Url {
    std::string scheme;  // lower case, without ":"
    // Absent without "//". In its own letter case unless the scheme is a web one.
    std::optional<std::string> host;
    std::optional<unsigned> port;  // as written, absent where it is the scheme's own
    std::string path;              // begins with "/" unless the address has no host and no slash
    std::string query;             // still encoded, without "?"

    // The query's names and values in their order, decoded like a form: "+" is a blank.
    QueryPairs query_pairs() const;
};

// Nothing where the text is no absolute address.
std::optional<Url> parse_url(std::string_view text);

// For one piece of a path or one value of a query: all but letters, digits, "-", ".", "_" and "~" become
// "%XX".
std::string percent_encode(std::string_view text);

// "name=value&name=value", encoded like a form: a blank becomes "+".
std::string form_encode(const QueryPairs& pairs);

// Those of a program's arguments that are addresses of one of these schemes.
std::vector<std::string> links_among(
    const std::vector<std::string>& arguments, const std::vector<std::string>& schemes);

}  // namespace tallowick
