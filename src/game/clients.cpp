#include "clients.h"

#include <algorithm>
#include <array>
#include <vector>

#include "text.h"

namespace tallowick {
namespace {

// In the order of Flavor; an empty list accepts every version.
const std::array<std::vector<std::string_view>, 9> versionPrefixes = {{
    {"12.", "11."},
    {"5.5.", "4.4."},
    {"1.15."},
    {"2.5."},
    {"1.60."},
    {"12.", "11."},
    {"12.", "11."},
    {"5.5.", "4.4."},
    {},
}};

}  // namespace

bool flavor_accepts_version(Flavor flavor, std::string_view version) {
    const auto& prefixes = versionPrefixes[static_cast<std::size_t>(flavor)];
    version = trim(version);
    return prefixes.empty() || std::any_of(prefixes.begin(), prefixes.end(), [&](std::string_view prefix) {
        return version.starts_with(prefix);
    });
}

}  // namespace tallowick
