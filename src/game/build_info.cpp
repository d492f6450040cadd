/*
 * Reads which builds the launcher has installed and picks the one that belongs to a client.
 * installed_product names the product, read_build_info lists the active rows, and installed_build
 * joins the two; installed_interface then turns that build's version into an add-on number.
 * Missing or unreadable data leads to empty results, not to a failure.
 */
#include "build_info.h"

#include <algorithm>

#include "files.h"
#include "flavors.h"
#include "text.h"

namespace tallowick {
namespace {

using Cells = std::vector<std::string_view>;

// Each column title ends with its type: "Version!STRING:0".
std::size_t column(const Cells& titles, std::string_view title) {
    const auto found = std::find_if(
        titles.begin(), titles.end(), [&](std::string_view text) { return text.starts_with(title); });
    // For a missing title this is the number of titles, an index that cell() answers with an empty
    // string for rows no longer than the title row.
    return found - titles.begin();
}

std::string cell(const Cells& row, std::size_t column) {
    return column < row.size() ? std::string(trim(row[column])) : std::string();
}

// Turns a version such as "1.60.1.71037" into 16001: the second and third part take two digits each.
std::optional<std::string> interface_of(std::string_view version) {
    const auto parts = split(version, '.');
    if (parts.size() < 3) return std::nullopt;
    unsigned interface = 0;
    for (std::size_t i = 0; i != 3; ++i) {
        const auto part = parse_whole<unsigned>(parts[i]);
        // Each part has room for two digits; 100 or more would spill into the part before it.
        if (!part || *part > 99) return std::nullopt;
        // "2.5.4" runs through 2 and 205 to 20504.
        interface = interface * 100 + *part;
    }
    return std::to_string(interface);
}

}  // namespace

fs::path build_info_file(const fs::path& flavorFolder) { return flavorFolder.parent_path() / ".build.info"; }

std::vector<InstalledBuild> read_build_info(const fs::path& flavorFolder) {
    const auto text = read_file(build_info_file(flavorFolder));
    if (!text || !is_utf8(*text)) return {};
    const auto lines = split(*text, '\n');
    const auto titles = split(lines.front(), '|');
    // The "!" ends the title, so a longer title that merely begins with the same word does not
    // match.
    const auto product = column(titles, "Product!"), version = column(titles, "Version!"),
               branch = column(titles, "Branch!"), active = column(titles, "Active!");

    std::vector<InstalledBuild> builds;
    for (auto line = lines.begin() + 1; line != lines.end(); ++line) {
        const auto row = split(*line, '|');
        // Only an explicit "0" excludes a row. Without an "Active" column the cell is empty and
        // the row stays.
        if (cell(row, active) == "0") continue;
        // This also drops blank lines, such as the one after a final line break.
        if (auto name = cell(row, product); !name.empty())
            builds.push_back({std::move(name), cell(row, version), cell(row, branch)});
    }
    return builds;
}

// Empty text passes, so callers that need a code must check for that themselves.
bool is_product_code(std::string_view text) {
    return std::all_of(
        text.begin(), text.end(), [](char c) { return is_ascii_letter_or_digit(c) || c == '_' || c == '-'; });
}

// The file has a line with a title, then a line with the product.
std::string installed_product(const fs::path& flavorFolder) {
    const auto text = read_file(flavorFolder / ".flavor.info").value_or("");
    const auto lines = split(text, '\n');
    const auto product = lines.size() > 1 ? trim(lines[1]) : std::string_view();
    return is_product_code(product) ? std::string(product) : std::string();
}

std::optional<InstalledBuild> installed_build(const fs::path& flavorFolder, Flavor flavor) {
    auto product = installed_product(flavorFolder);
    // A client folder that names no valid product falls back on the usual product of its flavor.
    if (product.empty()) product = traits_of(flavor).product;
    for (auto& build : read_build_info(flavorFolder)) {
        // The first matching row wins. `build` refers into the temporary list, hence the explicit
        // move.
        if (build.product == product) return std::move(build);
    }
    return std::nullopt;
}

std::optional<std::string> installed_interface(const fs::path& flavorFolder, Flavor flavor) {
    const auto build = installed_build(flavorFolder, flavor);
    return build ? interface_of(build->version) : std::nullopt;
}

}  // namespace tallowick
