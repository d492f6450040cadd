#include "official_guide.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "playable.h"
#include "route.h"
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
        EXPECT_FALSE(build_character_route({{race, "warrior", "durotar"}}, guide.dataset.steps).empty())
            << race;
}

TEST(OfficialGuide, PrefersADownloadedCopyThatFits) {
    const TemporaryFolder folder;
    const auto load = [&](const std::string& id, const std::string& step) {
        write_file(guide_cache_path(folder.path()),
            R"({"id":")" + id +
                R"(","title":"Horde 1–30 and 60","paths":[["dungeon-forever-endgame",null,"",""]],)" +
                R"("steps":[[")" + step + R"(","t",null,null,null,"s",null,null,"note"],)" +
                R"(["s1-3999","t",null,null,null,"s",null,null,"note"]]})");
        return load_builtin_guide_dataset(folder.path());
    };
    EXPECT_EQ(load("forever-session-1", "s1-0001").source, "bundled");
    EXPECT_EQ(load("other", "s1-sky-001").source, "bundled");
    const auto guide = load("forever-session-1", "s1-sky-001");
    EXPECT_EQ(guide.source, "live-cache");
    EXPECT_EQ(guide.dataset.title, "WoW Forever Horde 1–60 Leveling Guide");
    EXPECT_EQ(guide.dataset.steps.front().id, "s1-sky-001");
    EXPECT_GT(guide.dataset.steps.size(), 1);
}

}  // namespace
}  // namespace tallowick
