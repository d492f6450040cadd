#pragma once

#include "guide_steps.h"

// A whole leveling guide: its steps in order, its chapters and side routes, and a plan for each class.
namespace tallowick {

// The talents to choose at some levels. `points` is the talent's new rank, such as "3/5".
struct GuideTalentBracket {
    std::uint32_t startLevel = 0, endLevel = 0;
    std::string tree, talent, points, note;
};

constexpr auto describe(Type<GuideTalentBracket>) {
    return record(field<&GuideTalentBracket::startLevel>,
        field<&GuideTalentBracket::endLevel>,
        field<&GuideTalentBracket::tree>,
        field<&GuideTalentBracket::talent>,
        field<&GuideTalentBracket::points>,
        field<&GuideTalentBracket::note>);
}

// A visit to the class trainer. The priority is "essential", "recommended" or "skip-visit".
struct GuideLevelTraining {
    std::uint32_t level = 0;
    std::string priority;
    std::vector<std::string> train, skip;
    std::optional<std::string> tip;
};

constexpr auto describe(Type<GuideLevelTraining>) {
    return record(field<&GuideLevelTraining::level>,
        field<&GuideLevelTraining::priority>,
        field<&GuideLevelTraining::train>(or_default),
        field<&GuideLevelTraining::skip>(or_default),
        field<&GuideLevelTraining::tip>(left_out));
}

struct GuideSpecPlan {
    std::string id, name, shortName, roleTag, whyThisSpec, weaponProgression, rotationSummary;
    std::vector<std::string> goldRules;
    std::vector<GuideTalentBracket> talents;
    std::vector<GuideLevelTraining> training;
};

constexpr auto describe(Type<GuideSpecPlan>) {
    return record(field<&GuideSpecPlan::id>,
        field<&GuideSpecPlan::name>,
        field<&GuideSpecPlan::shortName>,
        field<&GuideSpecPlan::roleTag>,
        field<&GuideSpecPlan::whyThisSpec>,
        field<&GuideSpecPlan::weaponProgression>,
        field<&GuideSpecPlan::rotationSummary>,
        field<&GuideSpecPlan::goldRules>(or_default),
        field<&GuideSpecPlan::talents>(or_default),
        field<&GuideSpecPlan::training>(or_default));
}

struct GuideClassPlan {
    std::string class_, defaultSpec;
    std::vector<GuideSpecPlan> specs;
};

constexpr auto describe(Type<GuideClassPlan>) {
    return record(
        field<&GuideClassPlan::class_>, field<&GuideClassPlan::defaultSpec>, field<&GuideClassPlan::specs>);
}

// A side route, such as a dungeon, that steps name in `path`.
struct GuidePath {
    std::string id;
    std::optional<std::string> kind;
    std::string title, description;
};

constexpr auto describe(Type<GuidePath>) {
    return record(field<&GuidePath::id>,
        field<&GuidePath::kind>(left_out),
        field<&GuidePath::title>,
        field<&GuidePath::description>);
}

struct GuideChapter {
    std::string id, title;
    std::optional<std::string> status;
};

constexpr auto describe(Type<GuideChapter>) {
    return record(
        field<&GuideChapter::id>, field<&GuideChapter::title>, field<&GuideChapter::status>(left_out));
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
    return record(field<&GuideDataset::id>,
        field<&GuideDataset::title>,
        field<&GuideDataset::sourceRevision>(left_out),
        field<&GuideDataset::paths>(or_default),
        field<&GuideDataset::chapters>(or_default),
        field<&GuideDataset::classGuides>(or_default),
        field<&GuideDataset::steps>);
}

// The levels from 30 to 60. Every official guide gets them appended to its own steps.
struct BundledGuideExpansion {
    std::vector<GuideChapter> chapters;
    std::vector<GuidePath> paths;
    std::vector<GuideStep> steps;
};

constexpr auto describe(Type<BundledGuideExpansion>) {
    return record(field<&BundledGuideExpansion::chapters>,
        field<&BundledGuideExpansion::paths>,
        field<&BundledGuideExpansion::steps>);
}

}  // namespace tallowick
