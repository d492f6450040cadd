#pragma once

#include <optional>
#include <string>

#include "links.h"
#include "store.h"

namespace tallowick {

AppConfig get_config(const AppStore& store);
void save_config(AppStore& store, const AppConfig& config);
ApiKeyStatus get_api_key_status(const AppStore& store);
std::optional<DeepLinkInstall> parse_deeplink_url(const std::string& url);
void reveal_in_file_manager(const std::string& path);

}  // namespace tallowick
