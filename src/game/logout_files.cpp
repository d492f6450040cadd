#include "logout_files.h"

#include <chrono>

#include "files.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::chrono::minutes longestPause(1);  // between two writes of the game to the same file

bool was_written_just_now(const fs::path& file) {
    std::error_code error;
    const auto age = fs::file_time_type::clock::now() - fs::last_write_time(file, error);
    // A time in the future comes from a wrong clock and is ignored.
    return !error && age >= age.zero() && age < longestPause;
}

}  // namespace

bool is_whole(std::string_view savedVariables) {
    const auto text = trim_ascii(savedVariables);
    if (text.ends_with('}')) return true;
    // The last variable may be nil in place of a table: "NAME = nil".
    const auto line = text.substr(text.rfind('\n') + 1);
    return !line.empty() && is_ascii_letter(line.front()) && contains(line, " = ") && !contains(line, "{");
}

std::optional<std::string> read_saved_variables(const fs::path& file) {
    auto text = read_file(file).value_or("");
    if (!is_whole(text) && was_written_just_now(file)) return std::nullopt;
    return text;
}

}  // namespace tallowick
