/*
 * Builds the guide from two bundled files: one for the first levels, which a downloaded copy may
 * stand in for, and a continuation that is appended to it. A reader picks the first part with
 * load_first_levels and adds the second with append_continuation, either in full or as an outline
 * that only serves to count. What the program alone knows about a step is looked up by its id
 * through find_own, and the functions that take a GuideStep rest on that table. A download is
 * fetched, parsed, measured against the bundled guide and stored by separate calls.
 */
#include "official_guide.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "build_settings.h"
#include "bundled_files.h"
#include "failure.h"
#include "files.h"
#include "guide_progress.h"
#include "normalize_dataset.h"
#include "service_answer.h"
#include "services.h"
#include "text.h"

namespace tallowick {
namespace {

// The parts of a guide whose ids and size are needed, without their content.
struct Named {
    std::string id;
};
constexpr auto describe(Type<Named>) { return record(field<&Named::id>); }

// Has the same member names as the full dataset, so load_first_levels and append_continuation work
// on both. Texts, places and the like are not kept, which makes counting cheaper than loading the
// guide.
struct GuideOutline {
    std::string id;
    std::vector<Named> paths, chapters, steps;
};
constexpr auto describe(Type<GuideOutline>) {
    return record(field<&GuideOutline::id>(or_default),
        field<&GuideOutline::paths>(or_default),
        field<&GuideOutline::chapters>(or_default),
        field<&GuideOutline::steps>);
}

// Appends the continuation. First removes the elements that have the same ids or for which `isOld` is true.
template <class Element, class IsOld>
void continue_with(std::vector<Element>& elements, std::vector<Element> continuation, IsOld isOld) {
    // These are views into the ids of `continuation`, so its elements may only be moved away after
    // the removal is done.
    std::unordered_set<std::string_view> replaced;
    for (const auto& element : continuation) replaced.insert(element.id);
    std::erase_if(elements, [&](const auto& it) { return replaced.contains(it.id) || isOld(it.id); });
    std::ranges::move(continuation, std::back_inserter(elements));
}

// The continuation has a type of its own because the full guide reads it as BundledGuideExpansion,
// while the outline reads it as another outline. Removing elements with the same ids first means
// that a guide that already has part of the continuation does not end up with duplicates.
template <class Guide, class Continuation>
void append_continuation(Guide& guide) {
    auto more = read_json<Continuation>(bundled_guide_file("forever_guide_30_60.json"));
    continue_with(guide.steps, std::move(more.steps), [](const auto& id) { return id.starts_with("s1-3"); });
    continue_with(guide.chapters, std::move(more.chapters), [](const auto&) { return false; });
    continue_with(
        guide.paths, std::move(more.paths), [](const auto& id) { return id == "dungeon-forever-endgame"; });
}

// Guides with less than half of the program's own steps are damaged.
bool is_broken(std::size_t steps) {
    // Read once, at the first call, and kept until the program ends. The division drops the
    // remainder and the limit itself counts as broken: with 301 steps carried, 150 are too few and
    // 151 are enough.
    static const auto carried =
        read_json<GuideOutline>(bundled_guide_file("forever_guide.json")).steps.size();
    return steps <= carried / 2;
}

// A template, so that the same file can be read with its whole guide or only with the outline.
template <class Guide>
struct DownloadedGuide {
    std::string program;  // the program's version when it was downloaded
    Guide guide;
};
template <class Guide>
constexpr auto describe(Type<DownloadedGuide<Guide>>) {
    return record(field<&DownloadedGuide<Guide>::program>, field<&DownloadedGuide<Guide>::guide>);
}

template <class Guide>
struct Loaded {
    Guide guide;
    bool isDownloaded = false;
};

// The downloaded copy is only used if it is the same guide and has the first steps of the skyborne.
template <class Guide>
Loaded<Guide> load_first_levels(const fs::path& folder) {
    // A missing file becomes an empty text, which is no JSON, so it leads to the bundled guide
    // just as a damaged file does. The comparison with programVersion lets a copy expire as soon
    // as another version of the program runs, because that one may carry a newer guide.
    auto copy = try_read_json<DownloadedGuide<Guide>>(read_file(guide_cache_path(folder)).value_or(""));
    const bool serves =
        copy && copy->program == programVersion && copy->guide.id == officialGuide &&
        !is_broken(copy->guide.steps.size()) &&
        std::ranges::any_of(copy->guide.steps, [](const auto& it) { return it.id == "s1-sky-001"; });
    if (serves) return {std::move(copy->guide), true};
    return {read_json<Guide>(bundled_guide_file("forever_guide.json"))};
}

// The words of a step for some characters, and those for older games.
struct OwnVariant {
    std::string text;
    std::optional<std::string> olderText;
};
constexpr auto describe(Type<OwnVariant>) {
    return record(field<&OwnVariant::text>, field<&OwnVariant::olderText>(left_out));
}

// Fields that only the program's own steps have. They are not in GuideStep, because leveling packs are
// written in that form.
struct OwnLocation {
    std::string zone;
    // In the table of find_own the older coordinates are always set, because places without them
    // are dropped there.
    std::optional<std::vector<double>> coordinates, olderCoordinates;
};
constexpr auto describe(Type<OwnLocation>) {
    return record(field<&OwnLocation::zone>,
        field<&OwnLocation::coordinates>(left_out),
        field<&OwnLocation::olderCoordinates>(left_out));
}

// A second, narrower reading of the bundled steps. Fields that it does not name are left to
// GuideStep.
struct OwnStep {
    std::string id, text;
    std::vector<OwnVariant> textVariants;
    bool entry = false;
    std::optional<std::uint32_t> openLevel;
    std::optional<std::string> olderText;
    std::vector<OwnLocation> locations;
};
constexpr auto describe(Type<OwnStep>) {
    return record(field<&OwnStep::id>,
        field<&OwnStep::text>,
        field<&OwnStep::textVariants>(or_default),
        field<&OwnStep::entry>(or_default),
        field<&OwnStep::openLevel>(left_out),
        field<&OwnStep::olderText>(left_out),
        field<&OwnStep::locations>(or_default));
}
struct OwnSteps {
    std::vector<OwnStep> steps;
};
constexpr auto describe(Type<OwnSteps>) { return record(field<&OwnSteps::steps>); }

// Returns a reference into a table that is built at the first call and never changes afterwards,
// so it stays valid. A step with an unknown id gets the empty `none`: no entry, no level, no older
// text and no places, so callers need no check of their own.
const OwnStep& find_own(const GuideStep& step) {
    static const auto steps = [] {
        std::unordered_map<std::string, OwnStep> known;
        for (const auto file : {"forever_guide.json", "forever_guide_30_60.json"}) {
            for (auto& own : read_json<OwnSteps>(bundled_guide_file(file)).steps) {
                // Places and words that are the same in all games need no exchange. Dropping them
                // before the test below keeps the table small and lets use_words_of read
                // `olderText` without checking it.
                std::erase_if(own.locations, [](const auto& it) { return !it.olderCoordinates; });
                std::erase_if(own.textVariants, [](const auto& it) { return !it.olderText; });
                if (own.entry || own.openLevel || own.olderText || !own.locations.empty() ||
                    !own.textVariants.empty())
                    known.emplace(own.id, own);
            }
        }
        return known;
    }();
    static const OwnStep none;
    const auto own = steps.find(step.id);
    return own == steps.end() ? none : own->second;
}

// Returns the body as it came; read_official_guide judges its content. Without a real address it
// fails before any request is made.
std::string download_guide(HttpClient& http) {
    if (is_placeholder(service_address(Service::guide)))
        throw Failure("There is no Tallowick Cloud yet. Newer guides come with newer versions of Tallowick.");
    HttpRequest request;
    request.url = service_address(Service::guide) + "/guide/guide.json";
    // "no-cache" asks caches on the way to check with the server first, so that a guide that was
    // changed today is not hidden by an older answer.
    request.headers = {
        {"User-Agent", "Tallowick/" + std::string(programVersion)}, {"Cache-Control", "no-cache"}};
    const auto unreachable = "Failed to reach " + guide_host() + "/guide: {}";
    const ServiceWording wording = {
        .unreachable = unreachable,
        .refused = guide_host() + "/guide returned HTTP {}",
        .invalid = unreachable,
    };
    // The request is handed over with std::move, so this function is good for one call only.
    return take_granted_answer(wording, [&] { return http.send(std::move(request)); }).body;
}

// Well-formed JSON is not enough: a guide with another id or without steps leaves the try block
// and meets the Failure at the end, while JSON of the wrong form gets the message with the
// details.
GuideDataset read_official_guide(std::string_view json) {
    try {
        auto dataset = read_json<GuideDataset>(json);
        if (dataset.id == officialGuide && !dataset.steps.empty()) return dataset;
    } catch (const JsonError& error) {
        throw Failure("Invalid guide.json schema: " + std::string(error.what()));
    }
    throw Failure("Downloaded guide data did not match forever-session-1.");
}

}  // namespace

// Keeps what follows the first "//" of the address, including a port or a path if there is one.
std::string guide_host() {
    const std::string_view address = service_address(Service::guide);
    return std::string(address.substr(address.find("//") + 2));
}

fs::path guide_cache_path(const fs::path& folder) { return folder / "forever_guide_cache.json"; }

// The version is stored beside the guide, since load_first_levels compares it before it uses the
// copy.
void keep_downloaded_guide(const fs::path& folder, const GuideDataset& guide) {
    const DownloadedGuide<GuideDataset> copy{std::string(programVersion), guide};
    replace_file(guide_cache_path(folder), write_json(copy));  // otherwise the guide is downloaded again
}

bool is_entry(const GuideStep& step) { return find_own(step).entry; }

std::optional<std::uint32_t> open_level(const GuideStep& step) { return find_own(step).openLevel; }

std::optional<std::string> older_text(const GuideStep& step) { return find_own(step).olderText; }

// Accepts either form of the coordinates, so it can be applied again for another game. If the
// program has 40, 50 for WoW Forever and 42, 48 for older games, a place at 42, 48 becomes 40, 50
// in WoW Forever, while one that an author moved to 41, 50 matches neither and stays. The zone
// must match too, because the same numbers mean another place elsewhere.
void move_to_maps_of(Game game, GuideStep& step) {
    if (!step.locations) return;
    const auto& known = find_own(step).locations;
    for (auto& location : *step.locations) {
        const auto& given = location.coordinates;
        const auto own = std::ranges::find_if(known, [&](const OwnLocation& it) {
            return it.zone == location.zone && (given == it.coordinates || given == it.olderCoordinates);
        });
        if (own == known.end()) continue;
        location.coordinates = game == Game::forever ? own->coordinates : own->olderCoordinates;
    }
}

bool has_official_text(const GuideStep& step) { return find_own(step).text == step.text; }

// Works like move_to_maps_of, with the text itself as the key: a variant is exchanged only if it
// equals one of the two known wordings exactly.
void use_words_of(Game game, GuideStep& step) {
    if (!step.textVariants) return;
    const auto& known = find_own(step).textVariants;
    for (auto& variant : *step.textVariants) {
        const auto own = std::ranges::find_if(known,
            [&](const OwnVariant& it) { return variant.text == it.text || variant.text == it.olderText; });
        if (own != known.end()) variant.text = game == Game::forever ? own->text : *own->olderText;
    }
}

OfficialGuide load_builtin_guide_dataset(const fs::path& folder) {
    auto loaded = load_first_levels<GuideDataset>(folder);
    return {merge_bundled_expansion(std::move(loaded.guide)), loaded.isDownloaded ? "live-cache" : "bundled"};
}

// Goes through the same choice and the same merging as load_builtin_guide_dataset, so a downloaded
// copy counts here under the same conditions.
GuideSize measure_builtin_guide(const fs::path& folder) {
    auto outline = load_first_levels<GuideOutline>(folder).guide;
    append_continuation<GuideOutline, GuideOutline>(outline);
    return {outline.steps.size(), outline.chapters.size()};
}

// Normalizing comes last, so that it covers the appended steps as well.
GuideDataset merge_bundled_expansion(GuideDataset dataset) {
    append_continuation<GuideDataset, BundledGuideExpansion>(dataset);
    dataset.classGuides = load_bundled_class_guides(Game::forever);
    // A title that names only the first levels, or no 60 at all, would be wrong once the
    // continuation is in. Both the hyphen and the longer dash occur in "1-30", so both are looked
    // for. A title such as "Horde 1–60" is kept.
    const auto& title = dataset.title;
    if (contains(title, "1-30") || contains(title, "1–30") || !contains(title, "60"))
        dataset.title = "WoW Forever Horde 1–60 Leveling Guide";
    return normalize_dataset_steps(std::move(dataset));
}

// The limit comes from the bundled first levels alone. A guide has to be checked before
// merge_bundled_expansion, whose added steps could hide a loss.
void check_guide_size(const GuideDataset& dataset) {
    if (is_broken(dataset.steps.size()))
        throw Failure("The guide on " + guide_host() + " lacks most of its steps. Yours stays as it is.");
}

// Neither checks the size nor stores anything; check_guide_size and keep_downloaded_guide do that.
GuideDataset download_official_guide(HttpClient& http) { return read_official_guide(download_guide(http)); }

std::vector<GuideClassPlan> load_bundled_class_guides(Game game) {
    const auto file = game == Game::forever ? "forever_class_guides.json" : "era_class_guides.json";
    return read_json<std::vector<GuideClassPlan>>(bundled_guide_file(file));
}

}  // namespace tallowick
