/*
 * Holds a table with the name and built-in address of each service, and lays the replacements from
 * a JSON file over it. The number of a Service is the index of its row, so the enum and the table
 * must change together. built_in_address reads the table alone, while service_address reads a
 * merged copy that is made once and then kept.
 */
#include "services.h"

#include <array>
#include <cstdlib>
#include <map>

#include "files.h"
#include "record.h"
#include "text.h"

namespace tallowick {
namespace {

struct Row {
    std::string_view name;
    std::string_view address;
};

// The domain of our own servers until they exist.
constexpr std::string_view placeholderDomain = "tallowick.example";

// In the same order as Service.
constexpr auto rows = std::to_array<Row>({
    {"curseforge", "https://api.curseforge.com"},
    {"curseforge_keys", ""},
    {"curseforge_files", "https://forgecdn.net"},
    {"github_api", "https://api.github.com"},
    {"github", "https://github.com"},
    {"wowinterface", "https://api.mmoui.com"},
    {"tukui", "https://api.tukui.org"},
    {"server", "https://server.tallowick.example"},
    {"website", "https://tallowick.example"},
    {"downloads", "https://downloads.tallowick.example"},
    {"guide", "https://guide.tallowick.example"},
    // Its API: https://www.warcraftlogs.com/v2-api-docs/warcraft
    {"warcraft_logs", "https://warcraftlogs.com"},
    {"item_tooltips", "https://nether.wowhead.com"},
});
// With 13 rows, Service(12) must exist and Service(13) must not. This only checks the count; a row
// in the wrong place would still compile and give a service the address of another.
static_assert(records::is_named<Service(rows.size() - 1)>(), "there are more rows than services");
static_assert(!records::is_named<Service(rows.size())>(), "a service has no row");

std::map<std::string, std::string> read_replacements() {
    const char* file = std::getenv("TALLOWICK_SERVICES");
    if (file == nullptr) return {};
    return read_json<std::map<std::string, std::string>>(read_file(file).value_or(""));
}

std::array<std::string, rows.size()> addresses_in_use() {
    const auto replacements = read_replacements();
    std::array<std::string, rows.size()> addresses;
    for (std::size_t i = 0; i != rows.size(); ++i) {
        const auto replacement = replacements.find(std::string(rows[i].name));
        // A name that is listed wins even if its address is empty, and names that match no row are
        // ignored. Slashes at the end are cut so that callers can append a path: "/x//" becomes
        // "/x".
        addresses[i] = replacement == replacements.end() ? rows[i].address : replacement->second;
        while (addresses[i].ends_with('/')) addresses[i].pop_back();
    }
    return addresses;
}

}  // namespace

std::string_view built_in_address(Service service) { return rows[static_cast<std::size_t>(service)].address; }

// Looks anywhere in the text, so subdomains and addresses with a path match too.
bool is_placeholder(std::string_view address) { return contains(address, placeholderDomain); }

const std::string& service_address(Service service) {
    // Made at the first call, even if several threads arrive at once. Later changes to the
    // variable or its file have no effect until the next start, and the returned references stay
    // valid.
    static const auto addresses = addresses_in_use();
    return addresses[static_cast<std::size_t>(service)];
}

}  // namespace tallowick
