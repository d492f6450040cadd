#pragma once

#include <gtest/gtest.h>

#include "files.h"

namespace tallowick {

// For a test's fixtures: makes the file with every folder above it.
inline void write_file(const fs::path& path, std::string_view bytes) {
    fs::create_directories(path.parent_path());
    ASSERT_FALSE(replace_file(path, bytes)) << path;
}

}  // namespace tallowick
