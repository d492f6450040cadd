#pragma once

#include <string_view>

namespace tallowick {

// A file that the program carries inside itself. embed_folder() in cmake/embed.cmake makes a table of them.
struct EmbeddedFile {
    std::string_view path;  // below its folder, beginning with "/"
    std::string_view bytes;
};

}  // namespace tallowick
