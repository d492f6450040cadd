#pragma once

#include <string_view>

// The values that are set when the program is built (see the options in src/settings/CMakeLists.txt).
namespace tallowick {

inline constexpr std::string_view programVersion = TALLOWICK_VERSION;

// The minisign public key for releases. If it is empty, the program is never replaced, and downloaded
// interfaces need no signature.
extern const std::string_view releaseKey;

// The repository, "owner/name", whose releases are offered as updates. If it is empty, none are.
inline constexpr std::string_view releaseRepository = TALLOWICK_RELEASE_REPOSITORY;

}  // namespace tallowick
