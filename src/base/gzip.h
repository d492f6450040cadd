#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

namespace tallowick {

std::string to_gzip(std::string_view bytes, int level);

// Nothing when the stream is damaged or holds more than `most` bytes.
std::optional<std::string> from_gzip(std::string_view stream, std::size_t most);

}  // namespace tallowick
