#include "held_addon.h"

#include <atomic>
#include <map>
#include <tuple>
#include <utility>

#include "files.h"
#include "scan.h"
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
    auto tracked = store.tracked_addons_for_client(client.addonsPath);
    const auto own = std::ranges::find_if(
        tracked, [&](const TrackedAddon& addon) { return addon.is(provider, externalId); });
    if (own == tracked.end()) {
        const Findings findings(read_folders(store, client), tracked);
        folders_ = names_of(findings.recognised(provider, externalId));
        return;
    }
    folders_ = own->folders;
    std::erase_if(folders_, [&](const std::string& name) { return claimed.contains(ascii_lower(name)); });
    tracked_ = std::move(*own);
}

std::string version_of_folders(const WowClient& client, const std::vector<std::string>& folders) {
    std::vector<TocInfo> found;
    for (const auto& name : folders) {
        const auto folder = child_ignoring_case(client.addonsPath, name);
        auto info = folder ? read_addon_folder(*folder, client.flavor) : std::nullopt;
        if (info) found.push_back(*std::move(info));
    }
    if (found.empty()) return "";
    Folders all;
    for (const auto& folder : found) all.push_back(&folder);
    return main_folder(all, AddonParts(found)).version;
}

void take_version_from_folders(TrackedAddon& addon, const WowClient& client) {
    addon.installedVersion = addon.folderVersion = version_of_folders(client, addon.folders);
    addon.installedFileId.reset();
}

}  // namespace tallowick
