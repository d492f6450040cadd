#pragma once

#include <string>
#include <string_view>

namespace tallowick {

// Tells the player how to get the web view on his system. `osRelease` is the text of /etc/os-release.
std::string how_to_get_web_view(std::string_view osRelease);

}  // namespace tallowick
