#include "held_addon.h"

#include <map>
#include <tuple>

#include "text.h"

namespace tallowick {
namespace {

std::mutex& lock_of(const std::string& addonsPath, Provider provider, const std::string& externalId) {
    static std::mutex lock;
    static std::map<std::tuple<std::string, Provider, std::string>, std::mutex> locks;
    const std::lock_guard guard(lock);
    return locks[{strip_verbatim_prefix(addonsPath), provider, externalId}];
}

}  // namespace

HeldAddon::HeldAddon(
    const AppStore& store, const WowClient& client, Provider provider, const std::string& externalId)
    : lock_(lock_of(client.addonsPath, provider, externalId)) {
    const auto claimed = store.tracked_addon_index(client.addonsPath, provider, externalId);
    for (auto& addon : store.tracked_addons_for_client(client.addonsPath)) {
        if (!addon.is(provider, externalId)) continue;
        folders_ = addon.folders;
        std::erase_if(folders_, [&](const std::string& name) { return claimed.contains(ascii_lower(name)); });
        tracked_ = std::move(addon);
        break;
    }
}

}  // namespace tallowick
