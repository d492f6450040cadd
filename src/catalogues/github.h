#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "catalogue_answer.h"
#include "catalogue_records.h"
#include "clock.h"
#include "files.h"
#include "flavors.h"
#include "http.h"

// Add-ons on GitHub are identified by their repository, "owner/name".
namespace tallowick {

struct GhAsset {
    std::string name;
    std::string browser_download_url;
};

constexpr auto describe(Type<GhAsset>) {
    return record(field<&GhAsset::name>, field<&GhAsset::browser_download_url>);
}

struct GhRelease {
    std::string tag_name;
    std::string html_url;
    std::optional<std::string> body;
    std::vector<GhAsset> assets;
};

constexpr auto describe(Type<GhRelease>) {
    return record(field<&GhRelease::tag_name>,
        field<&GhRelease::html_url>,
        field<&GhRelease::body>,
        field<&GhRelease::assets>(or_default));
}

// The files in a repository's latest release that can be installed.
struct GithubReleaseAsset {
    std::string repo;
    std::string version;  // the release's tag
    // The archive for the flavor. If it is not known which one that is, all archives; they must then be
    // opened.
    std::vector<std::string> archives;
    std::string release_url;
    std::string notes;  // the release notes in Markdown
};

// There is nothing to install. The list of add-ons shows the reason in a few words.
struct NoGithubRelease : Failure {
    NoGithubRelease(const Failure& failure, std::string notice)
        : Failure(failure), notice(std::move(notice)) {}
    std::string notice;
};

// The repository's latest release, or the one with this tag, if it exists. `userAgent` is the program's name
// for GitHub. Throws a Failure with a message, which may say how long to wait.
std::optional<GhRelease> fetch_release(HttpClient& http, std::string_view repository, std::string_view tag,
    const ServiceWording& sentences, const std::string& userAgent);

struct GithubAnswer {
    std::optional<GhRelease> release;  // empty if there is none
    std::string manifest;              // the packager's list of archives
    std::uint64_t receivedAt = 0;      // in seconds since 1970
};

constexpr auto describe(Type<GithubAnswer>) {
    return record(
        field<&GithubAnswer::release>, field<&GithubAnswer::manifest>, field<&GithubAnswer::receivedAt>);
}

// GitHub's answers for each repository. GitHub only answers 60 requests an hour. Without an account, requests
// count even if nothing has changed. So an answer is used for an hour, also in the next session, and for a
// day while GitHub refuses new requests.
class GithubAnswers {
public:
    using Clock = std::function<std::uint64_t()>;
    explicit GithubAnswers(fs::path file, Clock now = unix_time_secs)
        : file_(std::move(file)), now_(std::move(now)) {}

    // The stored answer if it is not too old, else a new one. Throws a Failure with a message for the player.
    // Without a tag, it is the latest release.
    GithubAnswer get(HttpClient& http, const std::string& repository, const std::string& tag = "");

    // Called if an answer turned out to be out of date.
    void forget(const std::string& repository);

private:
    using ByRepository = std::map<std::string, GithubAnswer>;  // by lowered names, and tags after "@"
    void change(const std::function<void(ByRepository&)>& change);
    ByRepository& answers();

    const fs::path file_;
    const Clock now_;
    std::mutex lock_;
    std::optional<ByRepository> answers_;  // guarded by the lock; empty until the file was read
};

// The files for the flavor in the latest release or in the one with this tag. Throws a Failure with a message
// for the player, also if there is none.
GithubReleaseAsset github_release_asset(HttpClient& http, GithubAnswers& answers,
    const std::string& repository, Flavor flavor, const std::string& tag = "");

// The version in a release's tag: "v12.13.0" for "bundle/v12.13.0+v1.1.5".
std::string_view version_in_tag(std::string_view tag);

CatalogueAddon github_addon(const GithubReleaseAsset& release);

// Repositories with the topic "world-of-warcraft". Those with the most stars come first. Throws a Failure.
std::vector<AddonSearchResult> search_github_repositories(HttpClient& http, std::string_view query);

// The repository in the address of its page, or in a text that is already "owner/name".
std::optional<std::string> parse_github_repo_url(std::string_view text);

std::string github_page(std::string_view repository);

}  // namespace tallowick
