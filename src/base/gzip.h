#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "files.h"

namespace tallowick {

// Levels go from 1, the fastest, to 9, the smallest.
std::string gzip(std::string_view bytes, int level = 6);

// Several streams in a row give their contents in a row. Nothing where the bytes are damaged or cut off.
std::optional<std::string> gunzip(std::string_view bytes);

// Compresses a file of any size on all processors. `to` appears whole or not at all. Throws FileFailure.
void gzip_file(const fs::path& from, const fs::path& to, int level = 6);

}  // namespace tallowick
