#include "held_addon.h"

#include <map>
#include <tuple>
#include <utility>

#include "files.h"
#include "scan.h"
#include "text.h"

namespace tallowick {
namespace {

std::mutex& lock_of(const std::string& addonsPath, Provider provider, const std::string& externalId) {
    static std::mutex lock;
    static std::map<std::tuple<std::string, Provider, std::string>, std::mutex> all;
    const std::lock_guard guard(lock);
    return all[{strip_verbatim_prefix(addonsPath), provider, externalId}];
}

}  // namespace

HeldAddon::HeldAddon(
    const AppStore& store, const WowClient& client, Provider provider, const std::string& externalId)
    : lock_(lock_of(client.addonsPath, provider, externalId)) {
    const auto ofOthers = store.tracked_addon_index(client.addonsPath, provider, externalId);
    auto tracked = store.tracked_addons_for_client(client.addonsPath);
    auto* own = find_addon(tracked, provider, externalId);
    if (own == nullptr) {
        folders_ = recognised_addon(store, client, provider, externalId).folders;
        return;
    }
    folders_ = own->folders;
    std::erase_if(folders_, [&](const std::string& name) { return ofOthers.contains(ascii_lower(name)); });
    tracked_ = std::move(*own);
}

TrackedAddon recognised_addon(
    const AppStore& store, const WowClient& client, Provider provider, const std::string& externalId) {
    const Findings findings(read_folders(store, client), store.tracked_addons_for_client(client.addonsPath));
    const auto config = store.read_config();
    const ScanFacts facts{findings, {}, config, client.flavor};
    const auto folders = certain_folders(owners_of_rest(facts).untracked[{provider, externalId}], facts);
    return folders.empty() ? TrackedAddon() : record_of(folders, findings.parts(), provider, externalId);
}

TocInfo main_folder_of(const WowClient& client, const std::vector<std::string>& folders) {
    std::vector<TocInfo> found;
    for (const auto& name : folders) {
        const auto folder = child_ignoring_case(client.addonsPath, name);
        auto info = folder ? read_addon_folder(*folder, client.flavor) : std::nullopt;
        if (info) found.push_back(*std::move(info));
    }
    if (found.empty()) return {};
    Folders all;
    for (const auto& folder : found) all.push_back(&folder);
    return main_folder(all, AddonParts(found));
}

void take_version_from_folders(TrackedAddon& addon, const WowClient& client) {
    addon.installedVersion = addon.folderVersion = main_folder_of(client, addon.folders).version;
    addon.installedFileId.reset();
}

}  // namespace tallowick
