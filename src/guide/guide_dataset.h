#pragma once

#include "guide_steps.h"

// A whole leveling guide: its steps in order, what they are grouped in, and a plan for each class.
namespace tallowick {

// Where the talent points of some levels go. `points` is what the talent then has: "3/5".
struct GuideTalentBracket {
    std::uint32_t startLevel = 0, endLevel = 0;
    std::string tree, talent, points, note;
};

constexpr auto describe(Type<GuideTalentBracket>) {
    return record("GuideTalentBracket",
        field("startLevel", &GuideTalentBracket::startLevel),
        field("endLevel", &GuideTalentBracket::endLevel),
        field("tree", &GuideTalentBracket::tree),
        field("talent", &GuideTalentBracket::talent),
        field("points", &GuideTalentBracket::points),
        field("note", &GuideTalentBracket::note));
}

// A visit to the class trainer. The priority is "essential", "recommended" or "skip-visit".
struct GuideLevelTraining {
    std::uint32_t level = 0;
    std::string priority;
    std::vector<std::string> train, skip;
    std::optional<std::string> tip;
};

constexpr auto describe(Type<GuideLevelTraining>) {
    return record("GuideLevelTraining",
        field("level", &GuideLevelTraining::level),
        field("priority", &GuideLevelTraining::priority),
        field("train", &GuideLevelTraining::train, or_default),
        field("skip", &GuideLevelTraining::skip, or_default),
        field("tip", &GuideLevelTraining::tip, left_out));
}

struct GuideSpecPlan {
    std::string id, name, shortName, roleTag, whyThisSpec, weaponProgression, rotationSummary;
    std::vector<std::string> goldRules;
    std::vector<GuideTalentBracket> talents;
    std::vector<GuideLevelTraining> training;
};

constexpr auto describe(Type<GuideSpecPlan>) {
    return record("GuideSpecPlan",
        field("id", &GuideSpecPlan::id),
        field("name", &GuideSpecPlan::name),
        field("shortName", &GuideSpecPlan::shortName),
        field("roleTag", &GuideSpecPlan::roleTag),
        field("whyThisSpec", &GuideSpecPlan::whyThisSpec),
        field("weaponProgression", &GuideSpecPlan::weaponProgression),
        field("rotationSummary", &GuideSpecPlan::rotationSummary),
        field("goldRules", &GuideSpecPlan::goldRules, or_default),
        field("talents", &GuideSpecPlan::talents, or_default),
        field("training", &GuideSpecPlan::training, or_default));
}

struct GuideClassPlan {
    std::string class_, defaultSpec;
    std::vector<GuideSpecPlan> specs;
};

constexpr auto describe(Type<GuideClassPlan>) {
    return record("GuideClassPlan",
        field("class", &GuideClassPlan::class_),
        field("defaultSpec", &GuideClassPlan::defaultSpec),
        field("specs", &GuideClassPlan::specs));
}

// A side route, such as a dungeon, that steps name in `path`.
struct GuidePath {
    std::string id;
    std::optional<std::string> kind;
    std::string title, description;
};

constexpr auto describe(Type<GuidePath>) {
    return record("GuidePath",
        field("id", &GuidePath::id),
        field("kind", &GuidePath::kind, left_out),
        field("title", &GuidePath::title),
        field("description", &GuidePath::description));
}

struct GuideChapter {
    std::string id, title;
    std::optional<std::string> status;
};

constexpr auto describe(Type<GuideChapter>) {
    return record("GuideChapter",
        field("id", &GuideChapter::id),
        field("title", &GuideChapter::title),
        field("status", &GuideChapter::status, left_out));
}

struct GuideDataset {
    std::string id, title;
    std::optional<std::string> sourceRevision;
    std::vector<GuidePath> paths;
    std::vector<GuideChapter> chapters;
    std::vector<GuideClassPlan> classGuides;
    std::vector<GuideStep> steps;
};

constexpr auto describe(Type<GuideDataset>) {
    return record("GuideDataset",
        field("id", &GuideDataset::id),
        field("title", &GuideDataset::title),
        field("sourceRevision", &GuideDataset::sourceRevision, left_out),
        field("paths", &GuideDataset::paths, or_default),
        field("chapters", &GuideDataset::chapters, or_default),
        field("classGuides", &GuideDataset::classGuides, or_default),
        field("steps", &GuideDataset::steps));
}

// The levels from 30 to 60, which every official guide gets behind its own steps.
struct BundledGuideExpansion {
    std::vector<GuideChapter> chapters;
    std::vector<GuidePath> paths;
    std::vector<GuideStep> steps;
};

constexpr auto describe(Type<BundledGuideExpansion>) {
    return record("BundledGuideExpansion",
        field("chapters", &BundledGuideExpansion::chapters),
        field("paths", &BundledGuideExpansion::paths),
        field("steps", &BundledGuideExpansion::steps));
}

}  // namespace tallowick
