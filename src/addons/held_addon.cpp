#include "held_addon.h"

#include <atomic>
#include <map>
#include <tuple>
#include <utility>

#include "files.h"
#include "text.h"
#include "toc.h"

namespace tallowick {
namespace {

struct Turns {
    std::mutex lock;
    unsigned last = 0;  // guarded by it
};

Turns& turns_of(const std::string& addonsPath, Provider provider, const std::string& externalId) {
    static std::mutex lock;
    static std::map<std::tuple<std::string, Provider, std::string>, Turns> all;
    const std::lock_guard guard(lock);
    return all[{strip_verbatim_prefix(addonsPath), provider, externalId}];
}

}  // namespace

HeldAddon::HeldAddon(
    const AppStore& store, const WowClient& client, Provider provider, const std::string& externalId) {
    static std::atomic<unsigned> count = 0;
    auto& turns = turns_of(client.addonsPath, provider, externalId);
    lock_ = std::unique_lock(turns.lock);
    number_ = ++count;
    before_ = std::exchange(turns.last, number_);

    const auto claimed = store.tracked_addon_index(client.addonsPath, provider, externalId);
    for (auto& addon : store.tracked_addons_for_client(client.addonsPath)) {
        if (!addon.is(provider, externalId)) continue;
        folders_ = addon.folders;
        std::erase_if(folders_, [&](const std::string& name) { return claimed.contains(ascii_lower(name)); });
        tracked_ = std::move(addon);
        break;
    }
}

void take_version_from_folders(TrackedAddon& addon, const WowClient& client) {
    const auto folder = child_ignoring_case(client.addonsPath, addon.folders.front());
    const auto info = folder ? read_addon_folder(*folder, client.flavor) : std::nullopt;
    addon.installedVersion = info ? info->version : "";
    addon.installedFileId.reset();
}

}  // namespace tallowick
