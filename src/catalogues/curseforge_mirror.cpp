/*
 * Builds the addresses for searches on the mirror and reads its answers; sending the request is
 * left to the caller. The base address comes from the environment or the built-in server.
 */
#include "curseforge_mirror.h"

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

}  // namespace

// A setting that is missing, blank, made up only of slashes or not valid UTF-8 counts as not set.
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
    // A blank text leaves its parameter out entirely. Encoding keeps a search such as "a&b" in one
    // parameter, as "a%26b".
    if (!search.empty()) url += "&searchFilter=" + percent_encode(search);
    flavorCode = trim(flavorCode);
    if (!flavorCode.empty()) url += "&flavor=" + percent_encode(flavorCode);
    return url;
}

std::vector<CfCompatMod> read_mirror_answer(std::string_view body) {
    return read_json<ApiResponse<LooseList<CfCompatMod>>>(body).data;
}

}  // namespace tallowick
