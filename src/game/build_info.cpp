#include "build_info.h"

#include <algorithm>

#include "files.h"
#include "text.h"

namespace tallowick {
namespace {

using Cells = std::vector<std::string_view>;

// Titles carry their type: "Version!STRING:0".
std::size_t column(const Cells& titles, std::string_view title) {
    const auto found = std::find_if(
        titles.begin(), titles.end(), [&](std::string_view text) { return text.starts_with(title); });
    return found - titles.begin();
}

std::string cell(const Cells& row, std::size_t column) {
    return column < row.size() ? std::string(trim(row[column])) : std::string();
}

}  // namespace

std::vector<InstalledBuild> read_build_info(const fs::path& flavorFolder) {
    const auto text = read_file(flavorFolder.parent_path() / ".build.info");
    if (!text || !is_utf8(*text)) return {};
    const auto lines = split(*text, '\n');
    const auto titles = split(lines.front(), '|');
    const auto product = column(titles, "Product!"), version = column(titles, "Version!");

    std::vector<InstalledBuild> builds;
    for (auto line = lines.begin() + 1; line != lines.end(); ++line) {
        const auto row = split(*line, '|');
        if (auto name = cell(row, product); !name.empty())
            builds.push_back({std::move(name), cell(row, version)});
    }
    return builds;
}

}  // namespace tallowick
