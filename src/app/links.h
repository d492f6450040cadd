#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "callback_listener.h"
#include "events.h"
#include "record.h"

namespace tallowick {

// A link that asks to install an add-on. Both numbers are kept as texts, exactly as they are in the link.
struct DeepLinkInstall {
    std::string addonId;
    std::optional<std::string> fileId;
    bool operator==(const DeepLinkInstall&) const = default;
};

constexpr auto describe(Type<DeepLinkInstall>) {
    return record(field<&DeepLinkInstall::addonId>, field<&DeepLinkInstall::fileId>);
}

constexpr Event<DeepLinkInstall> installLink{"deep-link-install"};
constexpr Event<std::vector<std::string>> linksOpened{"deep-link://new-url"};

struct GuideDeepLink {
    std::string id;
    std::optional<std::string> flavor;
    bool operator==(const GuideDeepLink&) const = default;
};

std::optional<DeepLinkInstall> parse_deeplink(std::string_view text);
// A link with which the browser ends a sign-in. It contains a code or an error.
std::optional<SignInCallback> parse_auth_callback_url(std::string_view text);
std::optional<GuideDeepLink> parse_guide_deeplink(std::string_view text);

}  // namespace tallowick
