/*
 * Finds an embedded file by its exact path and derives its content type from the ending, since the
 * files are served without a web server that would name one.
 */
#include "page_file.h"

#include <algorithm>

namespace tallowick {

namespace {

constexpr struct {
    std::string_view ending, contentType;
} contentTypes[] = {
    {".html", "text/html; charset=utf-8"},
    {".js", "text/javascript; charset=utf-8"},
    {".css", "text/css; charset=utf-8"},
    {".json", "application/json"},
    {".webmanifest", "application/manifest+json"},
    {".png", "image/png"},
    {".svg", "image/svg+xml"},
    {".ico", "image/x-icon"},
    {".woff2", "font/woff2"},
};

}  // namespace

std::optional<PageFile> page_file(std::span<const EmbeddedFile> files, std::string_view path) {
    const auto file = std::ranges::find(files, path, &EmbeddedFile::path);
    if (file == files.end()) return std::nullopt;
    // The whole ending must match, in lower case: "/data.json" passes over ".js" and gets
    // "application/json".
    for (const auto& [ending, contentType] : contentTypes) {
        if (path.ends_with(ending)) return PageFile{file->bytes, contentType};
    }
    // A file with an unlisted ending is still served, as plain bytes. Only an unknown path gives
    // nothing.
    return PageFile{file->bytes, "application/octet-stream"};
}

}  // namespace tallowick
