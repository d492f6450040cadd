#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "embedded_file.h"

namespace tallowick {

// A file as the page receives it.
struct PageFile {
    std::string_view bytes;
    std::string_view contentType;
};

std::optional<PageFile> page_file(std::span<const EmbeddedFile> files, std::string_view path);

}  // namespace tallowick
