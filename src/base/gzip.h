#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

namespace tallowick {

std::string to_gzip(std::string_view bytes, int level);

// Unpacks a gzip stream. Returns nullopt if it is damaged or holds more than `most` bytes.
std::optional<std::string> from_gzip(std::string_view stream, std::size_t most);

}  // namespace tallowick
