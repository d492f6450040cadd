/*
 * Puts a menu entry and its icon into the data folder and makes that entry the default for the
 * link schemes in the settings. The files come first, because GLib then loads the entry from disk,
 * and only an entry that loads becomes a default. Window::open runs this on a thread of its own,
 * and whatever is already right stays untouched.
 */
#include "desktop_entry.h"

#include <gio/gdesktopappinfo.h>

#include <string>

#include "files.h"
#include "system.h"

namespace tallowick {

namespace {

void write_when_changed(const fs::path& path, std::string_view content) {
    if (read_file(path) == content) return;
    std::error_code ignored;
    fs::create_directories(path.parent_path(), ignored);
    replace_file(path, content);
}

// A word of the Exec line. Where no special character asks for quotes there are none: xdg-open does not take
// them away outside of the large desktops. A quoted word hides its special characters behind "\", and the
// file's own rules double each "\".
std::string exec_word(const fs::path& program) {
    constexpr std::string_view special = " \t\n\"'\\><~|&;$*?#()`";
    const bool needsQuotes = program.string().find_first_of(special) != std::string::npos;
    std::string word;
    for (const char c : program.string()) {
        // In "/opt/a$b" the "$" becomes "\\$": the file's rules turn that into "\$", and the
        // quotes turn it into "$".
        if (c == '"' || c == '`' || c == '$') word += "\\\\";
        if (c == '\\') word += "\\\\\\";
        // A single "%" would start a field code like the "%u" in entry().
        if (c == '%') word += '%';
        word += c;
    }
    return needsQuotes ? '"' + word + '"' : word;
}

std::string entry(const ShellSettings& settings, const fs::path& program, const fs::path& icon) {
    std::string kinds;
    for (const auto& scheme : settings.linkSchemes) kinds += "x-scheme-handler/" + scheme + ";";
    return "[Desktop Entry]\nType=Application\nName=" + settings.title + "\nExec=" + exec_word(program) +
           " %u\nIcon=" + icon.string() +
           "\nTerminal=false\nCategories=Game;Utility;\nStartupNotify=true\nMimeType=" + kinds + "\n";
}

}  // namespace

void register_with_desktop(const ShellSettings& settings, const fs::path& program) {
    // An empty base would make the paths below relative to the working directory.
    if (data_home().empty()) return;
    // Window::notify names the same program in its "desktop-entry" hint, so both must keep
    // matching.
    const std::string id = std::string(g_get_prgname()) + ".desktop";
    const fs::path path = data_home() / "applications" / id;
    const fs::path icon =
        data_home() / "icons/hicolor/512x512/apps" / (std::string(g_get_prgname()) + ".png");
    if (const auto image = settings.page_file(settings.icon)) write_when_changed(icon, image->bytes);
    write_when_changed(path, entry(settings, program, icon));

    g_autoptr(GDesktopAppInfo) application = g_desktop_app_info_new_from_filename(path.c_str());
    if (!application) return;
    for (const auto& scheme : settings.linkSchemes) {
        const std::string kind = "x-scheme-handler/" + scheme;
        g_autoptr(GAppInfo) current = g_app_info_get_default_for_type(kind.c_str(), false);
        if (current && g_app_info_get_id(current) == id) continue;
        g_app_info_set_as_default_for_type(G_APP_INFO(application), kind.c_str(), nullptr);
    }
}

}  // namespace tallowick
