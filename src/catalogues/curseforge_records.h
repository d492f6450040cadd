/*
 * Describes the CurseForge answers as plain structures, each with a describe function that lists
 * the members to be read from JSON. A new member therefore needs an entry in describe as well.
 * ApiResponse is the outer layer around the others, and callers take the content out of its data.
 * Project records carry only short file indexes, while CfFile is the full record of one file.
 */
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "catalogue_records.h"
#include "record.h"

// The parts of the CurseForge API's answers that the program uses. The full file records inside a project are
// most of an answer and are skipped. The service may send null in place of a list.
namespace tallowick {

// Data can be a record, a list or plain text: descriptions and changelogs arrive as a string in
// the same wrapping.
template <class Data>
struct ApiResponse {
    Data data;
};

template <class Data>
constexpr auto describe(Type<ApiResponse<Data>>) {
    return record(field<&ApiResponse<Data>::data>);
}

struct CfModule {
    // The name of a folder that the file installs, as folders() uses it.
    std::string name;
    std::uint64_t fingerprint = 0;
};

constexpr auto describe(Type<CfModule>) {
    return record(field<&CfModule::name>, field<&CfModule::fingerprint>);
}

struct CfDependency {
    std::uint32_t modId = 0;
    std::uint32_t relationType = 0;  // 3 means that it is required
};

constexpr auto describe(Type<CfDependency>) {
    return record(field<&CfDependency::modId>, field<&CfDependency::relationType>);
}

// A released file of a project.
struct CfFile {
    std::uint32_t id = 0;
    std::uint32_t modId = 0;
    std::string displayName;
    std::string fileName;
    std::uint32_t releaseType = 1;  // 1 is a release, 2 a beta, 3 an alpha
    // Can be absent, so code that downloads the file has to check it first.
    std::optional<std::string> downloadUrl;
    std::string fileDate;
    std::vector<std::string> gameVersions;
    std::vector<CfModule> modules;
    std::vector<CfDependency> dependencies;

    // Gives one name for each module, in their order and with any repeats. Without modules the
    // list is empty.
    std::vector<std::string> folders() const {
        std::vector<std::string> names;
        for (const auto& module : modules) names.push_back(module.name);
        return names;
    }
};

constexpr auto describe(Type<CfFile>) {
    return record(field<&CfFile::id>,
        field<&CfFile::modId>,
        field<&CfFile::displayName>,
        field<&CfFile::fileName>,
        field<&CfFile::releaseType>,
        field<&CfFile::downloadUrl>,
        field<&CfFile::fileDate>,
        field<&CfFile::gameVersions>(mayBeNull),
        field<&CfFile::modules>(mayBeNull),
        field<&CfFile::dependencies>(mayBeNull));
}

// The newest file of a project for one game version.
struct CfFileIndex {
    std::string gameVersion;
    // Not unique within a project: a file for three game versions can appear in three indexes with
    // the same number.
    std::uint32_t fileId = 0;
    std::string filename;
    std::uint32_t releaseType = 1;
    // An index without this number equals no version type in a comparison. In the list of files in
    // the details, it can therefore only appear when no index fits and all are shown.
    std::optional<std::uint32_t> gameVersionTypeId;
};

constexpr auto describe(Type<CfFileIndex>) {
    return record(field<&CfFileIndex::gameVersion>,
        field<&CfFileIndex::fileId>,
        field<&CfFileIndex::filename>,
        field<&CfFileIndex::releaseType>,
        field<&CfFileIndex::gameVersionTypeId>);
}

struct CfLinks {
    std::optional<std::string> websiteUrl;
    std::optional<std::string> sourceUrl;
};

constexpr auto describe(Type<CfLinks>) {
    return record(field<&CfLinks::websiteUrl>, field<&CfLinks::sourceUrl>);
}

struct CfLogo {
    std::optional<std::string> thumbnailUrl;
};

constexpr auto describe(Type<CfLogo>) { return record(field<&CfLogo::thumbnailUrl>); }

// An author or a category.
struct CfNamed {
    std::string name;
};

constexpr auto describe(Type<CfNamed>) { return record(field<&CfNamed::name>); }

// An add-on project.
struct CfMod {
    std::uint32_t id = 0;
    std::string name;
    std::string slug;
    std::string summary;
    // A double also takes a count that is written with a decimal point or an exponent, and it
    // holds whole numbers exactly up to 2 to the power of 53.
    double downloadCount = 0;
    // Has three states, since CurseForge may also say nothing. Code that tests it must not confuse
    // an absent value with false.
    std::optional<bool> allowModDistribution;
    std::optional<CfLinks> links;
    std::optional<CfLogo> logo;
    std::vector<AddonScreenshot> screenshots;
    std::vector<CfNamed> categories;
    // Kept as the text that was sent; nothing here checks that it is a date.
    std::optional<std::string> dateModified;
    std::vector<CfNamed> authors;
    std::vector<CfFileIndex> latestFilesIndexes;
};

constexpr auto describe(Type<CfMod>) {
    return record(field<&CfMod::id>,
        field<&CfMod::name>,
        field<&CfMod::slug>,
        field<&CfMod::summary>(mayBeNull),
        field<&CfMod::downloadCount>(mayBeNull),
        field<&CfMod::allowModDistribution>,
        field<&CfMod::links>,
        field<&CfMod::logo>,
        field<&CfMod::screenshots>(mayBeNull),
        field<&CfMod::categories>(mayBeNull),
        field<&CfMod::dateModified>,
        field<&CfMod::authors>(mayBeNull),
        field<&CfMod::latestFilesIndexes>(mayBeNull));
}

// The newest files of a project, for finding the installed one.
struct CfModFiles {
    std::uint32_t id = 0;
    // These are the full records that CfMod leaves out, with modules and fingerprints, so this
    // type suits requests where those are needed.
    std::vector<CfFile> latestFiles;
};

constexpr auto describe(Type<CfModFiles>) {
    return record(field<&CfModFiles::id>, field<&CfModFiles::latestFiles>(mayBeNull));
}

struct CfFingerprintMatch {
    std::uint32_t id = 0;
    // The complete record, so its modId names the project without another request.
    CfFile file;
};

constexpr auto describe(Type<CfFingerprintMatch>) {
    return record(field<&CfFingerprintMatch::id>, field<&CfFingerprintMatch::file>);
}

struct CfFingerprintResult {
    std::vector<CfFingerprintMatch> exactMatches;
};

constexpr auto describe(Type<CfFingerprintResult>) {
    return record(field<&CfFingerprintResult::exactMatches>(mayBeNull));
}

// curseforge_version_type_id looks for the id first, then for the slug regardless of case. The
// name only matters in its last step, for one flavor.
struct CfVersionType {
    std::uint32_t id = 0;
    std::string slug;
    std::string name;
};

constexpr auto describe(Type<CfVersionType>) {
    return record(field<&CfVersionType::id>, field<&CfVersionType::slug>, field<&CfVersionType::name>);
}

}  // namespace tallowick
