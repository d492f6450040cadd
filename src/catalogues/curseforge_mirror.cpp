#include "curseforge_mirror.h"

#include <algorithm>
#include <cstdlib>

#include "catalogue_answer.h"
#include "curseforge_records.h"
#include "services.h"
#include "text.h"
#include "url.h"

namespace tallowick {
namespace {

std::string_view without_end_slashes(std::string_view address) {
    while (address.ends_with('/')) address.remove_suffix(1);
    return address;
}

bool is_slug_character(char c) { return is_ascii_letter_or_digit(c) || c == '-' || c == '_'; }

}  // namespace

std::string curseforge_mirror_base_url() {
    const char* setting = std::getenv("TALLOWICK_CF_MIRROR_URL");
    const auto base = without_end_slashes(trim(setting ? setting : ""));
    return base.empty() || !is_utf8(base) ? service_address(Service::server) + "/api/v1/cf"
                                          : std::string(base);
}

std::string build_mirror_search_url(std::string_view base, std::string_view search,
    std::string_view flavorCode, std::uint32_t offset, std::uint32_t pageSize) {
    auto url = std::string(without_end_slashes(base)) +
               "/mods/search?gameId=1&index=" + std::to_string(offset) +
               "&pageSize=" + std::to_string(pageSize) + "&sortField=2&sortOrder=desc";
    search = trim(search);
    if (!search.empty()) url += "&searchFilter=" + percent_encode(search);
    flavorCode = trim(flavorCode);
    if (!flavorCode.empty()) url += "&flavor=" + percent_encode(flavorCode);
    return url;
}

std::vector<CfCompatMod> read_mirror_answer(std::string_view body) {
    return read_json<ApiResponse<LooseList<CfCompatMod>>>(body).data;
}

std::optional<std::string> parse_curseforge_slug_input(std::string_view text) {
    constexpr std::string_view page = "curseforge.com/wow/addons/";
    const std::string lowered = ascii_lower(text);
    const auto found = lowered.find(page);
    if (found == std::string::npos) return std::nullopt;
    const auto rest = std::string_view(lowered).substr(found + page.size());
    const auto slug = trim(rest.substr(0, rest.find_first_of("/?#")));
    if (slug.empty() || !std::ranges::all_of(slug, is_slug_character)) return std::nullopt;
    return std::string(slug);
}

std::optional<std::string> slugify_query(std::string_view query) {
    constexpr std::string_view separators = "\t\n\f\r -_";
    std::string slug;
    bool separated = false;
    for (const char c : ascii_lower(trim(query))) {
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
