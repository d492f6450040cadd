#include "share_codes.h"

#include "digest.h"
#include "failure.h"

namespace tallowick {
namespace {

constexpr std::string_view mark = "TW1:";
// These lists come from strangers; one with ten thousand add-ons needs only a quarter of this.
constexpr std::size_t longest = 4 << 20;

ExportedAddonPack read_pack(std::string_view json, const char* sentence) {
    try {
        if (json.size() <= longest) return read_json<ExportedAddonPack>(json);
    } catch (const JsonError&) {
    }
    throw Failure(sentence);
}

}  // namespace

std::string encode_addon_share_code(const ExportedAddonPack& pack) {
    return std::string(mark) + to_base64(write_json(pack));
}

ExportedAddonPack parse_addon_pack(const std::string& payload) {
    auto text = trim(payload);
    if (!text.starts_with(mark)) {
        return read_pack(
            text, "Could not read that share code. Paste a valid Tallowick share code and try again.");
    }
    text = trim(text.substr(mark.size()));
    const auto json = text.size() <= longest ? from_base64(text) : std::nullopt;
    if (!json) throw Failure("That share code looks incomplete or damaged. Try copying it again.");
    return read_pack(*json, "That share code could not be read. Make sure you copied the full code.");
}

}  // namespace tallowick
