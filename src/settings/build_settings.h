#pragma once

#include <string_view>

// What the maker sets when the program is built (see the options in src/settings/CMakeLists.txt).
namespace tallowick {

inline constexpr std::string_view programVersion = TALLOWICK_VERSION;

// The minisign public key of releases. Empty: nothing signed is offered or asked for.
extern const std::string_view releaseKey;

// "owner/name" of the repository whose releases are offered as updates. Empty: none is asked.
inline constexpr std::string_view releaseRepository = TALLOWICK_RELEASE_REPOSITORY;

}  // namespace tallowick
