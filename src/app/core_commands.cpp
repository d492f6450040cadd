#include "core_commands.h"

#include "failure.h"
#include "files.h"
#include "system.h"

namespace tallowick {

AppConfig get_config(const AppStore& store) { return store.read_config(); }

// The page sends back the whole record that it read. Signing in and out is not its to decide: a copy from
// before would undo it, so the session that the core holds stays.
void save_config(AppStore& store, const AppConfig& config) {
    store.update_config([&](AppConfig& kept) {
        auto session = std::move(kept.authSession);
        kept = config;
        kept.authSession = std::move(session);
    });
}

ApiKeyStatus get_api_key_status(const AppStore& store) { return store.api_key_status(); }

std::optional<DeepLinkInstall> parse_deeplink_url(const std::string& url) { return parse_deeplink(url); }

void reveal_in_file_manager(const std::string& path) {
    std::error_code error;
    if (!fs::exists(path, error)) throw Failure("File or folder no longer exists");
    try {
        reveal_file(path);
    } catch (const std::system_error& failed) {
        throw Failure("Failed to reveal in Explorer: " + std::string(failed.what()));
    }
}

}  // namespace tallowick
