#pragma once

#include <atomic>
#include <mutex>
#include <set>
#include <string>

#include "checked_projects.h"
#include "curseforge.h"
#include "github.h"
#include "http.h"
#include "store.h"
#include "wowinterface.h"

namespace tallowick {

// Requests that are only sent once, even if several callers need the answer at the same time.
class AskedQuestions {
public:
    bool is_new(const std::string& question) const {
        const std::lock_guard guard(lock_);
        return !asked_.contains(question);
    }
    void note(const std::string& question) {
        const std::lock_guard guard(lock_);
        asked_.insert(question);
    }

private:
    mutable std::mutex lock_;
    std::set<std::string> asked_;
};

// Whether CurseForge accepts the player's key, or else the one from the key service. Without a key, its
// add-ons can neither be checked nor installed. `busy` means that the key is right, but there were too many
// requests.
enum class CurseForgeKeyState { accepted, missing, refused, unknown, busy };

constexpr auto describe(Type<CurseForgeKeyState>) {
    return choices<CurseForgeKeyState>("accepted", "missing", "refused", "unknown", "busy");
}

// The data that all catalogues share while the program is running.
struct Catalogues {
    const AppStore& store;
    HttpClient& http;
    ProxiedKeyCache curseforgeKeys{};
    CheckedProjects curseforgeProjects{};
    WowInterfaceCatalogue wowinterface{};
    GithubAnswers github{store.app_data_dir() / "github_answers.json"};
    // The result of the last check.
    std::atomic<CurseForgeKeyState> curseforgeKey{CurseForgeKeyState::unknown};
    AskedQuestions titles{};  // installed add-ons that were already searched for at CurseForge
};

// The connection to CurseForge with the player's present key.
CurseForgeAccess configured_curseforge_key(Catalogues& catalogues);

// Whether there is a key for installing add-ons from CurseForge. Only uses what is already known.
bool has_curseforge_key(const Catalogues& catalogues);

// The command: tests the key. Never fails.
CurseForgeKeyState check_curseforge_key(AppStore& store, Catalogues& catalogues);

}  // namespace tallowick
