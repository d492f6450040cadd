/*
 * Turns the page's requests for dialogs, text files and addresses into calls of the shell and the
 * system. If the player chooses nothing, the result is empty or false, while an unsuitable request
 * or a failed read or write throws a Failure. open_text goes through open_dialog, so the rule
 * about filters holds for both.
 */
#include "shell_functions.h"

#include "failure.h"
#include "files.h"
#include "system.h"
#include "text.h"

namespace tallowick {

std::optional<std::string> open_dialog(Shell& shell, const DialogOptions& options) {
    const bool anyFile = options.filters.empty() || options.filters.front().extensions.empty();
    if (!options.directory && anyFile) throw Failure("A file dialog needs a filter.");
    // Only the first filter and its first extension reach the dialog. Further ones have no effect.
    const auto chosen = options.directory ? shell.pick_folder()
                                          : shell.pick_file(options.filters.front().name,
                                                options.filters.front().extensions.front());
    return chosen ? std::optional(chosen->string()) : std::nullopt;
}

std::optional<std::string> open_text(Shell& shell, const DialogFilter& filter) {
    const auto path = open_dialog(shell, {.filters = {filter}});
    if (!path) return std::nullopt;
    std::error_code error;
    const auto text = read_file(*path, error);
    if (!text) throw Failure("Could not read " + *path + ": " + error.message());
    constexpr std::string_view mark = "\uFEFF";  // editors on Windows write this mark at the beginning
    // The mark takes three bytes in UTF-8, so a text that begins with it is used from its fourth
    // byte on.
    return to_utf8(std::string_view(*text).substr(text->starts_with(mark) ? mark.size() : 0));
}

bool save_text(Shell& shell, const std::string& name, const std::string& text) {
    const auto path = shell.pick_new_file(name);
    if (!path) return false;
    if (const auto error = replace_file(*path, text))
        throw Failure("Could not save " + path->string() + ": " + error.message());
    return true;
}

// There is no question for this. Players decide in the desktop's settings which programs can show
// notifications.
bool is_permission_granted() { return true; }
std::string request_permission() { return "granted"; }

void open_url(const std::string& url) {
    // An address of another kind ends here and never reaches the system.
    if (!is_outside_address(url)) throw Failure("Only web, mail and phone addresses can be opened.");
    try {
        open_address(url);
    } catch (const std::runtime_error&) {
        throw Failure("No program on this computer is set up to open that address.");
    }
}

}  // namespace tallowick
