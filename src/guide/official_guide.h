#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "guide_dataset.h"
#include "http.h"

// The guide that comes with the program, or a newer copy of it that was downloaded.
namespace tallowick {

// Where the downloaded copy lies. The guide of a newer program takes its place.
std::filesystem::path guide_cache_path(const std::filesystem::path& folder);
void keep_downloaded_guide(const std::filesystem::path& folder, const GuideDataset& guide);

struct OfficialGuide {
    GuideDataset dataset;
    std::string source;  // "bundled" or "live-cache"
};

OfficialGuide load_builtin_guide_dataset(const std::filesystem::path& folder);

// How much it holds, found out without reading its steps.
struct GuideSize {
    std::size_t steps = 0, chapters = 0;
};
GuideSize measure_builtin_guide(const std::filesystem::path& folder);

// Whether the step is a good one to begin with, for somebody of its level who has not followed the guide
// before.
bool is_entry(const GuideStep& step);

// The level from which on one can do a step's quests, where that is not two before its own.
std::optional<std::uint32_t> open_level(const GuideStep& step);

// What a step says in the games that lack something of it; empty where they lack it all.
std::optional<std::string> older_text(const GuideStep& step);

// Whether a step still has the text that the program carries for it: players change it in their own packs.
bool has_official_text(const GuideStep& step);

// The first levels as their host has them today. Throws a Failure.
GuideDataset download_official_guide(HttpClient& http);
// Throws a Failure for one that has lost half of its steps: a host breaks, and so would everybody's progress.
void check_guide_size(const GuideDataset& dataset);
std::string guide_host();  // its name, for sentences

// Puts the levels from 30 to 60 and the class plans that the program carries into an official guide, and
// fills in what the rules need.
GuideDataset merge_bundled_expansion(GuideDataset dataset);

std::vector<GuideClassPlan> load_bundled_class_guides();

}  // namespace tallowick
