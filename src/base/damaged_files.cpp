/*
 * Renames or replaces files on disk and notes their paths in two lists under one lock, which the
 * take functions hand over and leave empty.
 */
#include "damaged_files.h"

#include <mutex>
#include <set>
#include <utility>

#include "new_file.h"

namespace tallowick {
namespace {

std::mutex keptFilesLock;
std::vector<fs::path> keptFiles, closedFiles;

}  // namespace

std::error_code keep_damaged_file(const fs::path& path) {
    std::error_code error;
    auto kept = fs::path(path) += ".bad";
    // A rename would overwrite an earlier kept file, so a free name is sought: "a.bad", then
    // "a.bad2", "a.bad3".
    for (int number = 2; is_there(kept); ++number) kept = fs::path(path) += ".bad" + std::to_string(number);
    fs::rename(path, kept, error);
    if (error) return error;
    const std::lock_guard guard(keptFilesLock);
    keptFiles.push_back(std::move(kept));
    return {};
}

std::vector<fs::path> take_kept_files() {
    const std::lock_guard guard(keptFilesLock);
    return std::exchange(keptFiles, {});
}

void note_closed_file(const fs::path& path) {
    static std::set<fs::path> known;
    const std::lock_guard guard(keptFilesLock);
    // The set is not emptied when the list is taken, so a path noted again later is not reported
    // twice.
    if (known.insert(path).second) closedFiles.push_back(path);
}

std::vector<fs::path> take_closed_files() {
    const std::lock_guard guard(keptFilesLock);
    return std::exchange(closedFiles, {});
}

std::error_code replace_damaged_file(const fs::path& path, std::string_view bytes) {
    try {
        NewFile file(path);
        file.append(bytes);
        file.finish();  // written before anything is renamed, since the disk may be full
        // This frees the path before keep() is called; if it fails, keep() is not reached.
        if (const auto error = keep_damaged_file(path)) return error;
        file.keep();
        return {};
    } catch (const FileFailure& failure) {
        return failure.reason;
    }
}

}  // namespace tallowick
