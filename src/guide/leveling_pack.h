#pragma once

#include <set>

#include "guide_dataset.h"
#include "guide_rules.h"

// A leveling pack: a guide with a name, which players write, share and follow instead of the official one.
namespace tallowick {

// The largest pack, in bytes of JSON. In memory it takes up to thirty times as much, and packs come from
// strangers. The official guide has three million bytes.
constexpr std::size_t largestPack = 16 << 20;

// The longest text in a pack, in bytes. The rules read each text many times, also while the game waits. In
// the official guide, no text has more than 500.
constexpr std::size_t longestPackText = 20'000;

struct LevelingPackMeta {
    std::string id, name, tagline, description;
    std::string flavor = "forever", faction = "horde", version = "1.0.0";
    std::vector<std::string> tags;
    std::string author;
    std::optional<std::string> serverId;  // its id on the community server, if it is there
    std::uint64_t updatedAt = 0;
    std::optional<std::uint64_t> publishedAt;  // the server's time of the version that the player saw last
    // The marks of all files that the player has of this pack. An edited copy of such a file is recognised as
    // this pack.
    std::vector<std::string> files;
    std::optional<bool> isUnpublished;  // the player has changed the pack since it was published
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

// A pack's entry in the list of packs.
struct LevelingPackSummary {
    std::string id, name, tagline, description, flavor, faction, version;
    std::vector<std::string> tags;
    std::string author;
    std::uint64_t stepCount = 0, chapterCount = 0;
    bool isBuiltin = false, isActive = false;
    std::optional<std::string> serverId;
    std::uint64_t updatedAt = 0;
    std::optional<std::uint64_t> publishedAt;  // the same as in the pack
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
    std::vector<LevelingPackSummary> packs;  // the official guide comes first
};

constexpr auto describe(Type<LevelingPackList>) {
    return record(field<&LevelingPackList::activePackId>, field<&LevelingPackList::packs>);
}

// The guide that is active for a game. A change replaces the whole record, so that others can go on reading
// the old one.
struct ActiveGuide {
    std::string packId, packName;
    std::string source;   // "bundled", "live-cache", or "pack:" and the pack's id
    std::string flavor;   // the game that it was made for
    std::string faction;  // "horde", "alliance" or "all", as the pack's author set it
    // Set if the guide does not work in the client's game: the name of the game it is for.
    std::optional<std::string> madeFor;
    GuideDataset dataset;
    std::uint32_t questLogSize = 40;  // how many quests fit into the quest log of this game
    std::string fingerprint;          // of the dataset
    std::set<std::string> newSteps;   // steps that an update of the official guide has added
    std::string likeness;             // of a pack, as likeness_of() tells it; the official guide has none
    // The ids of packs that were made from the same steps. Their marks do not belong to this one.
    std::set<std::string> copies;
    GuideRules rules;
};

}  // namespace tallowick
