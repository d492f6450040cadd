#include "leveling_packs.h"

#include <algorithm>
#include <set>
#include <utility>

#include "clock.h"
#include "failure.h"
#include "known_steps.h"
#include "pack_flavors.h"
#include "text.h"

namespace tallowick {
namespace {

// Ids become file names and come from strangers, so only safe ones are accepted.
bool names_a_pack(std::string_view id) {
    const bool hasControls = std::ranges::any_of(id, [](unsigned char c) { return c < 0x20 || c == 0x7F; });
    return is_plain_name(id) && !hasControls && id != "index" && id != "pack_progress" && id != builtInPack;
}

std::string filled(std::string_view text, std::string_view otherwise) {
    return std::string(trim(text).empty() ? otherwise : trim(text));
}

LevelingPackSummary summarize(const LevelingPackFile& file) {
    const auto& pack = file.pack;
    LevelingPackSummary summary;
    summary.id = pack.id;
    summary.name = trim(pack.name);
    summary.tagline = trim(pack.tagline);
    summary.description = trim(pack.description);
    summary.flavor = filled(pack.flavor, "forever");
    summary.faction = filled(pack.faction, "horde");
    summary.version = filled(pack.version, "1.0.0");
    summary.tags = pack.tags;
    summary.author = filled(pack.author, "Local");
    summary.stepCount = file.dataset.steps.size();
    summary.chapterCount = file.dataset.chapters.size();
    summary.serverId = pack.serverId;
    summary.updatedAt = pack.updatedAt;
    summary.publishedAt = pack.publishedAt;
    return summary;
}

// Turns a text into an id: lower case, with "-" for blanks. Empty if nothing is left or the result is a
// reserved name.
std::string make_pack_id(std::string_view seed) {
    constexpr std::size_t longest = 48;
    std::string id;
    for (const char c : ascii_lower(trim(seed))) {
        if (id.size() == longest) break;
        if (is_ascii_letter_or_digit(c) || c == '-' || c == '_') id += c;
        if (c == ' ' && !id.empty() && !id.ends_with('-')) id += '-';
    }
    const auto begin = id.find_first_not_of('-');
    if (begin == std::string::npos) return {};
    id = id.substr(begin, id.find_last_not_of('-') - begin + 1);
    return names_a_pack(id) ? id : std::string();
}

// A mark by which a pack's file is recognised. If somebody makes two guides from one file, they have
// different names, so the name is part of it.
std::string mark_of(const LevelingPackMeta& pack) {
    const auto version = pack.updatedAt == 0 ? pack.id : std::to_string(pack.updatedAt);
    return version + " " + std::string(trim(pack.name));
}

// Whether the guides have more than half of the shorter one's steps in common.
bool share_most_steps(const std::vector<GuideStep>& some, const std::vector<GuideStep>& others) {
    std::set<std::string_view> texts;
    for (const auto& step : others) texts.insert(step.text);
    const auto shared =
        std::ranges::count_if(some, [&](const GuideStep& step) { return texts.contains(step.text); });
    return 2 * static_cast<std::size_t>(shared) > std::min(some.size(), others.size());
}

// Only the author of a published pack can update it. If somebody else edits its file, that becomes a new pack
// of their own.
bool is_of_others(const LevelingPackMeta& pack) {
    return pack.files.empty() && pack.serverId && pack.id.starts_with(make_pack_id(*pack.serverId));
}

// Whether a file is a new version of a known pack. Two kinds of files have no mark: those written by hand
// without `updatedAt`, and those of packs that an older program stored. They are recognised by the same id,
// the same name and most steps in common.
bool is_edited(const LevelingPackFile& known, const LevelingPackFile& file) {
    const bool isMarked = is_among(known.pack.files, mark_of(file.pack));
    if (is_of_others(known.pack)) return false;
    if (file.pack.updatedAt != 0 && !known.pack.files.empty()) return isMarked;
    const bool isNamed =
        known.pack.id == make_pack_id(file.pack.id) && trim(known.pack.name) == trim(file.pack.name);
    return (isMarked || isNamed) && file.pack.updatedAt <= known.pack.updatedAt &&
           share_most_steps(known.dataset.steps, file.dataset.steps);
}

// The text, or its first numbered form that is not taken yet. `number` returns the end for a number, such as
// " (2)" or "-2".
std::string first_free(const std::string& text, auto isTaken, auto number) {
    auto candidate = text;
    for (int next = 2; isTaken(candidate); ++next) candidate = text + number(std::to_string(next));
    return candidate;
}

// Where a pack that shall be stored comes from, and what is there already.
struct Arrival {
    PackOrigin origin;
    std::string id;                           // under which it will be stored
    std::optional<LevelingPackMeta> renewed;  // the known pack that it replaces
    std::vector<std::string> names;           // of all known packs
    std::uint64_t time;
};

// Decides under which name and as whose pack it is stored. An edited pack stays what it was, also on the
// server.
LevelingPackMeta receive(LevelingPackMeta pack, const Arrival& arrival) {
    const auto& [origin, id, renewed, names, time] = arrival;
    const bool isOwn = origin != PackOrigin::server || (renewed && !renewed->files.empty());
    pack.files.clear();
    if (isOwn && origin != PackOrigin::shareCode) pack.files.push_back(mark_of(pack));
    pack.id = id;
    pack.updatedAt = time;
    pack.isUnpublished.reset();
    if (trim(pack.name).empty()) pack.name = "Custom Leveling Pack";
    if (renewed && !pack.serverId) {
        pack.name = renewed->name;
        pack.serverId = renewed->serverId;
        pack.publishedAt = renewed->publishedAt;
        pack.author = renewed->author;
        if (pack.serverId) pack.isUnpublished = true;
    } else if (!pack.serverId) {
        const auto isTaken = [&](const std::string& name) { return is_among(names, name); };
        pack.name = first_free(pack.name, isTaken, [](const auto& number) { return " (" + number + ")"; });
    }
    if (isOwn) pack.files.push_back(mark_of(pack));
    return pack;
}

}  // namespace

fs::path LevelingPacks::file_of(std::string_view id) const { return folder_ / (std::string(id) + ".json"); }

void LevelingPacks::change_index(const std::function<void(Index&)>& change) {
    if (const auto error = index_.change(change))
        throw Failure("Failed writing pack index: " + error.message());
}

std::vector<LevelingPackSummary> LevelingPacks::list() {
    auto packs = index_.read();
    std::erase_if(packs, [&](const LevelingPackSummary& pack) {
        std::error_code error;
        return !names_a_pack(pack.id) || !fs::exists(file_of(pack.id), error);
    });
    auto unlisted = summarize_files_beside(packs);
    if (unlisted.empty()) return packs;
    std::ranges::move(unlisted, std::back_inserter(packs));
    // If this fails, the files are read again the next time.
    index_.change([&](Index& index) { index = packs; });
    return packs;
}

// The packs whose files exist but are missing in the index, the newest first. The index may be lost or
// damaged.
LevelingPacks::Index LevelingPacks::summarize_files_beside(const Index& listed) const {
    Index packs;
    for (const auto& entry : entries_of(folder_)) {
        const auto id = entry.path().stem().native();
        const bool isListed = std::ranges::find(listed, id, &LevelingPackSummary::id) != listed.end();
        if (isListed || entry.path().extension() != ".json" || !names_a_pack(id)) continue;
        auto file = try_read_json<LevelingPackFile>(read_file(entry.path()).value_or(""));
        if (!file) continue;
        file->pack.id = id;
        packs.push_back(summarize(*file));
    }
    std::ranges::stable_sort(packs, std::greater(), &LevelingPackSummary::updatedAt);
    return packs;
}

LevelingPackFile LevelingPacks::read(std::string_view id) const {
    const auto text = names_a_pack(id) ? read_file(file_of(id)) : std::nullopt;
    if (!text) throw Failure("Leveling pack '" + std::string(id) + "' was not found locally.");
    try {
        return read_json<LevelingPackFile>(*text);
    } catch (const JsonError& error) {
        throw Failure("Invalid leveling pack JSON: " + std::string(error.what()));
    }
}

std::string LevelingPacks::likeness_in(std::string_view id) const {
    const auto pack = try_read_json<LevelingPackFile>(read_file(file_of(id)).value_or(""));
    return pack ? likeness_of(pack->dataset.steps) : "";
}

std::set<std::string> LevelingPacks::find_copies(const ActiveGuide& guide, std::set<std::string> marked) {
    for (const auto& pack : list()) marked.insert(pack.id);
    marked.erase(guide.packId);
    std::erase_if(marked, [&](const auto& id) { return !are_alike(guide.likeness, likeness_in(id)); });
    return marked;
}

// Finds the known pack that a new one replaces. That is the case if a pack is downloaded from the server
// again, or if the player edited the file of their own pack. The pack's id alone does not tell: all copies of
// the official guide have the same one.
std::optional<LevelingPackMeta> LevelingPacks::find_renewed(
    const LevelingPackFile& file, PackOrigin origin, const Index& listed) const {
    if (origin == PackOrigin::shareCode) return std::nullopt;  // a share code is text that nobody edits
    const auto& serverId = file.pack.serverId;
    for (const auto& one : listed) {
        if (serverId && one.serverId != serverId) continue;
        auto known = try_read_json<LevelingPackFile>(read_file(file_of(one.id)).value_or(""))
                         .value_or(LevelingPackFile{.pack = {.serverId = one.serverId}});
        known.pack.id = one.id;
        if (serverId ? !known.pack.isUnpublished : is_edited(known, file)) return known.pack;
    }
    return std::nullopt;
}

// Never returns an id that an earlier pack had: the characters' marks for that pack are still stored under
// it, here and in the game.
std::string LevelingPacks::choose_id(std::string_view seed, const std::set<std::string>& marked) const {
    auto id = make_pack_id(seed);
    if (id.empty()) id = "custom-" + std::to_string(unix_time_secs());
    const auto isTaken = [&](const std::string& candidate) {
        std::error_code error;
        return marked.contains(candidate) || fs::exists(file_of(candidate), error);
    };
    return first_free(id, isTaken, [](const auto& number) { return "-" + number; });
}

void LevelingPacks::save(const LevelingPackFile& file) {
    if (const auto error = replace_file(file_of(file.pack.id), write_pretty_json(file)))
        throw Failure("Failed writing leveling pack: " + error.message());
}

LevelingPackSummary LevelingPacks::store(LevelingPackFile& file, PackOrigin origin,
    const std::string& flavorHere, const std::set<std::string>& marked) {
    if (file.dataset.steps.empty()) throw Failure("Leveling pack must include at least 1 step.");
    std::error_code error;
    fs::create_directories(folder_, error);
    if (error) throw Failure("Failed creating leveling_packs dir: " + error.message());

    auto& pack = file.pack;
    if (origin == PackOrigin::file || origin == PackOrigin::shareCode) pack.serverId.reset();
    const auto listed = list();
    Arrival arrival{
        .origin = origin, .renewed = find_renewed(file, origin, listed), .time = unix_time_secs()};
    const auto& seed = origin == PackOrigin::server ? *pack.serverId : pack.id;
    arrival.id = arrival.renewed ? arrival.renewed->id : choose_id(seed, marked);
    for (const auto& known : listed) arrival.names.push_back(known.name);
    pack = receive(std::move(pack), arrival);
    if (!is_pack_flavor(pack.flavor)) pack.flavor = flavorHere;
    if (trim(pack.tagline).empty()) pack.tagline = std::to_string(file.dataset.steps.size()) + " steps";
    save(file);

    const auto summary = summarize(file);
    change_index([&](Index& index) {
        auto older = std::ranges::find(index, pack.id, &LevelingPackSummary::id);
        if (older == index.end()) older = index.emplace(index.begin());
        *older = summary;
    });
    return summary;
}

void LevelingPacks::change_meta(std::string_view id, const LevelingPackMeta& meta) {
    auto file = read(id);
    auto files = std::move(file.pack.files);
    file.pack = meta;
    file.pack.id = id;
    file.pack.updatedAt = unix_time_secs();
    files.push_back(mark_of(file.pack));
    file.pack.files = std::move(files);
    save(file);
    change_index([&](Index& index) {
        const auto listed = std::ranges::find(index, id, &LevelingPackSummary::id);
        if (listed != index.end()) *listed = summarize(file);
    });
}

void LevelingPacks::remove(std::string_view id) {
    std::error_code ignored;
    if (names_a_pack(id)) fs::remove(file_of(id), ignored);
    std::error_code missing;
    if (!fs::exists(folder_ / "index.json", missing)) return;
    change_index(
        [&](Index& index) { std::erase_if(index, [&](const auto& pack) { return pack.id == id; }); });
}

}  // namespace tallowick
