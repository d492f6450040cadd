#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "games.h"
#include "guide_dataset.h"
#include "http.h"

// The guide that comes with the program, or a newer copy of it that was downloaded.
namespace tallowick {

// The file of the downloaded copy. A newer program's own guide replaces it.
std::filesystem::path guide_cache_path(const std::filesystem::path& folder);
void keep_downloaded_guide(const std::filesystem::path& folder, const GuideDataset& guide);

struct OfficialGuide {
    GuideDataset dataset;
    std::string source;  // "bundled" or "live-cache"
};

OfficialGuide load_builtin_guide_dataset(const std::filesystem::path& folder);

// The number of its steps, counted without reading them.
struct GuideSize {
    std::size_t steps = 0, chapters = 0;
};
GuideSize measure_builtin_guide(const std::filesystem::path& folder);

// Whether a character of the step's level that has not followed the guide before can start well with this
// step.
bool is_entry(const GuideStep& step);

// The level at which the quests of a step are offered. Empty if that is the usual one, two levels below the
// step's own.
std::optional<std::uint32_t> open_level(const GuideStep& step);

// The step's text for older games, which lack some of its quests. An empty text means that they lack all of
// them.
std::optional<std::string> older_text(const GuideStep& step);

// WoW Forever drew some maps anew, so the same place has other coordinates there than in the older games.
// Gives a step those of this game. A pack may have either: it is shared between games, and older programs
// only knew the older maps. Places that a pack's author has changed stay.
void move_to_maps_of(Game game, GuideStep& step);

// Whether a step still has the text that the program carries for it: players change it in their own packs.
bool has_official_text(const GuideStep& step);

// Gives a lesson at a trainer the words for this game, which lists the game's own spells. Words that a pack's
// author has changed stay.
void use_words_of(Game game, GuideStep& step);

// Downloads today's guide for the first levels. Throws a Failure.
GuideDataset download_official_guide(HttpClient& http);
// Throws a Failure if a guide has lost half of its steps. Such a guide comes from a server with a fault, and
// would damage everybody's progress.
void check_guide_size(const GuideDataset& dataset);
std::string guide_host();  // the server's name for messages

// Adds the levels from 30 to 60 and the class plans, which the program carries, to an official guide, and
// everything else that the rules need.
GuideDataset merge_bundled_expansion(GuideDataset dataset);

// The program's own class plans. Games other than WoW Forever have Classic Era's.
std::vector<GuideClassPlan> load_bundled_class_guides(Game game);

}  // namespace tallowick
