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

// Questions that are asked once, however often somebody comes to them.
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

// Whether CurseForge takes the key that the player has, or else the one that the key service lends. Without
// any, its add-ons can neither be checked nor installed. `busy`: it takes the key, but has had too many
// questions.
enum class CurseForgeKeyState { accepted, missing, refused, unknown, busy };

constexpr auto describe(Type<CurseForgeKeyState>) {
    return choices<CurseForgeKeyState>("accepted", "missing", "refused", "unknown", "busy");
}

// What the catalogues' clients share as long as the program runs.
struct Catalogues {
    const AppStore& store;
    HttpClient& http;
    ProxiedKeyCache curseforgeKeys{};
    CheckedProjects curseforgeProjects{};
    WowInterfaceCatalogue wowinterface{};
    GithubAnswers github{store.app_data_dir() / "github_answers.json"};
    std::atomic<CurseForgeKeyState> curseforgeKey{CurseForgeKeyState::unknown};  // as the last check found it
    AskedQuestions titles{};  // of installed add-ons that were looked for at CurseForge
};

// The way to CurseForge with the player's own key as it is set now.
CurseForgeAccess configured_curseforge_key(Catalogues& catalogues);

// Whether there is a key with which CurseForge's add-ons can be installed, as far as is known without asking.
bool has_curseforge_key(const Catalogues& catalogues);

// The command: tries the key. Never fails.
CurseForgeKeyState check_curseforge_key(AppStore& store, Catalogues& catalogues);

}  // namespace tallowick
