/*
 * Remembers the step ids of each guide in a file and compares step lists. `KnownStepsFile` loads
 * the list of one guide, `list_steps` marks what was added since, and `replace` stores the result.
 * The digest functions condense a guide's ids or texts into short keys for comparison.
 */
#include "known_steps.h"

#include <algorithm>

#include "digest.h"
#include "text.h"

namespace tallowick {

KnownSteps list_steps(const std::vector<GuideStep>& steps, const KnownSteps& former) {
    // Returning the former list keeps its `isNew` flags while the ids and their order stay the
    // same. Otherwise the flags are made afresh, and steps that were new before lose theirs.
    if (std::ranges::equal(steps, former, {}, &GuideStep::id, &KnownStep::id)) return former;
    std::set<std::string_view> known;
    for (const auto& step : former) known.insert(step.id);
    KnownSteps today;
    for (const auto& step : steps) {
        const bool isNew = !known.empty() && !known.contains(step.id);
        today.push_back({step.id, isNew ? std::optional(true) : std::nullopt});
    }
    return today;
}

KnownStepsFile::KnownStepsFile(const fs::path& folder, const std::string& packId, std::optional<Game> game)
    : path_(folder / "guide_steps.json"), guide_(packId + (game ? " " + std::string(text_of(*game)) : "")) {
    const auto all = try_read_json<Content>(read_file(path_).value_or("")).value_or(Content());
    if (const auto known = all.find(guide_); known != all.end()) steps_ = known->second;
}

void KnownStepsFile::replace(KnownSteps steps) {
    // The file is read again so that the lists of other guides are kept.
    auto all = try_read_json<Content>(read_file(path_).value_or("")).value_or(Content());
    all[guide_] = steps_ = std::move(steps);
    replace_file(path_, write_json(all));
}

std::string edition_of(const std::vector<GuideStep>& steps) {
    std::string names;
    for (const auto& step : steps) names += step.id + " ";
    return fnv1a_hex(names);
}

// Digests of all texts. Of a sample, a pack that has grown would hardly have any in common with its former
// version.
std::string likeness_of(const std::vector<GuideStep>& steps) {
    constexpr std::size_t length = 8;
    std::set<std::string> digests;
    for (const auto& step : steps) digests.insert(fnv1a_hex(step.text).substr(0, length));
    return join({digests.begin(), digests.end()}, " ");
}

bool are_alike(std::string_view one, std::string_view other) {
    const auto words = split_words(one), others = split_words(other);
    const std::set<std::string_view> known(others.begin(), others.end());
    const auto shared = std::ranges::count_if(words, [&](auto digest) { return known.contains(digest); });
    // A third of the smaller set is enough: of 10 and 40 digests, 4 must be shared. With an empty
    // text the minimum is 0, so it fits.
    return 3 * static_cast<std::size_t>(shared) >= std::min(words.size(), known.size());
}

}  // namespace tallowick
