#pragma once

#include <set>

#include "guide_dataset.h"

// A leveling pack: a guide with a name, that players make, share and follow in place of the official one.
namespace tallowick {

// In bytes of JSON, which takes up to thirty times as much memory: strangers write packs. The official guide
// has three million.
constexpr std::size_t largestPack = 16 << 20;

struct LevelingPackMeta {
    std::string id, name, tagline, description;
    std::string flavor = "forever", faction = "horde", version = "1.0.0";
    std::vector<std::string> tags;
    std::string author;
    std::optional<std::string> serverId;  // on the community server, once it is there
    std::uint64_t updatedAt = 0;
    std::optional<std::uint64_t> publishedAt;  // when the server had the version that the player last saw
    // The marks of the player's files of this very pack. Whoever edits one of them means this pack.
    std::vector<std::string> files;
    std::optional<bool> isUnpublished;  // the player has changed it since the server had it
};

constexpr auto describe(Type<LevelingPackMeta>) {
    return record(field<&LevelingPackMeta::id>,
        field<&LevelingPackMeta::name>,
        field<&LevelingPackMeta::tagline>(or_default),
        field<&LevelingPackMeta::description>(or_default),
        field<&LevelingPackMeta::flavor>(or_default),
        field<&LevelingPackMeta::faction>(or_default),
        field<&LevelingPackMeta::version>(or_default),
        field<&LevelingPackMeta::tags>(or_default),
        field<&LevelingPackMeta::author>(or_default),
        field<&LevelingPackMeta::serverId>(left_out),
        field<&LevelingPackMeta::updatedAt>(or_default),
        field<&LevelingPackMeta::publishedAt>(left_out),
        field<&LevelingPackMeta::files>(or_default | left_out),
        field<&LevelingPackMeta::isUnpublished>(left_out));
}

struct LevelingPackFile {
    std::string format = "tallowick-leveling-pack";
    std::uint32_t formatVersion = 1;
    LevelingPackMeta pack;
    GuideDataset dataset;
};

constexpr auto describe(Type<LevelingPackFile>) {
    return record(field<&LevelingPackFile::format>(or_default),
        field<&LevelingPackFile::formatVersion>(or_default),
        field<&LevelingPackFile::pack>,
        field<&LevelingPackFile::dataset>);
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
    std::optional<std::uint64_t> publishedAt;  // as in the pack
};

constexpr auto describe(Type<LevelingPackSummary>) {
    return record(field<&LevelingPackSummary::id>,
        field<&LevelingPackSummary::name>,
        field<&LevelingPackSummary::tagline>,
        field<&LevelingPackSummary::description>,
        field<&LevelingPackSummary::flavor>,
        field<&LevelingPackSummary::faction>,
        field<&LevelingPackSummary::version>,
        field<&LevelingPackSummary::tags>,
        field<&LevelingPackSummary::author>,
        field<&LevelingPackSummary::stepCount>,
        field<&LevelingPackSummary::chapterCount>,
        field<&LevelingPackSummary::isBuiltin>,
        field<&LevelingPackSummary::isActive>,
        field<&LevelingPackSummary::serverId>(left_out),
        field<&LevelingPackSummary::updatedAt>,
        field<&LevelingPackSummary::publishedAt>(left_out));
}

struct LevelingPackList {
    std::string activePackId;
    std::vector<LevelingPackSummary> packs;  // the official guide first
};

constexpr auto describe(Type<LevelingPackList>) {
    return record(field<&LevelingPackList::activePackId>, field<&LevelingPackList::packs>);
}

// The guide that the characters of a game follow now. It is replaced as a whole and never changed.
struct ActiveGuide {
    std::string packId, packName;
    std::string source;                  // "bundled", "live-cache", or "pack:" and the pack's id
    std::string flavor;                  // of the game that it was made for
    std::string faction;                 // "horde", "alliance" or "all", as a pack's author says
    std::optional<std::string> madeFor;  // that game's name, where nobody can follow the guide in this one
    GuideDataset dataset;
    std::uint32_t questLogSize = 40;  // how many quests a character of this game can have at a time
    std::string fingerprint;          // of the dataset
    std::set<std::string> newSteps;   // those that the official guide had not before
};

}  // namespace tallowick
