#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "events.h"
#include "files.h"
#include "http.h"
#include "record.h"

namespace tallowick {

// The newest version of the whole program, as the file "latest.json" of the downloads host tells it. There is
// one archive for each system, named such as "linux-x86_64".
struct AppRelease {
    struct Archive {
        std::string url;
        std::string signature;  // minisign
    };
    std::string version;
    std::string notes;
    std::map<std::string, Archive> archives;
};

constexpr auto describe(Type<AppRelease::Archive>) {
    return record(field<&AppRelease::Archive::url>, field<&AppRelease::Archive::signature>);
}

constexpr auto describe(Type<AppRelease>) {
    return record(
        field<&AppRelease::version>, field<&AppRelease::notes>(or_default), field<&AppRelease::archives>);
}

struct AppUpdate {
    std::string version;
    std::string notes;
    std::optional<std::string> obstacle;  // why it cannot be installed, as a sentence
};

constexpr auto describe(Type<AppUpdate>) {
    return record(
        field<&AppUpdate::version>, field<&AppUpdate::notes>, field<&AppUpdate::obstacle>(left_out));
}

// What the page hears while the archive arrives.
enum class UpdaterStage { started, progress, finished };  // "progress" comes for each piece

struct UpdaterProgress {
    UpdaterStage stage = UpdaterStage::started;
    std::optional<std::uint64_t> totalBytes;
    std::uint64_t chunkBytes = 0;
};

constexpr auto describe(Type<UpdaterStage>) {
    return choices<UpdaterStage>("started", "progress", "finished");
}

constexpr auto describe(Type<UpdaterProgress>) {
    return record(field<&UpdaterProgress::stage>,
        field<&UpdaterProgress::totalBytes>,
        field<&UpdaterProgress::chunkBytes>);
}

constexpr Event<UpdaterProgress> updaterProgress{"updater-progress"};

// A newer version for the place of this one. Nothing where the program was built without a release key or
// does not come from a release.
std::optional<AppUpdate> check_app_update(HttpClient& http);

// Puts that version beside this one. The next start tries it, and keeps this one until its window has drawn.
void install_app_update(HttpClient& http, const Events& events);

}  // namespace tallowick
