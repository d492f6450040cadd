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

// The newest version of the program, from the file "latest.json" on the downloads host. It has an archive for
// each system, with names such as "linux-x86_64".
struct AppRelease {
    struct Archive {
        std::string url;
        std::string signature;  // a minisign signature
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
    std::optional<std::string> obstacle;  // a message that says why it cannot be installed
};

constexpr auto describe(Type<AppUpdate>) {
    return record(
        field<&AppUpdate::version>, field<&AppUpdate::notes>, field<&AppUpdate::obstacle>(left_out));
}

// The events for the page while the archive is being downloaded.
enum class UpdaterStage { started, progress, finished };  // "progress" is sent for each part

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

// A newer version that can replace this one. Empty if the program was built without a release key or was not
// installed from a release.
std::optional<AppUpdate> check_app_update(HttpClient& http);

// Installs that version beside this one. The next start tries it. The old one is kept until the new one has
// drawn its window.
void install_app_update(HttpClient& http, const Events& events);

}  // namespace tallowick
