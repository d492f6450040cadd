#pragma once

#include <gtest/gtest.h>

#include <fstream>

#include "files.h"

namespace tallowick {

// For a test's fixtures: makes the file with every folder above it.
inline void write_file(const fs::path& path, std::string_view bytes) {
    fs::create_directories(path.parent_path());
    std::ofstream file(path, std::ios::binary);
    ASSERT_TRUE(file.write(bytes.data(), bytes.size()).flush()) << path;
}

}  // namespace tallowick
