/*
 * Turns the text of os-release into one sentence of advice: the system's own ID is looked up
 * first, then the names in ID_LIKE in their order, and the first one that the table knows decides.
 */
#include "web_view_package.h"

#include "text.h"

namespace tallowick {

namespace {

struct System {
    std::string_view id;
    std::string_view package;
    std::string_view advice = {};  // in place of the usual one
};

// A system also names those that it is made of, the nearest one first.
constexpr System systems[] = {
    {"debian", "libwebkit2gtk-4.1-0"},
    {"ubuntu", "libwebkit2gtk-4.1-0"},
    {"fedora", "webkit2gtk4.1"},
    {"arch", "webkit2gtk-4.1"},
    {"opensuse", "libwebkit2gtk-4_1-0"},
    {"bazzite",
        "webkit2gtk4.1",
        "Run \"rpm-ostree install webkit2gtk4.1\" in a terminal and restart the computer."},
    {"steamos",
        "webkit2gtk-4.1",
        "SteamOS does not have it and its system is read-only: after \"sudo steamos-readonly disable\" the "
        "package webkit2gtk-4.1 can be installed, but an update of SteamOS may take it away again."},
};

std::string_view value_of(std::string_view key, std::string_view osRelease) {
    for (const auto line : split(osRelease, '\n')) {
        // The "=" must follow the key directly, so that "ID" does not take the line "ID_LIKE=arch"
        // for its own.
        if (!line.starts_with(key) || line.substr(key.size(), 1) != "=") continue;
        auto value = line.substr(key.size() + 1);
        // Values with several words come in quotes: "ubuntu debian" must lose them, or its first
        // and last names would match nothing.
        if (value.size() >= 2 && (value.front() == '"' || value.front() == '\''))
            value = value.substr(1, value.size() - 2);
        return value;
    }
    return {};
}

}  // namespace

std::string how_to_get_web_view(std::string_view osRelease) {
    const auto names =
        std::string(value_of("ID", osRelease)) + " " + std::string(value_of("ID_LIKE", osRelease));
    // With ID=linuxmint and ID_LIKE="ubuntu debian", linuxmint is not in the table and ubuntu
    // decides. A missing key only adds an empty name, which equals no id.
    for (const auto name : split(names, ' ')) {
        for (const auto& [id, package, advice] : systems) {
            if (name != id) continue;
            if (!advice.empty()) return std::string(advice);
            return "Install the package " + std::string(package) + " and start Tallowick again.";
        }
    }
    return "Install WebKitGTK with the API 4.1 and start Tallowick again.";
}

}  // namespace tallowick
