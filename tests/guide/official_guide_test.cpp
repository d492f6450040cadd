/*
 * Checks the guide that comes with the program and when a downloaded copy may take its place.
 * Copies are made by changing one text in the bundled file, kept in a temporary folder and loaded
 * again, and the reported source tells which guide was used. A copy that does not fit leads back
 * to the bundled guide without a failure.
 */
#include "official_guide.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "build_settings.h"
#include "bundled_files.h"
#include "failure.h"
#include "guidance.h"
#include "guide_store.h"
#include "playable.h"
#include "text.h"
#include "write_file.h"

namespace tallowick {
namespace {

TEST(OfficialGuide, GivesEveryCharacterARoute) {
    const TemporaryFolder folder;
    const auto guide = load_builtin_guide_dataset(folder.path());
    EXPECT_EQ(guide.source, "bundled");
    const auto size = measure_builtin_guide(folder.path());
    EXPECT_EQ(size.steps, guide.dataset.steps.size());
    EXPECT_EQ(size.chapters, guide.dataset.chapters.size());
    for (const auto& playedClass : playable().classes) {
        const GuideRouteSettings settings{"", playedClass.id, "durotar"};
        EXPECT_NE(find_class_spec_plan(guide.dataset.classGuides, settings), nullptr) << playedClass.id;
    }
    for (const std::string race : {"orc", "skyborne"})
        EXPECT_FALSE(find_route(make_active(guide), {{race, "warrior", "durotar"}}).empty()) << race;
}

TEST(OfficialGuide, PrefersADownloadedCopyThatFits) {
    const TemporaryFolder folder;
    const std::string carried(bundled_guide_file("forever_guide.json"));
    // Each call starts from the bundled text, so that a copy differs in one respect only and
    // earlier changes do not add up.
    const auto load = [&](std::string_view former, std::string_view name) {
        keep_downloaded_guide(folder.path(), read_json<GuideDataset>(replace_all(carried, former, name)));
        return load_builtin_guide_dataset(folder.path()).source;
    };
    // A changed step id or guide id makes the copy unfit, while new wording is accepted. The
    // accepted copy has to come last, as the lines below read it back from the folder.
    EXPECT_EQ(load("\"s1-sky-001\"", "\"s1-0001\""), "bundled");
    EXPECT_EQ(load(officialGuide, "other"), "bundled");
    EXPECT_EQ(load("Welcome to Mulgore!", "Welcome!"), "live-cache");
    auto guide = load_builtin_guide_dataset(folder.path()).dataset;
    EXPECT_EQ(guide.title, "WoW Forever Horde 1–60 Leveling Guide");
    EXPECT_TRUE(guide.steps.front().text.starts_with("Welcome! "));
    EXPECT_NO_THROW(check_guide_size(guide));

    const auto cache = guide_cache_path(folder.path());
    const auto ofThisProgram = read_file(cache).value();
    write_file(cache, replace_all(ofThisProgram, programVersion, "0.1.0"));
    EXPECT_EQ(load_builtin_guide_dataset(folder.path()).source, "bundled") << "the program's own is newer";

    guide.steps.resize(6);
    EXPECT_THROW(check_guide_size(guide), Failure);
    // Keeping the shortened guide raises no failure, and loading falls back to the bundled one.
    keep_downloaded_guide(folder.path(), guide);
    EXPECT_EQ(load_builtin_guide_dataset(folder.path()).source, "bundled");
}

}  // namespace
}  // namespace tallowick
