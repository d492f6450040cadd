#pragma once

#include "guide_dataset.h"

// A leveling pack: a guide with a name, that players make, share and follow in place of the official one.
namespace tallowick {

struct LevelingPackMeta {
    std::string id, name, tagline, description;
    std::string flavor = "forever", faction = "horde", version = "1.0.0";
    std::vector<std::string> tags;
    std::string author;
    std::optional<std::string> serverId;  // on the community server, once it is there
    std::uint64_t updatedAt = 0;
};

constexpr auto describe(Type<LevelingPackMeta>) {
    return record("LevelingPackMeta",
        field("id", &LevelingPackMeta::id),
        field("name", &LevelingPackMeta::name),
        field("tagline", &LevelingPackMeta::tagline, or_default),
        field("description", &LevelingPackMeta::description, or_default),
        field("flavor", &LevelingPackMeta::flavor, or_default),
        field("faction", &LevelingPackMeta::faction, or_default),
        field("version", &LevelingPackMeta::version, or_default),
        field("tags", &LevelingPackMeta::tags, or_default),
        field("author", &LevelingPackMeta::author, or_default),
        field("serverId", &LevelingPackMeta::serverId, left_out),
        field("updatedAt", &LevelingPackMeta::updatedAt, or_default));
}

struct LevelingPackFile {
    std::string format = "tallowick-leveling-pack";
    std::uint32_t formatVersion = 1;
    LevelingPackMeta pack;
    GuideDataset dataset;
};

constexpr auto describe(Type<LevelingPackFile>) {
    return record("LevelingPackFile",
        field("format", &LevelingPackFile::format, or_default),
        field("formatVersion", &LevelingPackFile::formatVersion, or_default),
        field("pack", &LevelingPackFile::pack),
        field("dataset", &LevelingPackFile::dataset));
}

// A pack as it is listed.
struct LevelingPackSummary {
    std::string id, name, tagline, description, flavor, faction, version;
    std::vector<std::string> tags;
    std::string author;
    std::uint64_t stepCount = 0, chapterCount = 0;
    bool isBuiltin = false, isActive = false;
    std::optional<std::string> serverId;
    std::uint64_t updatedAt = 0;
};

constexpr auto describe(Type<LevelingPackSummary>) {
    return record("LevelingPackSummary",
        field("id", &LevelingPackSummary::id),
        field("name", &LevelingPackSummary::name),
        field("tagline", &LevelingPackSummary::tagline),
        field("description", &LevelingPackSummary::description),
        field("flavor", &LevelingPackSummary::flavor),
        field("faction", &LevelingPackSummary::faction),
        field("version", &LevelingPackSummary::version),
        field("tags", &LevelingPackSummary::tags),
        field("author", &LevelingPackSummary::author),
        field("stepCount", &LevelingPackSummary::stepCount),
        field("chapterCount", &LevelingPackSummary::chapterCount),
        field("isBuiltin", &LevelingPackSummary::isBuiltin),
        field("isActive", &LevelingPackSummary::isActive),
        field("serverId", &LevelingPackSummary::serverId, left_out),
        field("updatedAt", &LevelingPackSummary::updatedAt));
}

struct LevelingPackList {
    std::string activePackId;
    std::vector<LevelingPackSummary> packs;  // the official guide first
};

constexpr auto describe(Type<LevelingPackList>) {
    return record("LevelingPackList",
        field("activePackId", &LevelingPackList::activePackId),
        field("packs", &LevelingPackList::packs));
}

}  // namespace tallowick
