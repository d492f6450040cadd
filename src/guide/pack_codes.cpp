/*
 * Turns a pack into a share code and reads what players paste. A code is JSON that was compressed
 * with gzip and written as base64 behind a mark; reading undoes these steps in reverse and then
 * treats the result like pasted JSON. Depending on its top-level members, that JSON is read as a
 * pack or as a bare guide, which gets its metadata from the guide itself. Errors in the JSON are
 * turned into a Failure with a message for the player.
 */
#include "pack_codes.h"

#include <algorithm>

#include "digest.h"
#include "failure.h"
#include "gzip.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::string_view mark = "TWG1:";

std::string decode_share_code(std::string_view code) {
    const auto bytes = from_base64(trim(code));
    if (!bytes) throw Failure("That TWG1: share code looks incomplete or damaged.");
    // A short code can expand to far more than its own length, so the limit is already given to
    // the decompression.
    auto json = from_gzip(*bytes, largestPack);
    if (!json) throw Failure("Could not decompress that TWG1: share code.");
    return std::move(*json);
}

template <class T>
T read_as(const std::string& complaint, const auto& source) {
    try {
        return read_json<T>(source);
    } catch (const JsonError& error) {
        throw Failure(complaint + ": " + error.what());
    }
}

// Packs made with the page's template have their metadata under "meta". Their guide has no id and title of
// its own, so it gets those.
void complete_template(JsonValue::Object& members) {
    // The caller has found "meta" and "dataset", so only "pack" is added here.
    const auto& meta = members["pack"] = members["meta"];
    auto* dataset = std::get_if<JsonValue::Object>(&members["dataset"].held);
    if (!dataset) return;
    // try_emplace leaves an id or a title that the guide does bring as it is.
    if (const auto* id = meta.find("id")) dataset->try_emplace("id", *id);
    if (const auto* name = meta.find("name")) dataset->try_emplace("title", *name);
}

// A pack that names no game is for the one to which it is brought.
LevelingPackFile read_pack(JsonValue parsed) {
    // The cast to an object holds because parse_leveling_pack_input has found members in it.
    if (!parsed.find("pack")) complete_template(std::get<JsonValue::Object>(parsed.held));
    auto file = read_as<LevelingPackFile>("Leveling pack schema error", parsed);
    if (file.dataset.steps.empty()) throw Failure("Leveling pack dataset must contain at least 1 step.");
    if (trim(file.pack.name).empty()) file.pack.name = file.dataset.title;
    // Whether a game was named can only be seen in the raw JSON, not in the struct read from it.
    const auto& pack = *parsed.find("pack");
    if (pack.object() && !pack.find("flavor")) file.pack.flavor.clear();
    return file;
}

// Goes down through lists and objects to any depth and measures texts in bytes. Numbers and other
// plain values pass, as do the names of members.
bool has_too_long_text(const JsonValue& value) {
    if (const auto* text = value.text()) return text->size() > longestPackText;
    if (const auto* list = value.list()) return std::ranges::any_of(*list, has_too_long_text);
    const auto* members = value.object();
    return members &&
           std::ranges::any_of(*members, [](const auto& it) { return has_too_long_text(it.second); });
}

LevelingPackFile read_bare_guide(const JsonValue& parsed) {
    LevelingPackFile file;
    file.dataset =
        read_as<GuideDataset>("JSON did not match LevelingPackFile or GuideDataset schema", parsed);
    const auto steps = file.dataset.steps.size();
    if (steps == 0) throw Failure("Leveling guide JSON must contain at least 1 step.");
    file.pack.id = file.dataset.id;
    file.pack.name = trim(file.dataset.title).empty() ? "Custom Leveling Pack" : trim(file.dataset.title);
    file.pack.tagline = "Custom leveling pack (" + std::to_string(steps) + " steps)";
    file.pack.tags = {"custom"};
    file.pack.flavor.clear();
    return file;
}

}  // namespace

bool is_share_code(std::string_view text) { return trim(text).starts_with(mark); }

std::string encode_pack_share_code(const LevelingPackFile& file) {
    return std::string(mark) + to_base64(to_gzip(write_json(file), 9));
}

LevelingPackFile parse_leveling_pack_input(std::string_view text) {
    // Trimmed before the mark is cut off: is_share_code ignores blanks in front, but substr counts
    // from the very first character.
    text = trim(text);
    if (text.empty()) throw Failure("Paste a Leveling Pack JSON or TWG1: share code first.");
    const auto json = is_share_code(text) ? decode_share_code(text.substr(mark.size())) : std::string(text);
    if (json.size() > largestPack) throw Failure("That leveling pack is too large: 16 MB are the most.");
    const auto parsed = read_as<JsonValue>(
        "Invalid JSON in leveling pack (check for trailing commas or syntax errors)", json);
    // A guide has no "dataset" member of its own, so anything without one is tried as a bare
    // guide.
    const bool isPack = parsed.find("dataset") && (parsed.find("pack") || parsed.find("meta"));
    auto file = isPack ? read_pack(parsed) : read_bare_guide(parsed);
    // The file may have other fields, such as a picture, which nobody reads.
    if (has_too_long_text(read_json<JsonValue>(write_json(file))))
        throw Failure("A text in that leveling pack is too long: 20,000 letters are the most.");
    return file;
}

}  // namespace tallowick
