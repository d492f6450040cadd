#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "catalogue_answer.h"
#include "catalogue_records.h"
#include "flavors.h"
#include "http.h"

// Add-ons on GitHub are named by their repository, "owner/name".
namespace tallowick {

struct GhAsset {
    std::string name;
    std::string browser_download_url;
};

constexpr auto describe(Type<GhAsset>) {
    return record("GhAsset",
        field("name", &GhAsset::name),
        field("browser_download_url", &GhAsset::browser_download_url));
}

struct GhRelease {
    std::string tag_name;
    std::string html_url;
    std::optional<std::string> body;
    std::vector<GhAsset> assets;
};

constexpr auto describe(Type<GhRelease>) {
    return record("GhRelease",
        field("tag_name", &GhRelease::tag_name),
        field("html_url", &GhRelease::html_url),
        field("body", &GhRelease::body),
        field("assets", &GhRelease::assets, or_default));
}

// The archive to install from a repository's latest release.
struct GithubReleaseAsset {
    std::string repo;
    std::string version;
    std::string download_url;
    std::string release_url;
    std::string title;  // the first line of the release notes
};

// The repository's latest release, read for the program `userAgent`. Throws a Failure: one of the sentences,
// or that GitHub wants us to wait.
GhRelease fetch_latest_release(HttpClient& http, std::string_view repository,
    const AnswerSentences& sentences, const std::string& userAgent);

// Throws a Failure with the sentence for the player, also when the release has no build for the flavor.
GithubReleaseAsset github_latest_release_asset(
    HttpClient& http, const std::string& repository, Flavor flavor);

CatalogueAddon github_addon(const GithubReleaseAsset& release);

// Repositories that carry the topic "world-of-warcraft", the most starred first. Throws a Failure.
std::vector<AddonSearchResult> search_github_repositories(HttpClient& http, std::string_view query);

// The repository in the address of its page, or in a text that is already "owner/name".
std::optional<std::string> parse_github_repo_url(std::string_view text);

std::string github_page(std::string_view repository);

}  // namespace tallowick
