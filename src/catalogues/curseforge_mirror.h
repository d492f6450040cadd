#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "record.h"

// The Tallowick server's copy of the CurseForge search. Its answers have the same form, and it needs no key.
namespace tallowick {

struct CfCompatCategory {
    std::uint32_t id = 0;
    std::string name;
    std::string slug;
};

constexpr auto describe(Type<CfCompatCategory>) {
    return record(
        field<&CfCompatCategory::id>, field<&CfCompatCategory::name>, field<&CfCompatCategory::slug>);
}

struct CfCompatAuthor {
    std::string name;
};

constexpr auto describe(Type<CfCompatAuthor>) { return record(field<&CfCompatAuthor::name>); }

struct CfCompatLogo {
    std::string thumbnailUrl;
};

constexpr auto describe(Type<CfCompatLogo>) { return record(field<&CfCompatLogo::thumbnailUrl>); }

struct CfCompatLinks {
    std::string websiteUrl;
};

constexpr auto describe(Type<CfCompatLinks>) { return record(field<&CfCompatLinks::websiteUrl>); }

struct CfCompatFileIndex {
    std::string gameVersion;
    std::int64_t fileId = 0;
    std::string filename;
    std::int64_t releaseType = 1;
    std::optional<std::uint32_t> gameVersionTypeId;
};

constexpr auto describe(Type<CfCompatFileIndex>) {
    return record(field<&CfCompatFileIndex::gameVersion>,
        field<&CfCompatFileIndex::fileId>,
        field<&CfCompatFileIndex::filename>,
        field<&CfCompatFileIndex::releaseType>,
        field<&CfCompatFileIndex::gameVersionTypeId>(needed_in_array));
}

struct CfCompatMod {
    std::int64_t id = 0;
    std::string name;
    std::string slug;
    std::string summary;
    std::int64_t downloadCount = 0;
    std::vector<CfCompatAuthor> authors;
    std::vector<CfCompatCategory> categories;
    std::optional<CfCompatLogo> logo;
    std::optional<CfCompatLinks> links;
    std::optional<std::string> dateModified;
    std::vector<CfCompatFileIndex> latestFilesIndexes;
    float searchScore = 0;
    std::string provider = "curseforge";
    bool mirrored = false;
};

constexpr auto describe(Type<CfCompatMod>) {
    return record(field<&CfCompatMod::id>,
        field<&CfCompatMod::name>,
        field<&CfCompatMod::slug>,
        field<&CfCompatMod::summary>,
        field<&CfCompatMod::downloadCount>,
        field<&CfCompatMod::authors>(or_default),
        field<&CfCompatMod::categories>(or_default),
        field<&CfCompatMod::logo>(needed_in_array),
        field<&CfCompatMod::links>(needed_in_array),
        field<&CfCompatMod::dateModified>(needed_in_array),
        field<&CfCompatMod::latestFilesIndexes>(or_default),
        field<&CfCompatMod::searchScore>(or_default),
        field<&CfCompatMod::provider>(or_default),
        field<&CfCompatMod::mirrored>(or_default));
}

// The address in TALLOWICK_CF_MIRROR_URL, or else the built-in server's. It is read again for each request.
std::string curseforge_mirror_base_url();

std::string build_mirror_search_url(std::string_view base, std::string_view search,
    std::string_view flavorCode, std::uint32_t offset, std::uint32_t pageSize);

// The projects in an answer of the mirror. Those that cannot be read are left out. Throws JsonError if it is
// not an answer at all.
std::vector<CfCompatMod> read_mirror_answer(std::string_view body);

}  // namespace tallowick
